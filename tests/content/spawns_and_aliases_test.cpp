#include "data/game_item_manager.h"
#include "game/spawns_data.h"
#include "game/storage/data_provider.h"
#include "kit/game_data.h"
#include "kit/kit.h"
#include "shell/services/aliases.h"
#include "shell/services/asset_data_reader.h"

namespace {

using namespace rpg;

class SpawnsAndAliasesTest : public kit::PeerTest {
 protected:
  game::DataReader assets{std::make_shared<AssetDataReader>(), std::make_shared<game::DataSerializer_Json>()};
};

TEST_F(SpawnsAndAliasesTest, EverySpawnRowIsReachableAndSpawnsKnownItems) {
  kit::StartGameData();
  auto known = &gameitem::GameItemManager::IsValidItemID;
  auto data = assets.Load<game::SpawnsData>("Core/Spawns");
  ASSERT_TRUE(data && !data->spawns.empty());
  for (auto& [id, spawn] : data->spawns) {
    SCOPED_TRACE(id);
    EXPECT_FALSE(spawn.spawnLevels.empty());
    int below = -1;
    for (auto& row : spawn.spawnLevels) {
      EXPECT_GT(row.heroLevel, std::exchange(below, row.heroLevel));
      EXPECT_FALSE(row.items.empty());
      for (auto& item : row.items) {
        EXPECT_GT(item.prob, 0);
        EXPECT_TRUE(known(item.itemID)) << item.itemID;
        EXPECT_TRUE(item.itemIDDun.empty() || known(item.itemIDDun)) << item.itemIDDun;
      }
    }
  }
}

TEST_F(SpawnsAndAliasesTest, NoAliasPointsToAnotherAlias) {
  auto table = assets.Load<Aliases>("Core/Aliases");
  ASSERT_TRUE(table && !table->aliases.empty());
  for (auto& [alias, id] : table->aliases) EXPECT_TRUE(!id.empty() && table->GetID(id) == id) << alias;
}

}  // namespace
