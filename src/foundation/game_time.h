#pragma once

#include <limits>

namespace vald {

// The game's two clocks, in seconds. They advance once a frame, at its beginning, and are never reset.
class GameTime {
 public:
  // Stands still while the time scale is 0, as in a pause. A frame adds no more than rt::Clock::maxStep.
  static double gameTime();
  static float gameTimeF() { return float(gameTime()); }
  static float gameDeltaTime();

  // Unscaled: runs on in a pause.
  static double realTime();
  static float realTimeF() { return float(realTime()); }
  static float realDeltaTime();

  static void Update(bool paused);  // `paused` changes nothing: a pause works through the time scale
};

// A timer on the game clock, for timeouts and cooldowns. Its test is true once, when it is due:  if (m_timer) Close();
// A timer made without a time has fired already, so it also serves for "no timer".
class WaitTimer {
 public:
  WaitTimer() = default;
  explicit WaitTimer(double time) { Reset(time); }

  void Reset(double time);  // due `time` seconds from now
  bool waiting() const { return m_waitForTime > GameTime::gameTime(); }
  float timeLeft() const { return float(m_waitForTime - GameTime::gameTime()); }  // negative once due
  bool fired() const { return m_fired; }

  explicit operator bool();  // true at the first test after it is due, and never again

 private:
  double m_waitForTime = std::numeric_limits<double>::lowest();
  bool m_fired = true;
};

}  // namespace vald
