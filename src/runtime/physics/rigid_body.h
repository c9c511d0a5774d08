#pragma once

#include "runtime/scene/component.h"

namespace rt {

namespace physics {
class Body;
}

// Positions along the axes of the world, rotations about the body's own. In content: "PositionY|Rotation".
enum class Freeze {
  None = 0,
  PositionX = 1,
  PositionY = 2,
  PositionZ = 4,
  RotationX = 8,
  RotationY = 16,
  RotationZ = 32,
  Position = 7,
  Rotation = 56,
  All = 63,
};
RT_ENUM(Freeze, None, PositionX, PositionY, PositionZ, RotationX, RotationY, RotationZ, Position, Rotation, All)

constexpr Freeze operator|(Freeze a, Freeze b) {
  return Freeze(int(a) | int(b));
}
constexpr Freeze operator&(Freeze a, Freeze b) {
  return Freeze(int(a) & int(b));
}
constexpr Freeze operator~(Freeze a) {
  return Freeze(~int(a)) & Freeze::All;
}

enum class ForceMode {
  Force,           // over the next fixed step
  Acceleration,    // like Force, whatever the mass
  Impulse,         // at once
  VelocityChange,  // like Impulse, whatever the mass
};
RT_ENUM(ForceMode, Force, Acceleration, Impulse, VelocityChange)

// A discrete body can tunnel through thin things when it is fast. The other three are alike: continuous collision
// detection.
enum class CollisionMode { Discrete, Continuous, ContinuousDynamic, ContinuousSpeculative };
RT_ENUM(CollisionMode, Discrete, Continuous, ContinuousDynamic, ContinuousSpeculative)

// Lets physics move its object, with the solid colliders on it and on its descendants. Setting the transform, or an
// ancestor's, teleports the body, which keeps its velocity. A body whose ancestor has one, too, follows that while it
// doesn't move by itself.
class RigidBody : public Component {
  RT_CLASS(RigidBody, Component)
 public:
  static constexpr Vec3 kGravity{0, -9.81f, 0};

  RigidBody();
  ~RigidBody() override;

  float _Mass = 1;
  float _Drag = 0, _AngularDrag = 0.05f;  // share of the velocity that is lost, per second
  bool _UseGravity = true;
  CollisionMode _CollisionMode = CollisionMode::Discrete;
  // Updates and rendering see the body interpolated between the last two fixed steps; fixed updates see its real
  // position.
  bool _Interpolate = false;
  // For characters that are moved by setting their velocity. Whatever the friction, the body slides along walls, stands
  // firm on ground of up to 45 degrees, gets no lift from steeper faces, and climbs low steps.
  bool _Walks = false;

  // Another body that moves through this one. Triggers, casts and overlaps still find both.
  Ref<RigidBody> passedBy;

  // A kinematic body is moved by its transform alone. It pushes others aside, never through scenery, and has no
  // velocity.
  bool kinematic() const { return m_kinematic; }
  void SetKinematic(bool kinematic);
  // If off, nothing finds its colliders, as if they were disabled.
  bool detectsCollisions() const { return m_detectsCollisions; }
  void SetDetectCollisions(bool detect);
  Freeze constraints() const { return m_constraints; }
  void SetConstraints(Freeze constraints);

  // Frozen axes stay 0, and a value that isn't finite is refused. Disabling the body sets both velocities to 0.
  Vec3 velocity() const { return m_velocity; }
  Vec3 angularVelocity() const { return m_angularVelocity; }  // radians per second, about the axes of the world
  void SetVelocity(Vec3 velocity);
  void SetAngularVelocity(Vec3 velocity);

  void AddForce(Vec3 force, ForceMode mode = ForceMode::Force);
  // Pushes away from a point that lies `upwards` below `center`. Fades to nothing at `radius` from `center`; with
  // radius 0 it does not fade.
  void AddExplosionForce(float force, Vec3 center, float radius, float upwards = 0, ForceMode mode = ForceMode::Force);

  bool isSleeping() const;  // has been at rest for a while, and costs nothing until it is disturbed

  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  friend class physics::Body;
  float mass() const { return std::max(_Mass, 1e-4f); }
  Vec3 freeAxes(Freeze x) const;  // 1 for each free axis, 0 for a frozen one; `x` is PositionX or RotationX
  bool Accepts(Vec3 change) const;
  void MarkCollidersOutdated();

  bool m_kinematic = false, m_detectsCollisions = true;
  Freeze m_constraints = Freeze::None;
  Vec3 m_velocity, m_angularVelocity;
  Vec3 m_acceleration;                    // for the next step
  std::unique_ptr<physics::Body> m_body;  // null while the body doesn't run
  // How often a Body of this component has been rebuilt; its contacts start anew each time.
  std::uint32_t m_rebuilds = 0;
};

}  // namespace rt
