#pragma once

#include "game/spawns_data.h"

namespace rpg::game {

// Chooses at random what a spawn point creates. Only used on the master.
class SpawnManager {
 public:
  explicit SpawnManager(const SpawnsData& data);

  // Returns an item id; empty for an unknown spawn id, or if there is nothing to choose from. `dungeon`: whether the
  // point is in a dungeon.
  std::string CalculateSpawn(std::string_view spawnID, int heroLevel, bool dungeon) const;

 private:
  using Item = SpawnsData::SpawnLevel::Item;
  struct SpawnLevel {
    int heroLevel = 0;
    vald::RandomItemGenerator<Item> spawns;
  };

  rt::OrderedMap<std::string, std::vector<SpawnLevel>> m_spawns;  // each with at least one row
};

}  // namespace rpg::game
