#pragma once

#include "world/interaction/hio_state_machine.h"
#include "world/interaction/item_flight.h"

namespace rpg::gameobject {

// Pulls in firewood that is dropped near it, and is in the state "on" while the fuel lasts. Fuel isn't saved.
class Stove : public HIO_StateMachine {
  RT_CLASS(Stove, HIO_StateMachine)
 public:
  float _FuelConsumptionPerSecond = 0;  // pieces of firewood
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

  float m_fuel = 0;  // pieces of firewood; only set on the master
  FuelFlights m_items;
};

// True for a stove or a train: heroes nearby throw firewood to these.
bool AcceptsFirewood(const GameItemObject& gio);

}  // namespace rpg::gameobject
