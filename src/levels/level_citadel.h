#pragma once

#include "levels/level.h"

namespace rpg {

// A stronghold that is built by day and defended by night. To be written: only what the HUD reads is here.
class Level_Citadel : public Level {
  RT_CLASS(Level_Citadel, Level)
 public:
  // Seconds, of the day or night that is running
  float currentTime() const { return m_currentTime; }
  float currentDuration() const { return m_currentDuration; }

 protected:
  float m_currentTime = 0, m_currentDuration = 0;
};

}  // namespace rpg
