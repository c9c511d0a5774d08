#include "game/events/fights.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "levels/level_base.h"

#include "characters/creatures/enemy_bt.h"
#include "data/game_item_manager.h"
#include "game/location/markers.h"
#include "level_kit.h"
#include "runtime/nav/nav_ground.h"
#include "runtime/nav/navigation.h"
#include "runtime/physics/collider.h"
#include "runtime/physics/physics.h"
#include "runtime/render/graphics.h"
#include "shell/client_events.h"
#include "shell/game_starts.h"

namespace level_test {

using location::Spawn;

TEST_F(LevelTest, LocationIsRestoredAsItWasLeft) {
  Player& player = PlayArmed(Meadow({",,,,,,,,", ",x,@,c,,", ",,a,,,,b"}, R"("b": {"id": "b", "lies": "item_wood"})"));
  const Vec3 wood = player.PlaceOf("b");
  player.Attack("x");
  player.PickUp("a");
  player.Use("c");
  Wait(2);
  auto* brought = location().AddRuntimeObject(gameitem::GameItemManager::CreateGameItem("hp_barrel"), {3, 0, 7}, {});
  const std::string barrel = brought->loid();
  game::Game::SendGameItemAdded(brought);
  Frames(2);
  const rt::Quat lid = ObjectOf("c").Find("Model/Lid")->transform().localRotation();
  ASSERT_LT((lid * rt::kUp).y, 0);

  LeaveAndReturn();
  Frames(2);
  EXPECT_FALSE(GameItemObject::GetByLOID("x") || GameItemObject::GetByLOID("a"));
  EXPECT_FALSE(world().Find("x") || world().Find("a")) << "nor is a shell of them left in the scene";
  EXPECT_LT(rt::Distance(ObjectOf("c").Find("Model/Lid")->transform().localRotation() * rt::kUp, lid * rt::kUp), 0.01f);
  EXPECT_LT(rt::Distance(ObjectOf(barrel).transform().position(), {3, 0, 7}), 0.01f);
  EXPECT_LT(rt::Distance(ObjectOf("b").transform().position(), wood), 0.01f);
  for (const std::string& made : {barrel, std::string("b")})
    EXPECT_EQ(ObjectOf(made).transform().parent(), level().runtimeObjectsRoot());
  EXPECT_EQ(
      world().All<GameItemObject>(true).size() - ObjectOf(player.heroID()).GetAllInChildren<GameItemObject>().size(),
      location().GetAllLocationObjects().size() - 1)
      << "one scene object for each location object";
  player.PickUp("b");
}

// --- spawn points

class SpawnTest : public LevelTest {
 protected:
  std::string Lair(std::string_view id = kPlace) {
    return Meadow({"wwwwwwwwwwqi", "############", "@,,,,,,,,,,,"}, R"("w": {"spawn": "spawn_wolf"},
      "q": {"id": "q", "spawn": "spawn_wolf", "special": true}, "i": {"id": "i", "spawn": "spawn_wolf", "active": false})",
                  id);
  }
  static std::vector<Spawn*> Points() {
    std::vector<Spawn*> points;
    for (auto* object : location().GetAllLocationObjects())
      if (auto* point = object->behaviorAs<Spawn>()) points.push_back(point);
    return points;
  }
  static int Filled() { return int(std::ranges::count(Points(), true, &Spawn::spawned)); }
  static void SetShare(float share) {
    level()._OverrideSpawns = true;
    level()._Spawns.keys = {{0, share}};
  }
};

TEST_F(SpawnTest, ConfiguredShareOfSpawnPointsIsFilled) {
  Play(Lair());
  const struct {
    float share;
    int before, after;
  } cases[] = {{0.5f, 2, 5}, {0.25f, 0, 3}, {0.5f, 7, 7}, {-1, 0, 0}, {3, 0, 10}, {1, 10, 10}, {NAN, 1, 1}};
  for (auto [share, before, after] : cases) {
    for (int marked = 0; Spawn * point : Points())
      point->spawned = point->spawnType == Spawn::SpawnType::Level && point != location().GetBehavior<Spawn>("i") &&
                       marked++ < before;
    SetShare(share);
    level().Spawn();
    EXPECT_EQ(Filled(), after) << share << " of 10, with " << before;
    EXPECT_FALSE(location().GetBehavior<Spawn>("q")->spawned || location().GetBehavior<Spawn>("i")->spawned);
  }
}

