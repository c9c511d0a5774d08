// The three kinds of level with waves: their rules in a small yard, and the shipped ones played.

#include "characters/creatures/enemy_bt.h"
#include "dungeons_kit.h"
#include "game/events/fights.h"
#include "game/events/story.h"
#include "game/events/tq_event_names.h"
#include "game/location/state_machines.h"
#include "levels/arenas/level_gf_citadel.h"
#include "levels/arenas/level_halloween.h"
#include "levels/level_resource_generator.h"
#include "levels/scenery/fixtures.h"
#include "runtime/render/graphics.h"
#include "services/social/social.h"
#include "shell/app_data.h"
#include "shell/game_starts.h"
#include "shell/saves/save_lock.h"
#include "shell/saves/saves.h"
#include "shell/settings.h"
#include "stage/lights/simple_light.h"
#include "world/interaction/hio_kinds.h"

namespace dungeons_test {

class Waves : public LevelTest {
 protected:
  using State = Level_Halloween::State;

  // A table with a wave for each count: so many wolves at each interval, or nobody at all.
  void Table(std::string_view name, float interval, std::vector<int> counts, bool endless = false) {
    std::string waves;
    for (int count : counts) {
      auto wolves = fmt::format(R"({{"enemyID": "enemy_wolf", "prob": 1, "count": {}}})", count);
      waves += fmt::format(R"({}{{"spawnInterval": {}, "spawns": [{}]}})", waves.empty() ? "" : ", ", interval,
                           count > 0 ? wolves : "");
    }
    AddFile(fmt::format("Survivals/{}.json", name), fmt::format(R"({{"waves": [{}], "endless": {}}})", waves, endless));
  }
  // The spawn points a and b lie behind a bank, where nobody gets at the hero.
  std::string Yard(std::string_view id, std::string_view kind, std::string_view members, std::string_view objects = {},
                   std::string_view script = {}, char bank = '#') {
    return Place(fmt::format(R"("level": {{"rpg.Level": null, "rpg.{0}": {{"_SpawnPoints": ["./a", "./b"], {1}}}}},
      "rows": ["############", "#a,,,,,,,,b#", "#,,,,,,,,,,#", "#,,,,,,,,,,#", "#{3}{3}{3}{3}{3}{3}{3}{3}{3}{3}#",
               "#,,,,,,,,,,#", "#G,,,,,,,,,#", "#,,,,,,,,,,#", "#1,L@,P,,,2#", "############"],
      "legend": {{"a": {{"name": "a", "rpg.SurvivalSpawn": {{"_Spawn": "a"}}}},
                  "b": {{"name": "b", "rpg.SurvivalSpawn": {{"_Spawn": "b"}}}},
                  "G": {{"id": "gate", "item": "inter_gate"}}, "L": {{"id": "lever", "item": "inter_wave_lever"}},
                  "1": {{"id": "chest1", "item": "inter_chest"}}, "2": {{"id": "chest2", "item": "inter_chest"}},
                  "P": {{"id": "barrel", "item": "hp_barrel"}}}}, "objects": [{2}])",
                             kind, members, objects, bank),
                 script, id);
  }
  std::string Arena(std::string_view members) {
    return Yard("level_survival_trial", "Level_Halloween",
                fmt::format(R"("_Gates": ["./gate"], "_GatesOpenDelay": 1, "_StartWaveInteractable": "./lever",
                               "_ShowWinScreenDelay": 2, "_LeaderboardID": "Graveyard", {})",
                            members),
                R"({"name": "light1", "rpg.SimpleLightRanged": {}}, {"name": "light2", "rpg.SimpleLightRanged": {}})");
  }
  // As the main menu does.
  Player& Enter(std::string id) {
    Player& player = Launch();
    App::StartSurvival(id);
    UntilShown();
    return player;
  }
  static std::string StateOf(std::string_view loid) {
    return location().GetBehavior<location::Interactable_StateMachine>(loid)->state();
  }
  static auto Best(std::string_view board) { return App::social()->GetLeaderboard(board)->value; }
  void UntilRewarded() {
    const int done = The<Level_Halloween>().completedWaveCount();
    Until("the wave's reward", [&] { return The<Level_Halloween>().completedWaveCount() > done; });
    Frames(3);
  }
  // The shipped arena's next wave, and its chest.
  void FightAWave(Player& player) {
    auto& level = The<Level_Halloween>();
    const int done = level.completedWaveCount();
    player.Use("lever");
    while (level.completedWaveCount() == done) {
      player.Fight(7);
      player.Wait(0.5f);
      if (Distance(player.position(), player.PlaceOf("lever")) > 6) player.WalkTo("lever", 3);
      if (Count("enemy_") > 3) machine().Picture(fmt::format("wave{}", done + 1));
      ASSERT_TRUE(player.hero().alive()) << "in wave " << done + 1;
    }
    if (done == 4) return;  // the window of the win comes first
    player.Use(fmt::format("chest{}", done + 1));
    player.PickUpAll();
    player.WalkTo("lever", 2);
  }
};

