#include "game/hero/new_heroes.h"
#include "map_test.h"

using kit::Hands;
using kit::Player;
using Names = std::vector<std::string>;

struct RoadEventByDevice : MapTest, testing::WithParamInterface<Hands> {};
INSTANTIATE_TEST_SUITE_P(, RoadEventByDevice, testing::Values(Hands::Mouse, Hands::Gamepad), kit::NameOfHands);

TEST_P(RoadEventByDevice, TravelContinuesWhereWolvesInterruptedIt) {
  Player& player = Play(kPlace, GetParam());
  rpg::GameHelpers::GiveStartItemsToHero(player.hero(), false);
  player.hero().AddExperience(150);
  Chances(1, 0);
  OpenMap({kCamp, kWoods});
  EXPECT_FALSE(player.TravelUntilStopped(kWoods));
  EXPECT_TRUE(StandsAt(kThicket));
  Wait(0.6f);
  machine().Picture("encounter");
  player.Tap(rpg::ControlType::Submit);
  EXPECT_FALSE(map().isTravelling());
  Until("the encounter to load", [&] { return player.isPlaying(); });
  EXPECT_EQ(player.locationID(), kWolves);

  player.WalkTo("exit", 9);
  machine().Picture("wolves");
  player.Fight(30);
  EXPECT_EQ(player.Nearest("enemy_wolf"), "");
  player.GoThrough("exit");
  EXPECT_TRUE(StandsAt(kThicket));
  EXPECT_TRUE(player.TravelUntilStopped(kWoods));
  EXPECT_TRUE(StandsAt(At(kWoods)));
}

TEST_F(MapTest, EncounterWaitsWhileGameIsPaused) {
  Player& player = Play(kPlace);
  rpg::GameHelpers::GiveStartItemsToHero(player.hero(), false);
  player.hero().AddExperience(150);
  Chances(1, 0);
  OpenMap({kCamp, kWoods});
  EXPECT_FALSE(player.TravelUntilStopped(kWoods));
  for (bool leavesWindow : {false, true}) {
    if (leavesWindow) rt::World::current().Pause(true), rt::World::current().Pause(false);
    else player.Tap(rpg::ControlType::Pause);
    Wait(4);
    ASSERT_TRUE(player.onMap() && player.Sees("_EncounterUI"));
    machine().Picture("paused");
    player.Tap(rpg::ControlType::Pause);
    Wait(0.2f);
  }
  Until("the encounter to load", [&] { return player.isPlaying(); });
  EXPECT_EQ(player.locationID(), kWolves);
}

TEST_P(RoadEventByDevice, TreasureStaysOnMapUntilPlayerVisitsIt) {
  Yard(kWoods), Yard(kGate);
  Player& player = Play(kWoods, GetParam());
  Chances(0, 1);
  OpenMap({kCamp, kWoods, kGate});
  RoadPoint("Ruts")._PointType = rpg::MapRoadPoint::PointType::Treasure;
  EXPECT_FALSE(player.TravelUntilStopped(kGate));
  EXPECT_TRUE(StandsAt(kRuts));
  EXPECT_EQ(player.Read("Find/_Button"), "Lost Cart");
  machine().Picture("found");

  player.Travel(kGate);
  OpenMap();
  EXPECT_TRUE(player.TravelUntilStopped(kWoods)) << "it is found only once";
  player.Travel(kCart);
  machine().Picture("cart");
  player.WalkTo("treasure", 0.6f);
  player.Wait(1);
  player.Tap(rpg::ControlType::Dig);
  player.Wait(2);
  player.PickUpAll();
  EXPECT_EQ(player.Has("item_map_lost"), 1);
  EXPECT_EQ(variables().GetLevelFoundSecrets(kCart), 1);
  player.GoThrough("exit");

  EXPECT_TRUE(StandsAt(kRuts));
  EXPECT_FALSE(player.Sees("Find/_Button"));
  EXPECT_EQ(map().mapParams().playedTreasure, Names{kCart});
  EXPECT_EQ(map().mapParams().roadEvents->levelsToNextEvent, 0) << "only the gate has counted";
  EXPECT_TRUE(player.TravelUntilStopped(kCamp));
}

TEST_F(MapTest, TravelReachesDestinationDespiteRoadEvents) {
  Yard(kGate);
  Player& player = Play(kPlace);
  rpg::GameHelpers::GiveStartItemsToHero(player.hero(), false);
  player.hero().AddExperience(150);
  Chances(1, 1);
  OpenMap({kCamp, kWoods, kGate});
  player.Travel(kGate);
  EXPECT_EQ(player.locationID(), kGate);
  EXPECT_TRUE(variables().IsLevelCompleted(kWolves));
}