TEST_F(SpawnTest, PartyGetsMoreCreaturesOfItsAverageLevel) {
  auto players = PlayOnCouch(Lair(), 2);
  for (int mean : {2, 4}) {  // 2.5 and 3.5: a half goes to the even number
    for (int goal = mean / 2 + 1; Player * player : players) {
      while (player->hero().level() < goal) player->hero().AddExperience(player->hero().GetNextLevelExperience());
      ++goal;
    }
    for (Spawn* point : Points()) point->spawned = false;
    SetShare(0.5f);
    const std::size_t since = machine().eventCount();
    level().Spawn();
    Frames();
    EXPECT_EQ(machine().Heard(TQEventType::M2M_Spawn, {}, since), 6);
    std::string events = machine().LastEvents(machine().eventCount() - since);
    EXPECT_NE(events.find(fmt::format("heroLevel={}", mean)), events.npos) << events;
  }
}

TEST_F(SpawnTest, CreaturesSpawnInInteriorsAndOnArrivalFromMap) {
  const std::string outside = Lair(), inside = Lair("level_trial_interior");
  Play(outside);
  LeaveAndReturn();
  EXPECT_EQ(Filled(), 0);
  for (int visit = 0; visit < 2; ++visit) {
    for (const std::string& goal : {outside, inside}) {
      App::LoadLevel(goal);
      UntilShown();
    }
    Frames(3);
    EXPECT_EQ(Filled(), 6) << "visit " << visit;
    EXPECT_EQ(world().All<gameobject::Enemy_BT>(true).size(), 6u);
  }
  App::LoadMap();
  UntilShown();
  App::LoadLevel(outside);
  UntilShown();
  EXPECT_EQ(Filled(), 6);
}

// --- the ground

constexpr const char* kWall = R"({"name": "Wall", "layer": "Wall", "rpg.NavMeshSource": {"_Area": "NotWalkable"},
  "BoxCollider": {"_Center": [0, 1, 0], "_Size": [2, 2, 2]}})";

TEST_F(LevelTest, NavMeshUpdatesWhenObjectsAreAddedMovedOrRemoved) {
  AddFile("HPs/hp_barrel.object.json",
          fmt::format(R"({{"rpg.gameobject.GameItemObject": {{}}, "children": [{}]}})", kWall));
  Play(Meadow({",,,,,,,", "@,,,,,,", ",,,,,,,"}));
  auto bakes = [&] {  // that begin in the next second
    int count = 0;
    for (int frame = 0; frame < 30; ++frame) {
      const rt::Ref<rt::NavGround> before = rt::Navigation::ground(0);
      Frames();
      count += before != rt::Navigation::ground(0);
    }
    return count;
  };
  bakes();
  const Vec3 first{7, 0, 5}, second{13, 0, 5};
  auto* added = location().AddRuntimeObject(gameitem::GameItemManager::CreateGameItem("hp_barrel"), {7, 0, 5}, {});
  game::Game::SendGameItemAdded(added);
  EXPECT_EQ(bakes(), 1);
  EXPECT_TRUE(!IsGround(first) && IsGround(second));

  const rt::Ref wall = &ObjectOf(added->loid());
  wall->transform().SetPosition(second);
  ClientEvents::SendEvent("updateNavMeshForObject", "no object");
  EXPECT_EQ(bakes(), 0);

  level().UpdateNavMeshAsync();
  Frames();
  ASSERT_TRUE(level().onRebakeNavmesh() && level().navmeshReady());
  for (int asker = 0; asker < 3; ++asker) ClientEvents::SendEvent("updateNavMeshForObject", wall);
  EXPECT_EQ(bakes(), 2) << "the one that runs, and one for all who asked meanwhile";
  EXPECT_TRUE(IsGround(first) && !IsGround(second));

  for (bool active : {false, true}) {
    wall->SetActive(active);
    level().UpdateNavMeshAsync();
    bakes();
    EXPECT_EQ(IsGround(second), !active);
  }
  App::game()->RemoveFromLocation(added->loid());
  Frames(2);
  ClientEvents::SendEvent("updateNavMeshForObject", rt::Ref(&level().object()));
  bakes();
  EXPECT_TRUE(!wall && IsGround(second));
}

