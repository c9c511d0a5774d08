// Tasks that set an animator's state, or ask for it. They read the state's name only once, when they are loaded.

#include "ai/generic/operated_object.h"
#include "characters/creatures/tree_variables.h"
#include "engine/animation/animator_state.h"
#include "foundation/log.h"
#include "runtime/anim/animator.h"
#include "shell/app.h"

using namespace rt::tree;
using namespace vald::behaviortree::tasks::engine;

namespace rpg::bt::tasks {

class Animate : public Action_OperatedObject {
  RT_CLASS(Animate, Action_OperatedObject)
 public:
  SharedText _AnimationState;

  void OnLoad() override {
    m_state = rt::HashName(*_AnimationState);
    TrackComponent(m_animator);
    Action_OperatedObject::OnLoad();
  }
  Status OnUpdate() override {
    AnimatorState::SetState(m_animator, m_state, true);
    return Status::Success;
  }

 private:
  rt::Ref<rt::Animator> m_animator;
  rt::NameHash m_state = 0;
};
RT_DESCRIBE(rpg::bt::tasks::Animate) {
  RT_EDITOR(_AnimationState);
}

// Only the master sends the state to the other peers.
class PlayEnemyAnimation : public Action {
  RT_CLASS(PlayEnemyAnimation, Action)
 public:
  SharedEnemyAnimation _AnimationType;

  void OnLoad() override {
    m_animator = object().Get<rt::Animator>();
    m_state = StateHash(*_AnimationType);
    m_isMaster = App::isMaster();
  }
  Status OnUpdate() override {
    AnimatorState::SetState(m_animator, m_state, m_isMaster);
    return Status::Success;
  }

 private:
  rt::Ref<rt::Animator> m_animator;
  rt::NameHash m_state = 0;
  bool m_isMaster = false;
};
RT_DESCRIBE(rpg::bt::tasks::PlayEnemyAnimation) {
  RT_EDITOR(_AnimationType);
}

class AnimationStateCondition : public Conditional_OperatedObject {
 public:
  SharedEnemyAnimation _State;

  void OnLoad() override {
    m_state = StateHash(*_State);
    TrackComponent(m_animator);
    Conditional_OperatedObject::OnLoad();
  }

 protected:
  Status StatusByState(Status inState, Status otherwise) const {
    if (m_animator) return AnimatorState::GetStateHash(m_animator) == m_state ? inState : otherwise;
    vald::LOG::Warning("Animator is null");
    return Status::Failure;
  }

 private:
  rt::Ref<rt::Animator> m_animator;
  rt::NameHash m_state = 0;
};

class IsEnemyInAnimationState : public AnimationStateCondition {
  RT_CLASS(IsEnemyInAnimationState, Conditional_OperatedObject)
 public:
  Status OnUpdate() override { return StatusByState(Status::Success, Status::Failure); }
};
RT_DESCRIBE(rpg::bt::tasks::IsEnemyInAnimationState) {
  RT_EDITOR(_State);
}

// Runs until the state has been left.
class UntilEnemyInAnimationState : public AnimationStateCondition {
  RT_CLASS(UntilEnemyInAnimationState, Conditional_OperatedObject)
 public:
  Status OnUpdate() override { return StatusByState(Status::Running, Status::Success); }
};
RT_DESCRIBE(rpg::bt::tasks::UntilEnemyInAnimationState) {
  RT_EDITOR(_State);
}

}  // namespace rpg::bt::tasks
