#pragma once

#include <map>

#include "data/game_item_manager.h"
#include "game/events/all_events.h"
#include "game/game.h"
#include "game/location/interactable.h"
#include "game/location/location.h"
#include "game/location/targets.h"
#include "kit/play_test.h"
#include "runtime/scene/world.h"
#include "stage/game_item_object.h"
#include "world/effects/timed_targets.h"

namespace dungeons_test {

using namespace rpg;
namespace TQEvents = game::TQEvents;
using game::TQEventType;
using gameobject::GameItemObject;
using kit::Player;
using rt::Vec3;
using Lines = std::vector<std::string>;

// What reads the game does so on the peer that is running.
class LevelTest : public kit::PlayTest {
 protected:
  template <class T>
  static T& The() {
    for (T* found : rt::World::current().All<T>()) return *found;
    throw std::runtime_error("the scene has no " + T::StaticType().name);
  }
  static location::Location& location() { return *App::game()->location(); }

  // The loids of the location objects whose item id begins so, but for dead ones.
  static Lines All(std::string_view itemID) {
    Lines loids;
    for (auto* object : location().GetAllLocationObjects()) {
      auto* enemy = object->behaviorAs<location::Enemy>();
      if (object->gameItem()->itemID().starts_with(itemID) && (!enemy || enemy->alive()))
        loids.push_back(object->loid());
    }
    return loids;
  }
  static int Count(std::string_view itemID) { return int(All(itemID).size()); }

  void Slay(const Lines& loids) {
    for (const std::string& loid : loids) gameobject::SendHit({}, loid, 1e6f, game::DamageType::HitNotBlockable);
    Frames(3);
  }
  // As the camp would send it out: grown, with a weapon and potions at hand.
  void Outfit(Player& player, int level, std::string_view weapon) {
    while (player.hero().level() < level) player.hero().AddExperience(player.hero().GetNextLevelExperience());
    for (auto [itemID, amount] : {std::pair(weapon, 1), {"item_potion_heal", 5}})
      App::game()->PutToBackpack(player.heroID(), gameitem::GameItemManager::CreateGameItem(itemID), amount);
    player.hero().EquipWeapon(0);  // unless it is the first, and so in its hand already
    player.hero().SetQuickPanelItem(0, "item_potion_heal");
    Frames(4);
  }
  static bool Shows(const Player& player, std::string_view window) {
    return player.Sees(window) && !player.Read(window).empty();  // a closed one is there, but empty
  }
  // Takes the error lines so far, which must all have this in them, and says how many they were.
  int Errors(std::string_view part) {
    const Lines errors = TakeErrors();
    for (const std::string& line : errors) EXPECT_NE(line.find(part), line.npos) << line;
    return int(errors.size());
  }
};

}  // namespace dungeons_test
