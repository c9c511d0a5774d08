#include "game/events/fights.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "hero_kit.h"
#include "runtime/anim/animator.h"
#include "stage/hero_camera.h"
#include "stage/lights/simple_light.h"

namespace hero_test {

using Movement = HeroTest;

TEST_P(HeroWithEachDevice, WalksAroundCorners) {
  Player& player = PlayArmed({"@,#,,,", ",,#,#,", ",,,,#a"}, GetParam());
  player.WalkTo(player.PlaceOf("a"));
  player.Until(
      "the apple in the backpack", [&] { return player.Has("item_apple") == 1; }, 2);
}

TEST_F(Movement, HeroRunsOnlyWhileDirectionKeyIsHeld) {
  Player& player = PlayArmed({"@,,,,,"});
  player.Steer({1, 0});
  Frames();
  EXPECT_EQ(HeroOf(player).parts().animation.tag(), AnimationType::run);
  Wait(0.5f);
  Vec3 from = player.position();
  Wait(1);
  EXPECT_NEAR(player.position().x - from.x, HeroOf(player)._Speed, 0.1f);

  player.Steer({});
  Frames(2);
  Vec3 stop = player.position();
  Wait(1);
  EXPECT_TRUE(HeroOf(player).stay());
  EXPECT_LT(rt::Distance(player.position(), stop), 0.01f);
}

// The mouse button is pressed at a point of the scene, and held still.
class HeldMouse : public HeroTest {
 protected:
  void PressAt(const Player& player, Vec3 point) {
    machine().mouse().Move(*player.PixelOf(point));
    Frames(1);
    machine().mouse().Press();
  }
};

TEST_F(HeldMouse, LeadsHeroOnUntilReleased) {
  const std::string row(30, ',');
  Player& player = PlayArmed({row, "@" + row.substr(1), row}, Hands::Mouse);
  const Vec3 start = player.position();
  const std::pair<const char*, std::function<void()>> kInterruptions[] = {
      {"nothing", [] {}},
      {"a key that steers him back", [&] { player.machine().keyboard().Press(SDL_SCANCODE_A), Wait(0.5f); }},
      {"a window",
       [&] { player.Tap(ControlType::Inventory), Wait(1), player.Tap(ControlType::Inventory), Wait(0.2f); }},
      {"a blow", [&] { player.Tap(ControlType::Action), Wait(0.8f); }},
      {"a raised shield", [&] { machine().mouse().Press(SDL_BUTTON_RIGHT); }},
  };
  for (const auto& [name, interrupt] : kInterruptions) {
    TQEvents::SendM2A_Transform(player.heroID(), game::Transformation(start, {}));
    Wait(2);  // until the view has come after him
    PressAt(player, start + rt::kRight * 3);
    Wait(1.5f);
    interrupt();
    player.machine().keyboard().Release(SDL_SCANCODE_A);
    const Vec3 from = player.position();
    Wait(2);
    EXPECT_GT(player.position().x, from.x + 3) << "after " << name;
    machine().mouse().Release();
    machine().mouse().Release(SDL_BUTTON_RIGHT);
    Wait(2);  // until he stands
  }
}

// Wherever the pointer is, in the open and beside a wall.
TEST_F(HeldMouse, DoesNotMakeHeroJerk) {
  const std::string row(60, ',');
  Player& player = PlayArmed({row, row, row, row, "@" + row.substr(1), std::string(60, '#')}, Hands::Mouse);
  for (float south : {0.0f, 2.0f})
    for (float east = 0.1f; east < 3; east += 0.2f) {
      PressAt(player, player.position() + Vec3{east, 0, -south});
      int starts = 0;
      bool hasRun = false;
      for (int frame = 0; frame < 90; ++frame) {
        Frames(1);
        const bool runs = HeroOf(player).state() == Hero::State::Move;
        starts += runs && !hasRun;
        hasRun = runs;
      }
      EXPECT_LE(starts, 2) << "held " << east << " m to the east and " << south << " m to the south";
      machine().mouse().Release();
      Wait(2);  // until he stands
      TQEvents::SendM2A_Transform(player.heroID(), game::Transformation(Vec3{2, 0, player.position().z}, {}));
      Wait(1);
    }
}

TEST_F(HeldMouse, HeroFightsFoeWhomClickHasJustMissed) {
  Player& player = PlayArmed({",,,,,,,,,,,,,,", ",@,,,,,,,,,,,,", ",,,,,,,,,,,,,,"}, Hands::Mouse, R"(, "objects": [
      {"id": "wolf", "item": "enemy_wolf", "position": [7, 0, 3]}])");
  Wait(0.5f);
  const float health = HealthOf("wolf");
  PressAt(player, Where("wolf") + rt::kRight);
  Until(
      "the wolf to be hit", [&] { return HealthOf("wolf") < health; }, 4);
  rt::Vec2 mouse = *player.PixelOf(player.position() + rt::kRight * 2);
  for (int step = 0; step < 10; ++step) machine().mouse().Move(mouse = mouse + rt::Vec2{5, 0}), Frames(1);
  Wait(4);
  EXPECT_GT(player.position().x, 18) << "it flees";
  machine().mouse().Release();
}

