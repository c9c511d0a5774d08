#include "game/location/location.h"
#include "game/location/location_object.h"
#include "map_test.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/focus.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"
#include "services/social/social.h"
#include "shell/game_starts.h"

using kit::Hands;
using kit::Player;
using rpg::ControlType;

struct TravelByDevice : MapTest, testing::WithParamInterface<Hands> {};
INSTANTIATE_TEST_SUITE_P(, TravelByDevice, testing::Values(Hands::Mouse, Hands::Gamepad), kit::NameOfHands);

TEST_P(TravelByDevice, FirstPressTravelsAndSecondEntersLocation) {
  Yard(kCamp, "on:\n  open level_woods\n");
  Yard(kWoods, "on:\n  open level_c2_big_gate\n");
  Player& player = Play(kPlace, GetParam());
  OpenMap({kDitch, kCamp});
  EXPECT_EQ(player.Read("level_camp/_Button"), "The Camp");
  EXPECT_FALSE(player.Sees("level_woods/_Button"));
  EXPECT_FALSE(player.Sees("To level_woods"));
  Wait(6);
  machine().Picture("start");

  player.Travel(kCamp);
  player.GoThrough("exit");
  EXPECT_TRUE(StandsAt(At(kCamp)));
  EXPECT_TRUE(player.Sees("level_woods/_OpenEffect"));
  EXPECT_FALSE(player.Sees("level_camp/_OpenEffect"));
  EXPECT_TRUE(player.TravelUntilStopped(kWoods));
  Wait(2);
  EXPECT_TRUE(player.onMap()) << "arriving doesn't enter";
  EXPECT_TRUE(StandsAt(At(kWoods)));
  player.Travel(kWoods);
  EXPECT_EQ(player.locationID(), kWoods);
}

TEST_P(TravelByDevice, DoublePressEntersLocationOnArrival) {
  Yard(kCamp);
  Player& player = Play(kPlace, GetParam());
  OpenMap({kCamp, kWoods, kArchive});
  for (std::string_view place : {kArchive, kArchive, kWoods}) player.ChooseOnMap(place);
  Until(
      "the figure to reach the woods", [] { return !map().isTravelling(); }, 20);
  Wait(1);
  ASSERT_TRUE(player.onMap() && StandsAt(At(kWoods))) << "it has chosen these only once";
  for (std::string_view place : {kCamp, kCamp}) player.ChooseOnMap(place);
  EXPECT_TRUE(map().isTravelling());
  Until(
      "the camp to load", [&] { return player.isPlaying() && player.locationID() == kCamp; }, 20);
}

TEST_F(MapTest, LocationCanBeClickedByPictureDotOrName) {
  Play(kPlace, Hands::Mouse);
  OpenMap({kDitch, kCamp});
  Wait(6);
  for (const char* part : {"_Button/Above/Picture", "_ShowObjects", "_Button/_LevelName"}) {
    auto* rect = Marker(kCamp).object().Find(part)->Get<rt::Rect>();
    const rt::SceneObject* hit = rt::Focus::HitAt(rect->screenArea().middle());
    EXPECT_TRUE(hit && hit->GetInParents<rt::Button>() == Marker(kCamp)._Button.get()) << part;
  }
}

TEST_P(TravelByDevice, HeroReachesNextLocationBeforeTurningBack) {
  Player& player = Play(kPlace, GetParam());
  OpenMap({kCamp, kWoods, kArchive, kGate});
  player.ChooseOnMap(kGate);
  player.ChooseOnMap(kCamp);  // where it has set out: nothing
  player.ChooseOnMap(kDitch);
  float nearestToWoods = INFINITY, nearestToGate = INFINITY, maxStep = 0;
  for (rt::Vec3 before = figure(); map().isTravelling(); before = figure()) {
    Frames();
    nearestToWoods = std::min(nearestToWoods, Distance(figure(), At(kWoods)));
    nearestToGate = std::min(nearestToGate, Distance(figure(), At(kGate)));
    maxStep = std::max(maxStep, Distance(figure(), before));
  }
  EXPECT_LT(nearestToWoods, 1);
  EXPECT_GT(nearestToGate, 400);
  EXPECT_LT(maxStep, 15);
  EXPECT_TRUE(StandsAt(At(kDitch)));
  EXPECT_LT(map().figure().transform().right().x, 0) << "it faces west";
}

TEST_F(MapTest, TravelPausesWhileWindowIsInactive) {
  Player& player = Play(kPlace);
  OpenMap({kCamp, kWoods});
  player.ChooseOnMap(kWoods);
  Wait(0.5f);
  rt::World::current().Pause(true);
  Frames(2);
  const rt::Vec3 left = figure();
  Wait(10);
  EXPECT_LT(Distance(figure(), left), 1);
  rt::World::current().Pause(false);
  player.Tap(ControlType::Cancel);
  Until(
      "the figure to reach the woods", [] { return StandsAt(At(kWoods)); }, 20);
}

