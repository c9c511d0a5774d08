#include <set>

#include "game/location/interactable.h"
#include "game/location/location.h"
#include "game/location/location_object.h"
#include "visit.h"

namespace story {
namespace {

void FetchTheHammer(Party& party) {
  Player& player = party.leader();
  auto chests = App::game()->location()->GetAllLocationObjects();
  auto keyChest = std::ranges::find_if(chests, [](auto* object) { return object->loid().ends_with(":key"); });
  ASSERT_NE(keyChest, chests.end());
  for (const std::string& thing :
       {(*keyChest)->loid(), player.Nearest("inter_archive_door"), std::string("hammer_chest")}) {
    const bool isUsed = App::game()->location()->GetBehavior<rpg::location::Interactable>(thing)->interacted();
    player.WalkTo(thing, 2.5f);
    party.Gather();  // on a second try, also what was left beside the chest
    if (isUsed) continue;
    player.Use(thing);
    party.Wait(2);
    EXPECT_EQ(player.Has("item_quest_archive_key"), int(thing.ends_with(":key"))) << "it flies to the hero";
    player.PickUpAll(4);
    party.WorstMoment();  // with a key to a door that only this dungeon has
  }
  EXPECT_EQ(player.Has("item_quest_smithhammer"), 1);
  party.GoThrough("exit");
  EXPECT_EQ(party.StepsTo("completeDungeons"), 1);
}

}  // namespace

const Visit kArchive{"level_random_dungeon",
                     {.level = 3, .items = {{"shield_01"}, {"hat_hood"}, {"item_potion_heal", 3}}},
                     FetchTheHammer};

using BuriedArchive = Party;
VISIT_TESTS(BuriedArchive, kArchive)

TEST_F(BuriedArchive, StaysUnchangedAfterTripToCamp) {
  Visit visit = kArchive;
  visit.outfit.open = {kWoods.place};
  visit.outfit.items.push_back({"item_torch", 3});  // for the braziers in the woods
  Player& player = Arrive(visit);
  const std::string foe = player.Nearest("enemy_skeleton"), barrel = player.Nearest("hp_barrel");
  for (const std::string& victim : {barrel, foe}) player.Attack(victim);
  Gather();
  auto layout = [] {
    std::set<std::string> loids;
    for (auto* object : App::game()->location()->GetAllLocationObjects())
      if (object->gameItem() && object->gameItem()->itemID().starts_with("inter_")) loids.insert(object->loid());
    return loids;
  };
  const auto before = layout();

  for (bool isThroughWoods : {false, true}) {
    player.Tap(ControlType::Pause);
    player.Press("_GoCamp");
    UntilShown();
    ASSERT_EQ(player.locationID(), "level_camp");
    player.GoThrough("exit");
    player.Travel(isThroughWoods ? kWoods.place : kArchive.place);
    if (isThroughWoods) PlayThrough(kWoods);
    EXPECT_EQ(layout(), before) << isThroughWoods;
    EXPECT_FALSE(player.Alive(foe) || player.Alive(barrel)) << isThroughWoods;
  }
}

}  // namespace story