// --- Arenas

TEST_F(Waves, LeverStartsWaveThatEndsWithReward) {
  Table("a", 10, {1, 1, 1});
  Table("b", 2, {1});
  Player& player = Enter(Arena(R"("_AchievementID": "survivalGraveyard",
    "_Waves": [{"_Duration": 3.5, "_Experience": 70}, {"_Duration": 14}, {}],
    "_Chests": [{"_Chest": "./chest1", "_Light": "./light1"}, {"_Chest": "./chest2", "_Light": "./light2"}])"));
  auto& level = The<Level_Halloween>();
  auto prizes = [&] {
    std::string text;
    for (auto& chest : level._Chests)
      text += fmt::format("{:d}{:d} ", chest._Chest->availableForInteraction(), chest._Light->enabled());
    return text;
  };
  EXPECT_TRUE(level.currentWave() == -1 && prizes() == "00 00 ");

  player.Use("lever");
  Until(
      "the gate to open", [] { return StateOf("gate") == "open"; }, 1.2f);
  EXPECT_TRUE(Shows(player, "_SurvivalWaveWindow") && !level._StartWaveInteractable->availableForInteraction());
  for (auto [seconds, wolves] : {std::pair(1.8f, 0), {0.4f, 1}, {0.6f, 1}, {0.4f, 2}, {5, 2}}) {
    Wait(seconds);
    EXPECT_EQ(Count("enemy_wolf"), wolves);
  }
  EXPECT_EQ(GameItemObject::GetByLOID<gameobject::Enemy_BT>(All("enemy_wolf")[0])->target().loid(), player.heroID());
  EXPECT_EQ(level.state(), State::Wave) << "until all are dead";
  Slay(All("enemy_wolf"));
  Wait(4.5f);
  EXPECT_TRUE(StateOf("gate") == "closed" && prizes() == "00 00 ");
  UntilRewarded();
  EXPECT_TRUE(prizes() == "11 00 " && player.hero().level() == 2 && Shows(player, "_SurvivalWaveCompleteWindow"));

  player.Use("lever");
  Wait(15.5f);
  EXPECT_EQ(Count("enemy_wolf"), 2) << "after 3 and 13 seconds; the other point has no second wave";
  Slay(All("enemy_wolf"));
  UntilRewarded();
  EXPECT_EQ(prizes(), "10 11 ");
  EXPECT_TRUE(App::social()->IsAchievementComplete("survivalGraveyard") && !Shows(player, "_SurvivalWinWindow"));

  player.Use("lever");
  Wait(2);
  EXPECT_TRUE(level.state() == State::Wave && level.currentWave() == 2) << "for who wants more";
  EXPECT_TRUE(Shows(player, "_SurvivalWinWindow") && !App::gameData().IsGameEventPassed("halloween"));
  Wait(1);
  player.Tap(ControlType::Submit);
  UntilRewarded();
  EXPECT_FALSE(level._StartWaveInteractable->availableForInteraction()) << "there is no further one";
}

TEST_F(Waves, ArenaHoldsAtMostFortyOneCreatures) {
  Table("a", 1, {30});
  Table("b", 1, {30});
  Enter(Arena(R"("_Waves": [{"_Duration": 60}, {}])")).Use("lever");
  Wait(4);
  Lines wolves = All("enemy_wolf");
  EXPECT_EQ(wolves.size(), 41u);
  wolves.resize(3);
  Slay(wolves);
  EXPECT_EQ(Count("enemy_wolf"), 41);
}

TEST_F(Waves, DeadHeroesReviveBesideFriendAfterWave) {
  const std::string members = R"("_StartWaveInteractable": "./lever", "_Waves": [{}, {}, {}])";
  auto players = PlayOnCouch(Yard("level_survival_trial", "Level_Halloween", members, {}, {}, ' '), 2);
  Player &fallen = *players[0], &friendly = *players[1];
  location().deathOnFall = true;
  for (bool pit : {false, true}) {
    friendly.Use("lever");
    if (pit) fallen.Steer({0, 1});
    else Slay({fallen.heroID()});
    Until(
        "the hero's death", [&] { return !fallen.hero().alive(); }, 5);
    fallen.Rest();
    UntilRewarded();
    Wait(1);
    EXPECT_TRUE(fallen.hero().alive()) << pit;
    EXPECT_LT(Distance(fallen.position(), friendly.position()), 1.5f) << pit;
    EXPECT_EQ(StateOf("lever"), "0");
  }
}

TEST_F(Waves, DistantCreaturesFindSurvivor) {
  Table("a", 30, {1, 1});
  auto players = PlayOnCouch(Place(R"(
    "level": {"rpg.Level": null, "rpg.Level_Halloween": {"_SpawnPoints": ["./a"], "_StartWaveInteractable": "./lever",
                                                         "_Waves": [{"_Duration": 4}, {"_Duration": 4}, {}]}},
    "rows": ["########################", "#@,,,,,,,,,,,,,,,,,,,,a#", "#L,,,,,,,,,,,,,,,,,,,,,#", "########################"],
    "legend": {"a": {"name": "a", "rpg.SurvivalSpawn": {"_Spawn": "a"}},
               "L": {"id": "lever", "item": "inter_wave_lever"}})",
                                   {}, "level_survival_trial"),
                             2);
  auto bitten = [&](const Player& player, std::size_t since) {
    return machine().Heard(TQEventType::S2S_Damaged, player.heroID(), since) > 0;
  };
  for (bool duringTheHunt : {false, true}) {
    if (!duringTheHunt) Slay({players[0]->heroID()});
    players[1]->Use("lever");
    Until("a wolf", [] { return Count("enemy_wolf") == 1; });
    Wait(0.3f);
    auto* wolf = GameItemObject::GetByLOID<gameobject::Enemy_BT>(All("enemy_wolf")[0]);
    Player* survivor = players[1];
    if (!duringTheHunt) EXPECT_EQ(wolf->target().loid(), survivor->heroID());
    else if (wolf->target().loid() == survivor->heroID()) survivor = players[0];
    if (duringTheHunt) Slay({wolf->target().loid()});
    const std::size_t since = machine().eventCount();
    Until(
        "the survivor to be bitten", [&] { return bitten(*survivor, since); }, 25);
    Slay(All("enemy_wolf"));
    UntilRewarded();
  }
}

