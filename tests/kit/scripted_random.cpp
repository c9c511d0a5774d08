#include "kit/scripted_random.h"

#include <gtest/gtest.h>

#include "foundation/random.h"

namespace kit {

ScriptedRandom::ScriptedRandom(std::initializer_list<double> draws) : m_draws(draws) {
  vald::math::Random::SetDefaultSource([this] { return Draw(); });
}

ScriptedRandom::~ScriptedRandom() {
  rt::Peer::Scope scope(m_peer);
  vald::math::Random::SetDefaultSource(nullptr);
}

void ScriptedRandom::Add(std::initializer_list<double> draws) {
  m_draws.insert(m_draws.end(), draws);
}

double ScriptedRandom::Draw() {
  if (m_draws.empty()) {
    if (!m_always) ADD_FAILURE() << "a random draw that the test has not scripted";
    return m_always.value_or(0);
  }
  double draw = m_draws.front();
  m_draws.pop_front();
  return draw;
}

}  // namespace kit
