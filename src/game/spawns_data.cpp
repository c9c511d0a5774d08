#include "game/spawns_data.h"

RT_DESCRIBE(rpg::game::SpawnsData) {
  type.stored("spawns", &SpawnsData::spawns);
}
RT_DESCRIBE_NESTED(rpg::game::SpawnsData, Spawn) {
  type.stored("spawnLevels", &Spawn::spawnLevels);
}
RT_DESCRIBE_NESTED(rpg::game::SpawnsData, SpawnLevel) {
  type.stored("heroLevel", &SpawnLevel::heroLevel).stored("items", &SpawnLevel::items);
}
RT_DESCRIBE_AS(rpg::game::SpawnsData::SpawnLevel::Item, "rpg::game::SpawnsData+SpawnLevel+Item") {
  type.stored("itemID", &Item::itemID).stored("itemIDDun", &Item::itemIDDun).stored("prob", &Item::prob);
}
