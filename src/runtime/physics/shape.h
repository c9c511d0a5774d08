#pragma once

#include "runtime/core/math.h"

namespace rt {

// A point, sphere, capsule or box in world space. All of them are rounded boxes: everything within `radius` of the
// core, a box whose sides may have length 0.
struct Shape {
  Vec3 center;
  Quat rotation;
  Vec3 core;  // half sizes; a capsule has only y
  float radius = 0;

  static Shape Point(Vec3 at) { return {at}; }  // casting it is a raycast
  static Shape Sphere(Vec3 center, float radius) { return {center, {}, {}, std::abs(radius)}; }
  static Shape Capsule(Vec3 a, Vec3 b, float radius);  // from the centres of its two half spheres
  static Shape Box(Vec3 center, Vec3 halfSize, Quat rotation = {});

  bool round() const { return core.x == 0 && core.z == 0; }
  bool isFinite() const;
  Vec3 halfSize() const { return core + kOne * radius; }
  Bounds bounds() const;

  Vec3 NearestInCore(Vec3 point) const;
  float Reach(Vec3 direction) const;  // how far the shape extends from its centre along a direction of length 1
};

}  // namespace rt
