#include "levels/gameplay/gameplay.h"

RT_DESCRIBE(rpg::Gameplay) {}
