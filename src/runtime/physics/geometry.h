#pragma once

#include "runtime/physics/physics.h"

namespace rt::physics {

// The exact shape of a collider in world space.
struct Geometry {
  Shape shape;  // for a mesh, its bounding box
  std::shared_ptr<MeshShape> mesh;

  bool isConvex() const;  // a primitive or a hull
};

// Touching counts. One of the two must be convex.
bool Overlaps(const Geometry& a, const Geometry& b);

// Moves a convex geometry along a direction of length 1 until it touches the target. The hit names no collider yet.
std::optional<CastHit> Sweep(const Geometry& moving, Vec3 direction, float distance, const Geometry& target);

}  // namespace rt::physics