TEST_F(HeldMouse, HeroFightsWhereItOnlyLeadsAgainstWall) {
  Player& player = PlayArmed({"####,,", "@,,,,,", "####,,"}, Hands::Mouse, R"(, "objects": [
      {"id": "wolf", "item": "enemy_wolf", "position": [9, 0, 5]}])");
  Wait(0.5f);
  PressAt(player, player.position() - rt::kRight * 4);
  Until(
      "the wolf to die", [&] { return !player.Alive("wolf"); }, 15);
  machine().mouse().Release();
}

TEST_F(Movement, HeroSlidesAlongWall) {
  Player& player = PlayArmed({"@,,,,,,,,"});
  Vec3 from = player.position();
  player.Run({1, 1}, 4);
  EXPECT_GT(player.position().x - from.x, 9);
  EXPECT_NEAR(player.position().y, 0, 0.3f);
}

// Who has risen far from where it fell, before the camera has come after it.
TEST_F(Movement, OffScreenHeroIsNotPulledIntoView) {
  Player& player = PlayArmed({"@" + std::string(40, ',')});
  TQEvents::SendM2A_Transform(player.heroID(), game::Transformation(player.position() + Vec3{60, 0, 0}, {}));
  Frames();
  const Vec3 from = player.position();
  player.Steer({-1, 0});
  Frames(3);
  EXPECT_LT(rt::Distance(player.position(), from), 1);
}

// What stands across the way, from so far to the right of the hero's middle to so far to the left.
struct ObstacleCase {
  const char* name;
  std::vector<std::pair<float, float>> boxes;
  bool passes = true;
};

class HeldKeys : public HeroTest, public testing::WithParamInterface<ObstacleCase> {};

INSTANTIATE_TEST_SUITE_P(, HeldKeys,
                         testing::Values(ObstacleCase{"PastPost", {{-0.2f, 0.2f}}},
                                         ObstacleCase{"PastStone", {{-0.3f, 0.15f}}},
                                         ObstacleCase{"AroundHedgeCorner", {{-0.1f, 2}}},
                                         ObstacleCase{"IntoDoorway", {{-2, 0}, {1, 2}}},
                                         ObstacleCase{"NowhereAtWall", {{-2, 2}}, false}),
                         [](const auto& row) { return row.param.name; });