// Bodies, navigation, animation and pictures together.
TEST_F(LevelTest, HeroWalksAroundWallWhileNavMeshIsRebuilt) {
  Player& player =
      PlayArmed(Meadow({",,,,,", ",,W,,", "@,W,x", ",,W,,"}, R"("W": )" + std::string(kWall)), Hands::Mouse);
  auto picture = Look("start");
  rt::Color hair = ColorAt(*picture, player.position() + rt::kUp * 1.2f);
  rt::Color grass = ColorAt(*picture, player.position() + Vec3{1.5f, 0, 0});
  EXPECT_GT(hair.r, hair.b * 2);
  EXPECT_GT(grass.g, grass.b * 1.3f);

  player.Click(player.PlaceOf("x") + rt::kUp * 0.5f);
  bool walkedDuringABake = false;
  std::vector<rt::Collider*> touched;
  for (int frame = 0; frame < 300 && !machine().Heard(TQEventType::A2A_Hit); ++frame) {
    const Vec3 from = player.position();
    if (frame % 10 == 0) level().UpdateNavMeshAsync();
    Frames();
    walkedDuringABake |= level().onRebakeNavmesh() && rt::Distance(from, player.position()) > kFrame;
    rt::Shape body = rt::Shape::Sphere(player.position() + rt::kUp, 0.25f);
    ASSERT_TRUE(rt::Physics::Overlap(body, touched, 1u << rt::World::LayerNumber("Wall")).empty()) << frame;
  }
  EXPECT_TRUE(walkedDuringABake);
  EXPECT_EQ(machine().Heard(TQEventType::A2A_Hit), 1);
  EXPECT_LT(rt::Distance(player.position(), player.PlaceOf("x")), 2);
}

TEST_F(LevelTest, GameSurvivesMinuteOfRandomPressesInForest) {
  Player& player = PlayArmed("level_woods");
  level().Spawn();
  player.PressAtRandom(17);
  float walked = 0;
  for (int second = 0; second < 60; ++second) {
    UntilShown();  // it may fall, or leave
    if (!player.isPlaying()) break;
    const Vec3 from = player.position();
    player.hero().SetHealth(1000);
    Wait(1);
    if (player.isPlaying()) walked += std::min(rt::Distance(from, player.position()), 5.0f);
  }
  EXPECT_GT(walked, 15);
}

// --- light and map

TEST_F(LevelTest, AmbientLightDependsOnLocationTypeAndStory) {
  const rt::Color own{0.9f, 0.1f, 0.1f, 1};
  const struct {
    const char *id, *members;
    bool storyComplete;
    GlobalParams::Lights GlobalParams::*lights;  // none: its own colour
  } places[] = {
      {"level_a", R"("_OverrideAmbientLight": true)", false, nullptr},
      {"level_b", R"("_OverrideAmbientLight": false, "_Dungeon": true)", false, &GlobalParams::_LightsDungeon},
      {"level_c", R"("_OverrideAmbientLight": true)", true, &GlobalParams::_LightsStoryComplete},
      {"level_d_interior", R"("_OverrideAmbientLight": true)", true, nullptr},
      {"level_e_interior", R"("_OverrideAmbientLight": false)", true, &GlobalParams::_Lights},
  };
  for (auto& place : places)
    Place(fmt::format(R"("rows": ["@"], "level": {{"rpg.Level": {{"_AmbientLightColor": [0.9, 0.1, 0.1], {}}}}})",
                      place.members),
          {}, place.id);
  Play("level_a");
  for (auto& place : places) {
    if (place.storyComplete) App::game()->gameVariables()->SetGlobalQuestVariable("kill_final_boss", "true");
    ASSERT_EQ(App::game()->storyComplete(), place.storyComplete);
    App::LoadLevel(place.id);
    UntilShown();
    const rt::Color expected = place.lights ? (GlobalParams::instance().*place.lights).ambient : own;
    EXPECT_EQ(rt::Graphics::globals().Get("_Ambient", rt::Color()), expected) << place.id;
  }
}