TEST_F(Waves, ArenaIsWonWhenTargetObjectIsDestroyed) {
  Player& player = Enter(Arena(R"("_Waves": [{}, {}], "_DestroyToWinObject": "./barrel", "_IsHalloween": true)"));
  for (int wave = 0; wave < 2; ++wave, UntilRewarded()) player.Use("lever");
  EXPECT_FALSE(App::gameData().IsGameEventPassed("halloween")) << "no wave wins it";
  rt::World::current().DestroyImmediate(&GameItemObject::GetByLOID("barrel")->object());
  Wait(2.5f);
  EXPECT_TRUE(Shows(player, "_SurvivalWinWindow") && App::gameData().IsGameEventPassed("halloween"));

  App::game()->GetHeroData(player.heroID())->score = 500;  // the bonus for the destroyed object
  player.Press("_SurvivalWinWindow/Ok");
  UntilShown();
  EXPECT_TRUE(App::isInMainMenu());
  EXPECT_EQ(Best("Graveyard"), 500);
}

TEST_F(Waves, InvalidWaveTablesAreReportedAndSkipped) {
  const char* const spawn = R"({"enemyID": "enemy_wolf", "prob": 1, "count": 1})";
  const std::string tables[] = {
      "{}", R"({"waves": [{"spawnInterval": 1, "spawns": [null]}]})",
      R"({"waves": [{"spawnInterval": 1, "spawns": [{"enemyID": "enemy_wolf", "prob": 1}]}]})",
      R"({"waves": [{"spawnInterval": 1, "spawns": [{"prob": 1, "count": 1}]}]})",
      fmt::format(R"({{"waves": [{{"spawnInterval": 0, "spawns": [{}]}}]}})", spawn)};
  std::string points, objects;
  for (int number = 0; const std::string& table : tables) {
    AddFile(fmt::format("Survivals/t{}.json", number), table);
    points += fmt::format(R"(, "./t{}")", number);
    objects += fmt::format(R"(, {{"name": "t{0}", "rpg.SurvivalSpawn": {{"_Spawn": "t{0}"}}}})", number++);
  }
  Enter(
      Place(fmt::format(R"("rows": ["@,"], "objects": [{{"name": "none", "rpg.SurvivalSpawn": {{"_Spawn": "none"}}}}{}],
    "level": {{"rpg.Level": null, "rpg.Level_Citadel": {{"_Day": {{"_DayDuration": 0}}, "_SpawnPoints": ["./none"{}]}}}})",
                        objects, points),
            {}, "level_citadel_trial"));
  Wait(2);
  EXPECT_TRUE(The<Level_Citadel>().isNight() && Count("enemy_") == 0);
  EXPECT_EQ(Errors("Level_Citadel.Init: invalid spawn point t"), 5);
}

