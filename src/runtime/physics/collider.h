#pragma once

#include "runtime/physics/shape.h"
#include "runtime/scene/component.h"

namespace rt {

class Mesh;
class RigidBody;
namespace physics {
struct MeshShape;
struct Proxy;
class Space;
}  // namespace physics

// The argument of OnCollisionEnter and OnCollisionExit. Components on the objects of both colliders, and of their
// bodies, receive these callbacks.
struct Collision {
  Collider& own;
  Collider& other;
  Vec3 point, normal;  // where the colliders met; the normal points away from the other one
};

// A collision shape: solid, or a trigger, which only reports. It belongs to the nearest rigid body on its object or an
// ancestor; without one it is scenery, which may still be moved. Every change, also of the object's position, scale and
// layer, takes effect at once in casts and overlaps.
//
// Trigger callbacks come after each fixed step, for each pair of colliders whose layers meet, with or without bodies:
// - one enter, also when a collider appears inside the other; a stay in each later step; one exit;
// - no exit when either is disabled or destroyed inside, and a new enter when it is enabled again;
// - nothing between the colliders of one object or of one body;
// - first all exits, then enters, then stays, each in the order in which the colliders were enabled;
// - to the enabled components on both objects, and on the object of a solid collider's body.
class Collider : public Component {
  RT_CLASS(Collider, Component)
 public:
  ~Collider() override;

  float _Friction = 0.6f;  // a contact uses the geometric mean of both colliders' friction: 0 slides on everything

  bool isTrigger() const { return m_isTrigger; }
  void SetTrigger(bool isTrigger);  // as if disabled and enabled again
  RigidBody* body() const;

  virtual Shape shape() const = 0;                    // in world space, scaled; for a mesh, its bounding box
  Bounds bounds() const { return shape().bounds(); }  // valid also while the collider is disabled

  void OnEnable() override;
  void OnDisable() override;
  void OnObjectChanged() override;

 protected:
  Collider();

 private:
  friend class physics::Space;
  virtual std::shared_ptr<physics::MeshShape> meshShape() { return nullptr; }

  bool m_isTrigger = false;
  std::unique_ptr<physics::Proxy> m_proxy;  // null while the collider doesn't run
};

// The sizes of the following colliders are in local space, without the object's scale.
class PrimitiveCollider : public Collider {
  RT_CLASS(PrimitiveCollider, Collider)
 public:
  Vec3 center() const { return m_center; }
  void SetCenter(Vec3 center);

 private:
  Vec3 m_center;
};

// Stays a sphere under uneven scales: uses the largest of the three.
class SphereCollider : public PrimitiveCollider {
  RT_CLASS(SphereCollider, PrimitiveCollider)
 public:
  float radius() const { return m_radius; }
  void SetRadius(float radius);
  Shape shape() const override;

 private:
  float m_radius = 0.5f;
};

class CapsuleCollider : public PrimitiveCollider {
  RT_CLASS(CapsuleCollider, PrimitiveCollider)
 public:
  enum class Axis { X, Y, Z };
  RT_NESTED_ENUM(Axis, X, Y, Z)

  float radius() const { return m_radius; }
  float height() const { return m_height; }  // from tip to tip; a sphere when less than two radii
  Axis axis() const { return m_axis; }
  void SetRadius(float radius);
  void SetHeight(float height);
  void SetAxis(Axis axis);
  Shape shape() const override;

 private:
  float m_radius = 0.5f, m_height = 2;
  Axis m_axis = Axis::Y;
};

class BoxCollider : public PrimitiveCollider {
  RT_CLASS(BoxCollider, PrimitiveCollider)
 public:
  Vec3 size() const { return m_size; }
  void SetSize(Vec3 size);
  Shape shape() const override;

 private:
  Vec3 m_size = kOne;
};

// Collides with the triangles of a mesh, from both sides: for scenery. A body that physics moves needs `convex`, the
// convex hull around the mesh; triggers always use that.
class MeshCollider : public Collider {
  RT_CLASS(MeshCollider, Collider)
 public:
  Mesh* mesh() const;
  bool isConvex() const { return m_convex || isTrigger(); }
  void SetMesh(Mesh* mesh);  // call it again with the same mesh after that has changed
  void SetConvex(bool convex);
  Shape shape() const override;

 private:
  std::shared_ptr<physics::MeshShape> meshShape() override;

  Ref<Mesh> m_mesh;
  bool m_convex = false;
  std::shared_ptr<physics::MeshShape> m_made;
};

}  // namespace rt
