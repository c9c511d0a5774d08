/*
 * Holds small numeric helpers and the interpolators for numbers, vectors and rotations. Reset
 * stores the two ends and the inverse of the duration; each Update then adds the frame's time and
 * computes the value anew from both ends, so rounding errors don't build up in it.
 */
#include "foundation/math.h"

namespace vald::math {

float Math::SinDamping(float t) {
  // Maps t to a sine from -90 to 90 degrees, then -1 to 1 onto 0 to 1: 0.25 gives about 0.146, and
  // 0.5 gives 0.5.
  return float((std::sin(double(t * PIf - halfPIf)) + 1) * 0.5);
}

int Math::Repeat(int a, int length) {
  int remainder = a % length;
  // The remainder takes the sign of a: -1 with length 5 leaves -1, which becomes 4.
  return remainder < 0 ? remainder + length : remainder;
}

std::vector<int> Bits::GetBitIndices(int bits) {
  std::vector<int> indices;
  for (int i = 0; i < 32; ++i)
    if (bits >> i & 1) indices.push_back(i);
  return indices;
}

void LerpFloat::Reset(float from, float to, float duration) {
  // Written as a negation so that a NaN duration also jumps to the target.
  if (from == to || !(duration > 0)) return SetValue(to);
  m_from = m_value = from;
  m_to = to;
  m_time = 0;
  m_duration1 = 1 / duration;
  m_done = false;
}

void LerpFloat::ResetSpeed(float from, float to, float speed) {
  Reset(from, to, speed > 0 ? std::abs(to - from) / speed : 0);
}

void LerpFloat::SetValue(float v) {
  m_value = m_to = v;
  m_done = true;
}

void LerpFloat::Update(float dt) {
  if (m_done) return;
  m_time += dt;
  float t = m_time * m_duration1;
  // Ends on the exact target instead of a rounded or overshot value.
  if (t >= 1) SetValue(m_to);
  else m_value = rt::Lerp(m_from, m_to, t);
}

void LerpVector3::Reset(rt::Vec3 from, rt::Vec3 to, float duration) {
  m_from = m_value = from;
  m_to = to;
  m_time = 0;
  m_duration = duration;
  m_duration1 = duration > 0 ? 1 / duration : 0;
}

void LerpVector3::Update(float dt) {
  m_time += dt;
  m_value = rt::Lerp(m_from, m_to, m_time * m_duration1);
}

void SlerpQuaternion::Reset(rt::Quat from, rt::Quat to, float duration) {
  m_from = m_value = from;
  m_to = to;
  m_time = 0;
  m_duration = duration > 0 ? duration : 1;
  m_duration1 = 1 / m_duration;
}

void SlerpQuaternion::ResetSpeed(rt::Quat from, rt::Quat to, float speed) {
  // The absolute value is taken because a quaternion and its negative are the same rotation. It is
  // the cosine of half the angle: 0.7071 means 90 degrees, which takes 2 seconds at speed 45.
  float c = std::abs(from.x * to.x + from.y * to.y + from.z * to.z + from.w * to.w);
  // Rounding can lift the cosine above 1, where acos gives NaN.
  float angle = c > 0.999999f ? 0 : 2 * std::acos(c) * 57.29578f;
  float duration = angle / (speed > 0 ? speed : 1);
  Reset(from, to, duration);
  m_duration = duration;  // 0 for an angle of 0: then it ends at once
}

void SlerpQuaternion::Update(float dt) {
  m_time += dt;
  m_value = rt::Quat::Slerp(m_from, m_to, m_time * m_duration1);
}

}  // namespace vald::math
