#pragma once

#include <string>

#include "levels/level.h"

namespace rpg {

// An arena of waves. To be written: only what the HUD reads is here.
class Level_Survival : public Level {
  RT_CLASS(Level_Survival, Level)
 public:
  std::string _LeaderboardID;

  int currentWave() const { return m_currentWave; }
  int completedWaveCount() const { return m_completedWaveCount; }

 protected:
  int m_currentWave = 0, m_completedWaveCount = 0;
};

}  // namespace rpg