TEST_F(Waves, GraveyardArenaCanBeWon) {
  Player& player = Enter("level_survival_graveyard");
  Outfit(player, 7, "weapon_sword");
  machine().Picture("start");
  for (int wave = 0; wave < 5; ++wave) ASSERT_NO_FATAL_FAILURE(FightAWave(player));
  player.Until("the victory window", [&] { return Shows(player, "_SurvivalWinWindow"); });
  EXPECT_TRUE(App::social()->IsAchievementComplete("survivalGraveyard"));
  EXPECT_GT(Best("Graveyard"), 500);
}

TEST_F(Waves, GraveyardArenaCanBeLostAndRetried) {
  Player& player = Enter("level_survival_graveyard");
  FightAWave(player);
  const auto afterOne = Best("Graveyard");
  player.Use("lever");
  player.Until("a creature", [&] { return Count("enemy_") > 0; });
  player.Wait(4);
  player.Fight();
  Slay({player.heroID()});
  player.Until(
      "the window with the score", [&] { return Shows(player, "_SurvivalDeathWindow"); }, 120);
  EXPECT_TRUE(afterOne > 0 && Best("Graveyard") > afterOne &&
              !App::social()->IsAchievementComplete("survivalGraveyard"));

  Wait(1);  // to read it
  player.Press("_SurvivalDeathWindow/Restart");
  UntilShown();
  EXPECT_TRUE(Count("enemy_") == 0 && StateOf("lever") == "0" && StateOf("cage1") == "closed");
}