TEST_P(HeldKeys, LeadAroundObstacleWhereThereIsRoom) {
  std::string boxes;
  for (auto [right, left] : GetParam().boxes)
    boxes += fmt::format(
        R"({}{{"name": "Solid", "position": [6, 1, {}], "layer": "Wall", "BoxCollider": {{"_Size": [0.5, 2, {}]}}}})",
        boxes.empty() ? "" : ", ", 5 + (right + left) / 2, left - right);
  Player& player = PlayArmed({",,,,,", "@,,,,", ",,,,,"}, Hands::Keyboard, R"(, "objects": [)" + boxes + "]");
  const Vec3 start = player.position();
  player.Run({1, 0}, 1.6f);
  const Vec3 way = player.position() - start;
  EXPECT_EQ(way.x > 4, GetParam().passes) << way.x << ", " << way.z;
  EXPECT_LT(std::abs(way.z), 0.7f);
}

// All from the middle of the start's cell; a cell is 2 wide.
struct ClickCase {
  const char* name;
  std::vector<std::string> rows;
  Vec3 click, end;
  rt::Bounds avoided{{99, 0, 99}, {}};  // ground that the hero's middle never touches
  bool wades = false;
};

class ClickToMove : public HeroTest, public testing::WithParamInterface<ClickCase> {};

rt::Bounds Ground(float west, float south, float east, float north) {
  return rt::Bounds::MinMax({west, -9, south}, {east, 9, north});
}

INSTANTIATE_TEST_SUITE_P(
    , ClickToMove,
    testing::Values(
        ClickCase{"AroundCrate", {",,,,,", "@,x,,", ",,,,,"}, {8, 0, 0}, {8, 0, 0}},
        ClickCase{"AroundCrateAndTorch", {",,,,,", "@x,t,", ",,,,,"}, {8, 0, 0}, {8, 0, 0}},
        ClickCase{"AroundLongWall", {",,,,,", ",,#,,", ",,#,,", ",,#,,", "@,#,,"}, {8, 0, 0}, {8, 0, 0}},
        ClickCase{"AroundWallToClickedRock", {",,,,,,###", ",,#,,,###", "@,#,,,###"}, {14, 0, 0}, {10.6f, 0, 0}},
        ClickCase{"AroundPit", {"@,  ,", ",,  ,", ",,,,,"}, {8, 0, 0}, {8, 0, 0}, Ground(3, -3, 7, 1)},
        ClickCase{"ToClickedPit", {",,   ", "@,   ", ",,   "}, {6, 0, 0}, {2.6f, 0, 0}},
        ClickCase{"ToPitInTheWay", {"@,  ,", ",,  ,"}, {8, 0, 0}, {2.6f, 0, 0}},
        ClickCase{"AroundSwamp", {",,~~,", "@,~~,", ",,,,,", ",,,,,"}, {8, 0, 0}, {8, 0, 0}},
        ClickCase{"ToSwampInTheWay", {",,~~,", "@,~~,"}, {8, 0, 0}, {2.6f, 0, 0}},
        ClickCase{"IntoClickedSwamp", {",,~~,", "@,~~,"}, {5, 0, 0}, {5, 0, 0}, {{99, 0, 99}, {}}, true},
        ClickCase{"AroundSpikes", {",,,,,", "@,^,,", ",,,,,"}, {8, 0, 0}, {8, 0, 0}, Ground(3.1f, -0.9f, 4.9f, 0.9f)},
        ClickCase{"ToOwnFeet", {"@,"}, {0.05f, 0, 0}, {}}),
    [](const auto& row) { return row.param.name; });

TEST_P(ClickToMove, AvoidsPitsAndSpikesAtAnyFrameRate) {
  const ClickCase& c = GetParam();
  Player& player = PlayArmed(c.rows);
  Hero& hero = HeroOf(player);
  const Vec3 start = player.position();
  hero.MoveTo(start + c.click, true);  // while the button is down
  Frames(2);
  hero.MoveTo(start + c.click, false);
  Vec3 at;
  for (int frames = 0; frames < 5 || !hero.stay(); ++frames) {
    ASSERT_LT(frames, 150) << "it runs on at " << at.x << ", " << at.z;
    machine().Frame(frames % 4 == 0 ? 0.3f : frames % 2 ? 0.1f : 0.02f);
    at = player.position() - start;
    ASSERT_FALSE(c.avoided.Contains(at)) << at.x << ", " << at.z;
    ASSERT_FALSE(!c.wades && hero.parts().body.isOnSwamp()) << at.x << ", " << at.z;
  }
  EXPECT_LT(Distance({at.x, 0, at.z}, c.end), 0.3f) << at.x << ", " << at.z;
  EXPECT_GT(at.y, -0.3f);
}

