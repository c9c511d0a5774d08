/*
 * Registers an arena's two ids as fields for the editor.
 */
#include "levels/arenas/level_survival.h"

RT_DESCRIBE(rpg::Level_Survival) {
  RT_EDITOR(_LeaderboardID, _AchievementID);
}