TEST_F(Waves, GivingUpArenaStillRecordsBestScore) {
  Player& player = Enter("level_survival_graveyard");
  App::game()->GetHeroData(player.heroID())->score = 77;
  Wait(6);
  player.Tap(ControlType::Pause);
  player.Press("_PauseWindow/Exit");
  Frames(3);
  EXPECT_NE(player.Read("_LeaveWindow").find("round"), std::string::npos);
  player.Press("_LeaveWindow/Yes");
  UntilShown();
  Restart(machine());
  EXPECT_EQ(Best("Graveyard"), 77);
}

TEST_F(Waves, HalloweenArenaIsWonByDestroyingPumpkin) {
  Player& player = Enter("level_survival_halloween_2019");
  machine().Picture("start");
  player.WalkTo(player.PlaceOf("pumpkin") + Vec3{3, 0, 0});  // not beside the lever
  player.Hold(ControlType::Action);
  player.Run({-1, 0}, 2);
  player.Rest();
  EXPECT_EQ(machine().Heard(TQEventType::S2S_Damaged, "pumpkin"), 0);

  for (auto& wave : The<Level_Halloween>()._Waves) wave._Duration = 4;  // one group from each vault
  for (int wave = 1; wave <= 5; ++wave) {
    player.Use("lever");
    while (The<Level_Halloween>().completedWaveCount() < wave) Wait(1), Slay(All("enemy_"));
    Frames(3);
  }
  player.Attack("pumpkin");
  player.Until("the victory window", [&] { return Shows(player, "_SurvivalWinWindow"); });
  Wait(1);  // to read it
  player.Tap(ControlType::Cancel);
  UntilShown();
  EXPECT_TRUE(App::isInMainMenu() && App::gameData().IsGameEventPassed("halloween"));
}

// --- The citadel

TEST_F(Waves, CreaturesAppearEveryNight) {
  Table("a", 4, {1, 2});
  Table("b", 3.9f, {1}, true);  // once in each night and again after 3.9, 3.5, 3.2 and then each 2.8 seconds
  Enter(Yard("level_citadel_trial", "Level_Citadel", R"("_Day": {"_DayDuration": 3, "_NightDuration": 6})"));
  auto& level = The<Level_Citadel>();
  for (auto [night, atDusk, atDawn] : {std::tuple(0, 2, 4), {1, 7, 10}, {2, 11, 12}, {3, 13, 15}}) {
    EXPECT_TRUE(level.isDay() && level.dayNumber() == night && level.currentDuration() == 3);
    Until(
        "dusk", [&] { return level.isNight(); }, 3.2f);
    Frames(1);
    EXPECT_TRUE(Count("enemy_wolf") == atDusk && level.currentDuration() == 6 && level.currentTime() < 0.1f);
    Wait(5.8f);
    Until(
        "dawn", [&] { return level.isDay(); }, 0.3f);
    EXPECT_EQ(Count("enemy_wolf"), atDawn);
  }
}

TEST_F(Waves, DeadHeroRevivesBesideFriendAtDawn) {
  Table("a", 9, {0, 1});
  auto players = PlayOnCouch(
      Yard("level_citadel_trial", "Level_Citadel", R"("_Day": {"_DayDuration": 2, "_NightDuration": 4})"), 2);
  auto& level = The<Level_Citadel>();
  Until("dusk", [&] { return level.isNight(); });
  Slay({players[0]->heroID()});
  Wait(3);
  EXPECT_TRUE(level.isNight() && Count("enemy_wolf") == 0 && !players[0]->hero().alive());
  Until("dawn", [&] { return level.isDay(); });
  Wait(0.5f);
  EXPECT_TRUE(players[0]->hero().alive());
  EXPECT_LT(Distance(players[0]->position(), players[1]->position()), 1.5f);
  Until("the second night", [&] { return level.isNight(); });
  Frames(3);
  EXPECT_EQ(Count("enemy_wolf"), 1);
}

