#include "characters/creatures/creature_host.h"
#include "data/localization.h"
#include "engine/effects/auto_effect.h"
#include "engine/sound/music_manager.h"
#include "game/events/fights.h"
#include "game/events/story.h"
#include "places.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"
#include "services/social/social.h"
#include "stage/game_item_object.h"
#include "ui/hud/hud.h"
#include "ui/menus/scenes/final.h"

namespace story {
namespace {

using rpg::gameobject::CreatureHost;
using rpg::gameobject::GameItemObject;

const rpg::ui::Final* Ending() {
  for (const auto* ending : rt::World::current().All<rpg::ui::Final>()) return ending;
  return nullptr;
}

void Take(Party& party, std::string_view thing) {
  party.leader().WalkTo(thing, 2);
  party.leader().Fight(8);
  party.leader().Use(thing);
}

// From the south, where each has room.
void LayOn(Player& player, std::string_view place) {
  player.WalkTo(player.PlaceOf(place) - rt::kForward * 1.8f, 0.3f);
  player.WalkTo(player.PlaceOf(place) - rt::kForward * 0.8f, 0.2f);
  player.Tap(ControlType::Action);
  player.Wait(1.5f);
}

void TipTheScales(Party& party) {
  Player& player = party.leader();
  Take(party, "crate");
  LayOn(player, "plate");
  player.Until(
      "the first gate to open", [] { return IsGateOpen("first_gate"); }, 3);
  party.Wait(1);
  Take(party, "volume_red");
  player.WalkTo("pan", 5);                          // out of the corner, where resting friends would be in the way
  for (Player* each : party.players) each->Rest();  // friends on the pan would open the gate by their weight
  LayOn(player, "pan");
  EXPECT_FALSE(IsGateOpen("scales_gate")) << "a tie goes to the Registrar";
  party.Regroup();
  Take(party, "volume_blue");
  player.WalkTo(player.PlaceOf("pan") + rt::kRight * 0.9f, 0.3f);
  player.Until(
      "the scales' gate to open", [] { return IsGateOpen("scales_gate"); }, 3);
  party.Wait(1);
}

void FileTheVolumes(Party& party) {
  Player& player = party.leader();
  if (!IsGateOpen("scales_gate")) TipTheScales(party);
  if (party.InHand(player) != "volume_blue")  // a click beside the pan may have met the other
    Take(party, "volume_blue");
  LayOn(player, "plate_blue");
  Take(party, "volume_red");
  LayOn(player, "plate_red");
  player.Until(
      "the last shelf to open", [] { return IsGateOpen("shelf"); }, 3);
}

// After a fall, things are as they stood at the shrine.
void ReachMarit(Party& party) {
  Player& player = party.leader();
  if (!IsGateOpen("shelf")) FileTheVolumes(party);
  if (player.hero().health() < float(player.hero().maxHealth())) player.Use(player.Nearest("inter_shrine"));
  party.Wait(2);
  player.Talk("npc_marit", {1, 1, 1});
  party.Wait(0.5f);
  EXPECT_EQ(player.Has("item_quest_names"), 0);
}

void RubOutTheErasers(Player& player) {
  for (std::string eraser; !(eraser = player.Nearest("enemy_eraser")).empty(); player.Wait(0.3f)) player.Attack(eraser);
}

// They take their time at the lectern: whoever is busy with him goes there when the first has come.
bool AnEraserIsAtTheLectern(const Player& player) {
  const std::string eraser = player.Nearest("enemy_eraser");
  return !eraser.empty() && Distance(player.PlaceOf(eraser), player.PlaceOf("lectern")) < 4;
}

// Strikes, and steps aside from quill and shelves.
void TradeBlows(Player& player) {
  auto over = [&] { return !player.Alive("registrar") || AnEraserIsAtTheLectern(player); };
  player.sidesteps = true;
  player.avoided = "registrar";
  if (Distance(player.position(), player.PlaceOf("registrar")) > 4) player.WalkTo("registrar", 3);
  int frames = 0;
  player.Guard("a turn of the fight", [&] { return over() || IsStunned("registrar") || ++frames > 30; });
  if (IsStunned("registrar")) AttackWhileStunned(player, "registrar");
  player.sidesteps = false;
  player.avoided = "";
}

void HearHimOut(Party& party) {
  Player& player = party.leader();
  for (int round = 0; !player.Alive("npc_registrar"); ++round) {
    if (round == 60) player.GiveUp("the Registrar to have his say");
    RubOutTheErasers(player);
    party.Wait(1);
  }
  party.Gather();
  if (party.Variable("registrar_heard") != "true") player.Talk("npc_registrar");
}

void Overrule(Party& party) {
  Player& player = party.leader();
  for (int tries = 0; party.Variable("registrar_objected") != "true"; ++tries) {
    if (tries == 5) player.GiveUp("to object");
    RubOutTheErasers(player);  // a guest sees the second group some time after the first has fallen
    player.Talk("npc_registrar", {1, 1, 1});
  }
  player.Until("the Registrar to appear", [&] { return player.Alive("registrar"); });
  const bool usesSkill = std::exchange(player.usesSkill, false);  // in a whirl nobody steps aside
  for (Player* each : party.players)
    if (each != &player) each->sidesteps = true, each->avoided = "registrar";
  for (int round = 0; !player.Alive("npc_registrar"); ++round) {
    if (round == 300) player.GiveUp("the Registrar's end");
    if (HealthShareOf("registrar") < 0.85f) party.WorstMoment();
    player.spared = {"enemy_registrar"};
    player.sidesteps = true;  // a shelf that is meant for him falls on them
    if (AnEraserIsAtTheLectern(player) || !player.Alive("registrar")) RubOutTheErasers(player);
    player.spared = {};
    player.sidesteps = false;
    if (player.Alive("registrar")) TradeBlows(player);
    else party.Wait(1);
  }
  player.usesSkill = usesSkill;
  for (Player* each : party.players) each->sidesteps = false, each->avoided = "";
  HearHimOut(party);
}

void TurnTheLastPage(Party& party) {
  Player& player = party.leader();
  player.Until("the last page to appear", [&] { return player.Alive("last_page"); });
  player.Rest();
  player.Use("last_page");  // his friends make way
  for (Player* each : party.players) each->Rest();
  for (Player* each : party.players)
    each->Until("the ending", [] { return Ending() && App::state() == App::State::NonGameScene; });
  for (Player* each : party.players) each->Until("its button", [&] { return each->Sees("_SkipButton"); });
  party.Wait(4);
}

void PressThroughTheEnding(Party& party) {
  party.machine().Picture("ending");
  for (Player* each : party.players) {
    if (!each->Do(App::isInMainMenu)) each->Press("_SkipButton");  // a couch has one screen
    each->Until("the main menu", App::isInMainMenu);
  }
  party.UntilShown();
}

void Leave(Party& party) {
  Player& player = party.leader();
  HearHimOut(party);
  party.Wait(0.5f);
  const bool hasMarit = player.Alive("npc_marit");  // else a broken lectern has sent her to sea
  if (hasMarit && party.Variable("marit_heard") != "true") player.Talk("npc_marit");
  TurnTheLastPage(party);
  for (Player* each : party.players) {
    EXPECT_EQ(each->Do([] { return Ending()->_Princess->activeSelf(); }), hasMarit);
    EXPECT_EQ(each->Do([] { return Ending()->_Ship->activeSelf(); }), !hasMarit);
  }
  EXPECT_EQ(party.Variable("kill_final_boss"), "true");
  for (const char* name : {"princess_protected", "has_ship"})
    EXPECT_TRUE(!hasMarit || party.Variable(name) == "true") << name;
  EXPECT_EQ(party.IsOpen("coming_soon"), party.Variable("gf_story_told") == "true") << "it takes both stories";
  for (Player* each : party.players)
    EXPECT_EQ(each->Do([] { return App::social()->IsAchievementComplete("questSavePrincessFinal"); }), hasMarit);
  PressThroughTheEnding(party);
}

void Walk(Party& party) {
  if (party.Variable("marit_reading") != "true") ReachMarit(party);
  Overrule(party);
  Leave(party);
}

}  // namespace

const Visit kLabyrinth{"level_c3_labyrinth",
                       {.level = 12,
                        .items = {{"weapon_axe", 1, 2}, {"shield_01"}, {"item_potion_heal", 8}, {"item_quest_names"}},
                        .open = {"level_c3_bandits_camp"}},
                       Walk,
                       "registrar",
                       Leave};

using Labyrinth = Party;
VISIT_TESTS(Labyrinth, kLabyrinth)

TEST_F(Labyrinth, StoryCanBeFinishedAfterLecternBreaks) {
  Outfit fromTheMire = kLabyrinth.outfit;
  fromTheMire.variables = {{"goblin_boss_kill", "true"}};
  Player& player = Arrive({kLabyrinth.place, fromTheMire});
  player.alert = true;
  ReachMarit(*this);
  player.Until(
      "the erasers to silence Marit", [&] { return !player.Alive("npc_marit"); }, 60);
  RubOutTheErasers(player);
  EXPECT_FALSE(player.Alive("lesson_at_sea")) << "no letters in mid-fight";
  Overrule(*this);
  EXPECT_TRUE(player.Alive("lesson_at_sea"));

  player.Until("the last page to appear", [&] { return player.Alive("last_page"); });
  player.Use("last_page");
  Wait(3);
  ASSERT_TRUE(player.Sees("Broken/Line1"));
  EXPECT_NE(rpg::MusicManager::GetLastStartedPlayingClip()->path(), "Music/ending") << "it begins with the ending";
  App::SaveGame();
  Continue();  // in the middle of the cutscene
  TurnTheLastPage(*this);
  EXPECT_TRUE(Ending()->_Ship->activeSelf() && !Ending()->_Princess->activeSelf());
  PressThroughTheEnding(*this);
  EXPECT_FALSE(App::social()->IsAchievementComplete("questSavePrincessFinal"));

  player.Press("_Single/Slot0");
  UntilShown();
  EXPECT_EQ(player.locationID(), "level_c3_bandits_camp");
  player.GoThrough("exit");
  EXPECT_TRUE(player.Sees("_Ship"));
  EXPECT_TRUE(player.Sees("level_gloamfen_01/_OpenEffect")) << "the other story comes next";
  machine().Picture("map");
  player.Travel(kLabyrinth.place);
  player.Talk("npc_registrar");
  EXPECT_FALSE(player.Alive("last_page") || player.Alive("npc_marit"));
  player.GoThrough("way_back");
  player.Travel("level_gloamfen_01");
}

TEST_F(Labyrinth, ArrowLeadsBackToVolumeThatHasReturnedToItsStand) {
  Player& player = Arrive(kLabyrinth);
  auto leaveAndReturn = [&] {
    player.GoThrough("way_back");
    player.Travel(kLabyrinth.place);
  };
  auto expectArrowAt = [&](std::string_view thing) {
    player.WalkTo(player.PlaceOf("pan") - rt::kForward * 4);
    EXPECT_EQ(rt::World::current().All<rpg::ui::HUD>().at(0)->tasks().GetTaskArrow(), player.PlaceOf(thing));
  };
  Take(*this, "crate");
  LayOn(player, "plate");
  Take(*this, "volume_red");
  expectArrowAt("pan");
  leaveAndReturn();
  expectArrowAt("volume_red");

  Take(*this, "volume_red");
  LayOn(player, "pan");
  leaveAndReturn();
  Take(*this, "volume_blue");
  expectArrowAt("volume_red");
  leaveAndReturn();
  Take(*this, "volume_red");
  expectArrowAt("pan");
  LayOn(player, "pan");
  expectArrowAt("volume_blue");
}

TEST_F(Labyrinth, LastCutsceneStandsStillDuringPause) {
  Player& player = Arrive(kLabyrinth);
  rpg::game::TQEvents::SendM2A_PlayCutscene("node", "last_page");
  rpg::game::TQEvents::SendM2A_DecorationEvent("last_page_held");
  Wait(2);
  for (int pause = 0; pause < 2; ++pause) {
    player.Tap(ControlType::Pause);
    Wait(15);
    ASSERT_TRUE(player.isPlaying());
    machine().Picture("paused" + std::to_string(pause));
    player.Tap(ControlType::Pause);
    Wait(4);
    ASSERT_TRUE(player.isPlaying()) << "it takes 14 s, and goes on from where it was";
  }
  player.Until(
      "the ending", [] { return Ending(); }, 6);
}

TEST_F(Labyrinth, LoadingMidFightPutsHeroOutOfBossReach) {
  Player& player = Arrive(kLabyrinth);
  ReachMarit(*this);
  RubOutTheErasers(player);
  player.Talk("npc_registrar", {1, 1, 1});
  player.Until("the Registrar to appear", [&] { return player.Alive("registrar"); });
  ASSERT_LT(Distance(player.position(), player.PlaceOf("registrar")), 3);
  App::SaveGame();
  Continue();
  EXPECT_GT(Distance(player.position(), player.PlaceOf("registrar")), 8);
  const float health = player.hero().health();
  Wait(4);
  EXPECT_EQ(player.hero().health(), health) << "time to drink";
  player.Until("the hint above the fight", [&] { return player.Sees("FightLine/_Banner"); });
}

TEST_F(Labyrinth, LecternTakesNoDamageFromHeroOrWhileHeIsAway) {
  Player& player = Arrive(kLabyrinth);
  ReachMarit(*this);
  player.Face("lectern");
  player.Tap(ControlType::Action);
  Wait(1);
  LeaveAndReturn();
  Wait(20);
  EXPECT_EQ(HealthShareOf("lectern"), 1);

  player.fightsOnTheWay = false;
  player.WalkTo("lectern", 3);
  player.Until("the erasers to damage the lectern", [] { return HealthShareOf("lectern") < 1; });
}

TEST_F(Labyrinth, LecternIsSafeWhileOnlyDeadHeroesAreNear) {
  Player& player = Arrive(kLabyrinth, Company::Couch);
  ReachMarit(*this);
  players[1]->Rest();
  player.fightsOnTheWay = false;
  player.WalkTo(player.PlaceOf("lesson_filing"), 1);
  rpg::game::TQEvents::SendA2A_Die(players[1]->heroID(), rpg::game::DamageType::Hit);
  Wait(1);
  const float left = HealthShareOf("lectern");
  ASSERT_GT(left, 0);
  Wait(20);
  EXPECT_FALSE(players[1]->hero().alive());
  EXPECT_EQ(HealthShareOf("lectern"), left);
}

TEST_F(Labyrinth, RegistrarBeatsPlayerWhoOnlyAttacks) {
  Player& player = Arrive(kLabyrinth);
  ReachMarit(*this);
  RubOutTheErasers(player);
  player.Talk("npc_registrar", {1, 1, 1});
  player.Until("the Registrar to appear", [&] { return player.Alive("registrar"); });
  OnlyStrike(player, "registrar", 1.5f);
  const float left = HealthShareOf("registrar"), lectern = HealthShareOf("lectern");
  ASSERT_GT(left, 0);
  EXPECT_LT(left, 0.9f) << "the blows did land";

  TryAgain(*this);
  Wait(20);
  EXPECT_GT(HealthShareOf("lectern"), lectern - 0.1f) << "it isn't lost while the hero comes back";
  player.WalkTo("lectern", 3);
  EXPECT_TRUE(player.Alive("registrar") && player.Alive("npc_marit"));
}

// By a hero who can't fall.
TEST_F(Labyrinth, BossIsImmuneWhileLecternIsAttackedExceptOnEasy) {
  Player& player = Arrive(kLabyrinth);
  ReachMarit(*this);
  RubOutTheErasers(player);
  player.Talk("npc_registrar", {1, 1, 1});
  player.Until("the Registrar to appear", [&] { return player.Alive("registrar"); });
  bool keepsErasersAway = true;
  afterFrame = [&] {
    player.hero().SetHealth(float(player.hero().maxHealth()));
    for (std::string_view eraser : {"eraser8", "eraser9"})
      if (keepsErasersAway && player.Alive(eraser) && !GameItemObject::GetByLOID<CreatureHost>(eraser)->frozen())
        rpg::game::TQEvents::SendA2A_Freeze(player.heroID(), {.target = std::string(eraser), .duration = 1});
  };
  player.fightsOnTheWay = false;
  auto falls = [] {
    return std::ranges::any_of(rt::World::current().All<AutoEffect>(),
                               [](AutoEffect* one) { return one->object().Find("Way/Lane") != nullptr; });
  };
  // From wherever he is fought, it falls over him and whoever stands before him; and as heavily at every level.
  using enum rpg::game::GameDifficulty;
  for (auto [side, level] : {std::pair{-rt::kForward, Easy}, {rt::kRight, Hard}, {rt::Vec3{-0.7f, 0, -0.7f}, Normal}}) {
    App::game()->SetDifficulty(level);
    for (bool stays : {true, false}) {
      player.Until("the last one to sink", [&] { return !falls(); });
      player.Until("a shelf", [&] {
        const rt::Vec3 way = player.PlaceOf("registrar") + side * 1.5f - player.position();
        player.Steer(way.Length() > 0.3f ? rt::Vec2{way.x, way.z} : rt::Vec2{});
        return falls();
      });
      player.Steer({});
      const float before = HealthShareOf("registrar");
      if (!stays) player.Run({side.z, -side.x}, 0.7f);
      for (int frames = 0; frames < 80 && !IsStunned("registrar"); ++frames) Frames();
      EXPECT_EQ(IsStunned("registrar"), !stays);
      EXPECT_NEAR(before - HealthShareOf("registrar"), stays ? 0 : 0.097f, 0.001f);
    }
  }

  keepsErasersAway = false;
  auto strike = [&] {
    const float before = HealthShareOf("registrar");
    player.WalkTo("registrar", 1.5f);
    for (int blows = 0; blows < 4; ++blows) player.Face("registrar"), player.Tap(ControlType::Action), Wait(0.5f);
    return HealthShareOf("registrar") < before;
  };
  const float lectern = HealthShareOf("lectern");
  player.Until("an eraser to damage the lectern", [&] { return HealthShareOf("lectern") < lectern; });
  player.Until("him to get up", [] { return !IsStunned("registrar"); });
  EXPECT_FALSE(strike());
  App::game()->SetDifficulty(Easy);
  EXPECT_TRUE(strike()) << "there, whoever only strikes gets on, too";
  App::game()->SetDifficulty(Normal);
  RubOutTheErasers(player);
  EXPECT_TRUE(strike());
}

TEST_F(Labyrinth, CrateCannotBePutDownBehindClosedGate) {
  Player& player = Arrive(kLabyrinth);
  const rt::Vec3 gate = player.PlaceOf("first_gate");
  for (float aside : {0.0f, -0.5f, 0.5f}) {
    player.Use("crate");
    player.WalkTo(gate + rt::Vec3{aside, 0, -1.8f}, 0.2f);
    player.Run({0, 1}, 0.7f);
    player.Tap(ControlType::Action);
    Wait(2);
    ASSERT_LT(player.PlaceOf("crate").z, gate.z) << aside;
  }
}

// The blue volume is filed and lifted again before the red one is filed.
class LabyrinthVolumes : public Labyrinth {
 protected:
  void FileTheBlueOneAndLiftItAgain() {
    if (!App::game()->IsInHand("volume_blue")) Take(*this, "volume_blue");
    LayOn(leader(), "plate_blue");
    leader().Use("volume_blue");
    leader().Run({0, -1}, 0.6f);
    leader().Tap(ControlType::Action);
    Wait(1);
  }

