#pragma once

#include "engine/components/engine_parameter.h"
#include "runtime/anim/animator.h"
#include "runtime/scene/actions.h"

// Ready-made components and state behaviours: content uses them to pass on clip events, set parameters and run
// actions, without C++ of its own.
namespace vald::engine {

// On a model: passes the clip event "OnAnimationEvent" on to all objects above it.
class AnimationEventRouter : public rt::Component {
  RT_CLASS(AnimationEventRouter, rt::Component)
 public:
  void OnAnimationEvent(const std::string& data);

 private:
  bool m_onEvent = false;  // true while it sends the event, since it receives its own message, too
};

// Sets bools and numbers of an animator when it is created.
class AnimatorParameterOverride : public rt::Component {
  RT_CLASS(AnimatorParameterOverride, rt::Component)
 public:
  rt::Ref<rt::Animator> _Animator;  // null: the first on its object or below
  std::vector<EngineParameter> _Parameters;

  void OnCreate() override;
};

// On a state: sets a parameter to a random number, which picks one of the state's variants.
class AnimatorRandomAnimation : public rt::StateBehaviour {
  RT_CLASS(AnimatorRandomAnimation, rt::StateBehaviour)
 public:
  int _AnimationCount = 1;
  std::string _AnimationIndexParamName;

  void OnStateEnter(rt::Animator& animator, const rt::StateInfo&) override;
};

// On the object of an animator: actions to run when a state of that name is entered or left. The animator's controller
// needs an AnimatorStateMachineActions.
class AnimatorStateActions : public rt::Component {
  RT_CLASS(AnimatorStateActions, rt::Component)
 public:
  struct Actions {
    RT_STRUCT(Actions)
    std::string _Name;
    rt::Actions _EnterStateActions, _ExitStateActions;
    rt::NameHash nameHash = 0;
  };
  std::vector<Actions> _Actions;

  const Actions* GetActions(rt::NameHash hash) const;  // null when there are none for this state
  void OnStateEnter(const rt::StateInfo& stateInfo) const;
  void OnStateExit(const rt::StateInfo& stateInfo) const;

  void OnCreate() override;
};

class AnimatorStateMachineActions : public rt::StateBehaviour {
  RT_CLASS(AnimatorStateMachineActions, rt::StateBehaviour)
 public:
  void OnStateEnter(rt::Animator& animator, const rt::StateInfo& stateInfo) override;
  void OnStateExit(rt::Animator& animator, const rt::StateInfo& stateInfo) override;

 private:
  AnimatorStateActions* ActionsOf(rt::Animator& animator);
  rt::Ref<AnimatorStateActions> m_actions;
};

}  // namespace vald::engine
