#pragma once

#include <span>

#include "runtime/anim/animation_player.h"
#include "runtime/anim/animator_controller.h"

namespace rt {

// Runs an AnimatorController. The state changes only in the frame's step for animators, never inside a call, and at
// most once a frame: code that looks in every frame sees every state, even if frames take long. A transition changes
// the current state at once; its duration only cross-fades the poses, and the old state calls no more events.
class Animator : public AnimationPlayer {
  RT_CLASS(Animator, AnimationPlayer)
 public:
  using Parameter = AnimatorController::Parameter;

  AnimatorController* controller() const { return m_controller.get(); }
  void SetController(AnimatorController* controller);  // resets the state and all parameters

  // Setting a parameter that the controller lacks, or has with another type, does nothing; reading it gives 0.
  std::span<const Parameter> parameters() const;
  void SetBool(std::string_view name, bool value) { Set(HashName(name), Parameter::Kind::Bool, value); }
  void SetInt(std::string_view name, int value) { Set(HashName(name), Parameter::Kind::Int, value); }
  void SetFloat(std::string_view name, float value) { Set(HashName(name), Parameter::Kind::Float, value); }
  bool GetBool(std::string_view name) const { return Read(HashName(name), Parameter::Kind::Bool) != 0; }
  int GetInt(std::string_view name) const { return int(Read(HashName(name), Parameter::Kind::Int)); }
  float GetFloat(std::string_view name) const { return float(Read(HashName(name), Parameter::Kind::Float)); }

  // A trigger stays set until a transition uses it or it is reset.
  void SetTrigger(NameHash name) { Set(name, Parameter::Kind::Trigger, 1); }
  void SetTrigger(std::string_view name) { SetTrigger(HashName(name)); }
  // Sets this trigger, and resets all others. Content uses triggers to show an object's state: if several states arrive
  // in one frame, as after a stalled connection, the last one wins.
  void SetOnlyTrigger(std::string_view name);
  void ResetTrigger(NameHash name) { Set(name, Parameter::Kind::Trigger, 0); }
  bool IsTriggerSet(NameHash name) const { return Read(name, Parameter::Kind::Trigger) != 0; }

  void Play(std::string_view state);  // from the state's start, without a fade

  StateInfo state() const;  // all 0 without a controller
  bool inTransition() const { return m_controller && isFading(); }
  bool InTransition(std::string_view name) const;  // whether the running transition has this name

 private:
  void Set(NameHash name, Parameter::Kind kind, double value);
  double Read(NameHash name, Parameter::Kind kind) const;
  double ValueOf(std::size_t parameter) const;

  void Advance(float seconds) override;
  void StartMachine();
  bool TakeTransition(bool atEnd);
  void ChangeState(std::size_t state, const AnimatorController::Transition* by);
  bool CallBehaviours(void (StateBehaviour::*operation)(Animator&, const StateInfo&));

  Ref<AnimatorController> m_controller;
  // The state of one controller, reset when the controller changes.
  struct Machine {
    bool started = false;
    std::vector<double> values;  // the parameters' values; empty until one is set
    std::size_t state = 0;
    int loopCount = 0;                          // how many times the clip has looped
    std::optional<std::size_t> requestedState;  // the state that Play asked for
    NameHash transition = 0;                    // name of the last transition
    // Copies of the controller's behaviours, each with its state; no state: for all of them.
    std::vector<std::pair<std::optional<std::size_t>, std::shared_ptr<StateBehaviour>>> behaviours;
  } m_machine;
};

}  // namespace rt
