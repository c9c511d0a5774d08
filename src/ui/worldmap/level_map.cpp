#include "ui/worldmap/level_map.h"

RT_DESCRIBE(rpg::Level_Map) {}
