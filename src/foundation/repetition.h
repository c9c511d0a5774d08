#pragma once

#include <deque>

namespace vald {

// Tells what friends do in haste from what somebody does over and over, to hold a player.
class Repetition {
 public:
  Repetition(std::size_t times, double seconds) : m_most(times), m_seconds(seconds) {}

  void Note(double now) {
    m_times.push_back(now);
    if (m_times.size() > m_most) m_times.pop_front();
  }
  // It has happened so many times within these seconds.
  bool goesOn(double now) const { return m_times.size() == m_most && m_times.front() > now - m_seconds; }

 private:
  std::deque<double> m_times;
  std::size_t m_most;
  double m_seconds;
};

}  // namespace vald
