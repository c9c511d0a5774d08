#pragma once

// Conversions between our types and Bullet's. Only for the .cpp files of this folder: no header includes it.
//
// Bullet runs in double precision: in single precision, a small capsule on a wide floor gets inexact normals and
// jitters.

#include <BulletCollision/CollisionShapes/btBoxShape.h>
#include <BulletCollision/CollisionShapes/btCapsuleShape.h>
#include <BulletCollision/CollisionShapes/btSphereShape.h>

#include <variant>

#include "runtime/physics/geometry.h"

class btTriangleMesh;

namespace rt {
class Mesh;
}

namespace rt::physics {

constexpr float kContactDistance = 0.02f;  // Bullet keeps contact points up to this distance

inline btVector3 ToBullet(Vec3 v) {
  return {v.x, v.y, v.z};
}
inline btTransform ToBullet(Vec3 position, Quat rotation) {
  return btTransform(btQuaternion(rotation.x, rotation.y, rotation.z, rotation.w), ToBullet(position));
}
inline Vec3 FromBullet(const btVector3& v) {
  return {float(v.x()), float(v.y()), float(v.z())};
}
inline Quat FromBullet(const btQuaternion& q) {
  return {float(q.x()), float(q.y()), float(q.z()), float(q.w())};
}

// The collision shape of a mesh at one scale, with the centre of its bounds as the origin: its triangles, or their
// convex hull.
struct MeshShape {
  MeshShape(const Mesh* mesh, Vec3 scale, bool convex);
  ~MeshShape();

  Vec3 scale;
  bool convex;
  std::vector<Vec3> corners;  // three for each triangle
  std::vector<Vec2> uv;       // one for each corner, or none
  std::unique_ptr<btTriangleMesh> triangles;
  std::unique_ptr<btCollisionShape> shape;  // null when there is no triangle
};

// A geometry as Bullet's shape and transform. Lives on the stack, for one query.
class PlacedShape {
 public:
  explicit PlacedShape(const Geometry& geometry);
  PlacedShape(const PlacedShape&) = delete;

  btCollisionShape* shape;
  btTransform place;

 private:
  std::variant<std::monostate, btSphereShape, btCapsuleShape, btBoxShape> m_primitive;
};

// The distance between two convex shapes, with the nearest point.
struct Gap {
  double width;             // negative: the penetration depth
  btVector3 point, normal;  // on the second shape; the normal points to the first
};

// Visits the contact points, up to kContactDistance apart, that a convex geometry needs to rest on another without
// rocking. On a mesh, each point comes with its triangle.
using Triangle = std::array<btVector3, 3>;
using GapVisitor = std::function<void(const Gap&, const std::optional<Triangle>&)>;
void VisitGaps(const Geometry& convex, const Geometry& other, const GapVisitor& visit);

}  // namespace rt::physics
