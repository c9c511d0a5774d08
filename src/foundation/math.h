#pragma once

#include <algorithm>
#include <vector>

#include "runtime/core/math.h"

namespace vald::math {

namespace Extensions {

// Unlike std::clamp it accepts min > max: then a value below min becomes min, and any other max.
template <class T>
constexpr T Clamp(T val, T min, T max) {
  return val < min ? min : std::min(val, max);
}

constexpr float Clamp01(float val) {
  return std::clamp(val, 0.0f, 1.0f);
}

}  // namespace Extensions

namespace Math {

inline constexpr float PIf = rt::kPi;
inline constexpr float halfPIf = PIf / 2;
inline constexpr float PI2f = PIf * 2;

float SinDamping(float t);      // eases in and out, from 0 at 0 to 1 at 1
int Repeat(int a, int length);  // wrapped into 0 to length - 1; the length is positive

}  // namespace Math

namespace Bits {

std::vector<int> GetBitIndices(int bits);  // ascending

}  // namespace Bits

// Interpolates a number to a target. Durations are seconds, speeds units a second. If the duration or speed isn't
// positive, the number is at its target at once.
class LerpFloat {
 public:
  float value() const { return m_value; }
  bool onEnd() const { return m_done; }

  void Reset(float from, float to, float duration);
  void ResetSpeed(float from, float to, float speed);
  // From the current value
  void SetTo(float to, float duration) { Reset(m_value, to, duration); }
  void SetToSpeed(float to, float speed) { ResetSpeed(m_value, to, speed); }
  void AdvanceTo(float advance, float duration) { SetTo(m_to + advance, duration); }
  void AdvanceToSpeed(float advance, float speed) { SetToSpeed(m_to + advance, speed); }
  void SetValue(float v);

  void Update(float dt);

 private:
  float m_from = 0, m_to = 0, m_value = 0;
  float m_time = 0;
  float m_duration1 = 0;  // 1 / duration
  bool m_done = true;
};

class LerpVector3 {
 public:
  rt::Vec3 value() const { return m_value; }
  bool onEnd() const { return m_time >= m_duration; }

  void Reset(rt::Vec3 from, rt::Vec3 to, float duration);  // without a positive duration it ends, and stays, at `from`
  void Update(float dt);

 private:
  rt::Vec3 m_from, m_to, m_value;
  float m_time = 0, m_duration = 0, m_duration1 = 0;
};

// Interpolates a rotation along the shorter arc. Speeds are degrees a second; a duration or speed that is not positive
// counts as 1.
class SlerpQuaternion {
 public:
  rt::Quat value() const { return m_value; }
  bool onEnd() const { return m_time >= m_duration; }

  void Reset(rt::Quat from, rt::Quat to, float duration);
  void ResetSpeed(rt::Quat from, rt::Quat to, float speed);
  void SetTo(rt::Quat to, float speed) { ResetSpeed(m_value, to, speed); }
  void Update(float dt);

 private:
  rt::Quat m_from, m_to, m_value;
  float m_time = 0, m_duration = 0, m_duration1 = 0;
};

}  // namespace vald::math
