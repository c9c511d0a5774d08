#pragma once

#include "world/interaction/hio_carried_item.h"

namespace rpg::gameobject {

class TriggerGameObjectDetector;

// Moves an item in a straight line to a landing point, which may itself be moving.
class ItemFlight {
 public:
  // The error to log for a content mistake. Without a speed, every flight ends at once.
  static constexpr std::string_view kNoSpeedError = "_FlySpeed must be above 0";

  ItemFlight() = default;
  ItemFlight(HIO_PlatformItem& item, rt::Vec3 landing, float speed);  // units a second

  HIO_PlatformItem* item() const { return m_item.get(); }
  float duration() const { return m_duration; }
  float progress() const { return m_time < m_duration ? m_time / m_duration : 1; }

  bool Advance(float dt, rt::Vec3 landing);  // moves the item; true: it has arrived

 private:
  rt::Ref<HIO_PlatformItem> m_item;
  rt::Vec3 m_startPos;
  float m_time = 0, m_duration = 0;
};

// The firewood that is flying into a stove or an engine.
class FuelFlights {
 public:
  static std::vector<HIO_PlatformItem*> FirewoodDroppedIn(const TriggerGameObjectDetector* detector);
  static void Burn(HIO_PlatformItem& firewood);  // call it on the master only: removes the firewood for all peers

  // Does nothing if the firewood is flying already.
  void Add(HIO_PlatformItem& firewood, rt::Vec3 landing, float speed);
  // Returns the firewood that has arrived and now lies there. Drops what a hero has picked up on its way.
  std::vector<HIO_PlatformItem*> Advance(float dt, rt::Vec3 landing);

 private:
  std::vector<ItemFlight> m_flights;
};

}  // namespace rpg::gameobject
