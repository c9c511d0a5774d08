#include "data/global_params.h"

#include "kit/kit.h"
#include "runtime/scene/resources.h"

namespace {

using rpg::GlobalParams;
using enum rpg::game::GameDifficulty;
using GlobalParamsTest = kit::PeerTest;

TEST_F(GlobalParamsTest, DifficultyAndPlayerCountSelectTheirParameters) {
  AddFile("GlobalParams.object.json", R"({"name": "G", "rpg.GlobalParams": {"_Game": {
      "_DungeonWallAlphaDist": 3, "_DefaultSpawnCurve": {"keys": [[1, 0.5], [5, 1], [9, 0]]},
      "_Difficulties": [{"_Name": "a"}, {"_Name": "b"},
          {"_Name": "c", "_CoopEnemyHealthMultiplier": [1, 1.5, 2, 2.5], "_CoopEnemySpawnMultiplier": []}]}}})");
  GlobalParams::Init();
  const GlobalParams::Game& game = GlobalParams::game();
  std::string names;
  for (auto difficulty : {Easy, Normal, Hard, None, rpg::game::GameDifficulty(9)})
    names += game.GetDifficulty(difficulty).name;
  EXPECT_EQ(names, "abcbb");

  for (auto [players, factor] : {std::pair(0, 1.0f), {1, 1}, {2, 1.5f}, {4, 2.5f}, {7, 2.5f}}) {
    EXPECT_EQ(game.GetDifficulty(Hard).GetCoopEnemyHealthMultiplier(players), factor);
    EXPECT_EQ(game.GetDifficulty(Hard).GetCoopEnemyDamageMultiplier(players), 1);
    EXPECT_EQ(game.GetDifficulty(Hard).GetCoopEnemySpawnMultiplier(players), 1);
  }
  for (auto [level, share] : {std::pair(0, 0.5f), {3, 0.75f}, {5, 1}, {8, 0.25f}, {20, 0}})
    EXPECT_EQ(game.defaultSpawnCurve.Evaluate(float(level)), share);
  EXPECT_EQ(game.dungeonWallMaxAlphaDist, 3);
  EXPECT_EQ(game.navMeshTileSize, 32);  // what content leaves out keeps its default
}

TEST_F(GlobalParamsTest, DefaultsApplyUntilTemplateIsFound) {
  rt::Resources::SetRoot(folder.path());
  GlobalParams::Init();
  EXPECT_TRUE(log.Has("unable to load resource GlobalParams"));
  EXPECT_EQ(GlobalParams::wordlMap().roadEventProb, 0.7f);

  AddFile("GlobalParams.object.json", R"({"name": "G", "rpg.GlobalParams": {"_WorldMap": {"_RoadEventProb": 1}}})");
  GlobalParams::Init();
  EXPECT_EQ(GlobalParams::wordlMap().roadEventProb, 1);
}

}  // namespace