  void FileTheRedOne() {
    Take(*this, "volume_red");
    LayOn(leader(), "plate_red");
    Wait(1);
  }

  void FileTheBlueOneAsTold() {
    EXPECT_EQ(Tasks(), "File both volumes");
    EXPECT_LT(DistanceFromArrow("volume_blue"), 0.5f);
    Take(*this, "volume_blue");
    EXPECT_LT(DistanceFromArrow("plate_blue"), 0.5f);
    LayOn(leader(), "plate_blue");
    leader().Until(
        "the last shelf to open", [] { return IsGateOpen("shelf"); }, 3);
    leader().Talk("npc_marit", {1, 1, 1});
  }

  static const rpg::ui::TrackedTasks& tasks() { return rt::World::current().All<rpg::ui::HUD>().at(0)->tasks(); }
  static std::string Tasks() {
    std::string texts;
    for (auto& task : tasks().all()) texts += rpg::Localization::GetLocationText(task.descriptionID());
    return texts;
  }
  float DistanceFromArrow(std::string_view loid) {
    return Distance(tasks().GetTaskArrow().value(), leader().PlaceOf(loid));
  }

  // With the script of the saves that don't know the last task. ContinueToday goes on with the present one.
  void ArriveLongAgo() {
    Prepare([this] {
      if (!m_isLongAgo) return;
      rt::Resources::AddFile("Locations/level_c3_labyrinth.texts.csv", "text_id, en, de\n");
      rt::Resources::AddFile("Locations/level_c3_labyrinth.script", R"(
scales:
  state first_gate = open
  state scales_gate = open
stacks:
  quest as stacks.19
    task "File the red volume" as stacks.20: any(inside plate_red volume_red, state shelf = open)
    task "File the blue volume" as stacks.21: any(inside plate_blue volume_blue, state shelf = open)
turning:
  wait uses last_page
  hide last_page
  point
  music Music/ending
  cutscene last_page
)");
    });
    Arrive(kLabyrinth);
  }

