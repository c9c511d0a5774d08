// The rules of a generated level, in a dungeon of two rooms.

#include "characters/creatures/enemy_bt.h"
#include "dungeons_kit.h"
#include "game/events/fights.h"
#include "game/events/tq_event_names.h"
#include "levels/dungeon/level_dungeon.h"
#include "runtime/dungeon/dungeon_flow.h"
#include "runtime/render/graphics.h"
#include "runtime/tree/behavior_tree.h"
#include "world/hazards/hazards.h"

namespace dungeons_test {

class SmallDungeon : public LevelTest {
 protected:
  static constexpr std::string_view kID = "level_random_dungeon";

  // The first room lies from z = 0 to 14, and the second north of it. The hero starts at (9, 11).
  void Rooms(std::string_view legend, std::string_view firstRow = "#...#", std::string_view lock = "",
             std::string_view second = "D") {
    AddFile("Trial/first.plan.json", fmt::format(R"({{"theme": "Themes/archive", "legend": {{{}}}, "rows": [
      "####D####", "#.......#", "#.......#", "#.......#", "#.......#", "##{}##", "#########"]}})",
                                                 legend, firstRow));
    AddFile("Trial/second.plan.json", fmt::format(R"({{"theme": "Themes/archive", "level": {{"DungeonRoom":
      {{"_Turns": false}}}}, "rows": ["#####", "#...#", "#...#", "##{}##"]}})",
                                                  second));
    AddFile("Dungeons/archive.asset.json", Flow(lock));
  }
  static std::string Flow(std::string_view lock) {
    return fmt::format(R"({{"class": "rt.DungeonFlow", "sets": {{"a": ["Trial/first"], "b": ["Trial/second"]}},
      "stretches": [{{"rooms": "a"}}, {{"rooms": "b", "lock": "{}"}}], "props": [{{"group": "stores"}}]}})",
                       lock);
  }
  static int Seed() {
    auto variables = App::game()->gameVariables()->GetLevelVariables(kID);
    return variables->GetVariable<std::shared_ptr<Level_Dungeon::DungeonParams>>("dungeonParams")->seed;
  }
  void Reload() {
    App::LoadLevel(std::string(kID));
    UntilShown();
  }
};

TEST_F(SmallDungeon, SpawnedObjectsHaveSameIdsOnEveryVisit) {
  Rooms(R"("1": {"id": "chest_2", "item": "inter_chest", "drop": "drop_chest"},
           "2": {"item": "inter_lever", "active": false, "slot": {"rpg.DungeonGameItemUIDOverride": {"_ID": "gate_a"}}},
           "3": {"id": "foe", "item": "enemy_nest",
                 "slot": {"rpg.BehaviorTreeParams": {"_Params": {"turnSpeed": {"_Type": "Float", "_Float": 77}}}}})",
        "123bb");
  Play(kID);
  for (int visit = 0; visit < 2; ++visit, Reload()) {
    EXPECT_EQ(location().GetBehavior<location::Behavior>("1:chest_2")->drop, "drop_chest");
    EXPECT_EQ(GameItemObject::GetByLOID("1:chest_2")->object().parent()->name(), "chest_2");
    EXPECT_FALSE(location().GetObject("gate_a")->active());
    Frames(2);
    auto* tree = GameItemObject::GetByLOID<gameobject::Enemy_BT>("1:foe")->behaviorTree();
    EXPECT_EQ(*tree->Find<rt::tree::SharedFloat>("turnSpeed"), 77);
    EXPECT_EQ(Count("hp_barrel"), 1) << "the other props have gone";
  }
}

