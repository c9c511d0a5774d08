#include "stage/helpers.h"

#include "level_kit.h"
#include "shell/add_hero_point.h"
#include "shell/app_data.h"
#include "shell/location_texts.h"
#include "shell/on_ui_type.h"
#include "stage/impulse_simulator.h"
#include "ui/framework/game_helpers.h"

namespace level_test {

TEST(Helpers, FirstMatchingRuleSelectsLocationPicture) {
  const std::pair<const char*, const char*> pictures[] = {
      {"level_c2_tavern_out", "TavernOut"},
      {"level_c3_swamp_lord_dungeon", "SwampLord"},
      {"level_gloamfen_04_dungeon1", "Dungeon"},
      {"level_gloamfen_02_dungeon", "GloamfenDungeon"},
      {"level_gloamfen_02_interior", "Interior"},
      {"level_gloamfen_02", "Gloamfen"},
      {"level_survival_halloween", "SurvivalHalloween"},
      {"level_c2_mill_dungeon", "Dungeon"},
      {"level_c2_big_gate", "Forest"},
      {"level_c2_mill", "Forest2"},
      {"level_c3_mire", "Forest3"},
      {"", "Forest"},
  };
  for (auto [id, picture] : pictures) EXPECT_EQ(GameHelpers::GetLocationImage(id), picture) << id;
}

TEST(Helpers, GamepadIsRecognisedByWordInItsName) {
  const std::pair<const char*, const char*> pads[] = {
      {"", "XBox"}, {"DUALSHOCK 4", "PS4"}, {"ProController", "SwitchPro"}, {"Pro Controller", "XBox"}};
  for (auto [name, map] : pads) EXPECT_EQ(GameHelpers::GetGamepadMapName(name), std::string("GamepadMap_") + map);
}

TEST(Helpers, KnockbackDistanceDoesNotDependOnFrameRate) {
  for (float step : {0.013f, 0.3f, 5.0f}) {
    ImpulseSimulator push(2, 4, rt::kForward);
    float way = 0, time = 0;
    for (; !push.finished(); time += step) way += push.Simulate(step).z;
    EXPECT_NEAR(way, 2, 1e-4f);
    EXPECT_TRUE(time >= 0.999f && time < 1 + step) << time;
  }
  EXPECT_EQ(ImpulseSimulator(0, 4, rt::kForward).Simulate(1), Vec3());
}

TEST_F(LevelTest, NewHeroAppearsOnFreeGroundBesideFirstHero) {
  Player& player = PlayOnline(Meadow({",,,~", ",@,~", ",,,~"}), 1)[0][0];
  auto offset = [&](Vec3 first) {
    location().SetObjectState_Transform(player.heroID(), game::Position(first), {});
    return Helpers::To3D(Helpers::To2D(GameHelpers::FindAddHeroPoint().position.asVector() - first));
  };
  App::data().isCouch = true;
  EXPECT_LT(rt::Distance(offset({5, 0, 5}), {0, 0, 0.6f}), 0.01f);
  const Vec3 atTheBank{5, 0, 7.6f};
  EXPECT_TRUE(IsGround(atTheBank + offset(atTheBank)) && offset(atTheBank).x > 0.3f) << offset(atTheBank).z;
  EXPECT_NEAR(offset({90, 0, 90}).Length(), 0.6f, 0.01f);
  location().SetObjectState_Transform(player.heroID(), game::Position(5, 0, 5), {});
  App::data().isCouch = false;
  EXPECT_LT(rt::Distance(GameHelpers::FindAddHeroPoint().position.asVector(), {6, 0, 5}), 0.01f) << "online";
  EXPECT_LT(offset({7.5f, 0, 5}).x, 0) << "not in the swamp to the east";

  EXPECT_EQ(GameHelpers::GetHeroDialogIconPath(player.heroID()), "UI/Icons/hero1");
  EXPECT_EQ(GameHelpers::GetHeroDialogIconPath("a stranger"), "");
  EXPECT_EQ(TakeErrors().size(), 1u);
}

TEST_F(LevelTest, CouchHeroAppearsAshoreWhereWadingHeroCanGo) {
  Player& player = PlayOnline(Meadow({",@,~~~~#,,"}), 1)[0][0];
  App::data().isCouch = true;
  auto placeFor = [&](float wadingAt) {
    location().SetObjectState_Transform(player.heroID(), game::Position(wadingAt, 0, 3), {});
    return GameHelpers::FindAddHeroPoint().position.x;
  };
  EXPECT_LT(placeFor(9.5f), 8);
  EXPECT_LT(placeFor(15), 16) << "not on the nearer grass behind the bank";
}

}  // namespace level_test
