#include "game/spawn_manager.h"

#include "foundation/record_json.h"
#include "kit/kit.h"
#include "kit/scripted_random.h"

namespace {

using namespace rpg::game;

class SpawnManagerTest : public kit::PeerTest {
 protected:
  SpawnManager manager{*vald::FromJSON<SpawnsData>(R"({"spawns": {
    "rows": {"spawnLevels": [{"heroLevel": 5, "items": [{"itemID": "low", "prob": 1}]},
                             {"heroLevel": 10, "items": [{"itemID": "middle", "prob": 1}]},
                             {"heroLevel": 20, "items": [{"itemID": "high", "prob": 1}]}]},
    "weights": {"spawnLevels": [{"items": [{"itemID": "never"}, {"itemID": "negative", "prob": -4},
                                           {"itemID": "rat", "itemIDDun": "cave rat", "prob": 2},
                                           {"itemID": "wolf", "prob": 6}]}]},
    "no weight": {"spawnLevels": [{"items": [{"itemID": "never"}]}]},
    "no items": {"spawnLevels": [{}]},
    "no rows": {}}})")};
  kit::ScriptedRandom draws;
};

TEST_F(SpawnManagerTest, HeroLevelSelectsWhichCreaturesSpawn) {
  draws.ThenAlways(0.5);
  const std::pair<int, std::string> cases[] = {{1, "low"},     {5, "low"},   {6, "middle"},
                                               {10, "middle"}, {11, "high"}, {21, "high"}};
  for (auto& [level, item] : cases) EXPECT_EQ(manager.CalculateSpawn("rows", level, false), item) << level;
}

TEST_F(SpawnManagerTest, SpawnedCreatureIsChosenByWeight) {
  const std::tuple<double, bool, std::string> cases[] = {
      {0, false, "rat"}, {0.25, false, "rat"}, {0.26, false, "wolf"}, {0.1, true, "cave rat"}, {0.999, true, "wolf"}};
  for (auto& [draw, dungeon, item] : cases) {
    draws.Add({draw});
    EXPECT_EQ(manager.CalculateSpawn("weights", 1, dungeon), item) << draw;
  }
}

TEST_F(SpawnManagerTest, EmptyTableSpawnsNothing) {
  draws.ThenAlways(0);
  for (const char* id : {"", "unknown", "no weight", "no items", "no rows"})
    EXPECT_EQ(manager.CalculateSpawn(id, 1, false), "") << id;
}

}  // namespace
