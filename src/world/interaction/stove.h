#pragma once

#include "world/interaction/hio_state_machine.h"
#include "world/interaction/item_flight.h"

namespace rpg::gameobject {

// Pulls in the firewood that is dropped near it, and is "on" while that lasts. Its fire is not saved.
class Stove : public HIO_StateMachine {
  RT_CLASS(Stove, HIO_StateMachine)
 public:
  float _FuelConsumptionPerSecond = 0;  // pieces
  rt::Ref<rt::Transform> _LandingPoint;
  float _FlySpeed = 0;
  rt::Ref<TriggerGameObjectDetector> _FuelDetector;
  rt::Ref<AutoEffect> _FuelEffect;

  void AddItem(HIO_PlatformItem* item);
  void OnUpdate() override;

 protected:
  void Init() override;
  void OnGameEvent(const game::IEvent& e) override;

 private:
  void OnGetFuel(HIO_PlatformItem& firewood);

  float m_fuel = 0;  // only the master knows
  FuelFlights m_items;
};

// A stove or an engine: firewood is thrown to it, from nearby.
bool TakesFirewood(const GameItemObject& gio);

}  // namespace rpg::gameobject
