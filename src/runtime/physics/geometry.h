#pragma once

#include "runtime/physics/physics.h"

namespace rt::physics {

// The exact form of a collider in the world.
struct Geometry {
  Shape shape;  // of a mesh, the box around it
  std::shared_ptr<MeshShape> mesh;

  bool convex() const;  // a primitive or a hull
};

// Touching counts. One of the two must be convex.
bool Overlaps(const Geometry& a, const Geometry& b);

// Moves a convex geometry along a direction of length 1 until it touches the target. The hit names no collider yet.
std::optional<CastHit> Sweep(const Geometry& moving, Vec3 direction, float distance, const Geometry& target);

}  // namespace rt::physics
