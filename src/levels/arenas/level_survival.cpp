#include "levels/arenas/level_survival.h"

RT_DESCRIBE(rpg::Level_Survival) {
  type.editor("_LeaderboardID", &Level_Survival::_LeaderboardID)
      .editor("_AchievementID", &Level_Survival::_AchievementID);
}