TEST_F(LevelTest, OblongMapFillsOnlyMiddleOfItsTexture) {
  Play(Meadow({"@,"}));
  machine().OpenScreen();
  Make(
      R"({"layer": "MapRender", "MeshRenderer": {"_Mesh": {"parts": [{"shape": "Box", "size": 8, "color": "#101010"}]}}})",
      {205, 0, 205});
  Make(R"({"MeshRenderer": {"_Mesh": {"parts": [{"shape": "Box", "size": 8, "color": "#101010"}]}}})", {195, 0, 195});
  const rt::Color old{1, 0, 1, 1};
  for (bool wide : {true, false}) {
    rt::Texture map(64, 64);
    for (int y = 0; y < 64; ++y)
      for (int x = 0; x < 64; ++x) map.SetPixel(x, y, old);
    gameplay().RenderMap(map, {{200, 0, 200}, wide ? Vec3{20, 1, 10} : Vec3{10, 1, 20}});
    for (int across : {15, 16, 47, 48})
      EXPECT_EQ((wide ? map.Pixel(32, across) : map.Pixel(across, 32)) == old, across < 16 || across > 47) << across;
    EXPECT_LT(map.Pixel(40, 40).r, 0.2f) << "north-east";
    for (auto [x, y] : {std::pair{24, 24}, {24, 40}, {40, 24}})
      EXPECT_NEAR(map.Pixel(x, y).r, GlobalParams::map().backColor.r, 0.02f);
  }
  EXPECT_FALSE(world().Find("@MapRenderer"));
}

// --- what is broken

TEST_F(LevelTest, LocationLoadsDespiteMismatchedObjects) {
  const std::string id = Meadow({"@,c,x,s"});
  AddFile("HPs/hp_barrel.object.json", "{");
  AddFile("Locations/level_trial.location.json", R"({"startPosition": {"p": {"x": 3, "z": 3}}, "objects": {
    "c": {"iid": "enemy_wolf", "t": {"p": {"x": 7, "z": 3}}}, "s": {"iid": "hp_crate", "t": {"p": {"x": 15, "z": 3}}},
    "unknown": {"iid": "no_such_item", "t": {}}, "broken": {"iid": "hp_barrel", "t": {}},
    "extra": {"iid": "hp_stone", "t": {"p": {"x": 11, "z": 3}}}}})");
  Player& player = PlayArmed(id);
  EXPECT_TRUE(log.Has("unable instatiate game object. loid=broken"));
  EXPECT_TRUE(log.Has("no_such_item"));
  EXPECT_TRUE(log.Has("its item is of another type") && log.Has("s is no creature"));
  TakeErrors();
  EXPECT_EQ(player.locationID(), id);
  EXPECT_FALSE(world().Find("x"));
  EXPECT_TRUE(GameItemObject::GetByLOID("extra")->initialized());
  player.Click(player.PlaceOf("c"));
  Wait(2);
  player.Run({1, 0}, 2);
  EXPECT_EQ(TakeErrors(), Lines()) << "it is told once for each load";
  LeaveAndReturn();
  EXPECT_EQ(player.locationID(), id);
  TakeErrors();
}

struct Breakage {
  const char *name, *file, *text;
  const char* endsIn;  // the scene
};

class BrokenLocationTest : public LevelTest, public testing::WithParamInterface<Breakage> {};

TEST_P(BrokenLocationTest, IsReportedAndEndsLoadingScreen) {
  Place(R"("rows": ["@"])", {}, "level_camp");
  const std::string id = Meadow({"@,c,x"});
  AddFile(GetParam().file, GetParam().text);
  Launch();
  App::StartSingle(0, {}, {}, id);
  UntilShown();
  EXPECT_EQ(world().activeScene().name(), GetParam().endsIn);
  Frames(5);
  EXPECT_NE(TakeErrors(), Lines());
  machine().mouse().Click({500, 300});
  machine().keyboard().Tap(SDL_SCANCODE_W);
  Frames(10);
}

constexpr const char* kScene = "Locations/level_trial.scene.json";
const Breakage kBreakages[] = {
    {"Hero", "Heroes/hero_incognito.object.json", "{", "level_trial"},
    {"TargetSign", "UI/Location/HealthBar.object.json", "{", "level_trial"},
    {"Controller", "Core/Game.object.json", "{}", "MainMenu"},
    {"Camera", "Core/HeroCamera.object.json", R"({"rpg.HeroCamera": {}})", "MainMenu"},
    {"Hud", "UI/HUD.object.json", "{", "MainMenu"},
    {"Canvas", "UI/WorldCanvas.object.json", "{", "MainMenu"},
    {"PlacedTemplate", "HPs/hp_crate.object.json", "{", "level_camp"},
    {"Plan", "Locations/level_trial.plan.json", R"({"rows": ["?"]})", "level_camp"},
    {"InactiveLevel", kScene, R"({"objects": [{"active": false, "rpg.Level": {}}]})", "level_camp"},
    {"DisabledLevel", kScene, R"({"objects": [{"rpg.Level": {"enabled": false}}]})", "level_camp"},
};
INSTANTIATE_TEST_SUITE_P(, BrokenLocationTest, testing::ValuesIn(kBreakages),
                         [](const auto& row) { return row.param.name; });

}  // namespace level_test
