#pragma once

#include "runtime/physics/rigid_body.h"
#include "runtime/physics/space.h"

class btRigidBody;

namespace rt::physics {

// A body's mass distribution in its local space, computed from its solid colliders.
struct MassProperties {
  std::vector<Ref<Collider>> solids;
  Vec3 center;
  Vec3 inertia = kOne;  // for a mass of 1
};
MassProperties ComputeMassProperties(const RigidBody& body);

Shape ToLocalSpace(const Transform& transform, Shape shape);  // from world space to local space, ignoring the scale

// Keeps a running RigidBody component, its transform and Bullet's body in sync. From ReadTransform on, the functions
// are declared in the order in which a step calls them.
class Body {
 public:
  explicit Body(RigidBody& owner);
  ~Body();
  static Body* Of(const RigidBody* owner) { return owner ? owner->m_body.get() : nullptr; }
  static Body* Of(const Proxy& proxy) { return proxy.dynamic ? Of(proxy.body.get()) : nullptr; }

  btRigidBody& bulletBody() const { return *m_bullet; }  // its transform is at the centre of mass
  Vec3 centerOfMass() const { return m_massProperties.center; }
  bool isDynamic() const { return !m_owner.kinematic(); }
  bool interpolates() const { return m_owner._Interpolate && isDynamic(); }
  int depth() const { return m_depth; }  // how many ancestors the object has
  std::uint32_t rebuilds() const { return m_owner.m_rebuilds; }
  bool isAwake() const;  // of a kinematic body: whether it has been moved since the last step
  void Wake();
  void MarkShapeDirty() { m_shapeDirty = true; }

  void ReadTransform();  // takes over what other code has changed in the transform
  void BeginStep();
  void Accelerate(float seconds);
  void StopAtObstacles(Space& space);
  void EndStep();
  void Interpolate(float share);  // sets the transform within the last step: 0 is its start, 1 its end

 private:
  struct Pose {
    Vec3 position;
    Quat rotation;
  };
  // The component's settings whose change wakes a sleeping body.
  struct Settings {
    float mass = 0;
    Freeze constraints = Freeze::None;
    bool kinematic = false, gravity = false;
    bool operator==(const Settings&) const = default;
  };
  void Rebuild();
  void WritePosition(Vec3 position);
  void WriteRotation(Quat rotation);

  RigidBody& m_owner;
  std::unique_ptr<btRigidBody> m_bullet;

  Settings m_settings;
  MassProperties m_massProperties;
  bool m_shapeDirty = true;

  Pose m_pose, m_previousPose;  // after the last step, and before it
  Pose m_shownPose;             // the transform's values when we last read or wrote them
  std::uint32_t m_version = 0;
  int m_depth = 0;
  bool m_teleported = true;  // moved by other code, or rebuilt, since the last step
};

}  // namespace rt::physics
