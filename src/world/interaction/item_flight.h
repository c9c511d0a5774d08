#pragma once

#include "world/interaction/hio_carried_item.h"

namespace rpg::gameobject {

class TriggerGameObjectDetector;

// An item's straight way to a landing point, which may itself be moving.
class ItemFlight {
 public:
  static constexpr std::string_view kNoSpeed = "_FlySpeed must be above 0";  // then all flights end at once

  ItemFlight() = default;
  ItemFlight(HIO_PlatformItem& item, rt::Vec3 landing, float speed);  // units a second

  HIO_PlatformItem* item() const { return m_item.get(); }
  float duration() const { return m_duration; }
  float progress() const { return m_time < m_duration ? m_time / m_duration : 1; }

  bool Advance(float dt, rt::Vec3 landing);  // places the item; true: it has arrived

 private:
  rt::Ref<HIO_PlatformItem> m_item;
  rt::Vec3 m_startPos;
  float m_time = 0, m_duration = 0;
};

// The firewood on its way into a stove or an engine.
class FuelFlights {
 public:
  static std::vector<HIO_PlatformItem*> DroppedIn(const TriggerGameObjectDetector* detector);
  static void Burn(HIO_PlatformItem& firewood);  // the master only: it is gone for all

  void Add(HIO_PlatformItem& firewood, rt::Vec3 landing, float speed);  // nothing for one that is on its way
  // Gives what has arrived, and now lies there. What a hero has snatched back is let go.
  std::vector<HIO_PlatformItem*> Advance(float dt, rt::Vec3 landing);

 private:
  std::vector<ItemFlight> m_flights;
};

}  // namespace rpg::gameobject
