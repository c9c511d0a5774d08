#pragma once

#include <deque>

namespace vald {

// Detects what happens again and again within a short time: somebody may be holding up another player on purpose. The
// limits are too high for impatient friends to reach.
class RateMonitor {
 public:
  RateMonitor(std::size_t times, double seconds) : m_limit(times), m_seconds(seconds) {}

  void Note(double now) {
    m_times.push_back(now);
    if (m_times.size() > m_limit) m_times.pop_front();
  }
  // Whether the event has been noted `times` times within the last `seconds`.
  bool isExceeded(double now) const { return m_times.size() == m_limit && m_times.front() > now - m_seconds; }

 private:
  std::deque<double> m_times;
  std::size_t m_limit;
  double m_seconds;
};

}  // namespace vald
