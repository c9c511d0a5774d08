#include "characters/hero/hero.h"
#include "engine/sound/music_manager.h"
#include "engine/sound/sound.h"
#include "game/events/fights.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "input/game_input.h"
#include "input/touch/touch.h"
#include "level_kit.h"
#include "runtime/audio/audio.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/render/material.h"
#include "runtime/render/renderer.h"
#include "stage/hero_camera.h"

namespace level_test {

using vald::ui::Touch;
using Phase = Touch::Phase;

class TouchTest : public LevelTest {
 protected:
  static void Finger(int id, Phase phase, Vec3 point) { gameplay().ProcessTouch({id, PixelOf(point), 0, phase}); }
  static int Markers() {
    auto& roots = world().activeScene().roots();
    return int(std::ranges::count_if(roots, [](auto* root) { return root->name() == "MoveToPoint"; }));
  }
};

TEST_F(TouchTest, HeroWalksToPointWhereFingerIsLifted) {
  Player& player = Play(Meadow({",,,,,,,", ",,,@,,,", ",,,,,,,"}));
  const Vec3 start = player.position(), east = start + Vec3{4, 0, 0}, west = start - Vec3{4, 0, 0};
  Finger(1, Phase::Move, west);  // it never began
  Finger(0, Phase::Begin, east);
  EXPECT_EQ(Markers(), 1);
  for (Phase phase : {Phase::Begin, Phase::Move, Phase::End}) Finger(1, phase, west);
  Wait(0.5f);
  EXPECT_GT(player.position().x, start.x + 1);

  Finger(0, Phase::Move, west);
  Wait(1.5f);
  EXPECT_LT(player.position().x, start.x);
  const Vec3 goal = start + Vec3{0, 0, 2};
  Finger(0, Phase::End, goal);
  EXPECT_EQ(Markers(), 1);
  Finger(0, Phase::Move, east);
  Wait(3);
  EXPECT_LT(rt::Distance(player.position(), goal), 0.4f);

  Finger(2, Phase::Begin, east);
  Finger(2, Phase::Abort, east);
  EXPECT_EQ(Markers(), 1) << "only that of its beginning";
  Finger(3, Phase::Begin, west);
  Wait(3);
  EXPECT_LT(rt::Distance(player.position(), west), 0.5f);
}

TEST_F(TouchTest, HeroRunsOnWhileMouseOrFingerIsHeld) {
  Player& player = Play(Meadow({"@,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,,"}), Hands::Mouse);
  kit::TouchScreen screen;
  auto runs = [&](auto press, auto release) {
    const Vec3 start = player.position();
    const rt::Vec2 pixel = PixelOf(start + Vec3{3, 0, 0});
    press(pixel);
    Wait(3);
    release(pixel);
    Wait(1);
    return player.position().x - start.x;
  };
  kit::Mouse& mouse = machine().mouse();
  EXPECT_GT(runs([&](rt::Vec2 at) { mouse.Move(at), mouse.Press(); }, [&](rt::Vec2) { mouse.Release(); }), 9);
  EXPECT_GT(runs([&](rt::Vec2 at) { screen.Press(0, at); }, [&](rt::Vec2 at) { screen.Release(0, at); }), 9);
}

TEST_F(TouchTest, ClickShorterThanFrameStillFindsPath) {
  Player& player = Play(Meadow({",,,,,", "@,#,,", ",,,,,"}), Hands::Mouse);
  const Vec3 goal = player.position() + Vec3{7, 0, 0};
  for (Phase phase : {Phase::Begin, Phase::End}) Finger(0, phase, goal);
  Wait(5);
  EXPECT_LT(rt::Distance(player.position(), goal), 0.4f);
  EXPECT_EQ(rpg::GameInput::GetPlayerInput(0)->lastUsed(), rpg::InputType::Mouse) << "or hints name keys to it";
}

TEST_F(TouchTest, ClickedObjectIsHighlightedAndUsed) {
  Player& player = Play(Meadow({",,,,,", "@,,,c", ",,,,,"}), Hands::Mouse);
  const Vec3 chest = player.PlaceOf("c") + rt::kUp * 0.5f;
  Wait(1);
  auto plain = Look("plain");
  player.Click(chest);
  Frames(2);
  auto lit = Look("lit");
  EXPECT_GT(ColorAt(*lit, chest).r, ColorAt(*plain, chest).r + 0.05f);
  EXPECT_EQ(Markers(), 0);
  player.Until(
      "the chest", [&] { return machine().Heard(TQEventType::M2A_Interacted, "c"); }, 6);
  for (auto* part : ObjectOf("c").GetAllInChildren<rt::Renderer>())
    EXPECT_EQ(part->material()->Get("_HighlightColor", rt::Color()).r, 0);
}

TEST_F(TouchTest, ClickOnCrownStrikesTree) {
  Player& player =
      PlayArmed(Meadow({",,,,,", "@,,,t", ",,,,,"}, R"("t": {"id": "t", "item": "hp_tree"})"), Hands::Mouse);
  const auto tree = GameItemObject::GetByLOID("t")->sceneTarget();
  player.Click(player.PlaceOf("t") + Vec3{1.2f, 0, -0.6f});  // the ground before the trunk
  Frames(2);
  EXPECT_GT(Markers(), 0);
  player.Click(player.PlaceOf("t") + rt::kUp * 3);
  player.Until(
      "damage to the tree", [&] { return tree.target()->health() < tree.target()->maxHealth(); }, 6);
}

TEST_F(TouchTest, ClickPrefersCreatureOverObjectInFront) {
  Player& player = PlayArmed(Meadow({",,,,,s", "@,,,,x"}), Hands::Mouse);
  const Vec3 aim = player.PlaceOf("s") + rt::kUp * 0.5f;
  ObjectOf("x").Find("Touch")->transform().SetPosition(Lerp(gameplay().heroCamera()->position(), aim, 0.8f) -
                                                       rt::kUp * 0.45f);
  const auto skeleton = GameItemObject::GetByLOID("s")->sceneTarget();
  player.Click(aim);
  player.Until(
      "damage to the skeleton", [&] { return skeleton.target()->health() < skeleton.target()->maxHealth(); }, 6);
  const auto* crate = GameItemObject::GetByLOID("x")->sceneTarget().target();
  EXPECT_EQ(crate->health(), crate->maxHealth());
}

TEST_F(TouchTest, TouchThatNeverEndsBlocksNoLaterInput) {
  Player& player = PlayArmed(Meadow({",,,,,", "x,@,c", ",,,,,"}), Hands::Mouse);
  Finger(0, Phase::Begin, player.position() + rt::kForward);
  Finger(0, Phase::Begin, player.PlaceOf("x") + rt::kUp * 0.5f);
  player.Until(
      "a hit", [&] { return machine().Heard(TQEventType::A2A_Hit); }, 5);
  Wait(3);

  Finger(4, Phase::Begin, player.position() + rt::kForward);
  for (int press = 0; press < 2; ++press) {
    machine().keyboard().Tap(SDL_SCANCODE_ESCAPE);
    Wait(1);
    EXPECT_EQ(App::lockHeroControl(), press == 0);
  }
  player.Click(player.PlaceOf("c") + rt::kUp * 0.5f);
  player.Until(
      "the chest", [&] { return machine().Heard(TQEventType::M2A_Interacted, "c"); }, 6);
}

TEST_F(LevelTest, PressingEmptySlotOfItemOrSkillCanBeHeard) {
  Player& player = Play(Meadow({"@"}));
  ASSERT_TRUE(rt::Audio::Open(rt::Audio::Output::Memory));
  Sound::SetMusicVolume(0);
  float loudness = 0;
  afterFrame = [&] {
    for (float sample : rt::Audio::Record(kFrame)) loudness = std::max(loudness, std::abs(sample));
  };
  Wait(1);
  loudness = 0;
  Wait(0.3f);
  const float ambience = std::exchange(loudness, 0);
  for (ControlType slot : {ControlType::QuickPanel1, ControlType::Skill1}) {
    player.Tap(slot);
    Wait(0.3f);
    EXPECT_GT(std::exchange(loudness, 0), 2 * ambience) << rt::EnumName(slot);
    Wait(1);
    loudness = 0;
  }
}

TEST_F(LevelTest, TargetSignMarksCreaturesButNotObjects) {
  Player& player = PlayArmed(Meadow({"x,@,,,,,,,,,s"}));
  const rt::Transform& sign = *gameplay().firstHero()->targetSign;
  player.WalkTo("x");
  player.Face("x");
  Frames(3);
  ASSERT_TRUE(gameplay().firstHero()->hero->GetMeleeTarget(true));
  EXPECT_EQ(sign.position(), Gameplay::HIDE_TARGET_POINT);

  player.WalkTo("s");
  player.Face("s");
  Frames(3);
  EXPECT_LT(rt::Distance(sign.position(), ObjectOf("s").transform().position()), 0.2f);
  machine().Picture("sign");
  player.Attack("s");
  Frames(2);
  EXPECT_EQ(sign.position(), Gameplay::HIDE_TARGET_POINT);
}

TEST_F(LevelTest, LevelMusicResumesAfterScriptMusic) {
  Play(Place(R"("rows": ["@"], "level": {"rpg.Level": {"_OverridenGameMusic": "Music/map"}})"));
  auto currentTrack = [] { return MusicManager::GetLastStartedPlayingClip()->path(); };
  EXPECT_EQ(currentTrack(), "Music/map");
  const std::pair<const char*, const char*> requests[] = {
      {"Music/menu", "Music/menu"}, {"../content/Music/camp", "Music/menu"}, {"#default", "Music/map"}};
  for (auto [asked, heard] : requests) {
    TQEvents::SendM2A_PlayMusic("quest", asked);
    Wait(1.5f);
    EXPECT_EQ(currentTrack(), heard);
    EXPECT_EQ(TakeErrors().empty(), asked[0] != '.');
  }
}

TEST_F(LevelTest, CouchHeroesStartApartAndStayOnScreen) {
  auto players = PlayOnCouch(Meadow({",,,,,,,,,,,,,,,,,,,,,,,,,,,,,,", ",,,,,,,,,,,,,,@,,,,,,,,,,,,,,,"}), 4);
  for (Player* one : players)
    for (Player* other : players) EXPECT_TRUE(one == other || rt::Distance(one->position(), other->position()) > 0.3f);

  players[0]->Steer({-1, 0});
  players[1]->Steer({1, 0});
  Wait(9);
  machine().Picture("apart");
  EXPECT_GT(players[1]->position().x - players[0]->position().x, 20);
  for (Player* player : players) {
    Vec3 seen = gameplay().heroCamera()->camera().WorldToViewport(player->position());
    EXPECT_TRUE(seen.x > 0.05f && seen.x < 0.95f) << seen.x;
  }
}

TEST_F(LevelTest, OverlappingOnlineHeroesAreSeparated) {
  auto players = PlayOnline(Meadow({",,,", ",@,", ",,,"}), 2);
  Wait(1);
  const std::string ids[] = {players[0]->heroID(), players[1]->heroID()};
  for (int own : {0, 1})
    players[own]->Do([&] {
      rt::Transform &mine = ObjectOf(ids[own]).transform(), &other = ObjectOf(ids[1 - own]).transform();
      mine.SetPosition(other.position());
      gameplay().ManualUpdate(0);
      EXPECT_NEAR(mine.position().y - other.position().y, own, 0.01f);
    });
}

// Bodies move 50 times a second.
TEST_F(LevelTest, RunningHeroIsSteadyOnScreenAtAnyFrameRate) {
  Player& player = Play(Meadow({"@,,,,,,,,,,,,,,,,,,,,,,,,,,,,,"}));
  player.Steer({1, 0});
  Wait(2);
  for (float rate : {30.0f, 60.0f, 144.0f}) {
    for (int frame = 0; frame < rate * 1.5f; ++frame) machine().Frame(1 / rate);
    float least = INFINITY, most = -INFINITY;
    for (int frame = 0; frame < 30; ++frame) {
      machine().Frame(1 / rate);
      float x = PixelOf(ObjectOf(player.heroID()).transform().position()).x;
      least = std::min(least, x), most = std::max(most, x);
    }
    EXPECT_LT(most - least, 1) << rate << " frames a second";
  }
}

}  // namespace level_test
