#include "levels/level_dungeon.h"

RT_DESCRIBE(rpg::Level_Dungeon) {}
