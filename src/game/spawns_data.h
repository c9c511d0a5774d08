#pragma once

#include "foundation/random_item_generator.h"
#include "runtime/core/type.h"

namespace rpg::game {

// The asset Core/Spawns: what a spawn point may create, by its spawn id and the hero's level.
class SpawnsData : public rt::Record {
  RT_CLASS(SpawnsData, rt::Record)
 public:
  struct SpawnLevel {
    RT_STRUCT(SpawnLevel)
    struct Item : vald::IRandomItemGeneratorItem {
      RT_STRUCT(Item)
      std::string itemID;
      std::string itemIDDun;  // the item id that replaces `itemID` in a dungeon; may be empty
      float prob = 0;         // the item's weight among those of the row

      float probability() const override { return prob; }
    };

    int heroLevel = 0;  // the highest level that this row serves; the last row serves all higher ones, too
    std::vector<Item> items;
  };

  struct Spawn {
    RT_STRUCT(Spawn)
    std::vector<SpawnLevel> spawnLevels;
  };

  rt::OrderedMap<std::string, Spawn> spawns;
};

}  // namespace rpg::game
