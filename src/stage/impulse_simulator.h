#pragma once

#include "runtime/core/math.h"

namespace rpg {

// Knockback: pushes something over a distance, with constant braking. Without a distance or a speed it is finished from
// the start.
class ImpulseSimulator {
 public:
  ImpulseSimulator() = default;
  ImpulseSimulator(float distance, float startSpeed, rt::Vec3 direction) {
    if (!(distance > 0 && startSpeed > 0)) return;
    m_startSpeed = startSpeed;
    m_acceleration = -startSpeed * startSpeed / (2 * distance);
    m_direction = direction;
    m_endTime = 2 * distance / startSpeed;
  }

  // the distance after t seconds
  float Calculate(float t) const { return m_acceleration * t * t / 2 + m_startSpeed * t; }
  rt::Vec3 Simulate(float dt) {  // the movement in this step
    float before = Calculate(m_time);
    m_time = std::min(m_time + dt, m_endTime);
    return m_direction * (Calculate(m_time) - before);
  }
  bool finished() const { return m_time == m_endTime; }

 private:
  float m_startSpeed = 0, m_acceleration = 0;
  rt::Vec3 m_direction;
  float m_endTime = 0, m_time = 0;
};

}  // namespace rpg
