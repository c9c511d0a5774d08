#pragma once

#include "runtime/physics/rigid_body.h"
#include "runtime/physics/space.h"

class btRigidBody;

namespace rt::physics {

// How the solid colliders of a body spread its mass, from its place and along its axes.
struct Weight {
  std::vector<Ref<Collider>> solids;
  Vec3 center;
  Vec3 inertia = kOne;  // of a mass of 1
};
Weight Weigh(const RigidBody& body);

Shape SeenFrom(const Transform& transform, Shape shape);  // without its scale

// A running rigid body: keeps the component, its transform and Bullet's body in line. The operations stand in the order
// of a step.
class Body {
 public:
  explicit Body(RigidBody& owner);
  ~Body();
  static Body* Of(const RigidBody* owner) { return owner ? owner->m_body.get() : nullptr; }
  static Body* Of(const Proxy& proxy) { return proxy.dynamic ? Of(proxy.body.get()) : nullptr; }

  btRigidBody& bullet() const { return *m_bullet; }  // stands at the centre of mass
  Vec3 centerOfMass() const { return m_weight.center; }
  bool dynamic() const { return !m_owner.kinematic(); }
  bool interpolates() const { return m_owner._Interpolate && dynamic(); }
  int depth() const { return m_depth; }  // how many ancestors it has
  std::uint32_t weighings() const { return m_owner.m_weighings; }
  bool awake() const;  // a kinematic one: has been moved since the last step
  void Wake();
  void Reshape() { m_reshaped = true; }

  void ReadTransform();  // takes over what others have done to it
  void BeginStep();
  void Accelerate(float seconds);
  void StopAtObstacles(Space& space);
  void EndStep();
  void Show(float share);  // puts the transform on the way of the last step: 0 at its start, 1 at its end

 private:
  struct Pose {
    Vec3 position;
    Quat rotation;
  };
  // What the component says, as far as a sleeping body must wake up for it.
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
  Weight m_weight;
  bool m_reshaped = true;

  Pose m_pose, m_before;  // after the last step, and before it
  Pose m_shown;           // what the transform said when we last had it in hand
  std::uint32_t m_version = 0;
  int m_depth = 0;
  bool m_placed = true;  // by somebody else, since the last step
};

}  // namespace rt::physics