  void ContinueToday() {
    App::SaveGame();
    m_isLongAgo = false;
    Continue();
    EXPECT_FALSE(log.Has("turning.")) << "a line that old saves name is missing";
    Wait(1);
  }

 private:
  bool m_isLongAgo = true;
};

TEST_F(LabyrinthVolumes, TaskAsksAgainForBookLiftedOffPressurePlate) {
  Arrive(kLabyrinth);
  TipTheScales(*this);
  FileTheBlueOneAndLiftItAgain();
  FileTheRedOne();
  FileTheBlueOneAsTold();
}

TEST_F(LabyrinthVolumes, BookIsRequestedAgainInOldSaveWithOpenTask) {
  ArriveLongAgo();
  FileTheBlueOneAndLiftItAgain();
  ContinueToday();
  EXPECT_EQ(Tasks(), "File the red volume");
  FileTheRedOne();
  FileTheBlueOneAsTold();
}

TEST_F(LabyrinthVolumes, BookIsRequestedAgainInOldSaveWithoutOpenTask) {
  ArriveLongAgo();
  FileTheBlueOneAndLiftItAgain();
  FileTheRedOne();
  EXPECT_EQ(Tasks(), "");
  ContinueToday();
  FileTheBlueOneAsTold();
}

TEST_F(Labyrinth, BookOnPressurePlateOpensReadingRoom) {
  Player& player = Arrive(kLabyrinth);
  TipTheScales(*this);
  LeaveAndReturn();  // with the blue one in the hands
  EXPECT_FALSE(App::game()->IsInHand("volume_blue"));
  Take(*this, "volume_blue");
  EXPECT_FALSE(IsGateOpen("reading_gate"));
  LayOn(player, "reading_plate");
  player.Use("reserved");
  player.Attack("loose_crate");
  player.Use("overdue");
  Wait(1);
  EXPECT_EQ(Secrets(kLabyrinth.place), 2);
}

}  // namespace story
