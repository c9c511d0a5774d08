#pragma once

#include "data/geometry.h"

// Geometry on the ground plane, which is x and z. A direction without length is zero.
namespace rpg::Helpers {

constexpr rt::Vec2 To2D(rt::Vec3 v) {
  return {v.x, v.z};
}
constexpr rt::Vec3 To3D(rt::Vec2 v) {
  return {v.x, 0, v.y};
}

inline float GetSqDist2(rt::Vec3 from, rt::Vec3 to) {
  return To3D(To2D(to - from)).LengthSquared();
}
inline float GetDist2(rt::Vec3 from, rt::Vec3 to) {
  return To2D(to - from).Length();
}
inline float GetDist2(game::ITransformation& from, game::ITransformation& to) {
  return GetDist2(from.position.asVector(), to.position.asVector());
}
inline float GetDist3(game::ITransformation& from, game::ITransformation& to) {
  return (to.position - from.position).length();
}

inline rt::Vec2 GetDir2(rt::Vec2 from, rt::Vec2 to) {
  return (to - from).Normalized();
}
inline rt::Vec2 GetDir2(rt::Vec3 from, rt::Vec3 to) {
  return To2D(to - from).Normalized();
}
inline rt::Vec2 GetDir2(rt::Vec2 from, rt::Vec2 to, float& distance) {
  distance = (to - from).Length();
  return GetDir2(from, to);
}
inline rt::Vec2 GetDir2(rt::Vec3 from, rt::Vec3 to, float& distance) {
  return GetDir2(To2D(from), To2D(to), distance);
}
inline rt::Vec3 GetDir3(rt::Vec3 from, rt::Vec3 to) {  // horizontal
  return To3D(GetDir2(from, to));
}
inline rt::Vec3 GetDir3(rt::Vec3 from, rt::Vec3 to, float& distance) {  // unlike the one above, not only horizontal
  distance = Distance(from, to);
  return (to - from).Normalized();
}

float GetAngle(rt::Vec3 dir);  // radians from +x towards +z; `dir` must be horizontal and of length 1

inline bool IsDistEquals(float a, float b) {
  return std::abs(a - b) < 0.05f;
}
constexpr rt::Color SetAlpha(rt::Color c, float a) {
  return {c.r, c.g, c.b, a};
}

std::string GenerateTimeID();  // the seconds since 2017, in hexadecimal

}  // namespace rpg::Helpers