// Under an arena's id: only there has the HUD that window.
TEST_F(Waves, SecondWinInCitadelIsIgnored) {
  Player& player = Enter(Yard("level_survival_trial", "Level_Citadel", R"("_ShowWinScreenDelay": 2)"));
  The<Level_Citadel>().OnWin(false);
  Wait(1);
  The<Level_Citadel>().OnWin(true);
  EXPECT_FALSE(Shows(player, "_SurvivalWinWindow"));
  Wait(1.5f);
  EXPECT_TRUE(Shows(player, "_SurvivalWinWindow"));
  Wait(1);
  player.Tap(ControlType::Cancel);
  UntilShown();
  EXPECT_FALSE(App::isInMainMenu()) << "the second win doesn't count";
}

TEST_F(Waves, FirstNightInCitadelKeepCanBeSurvived) {
  Player& player = Enter("level_citadel_keep");
  auto& level = The<Level_Citadel>();
  machine().Picture("start");
  for (auto [stall, ware] : {std::pair("worker", "Barricade"), {"smith", "Club"}}) {
    player.Use(stall);
    machine().Picture(stall);
    EXPECT_NE(player.Read("_ShopWindow").find(ware), std::string::npos) << player.Read("_ShopWindow");
    player.Tap(ControlType::Cancel);
    player.Wait(0.5f);
  }
  player.WalkTo("well", 2);
  auto light = [] { return rt::Graphics::globals().Get<rt::Vec4>("_Ambient").x; };
  const float byDay = light();
  player.Until(
      "dusk", [&] { return level.isNight(); }, 61);
  player.Guard("the dark", [&] { return level.currentTime() > 5; });
  machine().Picture("night");
  EXPECT_LT(light(), byDay * 0.6f);
  while (level.isNight()) player.Fight(7), player.Wait(0.5f);
  EXPECT_TRUE(player.hero().alive() && level.dayNumber() == 1);
  EXPECT_GE(machine().Heard(TQEventType::S2S_Dead), 5);
  player.Guard("the morning", [&] { return light() == byDay; });

  Slay({player.heroID()});
  player.Until(
      "the window with the score", [&] { return player.Sees("_SurvivalDeathWindow/_Caption"); }, 10);
  EXPECT_EQ(player.Read("_SurvivalDeathWindow/_Caption") + " " + player.Read("_SurvivalDeathWindow/_ScoreText"),
            "Nights held 1");
  Wait(1);  // to read it
  player.Press("_SurvivalDeathWindow/Restart");
  UntilShown();
  EXPECT_TRUE(player.hero().alive() && player.hero().level() == 1 && Count("enemy_") == 0);
  EXPECT_EQ(The<Level_Citadel>().dayNumber(), 0);
}

// Follows the advice on the sign in the keep, a barricade in each gateway. After that the hero does nothing.
TEST_F(Waves, BarricadesProtectIdleHeroOnlyTemporarily) {
  Player& player = Enter("level_citadel_keep");
  auto& level = The<Level_Citadel>();
  level._Day._DayDuration = 8;
  for (const auto& gate : level._SpawnPoints) {
    const Vec3 place = gate->transform().position(), in = player.PlaceOf("well") - place;
    const Vec3 way = (std::abs(in.x) > std::abs(in.z) ? Vec3{in.x, 0, 0} : Vec3{0, 0, in.z}).Normalized();
    App::game()->AddToLocation(gameitem::GameItemManager::CreateGameItem("hp_defense_barricade"),
                               game::Position(place + way * 2), game::Rotation(rt::Quat::Look(way)));
  }
  Until("dusk", [&] { return level.isNight(); });
  Wait(15);
  machine().Picture("barred");
  EXPECT_TRUE(Count("enemy_") > 0 && Count("hp_defense") == 3 && player.hero().health() == player.hero().maxHealth());
  Until(
      "the hero's death", [&] { return !player.hero().alive(); }, 300);
}

// --- The village

class Siege : public Waves {
 protected:
  using State = Level_GFCitadel::State;