TEST_F(Movement, ClickFreesHeroFromNarrowGap) {
  std::string walls;
  for (const char* wall : {R"([7.8, 1, 8.4], "BoxCollider": {"_Size": [1.6, 2, 2]})",
                           R"([7.8, 1, 5.6], "BoxCollider": {"_Size": [1.6, 2, 2]})",
                           R"([9.6, 1, 7], "BoxCollider": {"_Size": [2, 2, 4.8]})"})
    walls += fmt::format(
        R"({}{{"name": "Solid", "layer": "Wall", "rpg.NavMeshSource": {{"_Area": "NotWalkable"}}, "position": {}}})",
        walls.empty() ? "" : ", ", wall);
  Player& player = PlayArmed({",,,,,,,", ",,,,,,,", "@,,,,,,", ",,,,,,,", ",,,,,,,"}, Hands::Keyboard,
                             R"(, "objects": [)" + walls + "]");
  HeroOf(player).transform().SetPosition({8.2f, 0, 7});
  Frames(2);
  const Vec3 goal{13, 0, 7};
  HeroOf(player).MoveTo(goal, false);
  Wait(4);
  EXPECT_LT(Distance(player.position(), goal), 0.3f) << player.position().x << ", " << player.position().z;
}

TEST_F(Movement, BlockedHeroStopsAfterOneSecond) {
  Player& player = PlayArmed({"@,,,,"}, Hands::Keyboard, R"(, "objects": [
    {"name": "Glass", "position": [6, 1, 3], "layer": "Wall", "BoxCollider": {"_Size": [0.2, 2, 9]}}])");
  HeroOf(player).MoveTo(player.position() + Vec3{6, 0, 0}, false);
  Wait(1);
  EXPECT_EQ(HeroOf(player).state(), State::Move);
  Wait(1.2f);
  EXPECT_TRUE(HeroOf(player).stay());
}

TEST_F(Movement, SmallerSpeedBonusAddsOnlyTenPercent) {
  Player& player = PlayArmed({"@,,,,,,,,,,,,,,,,,"});
  Hero& hero = HeroOf(player);
  auto haste = [&] {
    player.Steer({1, 0});
    Frames(3);
    float speed = hero.parts().body.velocity.Length();
    player.Steer({});
    return speed / hero._Speed;
  };
  player.hero().AddPowerUp(game::PowerUpType::Speed, "slow", 0.8f);
  EXPECT_FLOAT_EQ(haste(), 1);
  player.hero().AddPowerUp(game::PowerUpType::Speed, "more", 0.4f);
  EXPECT_FLOAT_EQ(haste(), 1.2f);

  Learn(player, SkillType::Speed);
  player.Tap(ControlType::Skill1);
  Wait(1);
  EXPECT_FLOAT_EQ(haste(), std::max(1.2f, player.hero().GetSkill(SkillType::Speed)->value()) * 1.1f);
  EXPECT_EQ(Shown("HeroSkill_Speed"), 1);
}

TEST_F(Movement, HeroSinksInSwampAndDrownsUnlessHeLeaves) {
  Player& player = PlayArmed({",,~~~", "@,~~~", ",,~~~"});
  Hero& hero = HeroOf(player);
  Vec3 start = player.position();
  player.Run({1, 0}, 2);
  EXPECT_LT(player.position().x - start.x, 6);
  Wait(3);
  machine().Picture("sinking");
  EXPECT_LT(player.position().y, -0.35f);
  EXPECT_GT(Shown("Sinking"), 0) << "a warning before it hurts";
  EXPECT_EQ(machine().Heard(TQEventType::S2S_Damaged), 0);

  player.Run({-1, 0}, 2.2f);
  EXPECT_NEAR(player.position().y, 0, 0.1f);
  EXPECT_EQ(hero.Get<rt::Animator>()->_Speed, 1);

  player.hero().SetHealth(100);
  player.Run({1, 0}, 2.5f);
  Until(
      "the first damage", [&] { return player.hero().health() < 100; }, 6);
  Until(
      "the hero to drown", [&] { return hero.state() == State::Die; }, 5);
}