TEST_F(SmallDungeon, DestroyedObjectsStayGone) {
  Rooms("", "K.N.b", "brass", "L");
  Play(kID);
  ASSERT_EQ(All("inter_"), (Lines{"2:door", "1:key"}));
  Reload();
  ASSERT_EQ(All("inter_"), (Lines{"2:door", "1:key"}));
  for (const std::string& loid : {All("hp_").at(0), std::string("2:door"), std::string("1:key")})
    App::game()->RemoveFromLocation(loid);
  Wait(1);
  Slay(All("enemy_"));  // they are still falling
  Reload();
  EXPECT_EQ(Count("inter_") + Count("hp_") + Count("enemy_nest"), 0);
  EXPECT_FALSE(GameItemObject::GetByLOID("2:door") || GameItemObject::GetByLOID("1:key"));
}

TEST_F(SmallDungeon, LockWithUnknownKeyCreatesNoDoorOrChest) {
  Rooms("", "K....", "iron", "L");
  Play(kID);
  EXPECT_EQ(All("inter_"), Lines());
}

TEST_F(SmallDungeon, ObjectWithoutIdIsReportedAndRemoved) {
  Rooms(R"("1": {"template": "HPs/hp_crate"})", "1....");
  Play(kID);
  EXPECT_EQ(Errors("Level_Dungeon: object hp_crate has no DungeonGameItemUID. location level_random_dungeon"), 1);
  EXPECT_EQ(Count("hp_"), 0);
}

TEST_F(SmallDungeon, FloorTriggerRaisesSpikesEvenOnLaterVisit) {
  Rooms("", "M._..");
  Player& player = Play(kID);
  Reload();
  auto& trap = *GameItemObject::GetByLOID<gameobject::Trap>(All("enemy_trap").at(0));
  player.WalkTo({9, 0, 5});
  EXPECT_EQ(trap.state(), gameobject::Trap::State::Down);
  player.WalkTo({9, 0, 3});
  Frames(3);
  EXPECT_EQ(trap.state(), gameobject::Trap::State::Up);
}

TEST_F(SmallDungeon, SpikesStayDownOnceCreatureRaisingThemDies) {
  Rooms("", "T.e.e");
  Player& player = Play(kID);
  player.fightsOnTheWay = false;
  Outfit(player, 1, "weapon_club");
  Reload();
  const Lines traps = All("enemy_trap");
  auto up = [&](int which) {
    return GameItemObject::GetByLOID<gameobject::Trap>(traps.at(which))->state() == gameobject::Trap::State::Up;
  };
  const float health = player.hero().health();
  player.WalkTo(player.PlaceOf(traps[0]));
  EXPECT_FALSE(up(0)) << "there is time to step off";
  player.Until(
      "the spikes to rise", [&] { return up(0); }, 3);
  Frames(3);
  machine().Picture("spikes");
  EXPECT_TRUE(!up(1) && player.hero().health() < health);

  player.Attack(All("enemy_stamp").at(0));
  player.WalkTo(player.PlaceOf(traps[1]));
  const int blows = machine().Heard(TQEventType::S2S_Damaged, player.heroID());
  Wait(4);
  EXPECT_EQ(machine().Heard(TQEventType::S2S_Damaged, player.heroID()), blows);
}

TEST_F(SmallDungeon, HeroWhoFallsIntoPitRestartsAtEntrance) {
  Rooms("", "N   .");
  Player& player = Play(kID);
  Wait(1);
  Slay(All("enemy_"));
  App::SaveGame();
  player.Run({0, -1}, 4);
  player.Until("the death window", [&] { return Shows(player, "_DeathWindow"); });
  Wait(1);  // to read it
  player.Press("_DeathWindow/_RestartButton");
  UntilShown();
  EXPECT_TRUE(player.hero().alive() && player.position().z > 10 && Count("enemy_nest") == 0);
}

