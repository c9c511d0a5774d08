#include "levels/level.h"

RT_DESCRIBE(rpg::Level) {}