TEST_F(Movement, HeroRespawnsAtSurfaceOfDeepSwamp) {
  Player& player = PlayArmed({",,~~~", "@,~~~", ",,~~~"});
  App::game()->SetCurrentLocationSavePos(game::Transformation(player.position() + Vec3{6, -0.9f, 0}, {}));
  App::game()->ResurrectHero(player.heroID());
  Wait(1);
  EXPECT_TRUE(HeroOf(player).parts().body.isOnSwamp());
  EXPECT_NEAR(player.position().y, -0.1f, 0.1f);
}

TEST_F(Movement, HeroStandsAgainAfterShallowFall) {
  Player& player = PlayArmed({"@,   ", ",,   ", ",,   "}, Hands::Keyboard, R"(, "grounds": {"pit": {"height": -3}},
    "objects": [{"name": "Floor", "position": [9, -3.5, 5], "BoxCollider": {"_Size": [12, 1, 12]}}])");
  player.Steer({1, 0});
  Until(
      "the hero to fall", [&] { return HeroOf(player).fall(); }, 4);
  player.Steer({});
  HeroOf(player).Idle();
  Frames();
  EXPECT_TRUE(HeroOf(player).fall());
  Until(
      "the hero to land", [&] { return HeroOf(player).stay(); }, 3);
}

TEST_F(Movement, DeepFallKills) {
  Player& player = PlayArmed({"@,   ", ",,   ", ",,   "});
  player.Run({1, 0}, 1.6f);
  Until(
      "the hero's death", [&] { return !player.hero().alive(); }, 4);
  Wait(1);
  EXPECT_TRUE(HeroOf(player).fall());
}

TEST_F(Movement, HeroMovesWithBlockHeStandsOn) {
  Player& player = PlayArmed({"@,b,,"});
  TQEvents::SendM2A_Transform(player.heroID(), game::Transformation(Where("b") + Vec3{0, 1.15f, 0}, {}));
  Wait(0.5f);
  Vec3 offset = player.position() - Where("b");
  for (int i = 0; i < 30; ++i, Frames())
    GameItemObject::GetByLOID("b")->transform().SetPosition(Where("b") + Vec3{0.05f, 0, 0});
  Frames(2);
  EXPECT_LT(rt::Distance(player.position() - Where("b"), offset), 0.15f);
}

TEST_F(Movement, CameraZoomsOutOnlyWhileHeroIsInZoomArea) {
  Player& player = PlayArmed({"@,,,,,"}, Hands::Keyboard, R"(, "objects": [
    {"name": "Leaves", "position": [6, 0, 3], "layer": "TriggerHeroDetection", "BoxCollider": {"_IsTrigger": true, "_Size": [1, 2, 4]},
     "rpg.gameobject.DecorationArea": {"_Effect": "Effects/Hero/healing"}},
    {"name": "Vista", "position": [12, 0, 3], "layer": "TriggerHeroDetection", "BoxCollider": {"_IsTrigger": true, "_Size": 4},
     "rpg.HeroCameraDistanceParams": {"_MinDistance": 40, "_MinDistanceMobile": 40, "_MaxDistance": 40}}])");
  auto height = [&] { return HeroOf(player).parts().body.camera->position().y; };
  float usual = height();
  player.WalkTo({12, 0, 3});
  Wait(4);
  EXPECT_GT(height(), usual * 1.5f);
  player.WalkTo({3, 0, 3});
  Wait(6);
  EXPECT_NEAR(height(), usual, 1);
  EXPECT_EQ(Shown("Healing"), 1);
}

