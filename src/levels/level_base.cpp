#include "levels/level_base.h"

RT_DESCRIBE(rpg::LevelBase) {}