TEST_P(TravelByDevice, HeroTravelsByShipAfterStoryEnds) {
  Player& player = Play(kPlace, GetParam());
  for (auto name : {"has_ship", "kill_final_boss", "goblin_boss_kill"})
    variables().SetGlobalQuestVariable(name, "true");
  Chances(1, 1);
  OpenMap({kCamp, kWoods, kArchive, kGate, kInn, kGraveyard, "level_c2_bandits_camp", "level_c3_swamp_lord",
           "level_c3_bandits_camp", "level_c3_labyrinth", "level_gloamfen_04", "level_gloamfen_06", "level_gloamfen_07",
           "coming_soon"});
  EXPECT_FALSE(level()._Darkness->object().activeSelf() || level()._DarknessOut->object().activeSelf());
  EXPECT_TRUE(player.Sees("_Ship") && !player.Sees("_Hero"));

  const char* reeds = "level_gloamfen_01";  // opened by the goblin's end
  EXPECT_TRUE(App::social()->IsAchievementComplete("openGloamfen"));
  player.ChooseOnMap(reeds);
  Wait(2);
  machine().Picture("end");
  const rt::Vec3 sailed = figure() - At(kCamp);
  EXPECT_NEAR(sailed.Length(), 2 * rpg::GlobalParams::wordlMap().shipSpeed, 80);
  EXPECT_LT(DegreesBetween(sailed, At(reeds) - At(kCamp)), 0.1f);
  player.ChooseOnMap(kCamp);  // a ship can put back
  Until("the ship to return", [] { return StandsAt(At(kCamp)); });
  EXPECT_TRUE(player.TravelUntilStopped(kGate)) << "no road event stops it";
  player.Travel("coming_soon");
  EXPECT_EQ(App::state(), App::State::NonGameScene);
}

TEST_P(TravelByDevice, PlayerWhoQuitsOnMapResumesThere) {
  Yard(kWoods);
  Player& player = Play(kPlace, GetParam());
  OpenMap({kCamp, kWoods});
  player.Travel(kWoods);
  player.GoThrough("exit");
  Wait(0.3f);
  if (GetParam() == Hands::Mouse) machine().mouse().Click(level()._MapHUD->_ButtonPause->rect().screenArea().middle());
  else player.Tap(ControlType::Pause);
  Frames(3);
  ASSERT_TRUE(level()._MapHUD->paused());
  machine().Picture("pause");
  player.Tap(ControlType::Cancel);
  EXPECT_FALSE(level()._MapHUD->paused());
  Frames(3);
  player.Tap(ControlType::Pause);
  player.Press("_PauseWindow/Exit");
  UntilShown();
  EXPECT_EQ(App::state(), App::State::MainMenu);

  Restart(machine());
  App::StartSingle(0);
  UntilShown();
  ASSERT_TRUE(player.onMap());
  EXPECT_TRUE(StandsAt(At(kWoods)));

  EXPECT_TRUE(player.TravelUntilStopped(kCamp));
  Restart(machine());  // as by closing the window
  App::StartSingle(0);
  UntilShown();
  EXPECT_TRUE(StandsAt(At(kCamp)));
  player.Travel(kWoods);
  player.GoThrough("exit");
  EXPECT_TRUE(StandsAt(At(kWoods)));
}

TEST_F(MapTest, GameQuitDuringLoadingResumesAtDestination) {
  Place(R"("rows": ["#########", "#@.....w#", "#########"], "legend": {"w": {"spawn": "spawn_wolf"}})",
        "there:\n  wait arrived\n  set seen = true\n", kWoods);
  Player& player = Play(kPlace);
  OpenMap({kCamp, kWoods});
  App::LoadLevel(kWoods);
  Frames(40);
  ASSERT_FALSE(player.isPlaying());

  auto continues = [&] {
    Restart(machine());
    App::StartSingle(0);
    UntilShown();
    Frames(5);
    EXPECT_EQ(variables().GetGlobalQuestVariable("seen"), "true");
    return std::ranges::count_if(App::game()->location()->GetAllLocationObjects(),
                                 [](auto* object) { return object->gameItem()->itemID() == "enemy_wolf"; });
  };
  const auto wolves = continues();
  EXPECT_GT(wolves, 0);
  EXPECT_EQ(continues(), wolves) << "once";
}

TEST_F(MapTest, StoryEndingPlaysDespiteOpenTask) {
  Yard(kWoods, "errand:\n  quest\n    task \"Count the trees\": var counted = true\n");
  Player& player = Play(kWoods);
  Wait(1);
  variables().SetGlobalQuestVariable("on_story_complete", "true");
  player.GoThrough("exit");
  auto scene = [] { return rt::World::current().activeScene().name(); };
  EXPECT_EQ(scene(), "final1");
  EXPECT_EQ(App::game()->currentLocationID(), "level_c3_bandits_camp");

  for (const char* next : {"final1", "level_c3_bandits_camp"}) {  // it was closed on the first, and seen on the second
    Restart(machine());
    player.Press("_Single/Slot0");
    UntilShown();
    EXPECT_EQ(scene(), next);
    if (player.Sees("_SkipButton")) player.Press("_SkipButton"), UntilShown();
  }
}

