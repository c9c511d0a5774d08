#pragma once

#include <deque>
#include <initializer_list>
#include <optional>

#include "runtime/core/peer.h"

namespace kit {

// While it lives, the running peer's Random::Default draws what the test says: one number of [0, 1) for each draw,
// whatever its kind. A draw beyond the script fails the test.
//
//   kit::ScriptedRandom draws{0.1, kit::ScriptedRandom::Pick(2, 5)};  // NextProbability(0.2f) is true, Next(5) is 2
class ScriptedRandom {
 public:
  ScriptedRandom(std::initializer_list<double> draws = {});
  ~ScriptedRandom();
  ScriptedRandom(const ScriptedRandom&) = delete;
  ScriptedRandom& operator=(const ScriptedRandom&) = delete;

  static double Pick(int index, int count) { return (index + 0.5) / count; }  // makes Next(count) give `index`

  void Add(std::initializer_list<double> draws);
  void ThenAlways(double draw) { m_always = draw; }  // for every draw beyond the script
  int left() const { return int(m_draws.size()); }

 private:
  double Draw();

  rt::Peer& m_peer = rt::Peer::current();
  std::deque<double> m_draws;
  std::optional<double> m_always;
};

}  // namespace kit