TEST_F(SmallDungeon, WallsSinkForFirstHero) {
  Rooms("");
  auto players = PlayOnCouch(kID, 2);
  auto& level = The<Level_Dungeon>();
  auto& tuning = const_cast<GlobalParams::Game&>(GlobalParams::game());
  tuning.dungeonWallMinAlpha = 0.2f, tuning.dungeonWallAlphaSwitchDuration = 0.5f;
  tuning.dungeonWallMaxAlphaDist = 2, tuning.dungeonWallAlphaZShift = 1;
  auto walls = [] { return rt::Graphics::globals().Get<rt::Vec4>("_DungeonWallParams"); };
  auto put = [](Player* player, float z) {
    GameItemObject* hero = GameItemObject::GetByLOID(player->heroID());
    hero->transform().SetPosition({9, 0, z});
    hero->UpdatePosition();
  };

  EXPECT_TRUE(level.IsTileVisited(level.allTiles()[0]));
  EXPECT_FALSE(level.IsTileVisited(level.allTiles()[1]));
  EXPECT_FALSE(level.IsTileVisited({}));
  put(players[1], 19);
  Wait(1.5f);
  EXPECT_TRUE(level.IsTileVisited(level.allTiles()[1]));
  EXPECT_EQ(walls().z, 1) << "only the first hero counts for the walls";

  put(players[0], 17);
  Frames(1);
  const struct {
    int frames;
    float alpha, south;
  } steps[] = {{0, 0.2f, 1}, {6, 0.52f, 1}, {15, 0.68f, 15}, {30, 0.2f, 15}};
  for (auto [frames, alpha, south] : steps) {
    Frames(frames);
    EXPECT_NEAR(walls().y, alpha, 0.01f);
    EXPECT_TRUE(walls().x == 0.5f && walls().z == south) << walls().z;
  }

  EXPECT_EQ(walls().w, 1) << "what lies south of both rooms stays low";

  put(players[0], 7);
  Frames(10);
  const float halfway = walls().y;
  put(players[0], 17);
  Frames(1);
  EXPECT_NEAR(walls().y, halfway, 0.06f) << "the walls jump when he turns back";

  tuning.dungeonWallAlphaSwitchDuration = tuning.dungeonWallMaxAlphaDist = 0;
  put(players[0], 7);
  Frames(1);
  EXPECT_TRUE(std::isfinite(walls().x) && std::abs(walls().y - 0.2f) < 0.001f && walls().z == 1);
}

TEST_F(SmallDungeon, WallsStayLowForDeadGuest) {
  Rooms("");
  Player& guest = *PlayOnline(kID, 2)[1];
  const float start = guest.position().z;
  auto southOfRoom = [&] {
    return guest.Do([] { return rt::Graphics::globals().Get<rt::Vec4>("_DungeonWallParams").z; });
  };
  guest.WalkTo({9, 0, 17});
  Wait(1);
  const float before = southOfRoom();
  ASSERT_GT(before, start);
  Slay({guest.heroID()});
  Wait(1);
  EXPECT_FALSE(guest.hero().alive());
  EXPECT_EQ(southOfRoom(), before);
  const auto heroes = guest.Do([] { return rt::Graphics::globals().Get<std::vector<rt::Vec4>>("_HeroPlaces"); });
  EXPECT_EQ(heroes.at(0).w, 1) << "walls rise before him";
}

TEST_F(SmallDungeon, FailedGenerationRetriesWithNewSeedUnlessSaved) {
  Rooms("");
  Play("level_camp");
  App::LoadLevel(std::string(kID));
  Level_Dungeon::DeleteGameVariableParams(kID);
  UntilShown();
  EXPECT_EQ(Errors("Dungeon generation"), 1);
  ASSERT_EQ(App::game()->currentLocationID(), kID);

  const int first = Seed();
  const rt::Ref flow = rt::Resources::Load<rt::DungeonFlow>("Dungeons/archive");  // it stays while it is held
  flow->span = 1;
  auto attempts = [&] {
    Reload();
    EXPECT_EQ(App::game()->currentLocationID(), "level_camp");
    return std::ranges::count_if(TakeErrors(), [](auto& line) { return line.find("Dungeon generation") != line.npos; });
  };
  EXPECT_EQ(attempts(), 1);
  EXPECT_EQ(Seed(), first);
  EXPECT_EQ(attempts(), 2);
}

}  // namespace dungeons_test
