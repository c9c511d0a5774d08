// The achievements that any place can bring, each won by what a player does. The others are won on the story's walks.

#include "hero_kit.h"
#include "services/social/social.h"

namespace {

using namespace hero_test;
using rpg::ControlType;

struct Deed {
  const char* achievement;
  std::vector<std::string> rows;
  void (*act)(Player& player);
  const char* gift = "weapon_shovel";
  const char* more = "";  // of the plan
};

class EachAchievement : public HeroTest, public testing::WithParamInterface<Deed> {
 protected:
  static int Steps(std::string_view achievement) {
    return int(App::social()->social().GetAchivement(achievement)->currentValue);
  }
};

TEST_P(EachAchievement, ProgressesAfterMatchingAction) {
  const Deed& deed = GetParam();
  const std::string place = Meadow(deed.rows, deed.more);
  AddFile("Locations/" + place + ".script", "chest:\n  wait used c\n  secret\n");
  Player& player = Play(place);
  player.fightsOnTheWay = player.usesPotions = false;
  for (const char* gift : {"weapon_shovel", deed.gift})
    if (!player.Has(gift)) Give(player, gift);
  EXPECT_EQ(Steps(deed.achievement), 0);
  deed.act(player);
  Until(
      "the achievement to advance", [&] { return Steps(deed.achievement) > 0; }, 15);
}

void Fall(Player& player) {
  player.Run({1, 0}, 2);
}

INSTANTIATE_TEST_SUITE_P(
    , EachAchievement,
    testing::Values(Deed{"killWolves",
                         {"@,,,,,,"},
                         [](Player& player) { player.Attack("wolf"); },
                         "weapon_shovel",
                         R"(, "objects": [{"id": "wolf", "item": "enemy_wolf", "position": [11, 0, 3]}])"},
                    Deed{"killExplosion",
                         {"@,,x,,,,,,,,"},
                         [](Player& player) {
                           player.WalkTo("x", 1.5f);
                           player.Tap(ControlType::QuickPanel1);
                           player.Wait(0.5f);
                           player.Tap(ControlType::Action);
                           player.Run({-1, 0}, 1.5f);
                         },
                         "item_bomb"},
                    Deed{"lightTorches", {"@,t,,,,,,,,,"}, [](Player& player) { player.Use("t"); }, "item_torch"},
                    Deed{"findSecrets", {"@,c,,,,,,,,,"}, [](Player& player) { player.Use("c"); }},
                    Deed{"heroDeathFall", {"@,   ", ",,   ", ",,   "}, &Fall},
                    Deed{"heroDeaths", {"@,   ", ",,   ", ",,   "}, &Fall},
                    Deed{"heroDeathDrown",
                         {"@,~~~~", ",,~~~~", ",,~~~~"},
                         [](Player& player) {
                           player.hero().SetHealth(20);
                           player.Run({1, 0}, 2.5f);
                         }},
                    Deed{"heroDeathPoison",
                         {"@,,,,,,,,,,"},
                         [](Player& player) {
                           player.hero().SetHealth(20);
                           player.Tap(ControlType::Inventory);
                           for (const char* path : {"Carried/Slot0", "Use"}) player.Wait(0.2f), player.Press(path);
                         },
                         "item_potion_poison"}),
    [](const auto& row) { return std::string(row.param.achievement); });

}  // namespace
