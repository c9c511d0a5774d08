#include "world/interaction/stove.h"

#include "engine/effects/auto_effect.h"
#include "foundation/game_time.h"
#include "game/events/custom.h"
#include "game/events/things.h"
#include "stage/targets/trigger_game_object_detector.h"
#include "world/interaction/train.h"
#include "world/late_guests.h"

RT_DESCRIBE(rpg::gameobject::Stove) {
  RT_EDITOR(_FuelConsumptionPerSecond, _LandingPoint, _FlySpeed, _FuelDetector, _FuelEffect);
}

namespace rpg::gameobject {

namespace TQEvents = game::TQEvents;

void Stove::Init() {
  HIO_StateMachine::Init();
  if (!_LandingPoint) _LandingPoint = &transform();
  if (_FlySpeed <= 0) LogMistake(ItemFlight::kNoSpeedError);
  RepeatForLateGuests(this, [this] { TQEvents::SendM2A_SMStateSet(loid(), currentState()); });
}

// Any peer may send the item's loid, so check that it is firewood: a puzzle's box must not burn.
void Stove::AddItem(HIO_PlatformItem* item) {
  if (item && item->isFirewood() && _LandingPoint) m_items.Add(*item, _LandingPoint->position(), _FlySpeed);
}

void Stove::OnGameEvent(const game::IEvent& e) {
  HIO_StateMachine::OnGameEvent(e);
  if (ev::StoveGetFuel::Is(e)) AutoEffect::CreateParented(_FuelEffect, &transform());
  if (ev::StoveAddFuel::Is(e)) AddItem(GetByLOID<HIO_PlatformItem>(ev::StoveAddFuel(e)->param));
}

void Stove::OnUpdate() {
  if (!initialized()) return;
  for (HIO_PlatformItem* firewood : FuelFlights::FirewoodDroppedIn(_FuelDetector.get())) {
    AddItem(firewood);
    if (!isMaster())
      TQEvents::SendA2A_CustomEvent(loid(),
                                    TQEvents::CustomEventStringParams{{ev::StoveAddFuel::kName}, firewood->loid()});
  }

  float dt = vald::GameTime::gameDeltaTime();
  for (HIO_PlatformItem* firewood : m_items.Advance(dt, _LandingPoint->position()))
    if (isMaster()) OnGetFuel(*firewood);

  // While other players load, time stands still and no event is handled: "off" would be sent in every frame.
  if (!isMaster() || dt <= 0) return;
  m_fuel = std::max(m_fuel - dt * _FuelConsumptionPerSecond, 0.0f);
  if (m_fuel == 0 && currentState() != "off") TQEvents::SendM2A_SMStateSet(loid(), "off");
}

void Stove::OnGetFuel(HIO_PlatformItem& firewood) {
  if (m_fuel <= 0) TQEvents::SendM2A_SMStateSet(loid(), "on");
  m_fuel += 1;
  FuelFlights::Burn(firewood);
  TQEvents::SendA2A_CustomEvent(loid(), ev::StoveGetFuel::kName);
}

bool AcceptsFirewood(const GameItemObject& gio) {
  return dynamic_cast<const Stove*>(&gio) || dynamic_cast<const Train*>(&gio);
}

}  // namespace rpg::gameobject
