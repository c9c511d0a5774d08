#pragma once

#include "runtime/core/math.h"

namespace rt {

// A point, sphere, capsule or box, placed in the world. They are all one thing: what lies within `radius` of a box, the
// core, whose sides may have no length.
struct Shape {
  Vec3 center;
  Quat rotation;
  Vec3 core;  // half sizes; a capsule has only y
  float radius = 0;

  static Shape Point(Vec3 at) { return {at}; }  // cast, it is a ray
  static Shape Sphere(Vec3 center, float radius) { return {center, {}, {}, std::abs(radius)}; }
  static Shape Capsule(Vec3 a, Vec3 b, float radius);  // by the centres of its two half spheres
  static Shape Box(Vec3 center, Vec3 halfSize, Quat rotation = {});

  bool round() const { return core.x == 0 && core.z == 0; }
  bool finite() const;
  Vec3 halfSize() const { return core + kOne * radius; }
  Bounds bounds() const;

  Vec3 NearestInCore(Vec3 point) const;
  float Reach(Vec3 direction) const;  // how far it goes from its centre along a direction of length 1
};

}  // namespace rt