TEST_F(Movement, HeroApproachesByRequestedDistance) {
  Player& player = PlayArmed({"@,,,"});
  player.Tap(ControlType::Action);
  Vec3 from = player.position();
  HeroOf(player).parts().movement.Approach(rt::kRight, 2);
  Wait(1);
  EXPECT_TRUE(HeroOf(player).stay());
  EXPECT_NEAR(player.position().x - from.x, 2, 0.15f);
}

TEST_F(Movement, ClickWaitsUntilHeroHasGotUpAtStoryStart) {
  Player& player = Play(Place(R"("rows": ["#####", "#@,,#", "#####"])", {}, "level_tutorial_v2"));
  Hero& hero = HeroOf(player);
  Vec3 from = player.position();
  player.Run({1, 0}, 0.3f);
  player.Tap(ControlType::Block);
  EXPECT_EQ(hero.state(), State::Lie);
  EXPECT_LT(rt::Distance(player.position(), from), 0.01f);
  EXPECT_FALSE(hero._Shadow->activeSelf());

  const Vec3 goal = from + rt::kRight;
  hero.MoveTo(goal, false);
  hero.GetUp();
  Wait(1);
  EXPECT_EQ(hero.state(), State::GetUp);
  Wait(1.7f);
  EXPECT_LT(rt::Distance(player.position(), goal), 0.3f);
  EXPECT_TRUE(hero.stay() && hero._Shadow->activeSelf());
  EXPECT_TRUE(hero._Light->isRunning());
  EXPECT_FALSE(hero._LightCouch->isRunning() || hero._LightDungeon->isRunning());
}

TEST_F(Movement, OpeningMapStopsRunningHero) {
  Player& player = PlayArmed({"@,,,,,"});
  player.Steer({1, 0});
  Wait(0.3f);
  player.Tap(ControlType::Map);
  Frames(2);
  EXPECT_TRUE(HeroOf(player).stay());
}

TEST_F(Movement, HeroAcceptsOnlyValidStateTransitions) {
  using enum Hero::State;
  const std::vector<State> always{Idle, Taken, Die, Fall, Gesture}, skills{AttackSkill, CastSkill, UsePotion};
  struct Row {
    std::vector<State> from;
    std::vector<State> others;
    bool allowsSkills = false, alive = true;
  };
  const Row rows[] = {{{None}, {Lie}},
                      {{Idle}, {Move, PushPull, Action, Attack, Block, Dig, Kick}, true},
                      {{Move}, {PushPull, Action, Attack, Block, Kick}, true},
                      {{Action}, {Move}, true},
                      {{Attack}, {Move, Block, Approach, Kick}, true},
                      {{Block}, {Move, Attack}, true},
                      {{Dig}, {Move, Attack, Block}, true},
                      {{AttackSkill, CastSkill, UsePotion}, {Move, Attack, Block}},
                      {{PushPull, Approach, Taken, GetUp}, {}},
                      {{Lie}, {GetUp}},
                      {{Fall}, {Die, Fall, Gesture}, false, false},
                      {{Die}, {Die, Dead}, false, false},
                      {{Dead}, {Die}, false, false}};
  auto& states = HeroOf(PlayArmed({"@"})).parts().states;
  for (const Row& row : rows)
    for (State from : row.from) {
      states.allowAllTransitions = true;
      states.SetState(from);  // only queued, and never entered
      states.allowAllTransitions = false;
      for (State to = None; to <= Kick; to = State(int(to) + 1)) {
        auto in = [&](const std::vector<State>& list) { return std::ranges::count(list, to) > 0; };
        EXPECT_EQ(states.CanSetNewStateTo(to),
                  in(row.others) || (row.allowsSkills && in(skills)) || (row.alive && in(always)))
            << rt::EnumName(from) << " -> " << rt::EnumName(to);
      }
    }
}

}  // namespace hero_test
