#include "levels/level_citadel.h"

RT_DESCRIBE(rpg::Level_Citadel) {}
