#pragma once

// Our values as Bullet wants them. For the .cpp files of this folder only: no header includes it.
//
// Bullet runs in double precision: in single, a small capsule on a wide floor gets normals that make it tremble.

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

constexpr float kNear = 0.02f;  // Bullet keeps contact points up to this distance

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

// A mesh at one scale, around the centre of its bounds: its triangles, or their hull.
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

// Bullet's form of a geometry. Lives on the stack, for the length of one question.
class PlacedShape {
 public:
  explicit PlacedShape(const Geometry& geometry);
  PlacedShape(const PlacedShape&) = delete;

  btCollisionShape* shape;
  btTransform place;

 private:
  std::variant<std::monostate, btSphereShape, btCapsuleShape, btBoxShape> m_primitive;
};

// Between two convex things.
struct Gap {
  double width;             // negative: so deep in each other
  btVector3 point, normal;  // on the second, and from it to the first
};

// The gaps up to kNear that a convex geometry needs to rest on another; on a mesh, each with its triangle.
using Triangle = std::array<btVector3, 3>;
using GapVisitor = std::function<void(const Gap&, const std::optional<Triangle>&)>;
void VisitGaps(const Geometry& convex, const Geometry& other, const GapVisitor& visit);

}  // namespace rt::physics
