#include "app/command_line.h"
#include "game/location/location.h"
#include "input/game_input.h"
#include "kit/memory_room.h"
#include "runtime/scene/world.h"
#include "runtime/tree/tree_globals.h"
#include "shell/saves/save_lock.h"
#include "small_world.h"

namespace {

using namespace rpg;

struct GameStartsTest : SmallWorldTest {
  GameStartsTest() { Launch(); }

  static App::CouchPlayer Player(int slot, int pad) { return {slot, GameInput::counchPlayerInputs()[pad]}; }
  static std::vector<int> slots() {
    std::vector<int> all;
    for (auto& hero : game().localHeroes()) all.push_back(App::GetHeroSaveIndex(hero->instanceID()));
    return all;
  }
};

TEST_F(GameStartsTest, NewCouchHeroesTakeNextFreeSaveSlots) {
  Play(1, "level_woods");
  App::StartCouch(-1, {Player(-1, 0), Player(-1, 1), Player(-1, 2)}, game::GameDifficulty::Hard, "level_tutorial_v2");
  RunUntilShown();
  EXPECT_EQ(slots(), (std::vector{0, 2, 3}));
  EXPECT_TRUE(App::currentSaveIndex() == 0 && game().couch() && game().difficulty() == game::GameDifficulty::Hard);
  EXPECT_EQ(GameInput::GetPlayerInput(2), GameInput::counchPlayerInputs()[2]);
  EXPECT_TRUE(game().GetLocalHero(2)->weapon() && game().GetLocalHero(2)->equippedShield());
  EXPECT_FALSE(game().location()->Exist("shovel") || game().location()->Exist("shield"));
  EXPECT_TRUE(App::HasGameSave(0) && !App::HasGameSave(2));

  App::DeleteSave(1);
  Launch();
  EXPECT_EQ(App::CorrectSaveIndex(-1), 1);
  EXPECT_FALSE(App::HasGameSave(1) || App::GetSaveInfo(1));
  CommandLine{.start = "couch", .slot = 2}.StartGame();
  EXPECT_EQ(slots(), (std::vector{2, 3}));
  EXPECT_EQ(log.errors(), Lines());
}

TEST_F(GameStartsTest, HeroHasWeaponWhenGameStartsPastTutorial) {
  for (auto [location, armed] : {std::pair{"level_tutorial_v2", false}, {"level_woods", true}}) {
    Launch();
    CommandLine{.start = "single", .location = location}.StartGame();
    EXPECT_EQ(game().firstHero()->weapon() != nullptr, armed) << location;
    EXPECT_EQ(game().gameVariables()->IsLevelOpen(location), armed) << location;
  }
}

TEST_F(GameStartsTest, CouchSaveSlotWithoutHeroGetsDefaultHero) {
  App::StartCouch(5, {Player(-1, 0), Player(-1, 1)}, {}, "level_woods");
  std::string holder = App::LoadHeroFromSave(5)->instanceID();
  EXPECT_TRUE(App::Save());
  EXPECT_TRUE(App::GetSaveInfo(5)->defaultHero && App::LoadHeroFromSave(5)->weapon());
  EXPECT_EQ(App::LoadHeroFromSave(5)->instanceID(), holder);
  EXPECT_FALSE(App::GetSaveInfo(0)->defaultHero);
}

TEST_F(GameStartsTest, DeepLinkStartsArenaOnlyFromMenuAndSavesNothing) {
  for (const char* url :
       {"", "thornquill://event", "thornquill://event?", "thornquill://event?x", "http://e?graveyard"})
    EXPECT_FALSE(App::OnDeepLink(url)) << url;
  EXPECT_TRUE(App::OnDeepLink("thornquill://event?graveyard?from=mail"));
  EXPECT_FALSE(App::OnDeepLink("thornquill://event?graveyard"));
  RunUntilShown();
  EXPECT_FALSE(App::OnDeepLink("thornquill://event?graveyard"));
  EXPECT_TRUE(scene() == "level_survival_graveyard" && App::isSingle() && game().firstHero()->weapon());
  App::SaveGame();
  EXPECT_FALSE(App::HasSave(0) || App::HasSave(-1) || App::HasGameSave(-1));
  EXPECT_EQ(log.errors(), Lines());
}

TEST_F(GameStartsTest, NothingIsSavedDuringSiege) {
  GameHelpers::SetGFCitadelDisableSaves([] { return true; });
  Play(0, "level_woods");
  EXPECT_FALSE(App::HasSave(0));
}

TEST_F(GameStartsTest, GuestPlaysHostsGameAndSavesOnlyOwnHero) {
  kit::MemoryRoom room;
  rt::Peer master;
  {
    rt::Peer::Scope scope(master);
    room.Join(rt::World::current().Create("server").Add<NetServer>());
  }
  room.Join(App::server());
  EXPECT_FALSE(App::StartCoop(4));
  ASSERT_TRUE(App::StartCoop(-1));
  EXPECT_EQ((*rt::treeGlobals)["isMaster"], rt::Value(false));
  EXPECT_FALSE(App::Coop_LoadLevel("level_woods", {}, {}));

  const std::string own = App::LoadHeroFromSave(0)->instanceID();
  App::Coop_LoadGame(App::dataProvider().LoadString("saves/0/hero"), R"({"currentLocationID":"level_woods"})", {},
                     {"world_map", "[1]", "../hero", "x", "hero", R"({"instanceID":"another"})", "odd"});
  EXPECT_EQ(game().firstHeroID(), own);
  EXPECT_EQ(App::CurrentSave_LoadCustomData<std::vector<int>>("world_map"), std::vector{1});
  App::CurrentSave_SaveCustomData("world_map", std::vector{2});
  EXPECT_EQ(App::CurrentSave_LoadCustomData<std::vector<int>>("world_map"), std::vector{2});
  EXPECT_FALSE(App::Coop_LoadLevel("../../account/settings", {}, "{}"));
  EXPECT_EQ(log.errors().size(), 2u);

  for (std::string gone : {"shovel", "shield"}) {  // the second time it is there already
    ASSERT_TRUE(App::Coop_LoadLevel("level_woods", {}, R"({"deletedObjects":[")" + gone + "\"]}"));
    RunUntilShown();
    EXPECT_FALSE(game().location()->Exist(gone));
  }

  App::ReinitServer();
  Step();
  ASSERT_TRUE(App::isMaster() && !App::isCoop());
  game().firstHero()->AddExperience(2);
  App::CurrentSave_SaveCustomData("world_map", std::vector{3});
  App::SaveGame();
  EXPECT_EQ(App::LoadHeroFromSave(0)->levelExperience(), 2);
  EXPECT_FALSE(App::HasGameSave(0) || App::dataProvider().Exist("saves/0/world_map"));

  Play(1, "level_woods");
  room.Join(App::server());
  ASSERT_TRUE(App::StartCoop(0));
  App::ReinitServer();  // before the master's game has come
  App::Save();
  EXPECT_FALSE(App::HasGameSave(0)) << "that of slot 1";
  End();  // before its network
}

}  // namespace
