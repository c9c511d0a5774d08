#pragma once

#include "game/spawns_data.h"

namespace rpg::game {

// Draws what a spawn point makes. Only the master asks.
class SpawnManager {
 public:
  explicit SpawnManager(const SpawnsData& data);

  // An item id; none for an unknown spawn id and where there is nothing to draw. `dungeon`: in a generated one.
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
