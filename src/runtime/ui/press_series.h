#pragma once

#include "runtime/core/clock.h"

namespace rt {

// Recognizes double clicks and double presses, which many people make where one press would do. If only the first half
// should count, ignore the second. A third quick press counts again, since some people press on and on.
class PressSeries {
 public:
  // Call it at each press. Whether this is the second of a series of quick presses.
  bool IsSecond() {
    constexpr double kMaxGap = 0.5;  // seconds
    const double now = Clock::current().unscaledTime;
    m_count = now - std::exchange(m_lastTime, now) < kMaxGap ? m_count + 1 : 1;
    return m_count == 2;
  }

 private:
  int m_count = 0;
  double m_lastTime = -1;
};

}  // namespace rt
