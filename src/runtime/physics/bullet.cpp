/*
 * Builds Bullet's collision shapes from the runtime's geometry. MeshShape copies a mesh's
 * triangles, scaled, and keeps the hull or triangle tree made from them, while PlacedShape borrows
 * that shape or constructs a primitive inside itself, and adds the transform. Mesh corners are
 * relative to the centre of the mesh's bounds, so the transform has to place that centre.
 */
#include "runtime/physics/bullet.h"

#include <BulletCollision/CollisionShapes/btBvhTriangleMeshShape.h>
#include <BulletCollision/CollisionShapes/btConvexHullShape.h>
#include <BulletCollision/CollisionShapes/btTriangleMesh.h>

#include "runtime/render/mesh.h"

namespace rt::physics {

// Bullet measures between cores and adds a collision margin, which rounds a box's edges: we keep it thin.
constexpr float kCollisionMargin = 0.002f;

MeshShape::MeshShape(const Mesh* named, Vec3 scale, bool convex) : scale(scale), convex(convex) {
  if (!named) return;
  const std::shared_ptr<const Mesh> mesh = named->WithVertices();
  for (const Mesh::Submesh& submesh : mesh->submeshes) {
    if (submesh.topology != Mesh::Topology::Triangles) continue;
    // Drops an incomplete last triangle: of 8 indices, 8 / 3 * 3 = 6 are used. The loop over
    // triangles below relies on whole triples.
    for (std::uint32_t index : std::span(submesh.indices).first(submesh.indices.size() / 3 * 3)) {
      corners.push_back(Scale(mesh->vertices[index] - mesh->bounds().center, scale));
      if (!mesh->uv.empty()) uv.push_back(mesh->uv[index]);
    }
  }
  if (corners.empty()) return;

  if (convex) {
    auto hull = std::make_unique<btConvexHullShape>();
    for (Vec3 corner : corners) hull->addPoint(ToBullet(corner), false);
    hull->setMargin(kCollisionMargin);
    hull->optimizeConvexHull();
    hull->recalcLocalAabb();
    shape = std::move(hull);
    return;
  }
  triangles = std::make_unique<btTriangleMesh>();
  for (std::size_t i = 0; i < corners.size(); i += 3)
    triangles->addTriangle(ToBullet(corners[i]), ToBullet(corners[i + 1]), ToBullet(corners[i + 2]));
  // Bullet's shape refers to the triangle mesh without owning it, so `triangles` must outlive
  // `shape`.
  shape = std::make_unique<btBvhTriangleMeshShape>(triangles.get(), true);
}

MeshShape::~MeshShape() = default;

PlacedShape::PlacedShape(const Geometry& geometry) : place(ToBullet(geometry.shape.center, geometry.shape.rotation)) {
  const Shape& own = geometry.shape;
  if (geometry.mesh) {
    shape = geometry.mesh->shape.get();
  } else if (own.round() && own.core.y == 0) {
    shape = &m_primitive.emplace<btSphereShape>(own.radius);
  } else if (own.round()) {
    shape = &m_primitive.emplace<btCapsuleShape>(own.radius, 2 * own.core.y);
  } else {
    btVector3 half = ToBullet(own.halfSize());
    // Bullet takes the margin off the half size, so a flat box needs at least the margin on each
    // axis.
    half.setMax(ToBullet(kOne * kCollisionMargin));
    shape = &m_primitive.emplace<btBoxShape>(half);
    shape->setMargin(std::max(own.radius, kCollisionMargin));
  }
}

}  // namespace rt::physics