  std::string Village(std::string_view waves, char bank) {
    auto pumpkin = [](const char* name, int x) {
      return fmt::format(R"({{"name": "{0}", "template": "HPs/hp_base_gloamfen", "position": [{1}, 0, 7],
                             "rpg.SceneUID": {{"m_sceneUID": "{0}"}}}})",
                         name, x);
    };
    return Yard(game::Game::villageLocationID, "Level_GFCitadel",
                fmt::format(R"("_Waves": [{}], "_InvasionPumpkins": "./Besieged", "_DefaultPumpkins": "./Peaceful",
                               "_RemoveDefenceItemsEffect": "Effects/break_wood", "_Bell": "bell")",
                            waves),
                fmt::format(R"({{"name": "Besieged", "children": [{}, {}]}}, {{"name": "Peaceful"}},
                               {{"id": "wall", "item": "hp_defense_wall", "position": [17, 0, 3]}},
                               {{"id": "bell", "item": "inter_bell", "position": [9, 0, 5]}})",
                            pumpkin("west", 8), pumpkin("east", 17)),
                "siege:\n  wait used bell\n  signal start_first_wave\n"
                "  wait event victory\n  set held = \"true\"\n",
                bank);
  }
  static Level_GFCitadel& level() { return *Level_GFCitadel::instance(); }
  static std::string TargetOf(const std::string& loid) {
    return GameItemObject::GetByLOID<gameobject::Enemy_BT>(loid)->target().loid();
  }
  static void GiveApples(Player& player, int amount) {
    App::game()->PutToBackpack(player.heroID(), gameitem::GameItemManager::CreateGameItem("item_apple"), amount);
  }
  static int savedApples() { return App::LoadHeroFromSave(0)->backpack().GetAmount("item_apple"); }
  void Begin(Player& player) {
    player.Use("bell");
    Until("the siege", [] { return level().state() == State::Invasion; });
  }
};

TEST_F(Siege, VillageCanBeHeld) {
  Table("a", 20, {1, 1, 1});
  Table("b", 20, {1, 1});
  Player& player = Play(Village(R"({"_Duration": 8}, {"_Duration": 8}, {"_Duration": 1})", ','));
  Outfit(player, 3, "weapon_club");
  EXPECT_TRUE(level()._DefaultPumpkins->activeSelf() && !level()._InvasionPumpkins->activeSelf());
  Begin(player);
  EXPECT_TRUE(!level()._DefaultPumpkins->activeSelf() && level()._InvasionPumpkins->activeSelf());
  EXPECT_TRUE(GameHelpers::isGFCitadelDisableSavesOn());
  Wait(0.7f);
  const Lines wolves = All("enemy_wolf");
  ASSERT_EQ(wolves.size(), 2u);
  EXPECT_TRUE(TargetOf(wolves[0]) == "west" && TargetOf(wolves[1]) == "east");
  Until(
      "a bite at the defended letter", [&] { return machine().Heard(TQEventType::S2S_Damaged, "east") > 0; }, 7);

  for (int seconds = 0; seconds < 60 && level().state() == State::Invasion; ++seconds) {
    for (const std::string& wolf : All("enemy_wolf")) player.Attack(wolf);
    player.Wait(1);
  }
  Wait(1);
  EXPECT_TRUE(level().state() == State::Victory && machine().Heard(TQEventType::S2S_Dead) == 5);
  EXPECT_TRUE(App::game()->gameVariables()->GetGlobalQuestVariable_Bool("held"));
  EXPECT_FALSE(GameHelpers::isGFCitadelDisableSavesOn() || location().Exist("wall") ||
               GameItemObject::GetByLOID("wall"));
  TQEvents::SendM2A_DecorationEvent("start_first_wave");
  Wait(1);
  EXPECT_EQ(level().state(), State::Victory);
}