TEST_F(MapTest, KeyPressDuringLoadingSkipsNeitherIntroNorEnding) {
  Yard(kWoods);
  Player& player = Launch(Hands::Keyboard);
  auto pressDuringLoading = [&] {
    Until("the scene to load", [] { return App::state() == App::State::NonGameScene; });
    Wait(0.6f);
    player.Tap(ControlType::Submit);
    UntilShown();
    Wait(0.5f);
    return rt::World::current().activeScene().name();
  };
  App::StartSingle(0);
  EXPECT_EQ(pressDuringLoading(), "intro");
  Play(kWoods);
  variables().SetGlobalQuestVariable("on_story_complete", "true");
  App::LoadMap();
  EXPECT_EQ(pressDuringLoading(), "final1");
}

TEST_F(MapTest, KeyPressInPauseMenuDoesNotEnterLocation) {
  Yard(kWoods);
  Player& player = Play(kPlace, Hands::Keyboard);
  OpenMap({kCamp, kWoods});
  player.Tap(ControlType::Pause);
  Frames(3);
  player.Tap(ControlType::Submit);
  Wait(0.5f);
  ASSERT_TRUE(player.onMap() && !player.Sees("_PauseWindow/Continue")) << "the press was for the pause alone";
  player.Travel(kWoods);
  EXPECT_EQ(player.locationID(), kWoods);
}

TEST_F(MapTest, KeyPressBeforeMapIsSeenDoesNotEnterLocation) {
  Player& player = Play(kPlace, Hands::Keyboard);
  OpenMap();
  player.Travel(kDitch);
  for (bool isShown : {false, true}) {
    App::LoadMap();
    Until("the map to load", [] { return App::state() == App::State::Map; });
    if (isShown) UntilShown();
    Frames(5);
    EXPECT_EQ(player.onMap(), isShown);
    player.Tap(ControlType::Submit);
    UntilShown();
    Wait(1);
    EXPECT_TRUE(player.onMap());
  }
  player.Tap(ControlType::Submit);
  UntilShown();
  EXPECT_EQ(player.locationID(), kDitch);
}

TEST_F(MapTest, MapScrollsToEachNewLocationThenBackToHero) {
  const char *mill = "level_c2_bandits_camp", *mire = "level_c3_swamp_lord";
  Yard(kInn);
  Player& player = Play(kPlace, Hands::Gamepad);
  OpenMap({kDitch, kCamp, kWoods, kArchive, kGate, kInn});
  player.Travel(kInn);
  OpenMap({mill, mire, kGraveyard});
  auto across = [](const rt::SceneObject& element) {
    return std::abs(element.transform().position().x - level()._MapScrollRect->viewport().position().x);
  };
  Wait(1.3f);
  EXPECT_LT(across(Marker(kGraveyard).object()), 1) << "the first is held once the map shows";
  machine().Picture("half");
  Wait(1.9f);
  EXPECT_LT(OffCentre(*Marker(mill).mapObject()), 1);
  Wait(2.4f);
  EXPECT_LT(OffCentre(*Marker(mire).mapObject()), 1);
  Wait(2);
  EXPECT_LT(across(map().figure()), 1);

  player.gamepad().RightStick({1, 0});
  Wait(1);
  EXPECT_EQ(level()._MapScrollRect->position().x, 1);
}

TEST_F(MapTest, HeroWhoPassedGateContinuesBehindIt) {
  Yard(kGate);
  Player& player = Play(kGate, Hands::Gamepad);
  for (auto id : {kCamp, kWoods, kGate, kInn}) variables().OpenLevel(id);
  player.GoThrough("exit");
  EXPECT_TRUE(StandsAt(kBehindTheGate));
  EXPECT_EQ(rt::Focus::selected(), Marker(kGate).mapObject());
  EXPECT_TRUE(player.TravelUntilStopped(kInn));
  EXPECT_TRUE(StandsAt(At(kInn)));
}

TEST_F(MapTest, SecondMarkerOfLocationIsReportedAndSkipped) {
  Prepare([] {
    std::string scene;
    rt::Resources::Read("Scenes/level_map.scene.json", scene);
    const std::string_view woods = R"("level": "level_woods")";
    scene.replace(scene.find(woods), woods.size(), R"("level": "level_camp")");
    rt::Resources::AddFile("Scenes/level_map.scene.json", scene);
  });
  Player& player = Play(kPlace);
  OpenMap({kCamp});
  const auto errors = TakeErrors();
  ASSERT_EQ(errors.size(), 1);
  EXPECT_NE(errors[0].find("a second marker of level_camp"), std::string::npos);
  EXPECT_TRUE(StandsAt(At(kCamp)));
  EXPECT_FALSE(player.Sees("level_woods/_Button"));
}
