#pragma once

#include "data/game_item_manager.h"
#include "foundation/record_json.h"
#include "game/events/all_events.h"
#include "game/location/location.h"
#include "kit/kit.h"

namespace location_test {

using namespace rpg::location;
using rpg::game::DamageType;
using rpg::game::Position;
namespace TQEvents = rpg::game::TQEvents;
using rpg::game::Transformation;
using Lines = std::vector<std::string>;

inline std::shared_ptr<rpg::gameitem::GameItem> Make(std::string_view itemID) {
  return rpg::gameitem::GameItemManager::CreateGameItem(itemID);
}

// JSON in which ' stands for a quote, and <Class> for the tag of a behaviour.
std::string Json(std::string text);

// Small tables with "inter_<kind>" for every kind, and an empty location. What is sent goes straight to the bus.
class LocationTest : public kit::PeerTest {
 protected:
  LocationTest();

  // A location of these objects, with a saved state or without.
  void Load(std::string objects, std::string state = "");
  std::shared_ptr<Location> Record() const { return vald::FromJSON<Location>(m_record); }
  std::string Saved(std::span<const std::string> excludedHeroes = {}) const;
  void Reload();  // through the text of its state

  // An object at (1, 0, 2), added in play.
  template <class T>
  T& Add(std::string_view itemID, std::string_view loid = "it", ILocationObjectParams* params = nullptr) {
    location->AddRuntimeObject(Make(itemID), Transformation({1, 0, 2}), params, loid);
    return *rt::Ref<T>(location->GetBehavior<T>(loid));
  }

  // Delivers all, and gives what has been sent since the last call.
  Lines Sent();
  void Wait(float seconds);  // on the game's clock

  std::shared_ptr<Location> location;

 private:
  std::string m_record;
  Lines m_sent;
};

}  // namespace location_test
