/*
 * Runs places that hurt whoever is inside. Hazard::Init takes the attack values from an enemy item
 * and, on the master, fills the target list from the detector; the subclasses call ProcessTargets
 * in their updates to send the hits. Trap adds two states: the master's SetState changes the state
 * and sends it, while OnGameEvent applies a received state without sending it again.
 */
#include "world/hazards/hazards.h"

#include "data/plain_items.h"
#include "engine/components/trigger_actions.h"
#include "foundation/game_time.h"
#include "foundation/log.h"
#include "foundation/random.h"
#include "game/events/custom.h"
#include "game/events/game_events.h"
#include "game/events/tq_event_names.h"
#include "shell/app.h"
#include "stage/helpers.h"
#include "stage/targets/damage.h"

RT_DESCRIBE(rpg::gameobject::Hazard) {
  RT_EDITOR(_TargetDetector, _DamageType);
  RT_CALL(ResetTargetTimers);
}

RT_DESCRIBE(rpg::gameobject::DamageArea) {}

RT_DESCRIBE(rpg::gameobject::Trap) {
  RT_EDITOR(_Mode, _Trigger, _On, _Off);
  RT_CALL(SwitchTrapOn);
}

namespace rpg::gameobject {

namespace TQEvents = game::TQEvents;
using GameHelpers::GetSceneTarget;
using vald::GameTime;

void Hazard::Init() {
  // An item of another type leaves m_enemy null. Then hasAuthority is false, and the updates do
  // nothing.
  m_enemy = std::dynamic_pointer_cast<gameitem::Enemy>(gameItem());
  if (!m_enemy || !_TargetDetector)
    return vald::LOG::ErrorF("Hazard {0}: it needs an enemy for its item, and a _TargetDetector", loid());
  if (!isMaster()) return;
  _TargetDetector->onEnterActions.Add(
      this, [this](rt::Collider& other) { m_targets.Enter(GetSceneTarget(other), attackInterval()); });
  _TargetDetector->onExitActions.Add(this, [this](rt::Collider& other) { m_targets.Exit(GetSceneTarget(other)); });
}

void Hazard::OnDeactivated() {
  GameItemObject::OnDeactivated();
  m_targets.Clear();
}

bool Hazard::hasAuthority() const {
  return m_enemy && App::isMaster();
}

float Hazard::attackInterval() const {
  return m_enemy ? m_enemy->attackInterval() : 0;
}

void Hazard::ResetTargetTimers() {
  m_targets.SetTimes(attackInterval());
}

// Call this only with hasAuthority, because the hit reads m_enemy without a test.
void Hazard::ProcessTargets(float dt, float restart) {
  auto hit = [&](const SceneTarget& target) {
    SendHit(loid(), target.loid(), m_enemy->damage(), _DamageType,
            Helpers::GetDir3(transform().position(), target.GetPosition()) * m_enemy->pushBack());
  };
  m_targets.HitDueTargets(dt, attackInterval(), hit, restart);
}

void DamageArea::OnUpdate() {
  if (hasAuthority()) ProcessTargets(GameTime::gameDeltaTime(), 0);
}

// --- Trap

void Trap::Init() {
  Hazard::Init();
  // The random start keeps traps with the same interval from rising together. Each peer draws its
  // own number, but only the master's clock is used.
  if (_Mode == Mode::Random) m_stateTime = vald::math::Random::Default.Next(attackInterval());
  if (_Mode == Mode::Trigger && isMaster() && _Trigger)
    _Trigger->onEnterActions.Add(this, [this](rt::Collider&) { SetState(State::Up); });
}

bool Trap::IsInTrap(std::string_view loid) const {
  auto* target = GetTarget(loid);
  return target && target->inTrigger;
}

void Trap::SwitchTrapOn() {
  // This only sends the event; the trap rises when OnGameEvent receives it.
  if (_Mode == Mode::Manual) TQEvents::SendA2A_CustomEvent(loid(), ON_EVENT);
}

void Trap::OnGameEvent(const game::IEvent& e) {
  // Only manual traps react to custom events, which every peer may send.
  if (e.eventType() == game::TQEventType::A2A_CustomEvent && _Mode != Mode::Manual) return;
  if (ev::TrapOn::Is(e)) DoSetState(State::Up);
  else if (ev::TrapOff::Is(e)) DoSetState(State::Down);
  else Hazard::OnGameEvent(e);
}

void Trap::OnUpdate() {
  // As a restart value this is so far below zero that adding frame times never brings a timer back
  // to the interval. A target is therefore hit once, until ResetTargetTimers runs at the next
  // rise.
  constexpr float kOncePerRise = std::numeric_limits<float>::lowest();
  if (!hasAuthority()) return;
  float dt = GameTime::gameDeltaTime();
  // ProcessTargets also does this, but it runs only while the trap is up.
  m_targets.RemoveGone();
  m_stateTime += dt;
  bool due = m_stateTime >= attackInterval();
  if (m_state == State::Down) {
    if (due && (_Mode == Mode::Random || _Mode == Mode::Synchro)) SetState(State::Up);
  } else if (due) {
    // With an interval of 2 seconds the trap falls at the first update that reaches 2, and that
    // update deals no hits.
    SetState(State::Down);
  } else {
    ProcessTargets(dt, kOncePerRise);
  }
}

void Trap::SetState(State state) {
  DoSetState(state);
  TQEvents::SendM2O_CustomEvent(loid(), state == State::Up ? +ON_EVENT : +OFF_EVENT);
}

void Trap::DoSetState(State state) {
  // A repeated state doesn't restart the clock, so somebody who enters the trigger while the trap
  // is up doesn't prolong its stay.
  if (state == m_state) return;
  // Makes the targets that are already inside due at once, including those hit during the last
  // rise.
  if (state == State::Up) ResetTargetTimers();
  (state == State::Up ? _On : _Off).Invoke();
  m_stateTime = 0;
  m_state = state;
}

}  // namespace rpg::gameobject
