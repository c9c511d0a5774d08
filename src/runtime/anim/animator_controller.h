#pragma once

#include "runtime/anim/animation_clip.h"
#include "runtime/anim/name_hash.h"

namespace rt {

class Animator;

struct StateInfo {
  NameHash nameHash = 0;
  NameHash tagHash = 0;      // 0: untagged
  float length = 0;          // length of the clip, in seconds
  float normalizedTime = 0;  // 1 at the end of the clip; in a loop it goes on beyond 1

  bool IsName(std::string_view name) const { return nameHash && nameHash == HashName(name); }
};

// What the game does when a state is entered or left. Every animator works with copies of its own.
class StateBehaviour : public Record {
  RT_CLASS(StateBehaviour, Record)
 public:
  virtual void OnStateEnter(Animator&, const StateInfo&) {}
  virtual void OnStateExit(Animator&, const StateInfo&) {}
};

// A state machine of clips. It starts in its first state; of the transitions that are ready, the first is taken.
//
//   {"class": "rt.AnimatorController",
//    "parameters": [{"name": "back", "type": "Bool"}, {"name": "pace", "type": "Float", "value": 1}],
//    "states": [{"name": "idle", "tag": "idle", "clip": "Animations/Hero/idle"},
//               {"name": "swing", "tag": "attack", "clip": {"length": 0.5}, "behaviours": [{"class": "..."}]}],
//    "transitions": [{"to": "swing", "trigger": "attack", "when": ["!back", "pace > 0.5"], "duration": 0.1},
//                    {"from": "swing", "to": "idle", "atEnd": true}]}
class AnimatorController : public Asset {
  RT_CLASS(AnimatorController, Asset)
 public:
  using Behaviours = std::vector<std::shared_ptr<StateBehaviour>>;

  struct Parameter {
    RT_STRUCT(Parameter)
    enum class Kind { Trigger, Bool, Int, Float };
    RT_NESTED_ENUM(Kind, Trigger, Bool, Int, Float)
    std::string name;
    Kind type = Kind::Trigger;
    double value = 0;  // at the start; true is 1
    NameHash nameHash = 0;
  };
  struct State {
    RT_STRUCT(State)
    std::string name, tag;
    // Its length and loop are also the state's. Null: the state shows the rest pose, and is at its end at once.
    Ref<AnimationClip> clip;
    float speed = 1;
    std::string speedFactor;  // a parameter that multiplies the speed, so that creatures can share a clip; or empty
    Behaviours behaviours;
    NameHash nameHash = 0, tagHash = 0;
    std::optional<std::size_t> speedParameter;  // the index of speedFactor
  };
  struct Condition {
    enum class Test { Equal, NotEqual, Less, Greater };
    std::size_t parameter;
    Test test;
    double value;
    bool Holds(double now) const;
  };
  struct Transition {
    RT_STRUCT(Transition)
    std::string name;      // for Animator::InTransition
    std::string from, to;  // no `from`: from any state
    std::string trigger;   // a parameter that the transition resets; added to `parameters` if it is missing there
    std::vector<std::string> when;  // all must hold: "flag", "!flag", or a name, one of == != < > and a number
    bool atEnd = false;             // waits for the end of the clip, or of the current round of a loop
    // For a transition with a trigger and no `from`: whether it also fires while `to` is the current state, and
    // restarts it.
    bool restarts = true;
    float duration = 0;  // length of the cross-fade, in seconds

    std::optional<std::size_t> fromState;
    std::size_t toState = 0;
    std::vector<Condition> conditions;  // including the trigger
  };

  std::vector<Parameter> parameters;
  std::vector<State> states;
  std::vector<Transition> transitions;
  Behaviours behaviours;  // for all states; called after the state's own behaviours

  std::optional<std::size_t> FindParameter(NameHash name) const;
  std::optional<std::size_t> FindState(NameHash name) const;

 private:
  void Prepare();
  void Link(Transition& transition);
  Condition ReadCondition(const std::string& text) const;
};

}  // namespace rt
