#pragma once

#include "runtime/physics/rigid_body.h"

namespace rt {

namespace physics {
class Dynamics;
}

// Ties the body of its object to another, or to the world, as they stand at the next fixed step. It destroys itself
// when the other body has been destroyed.
class Joint : public Component {
  RT_CLASS(Joint, Component)
 public:
  Ref<RigidBody> _ConnectedBody;  // none: the world
  bool _EnableCollision = false;  // whether the two still bump into each other

  void OnEnable() override;
  void OnDisable() override;

 protected:
  Joint() = default;

 private:
  friend class physics::Dynamics;
  // Where the two are tied, as each of them sees it.
  struct Knot {
    Ref<RigidBody> other;
    Vec3 ownPoint, otherPoint;
    Quat otherRotation;
  };
  std::optional<Knot> m_knot;
};

// The two move and turn as one.
class FixedJoint : public Joint {
  RT_CLASS(FixedJoint, Joint)
};

// Pulls the body back to its place and lets it turn.
class SpringJoint : public Joint {
  RT_CLASS(SpringJoint, Joint)
 public:
  float _Spring = 10;    // force for each unit of distance
  float _Damper = 0.2f;  // force for each unit of speed
};

}  // namespace rt
