#pragma once

#include "runtime/scene/actions.h"
#include "stage/game_item_object.h"
#include "world/effects/timed_targets.h"

namespace vald::engine {
class TriggerActions;
}
namespace rpg::gameitem {
class Enemy;
}

namespace rpg::gameobject {

// A place that does damage. Its item is a row of the enemies' table, which gives the damage, knockback and attack
// interval. Only the master deals hits.
class Hazard : public GameItemObject {
  RT_CLASS(Hazard, GameItemObject)
 public:
  rt::Ref<vald::engine::TriggerActions> _TargetDetector;
  game::DamageType _DamageType = game::DamageType::HitNotBlockable;

  const TimedTargets::Target* GetTarget(std::string_view loid) const { return m_targets.Find(loid); }
  void ResetTargetTimers();  // everything inside is hit at the next update

  bool mayHaveView() const final { return false; }

 protected:
  void Init() override;
  void OnDeactivated() override;
  bool hasAuthority() const;  // true on the master, once it is set up
  float attackInterval() const;
  void ProcessTargets(float dt, float restart);

  TimedTargets m_targets;

 private:
  std::shared_ptr<gameitem::Enemy> m_enemy;
};

// Hits everything inside once in each attack interval.
class DamageArea : public Hazard {
  RT_CLASS(DamageArea, Hazard)
 public:
  void OnUpdate() override;
};

// Stays up for one attack interval, and hits each target once in that time.
class Trap : public Hazard {
  RT_CLASS(Trap, Hazard)
 public:
  // What raises the trap. Random and Synchro: a timer, with a random start or in step with the other traps; Trigger:
  // somebody enters `_Trigger`; Event: an event from elsewhere; Manual: SwitchTrapOn.
  enum class Mode { Random, Synchro, Trigger, Event, Manual };
  RT_NESTED_ENUM(Mode, Random, Synchro, Trigger, Event, Manual)
  enum class State { Up, Down };
  static constexpr char ON_EVENT[] = "trap_on", OFF_EVENT[] = "trap_off";

  Mode _Mode = Mode::Random;
  rt::Ref<vald::engine::TriggerActions> _Trigger;
  rt::Actions _On, _Off;

  State state() const { return m_state; }
  bool IsInTrap(std::string_view loid) const;
  void SwitchTrapOn();

  void OnUpdate() override;

 private:
  void Init() override;
  void OnGameEvent(const game::IEvent& e) override;
  void SetState(State state);  // sets the state, and sends it to the other peers
  void DoSetState(State state);

  State m_state = State::Down;
  float m_stateTime = 0;
};

}  // namespace rpg::gameobject
