#include "services/social/definitions.h"

RT_DESCRIBE(vald::social::engine::Achievement) {
  type.editor("_AchievementID", &Achievement::gameID)
      .editor("_AchievementIDGoogle", &Achievement::platformID)
      .editor("_AchievementValue", &Achievement::value)
      .editor("_StatType", &Achievement::statType)
      .editor("_StatID", &Achievement::statID);
}

RT_DESCRIBE(vald::social::engine::Leaderboard) {
  type.editor("_LeaderboardID", &Leaderboard::gameID).editor("_LeaderboardIDGoogle", &Leaderboard::platformID);
}

RT_DESCRIBE(rpg::Achievement) {
  type.editor("_Type", &Achievement::achievementType).editor("_StringParameter", &Achievement::stringParameter);
}
