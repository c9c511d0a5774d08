#include "world/interaction/item_flight.h"

#include "game/game.h"
#include "runtime/scene/world.h"
#include "shell/app.h"
#include "stage/targets/trigger_game_object_detector.h"

namespace rpg::gameobject {

using State = HIO_CarriedItem::State;

ItemFlight::ItemFlight(HIO_PlatformItem& item, rt::Vec3 landing, float speed)
    : m_item(&item),
      m_startPos(item.transform().position()),
      m_duration(speed > 0 ? rt::Distance(m_startPos, landing) / speed : 0) {}

bool ItemFlight::Advance(float dt, rt::Vec3 landing) {
  m_time += dt;
  m_item->transform().SetPosition(rt::Lerp(m_startPos, landing, progress()));
  return m_time >= m_duration;
}

// --- FuelFlights

std::vector<HIO_PlatformItem*> FuelFlights::FirewoodDroppedIn(const TriggerGameObjectDetector* detector) {
  std::vector<HIO_PlatformItem*> dropped;
  if (!detector) return dropped;
  for (auto& gio : detector->triggedGameObjects()) {
    auto* item = dynamic_cast<HIO_PlatformItem*>(gio.get());
    if (item && item->isFirewood() && item->state() == State::Dropped) dropped.push_back(item);
  }
  return dropped;
}

void FuelFlights::Burn(HIO_PlatformItem& firewood) {
  App::game()->RemoveFromLocation(firewood.loid());
  rt::Destroy(&firewood.object());
}

void FuelFlights::Add(HIO_PlatformItem& firewood, rt::Vec3 landing, float speed) {
  if (firewood.object().isDestroyed() || std::ranges::count(m_flights, &firewood, &ItemFlight::item) > 0) return;
  m_flights.emplace_back(firewood, landing, speed);
  firewood.OnControlled();
}

std::vector<HIO_PlatformItem*> FuelFlights::Advance(float dt, rt::Vec3 landing) {
  std::vector<HIO_PlatformItem*> arrived;
  for (std::size_t i = m_flights.size(); i-- > 0;) {
    HIO_PlatformItem* item = m_flights[i].item();
    if (item && item->state() != State::Taken) {
      if (!m_flights[i].Advance(dt, landing)) continue;
      item->OnLay();
      arrived.push_back(item);
    }
    std::swap(m_flights[i], m_flights.back());
    m_flights.pop_back();
  }
  return arrived;
}

}  // namespace rpg::gameobject
