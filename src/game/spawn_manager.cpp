#include "game/spawn_manager.h"

#include <algorithm>

namespace rpg::game {

SpawnManager::SpawnManager(const SpawnsData& data) {
  for (const auto& [spawnID, spawn] : data.spawns) {
    for (const SpawnsData::SpawnLevel& row : spawn.spawnLevels) {
      SpawnLevel level{row.heroLevel};
      for (const Item& item : row.items) level.spawns.Add(std::make_shared<Item>(item));
      level.spawns.Recalculate();
      m_spawns[spawnID].push_back(std::move(level));
    }
  }
}

std::string SpawnManager::CalculateSpawn(std::string_view spawnID, int heroLevel, bool dungeon) const {
  const std::vector<SpawnLevel>* rows = spawnID.empty() ? nullptr : m_spawns.Get(spawnID);
  if (!rows) return {};
  auto row = std::find_if(rows->begin(), rows->end() - 1,  // the last row serves all higher levels
                          [&](const SpawnLevel& level) { return level.heroLevel >= heroLevel; });
  std::shared_ptr<Item> item = row->spawns.GetItem();
  if (!item) return {};
  return dungeon && !item->itemIDDun.empty() ? item->itemIDDun : item->itemID;
}

}  // namespace rpg::game
