#include "levels/level_survival.h"

RT_DESCRIBE(rpg::Level_Survival) {
  type.editor("_LeaderboardID", &Level_Survival::_LeaderboardID);
}
