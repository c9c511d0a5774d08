#pragma once

#include <string>

#include "levels/level.h"

namespace rpg {

// The base of arenas: what the HUD needs to know of them. Level_Halloween runs the waves.
class Level_Survival : public Level {
  RT_CLASS(Level_Survival, Level)
 public:
  std::string _LeaderboardID;
  std::string _AchievementID;  // advances by one step with each win

  const std::string& leaderboardID() const { return _LeaderboardID; }
  const std::string& achievementID() const { return _AchievementID; }
  virtual int currentWave() const { return 0; }
  virtual int completedWaveCount() const { return 0; }
};

}  // namespace rpg