TEST_F(MapTest, HeroChangesDestinationOnMapWithoutJumping) {
  Yard(kWoods);
  Player& player = Play(kWoods, Hands::Gamepad);
  rpg::ui::MapParams saved;
  saved.roadLevels = {{2, kWoods, kGate, kCart}, {7, kWoods, "level_gone", kCart}};
  App::CurrentSave_SaveCustomData("world_map", saved);
  OpenMap({kWoods, kGate, kArchive});
  player.ChooseOnMap(kCart);
  player.ChooseOnMap(kArchive);
  float nearestToCart = INFINITY;
  for (rt::Vec3 before = figure(); map().isTravelling(); before = figure()) {
    Frames();
    ASSERT_LT(Distance(figure(), before), 15);
    nearestToCart = std::min(nearestToCart, Distance(figure(), kRuts));
  }
  EXPECT_LT(nearestToCart, 1);
  EXPECT_TRUE(StandsAt(At(kArchive)));
}

TEST_F(MapTest, RoadEncounterStartsOnlyIfItsRulesAllow) {
  const std::string a = "level_road_encounter_a", b = "level_road_encounter_b", c2 = "level_c2_road_encounter_c";
  using Point = rpg::MapRoadPoint;
  using Record = rpg::ui::MapParams;
  struct Case {
    const char* what;
    std::function<void(Record&)> record;
    std::function<void(Point&)> point;
    std::string scene;  // none: the walk goes on
    Names onlyOnce = {};
  };
  auto fresh = [](Record&) {};
  auto justMet = [](Record& r) { r.roadEvents->levelsToNextEvent = 1; };
  const Case cases[] = {
      {"too soon after the last", justMet, [&](Point& p) { p._Scenes = {a}; }, ""},
      {"forced", justMet, [&](Point& p) { p._Scenes = {a}, p._Force = true; }, a},
      {"the one not yet played", [&](Record& r) { r.playedRobbery = {a}; },
       [&](Point& p) {
         p._Scenes = {a, a, a, b};
       },
       b},
      {"again when all are", [&](Record& r) { r.playedRobbery = {a}; }, [&](Point& p) { p._Scenes = {a}; }, a},
      {"once", fresh, [&](Point& p) { p._Scenes = {a}, p._PlayScenesOnce = true; }, a, {a}},
      {"again until it is over",
       [&](Record& r) { r.playedOnlyOnce = {a}; },
       [&](Point& p) { p._Scenes = {a}, p._PlayScenesOnce = true; },
       a,
       {a}},
      {"then never",
       [&](Record& r) { r.playedOnlyOnce = {a}, variables().CompleteLevel(a); },
       [&](Point& p) { p._Scenes = {a}; },
       "",
       {a}},
      {"by level in place of missing ones", fresh,
       [](Point& p) { p._Scenes = {"level_road_encounter_x"}, p._PlayScenesOnce = true; }, b},
      {"by chapter", fresh, [](Point& p) { p._Chapter = rpg::Chapter::Two; }, c2},
      {"no treasure without a marker", fresh,
       [](Point& p) { p._PointType = Point::PointType::Treasure, p._Force = true; }, ""},
      {"no treasure twice", [](Record& r) { r.playedTreasure = {kCart}; },
       [](Point& p) { p._PointType = Point::PointType::Treasure, p._MapLevel = &Marker("Find"); }, ""},
  };
  for (auto& id : {a, b, c2}) Yard(id);
  Player& player = Play(kPlace, Hands::Mouse);
  Chances(1, 1);
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    Record record;
    c.record(record);
    App::CurrentSave_SaveCustomData("world_map", record);
    OpenMap({kCamp, kWoods});
    level()._RoadLevels->_Levels = {{{c2, b, kCart}, 1}, {{a}, 2}};
    c.point(RoadPoint("Thicket"));
    EXPECT_EQ(player.TravelUntilStopped(kWoods), c.scene.empty());
    if (!c.scene.empty()) record.playedRobbery.push_back(c.scene);
    EXPECT_EQ(map().mapParams().playedRobbery, record.playedRobbery);
    EXPECT_EQ(map().mapParams().playedOnlyOnce, c.onlyOnce);
  }
}

TEST_F(MapTest, ThrowingHandlerIsLoggedAndTravelContinues) {
  Player& player = Play(kPlace, Hands::Mouse);
  OpenMap({kCamp, kWoods});
  rpg::MapRoad& road = *RoadPoint("Thicket").object().GetInParents<rpg::MapRoad>();
  road.onUnexpectedPoint.Add(&road, [](rpg::MapRoad&, int point) {
    if (point == 2) throw std::runtime_error("a pothole");
  });
  EXPECT_TRUE(player.TravelUntilStopped(kWoods));
  const auto errors = TakeErrors();
  ASSERT_EQ(errors.size(), 1);
  EXPECT_NE(errors[0].find("To level_woods, point 2"), std::string::npos);
}
