#include "runtime/physics/shape.h"

namespace rt {

static Vec3 Abs(Vec3 v) {
  return {std::abs(v.x), std::abs(v.y), std::abs(v.z)};
}

Shape Shape::Capsule(Vec3 a, Vec3 b, float radius) {
  if (a == b) return Sphere(a, radius);
  Vec3 axis = b.y < a.y ? a - b : b - a;
  return {(a + b) * 0.5f, Quat::RotationBetween(kUp, axis), {0, axis.Length() / 2, 0}, std::abs(radius)};
}

Shape Shape::Box(Vec3 center, Vec3 halfSize, Quat rotation) {
  return {center, rotation, Abs(halfSize)};
}

bool Shape::isFinite() const {
  return std::isfinite(center.LengthSquared() + core.LengthSquared() + radius + rotation.x + rotation.y + rotation.z +
                       rotation.w);
}

Bounds Shape::bounds() const {
  Vec3 extents = kOne * radius;
  if (core.y != 0) extents += Abs(rotation * kUp) * core.y;
  if (!round()) extents += Abs(rotation * kRight) * core.x + Abs(rotation * kForward) * core.z;
  return {center, extents};
}

Vec3 Shape::NearestInCore(Vec3 point) const {
  if (round() && core.y == 0) return center;
  Vec3 local = rotation.Inverse() * (point - center);
  return center + rotation * Vec3{std::clamp(local.x, -core.x, core.x), std::clamp(local.y, -core.y, core.y),
                                  std::clamp(local.z, -core.z, core.z)};
}

float Shape::Reach(Vec3 direction) const {
  return Dot(Abs(rotation.Inverse() * direction), core) + radius;
}

}  // namespace rt