TEST_F(Siege, LossRestoresGameFromBeforeSiegeForAll) {
  Table("a", 20, {1});
  auto players = PlayOnline(Village(R"({"_Duration": 1})", ','), 2);
  for (Player* player : players) player->Do([&] { GiveApples(*player, 1); });
  Begin(*players[0]);
  for (Player* player : players) player->Do([&] { GiveApples(*player, 2); });
  Wait(1.5f);
  const Lines wolves = All("enemy_wolf");
  ASSERT_EQ(wolves.size(), 1u) << "only the master sends any";
  EXPECT_EQ(players[1]->Do([] { return All("enemy_wolf"); }), wolves);
  Slay({"west"});
  Until(
      "the next target", [&] { return TargetOf(wolves[0]) == "east"; }, 2);
  players.push_back(&Join());
  Until("a friend who comes late", [&] { return players[2]->isPlaying(); });
  Wait(0.5f);
  EXPECT_TRUE(players[2]->Do([] { return level()._InvasionPumpkins->activeSelf(); }));
  players[1]->Do([] { EXPECT_TRUE(App::SaveCoop() && savedApples() == 3); });
  TQEvents::SendM2A_DecorationEvent("save_game");
  players[0]->Tap(ControlType::Inventory);
  Slay({"east"});
  Wait(1);
  for (Player* player : players) {
    EXPECT_TRUE(player->Do([] { return level().state() == State::PumpkinDeath && level().disableSaves; }));
    EXPECT_TRUE(Shows(*player, "_DeathWindowGFCitadel"));
  }
  players[1]->Do([] { EXPECT_TRUE(!App::SaveCoop() && savedApples() == 1) << "nor by leaving now"; });
  players[0]->Tap(ControlType::Inventory);  // closes the window that was open when the village fell
  players[0]->Tap(ControlType::Submit);
  Until(
      "the restart", [&] { return !players[0]->isPlaying(); }, 3);
  UntilShown();
  EXPECT_EQ(Count("hp_base"), 2);
  EXPECT_EQ(StateOf("bell"), "0");
  EXPECT_EQ(level().state(), State::Prepare);
  for (Player* player : {players[0], players[1]}) EXPECT_EQ(player->Has("item_apple"), 1);
}

TEST_F(Siege, GuestKeepsHisGainsIfHostLeaves) {
  Table("a", 20, {1});
  auto players = PlayOnline(Village(R"({"_Duration": 1})", ','), 2);
  Begin(*players[0]);
  players[1]->Do([&] { GiveApples(*players[1], 2); });
  players[0]->Tap(ControlType::Pause);
  players[0]->Press("_PauseWindow/Exit");
  players[0]->Press("_LeaveWindow/Yes");
  players[1]->Until("the message about the lost connection",
                    [&] { return players[1]->Sees("_DisconnectedWindow/Ok"); });
  EXPECT_NE(players[1]->Read("_DisconnectedWindow").find("is saved"), std::string::npos);
  Restart(players[1]->machine());
  EXPECT_EQ(players[1]->Do(&savedApples), 2);
}

TEST_F(Siege, WaveTimerPausesWhileEightyCreaturesLive) {
  Table("a", 0.5f, {40, 1});
  Begin(Play(Village(R"({"_Duration": 0.9}, {"_Duration": 0.2})", '#')));
  Wait(3);
  ASSERT_EQ(Count("enemy_wolf"), 80);
  Slay(All("enemy_wolf"));
  Wait(1);
  EXPECT_TRUE(Count("enemy_wolf") == 1 && level().state() == State::Invasion) << "the second wave has waited";
}

// --- The woods

TEST_F(Waves, MissingTorchInLocationDataIsIgnored) {
  Play(Place(R"("rows": ["@t"], "legend": {"t": {"id": "torch", "item": "inter_torch"}},
                "level": {"rpg.Level_ResourceGenerator": {"_Tourches": [null, "./torch"]}, "rpg.Level": null})"));
  EXPECT_EQ(The<Level_ResourceGenerator>().torches(), std::vector{&The<gameobject::HIO_Torch>()});
}

}  // namespace dungeons_test
