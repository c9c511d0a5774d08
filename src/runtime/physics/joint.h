#pragma once

#include "runtime/physics/rigid_body.h"

namespace rt {

namespace physics {
class Dynamics;
}

// Connects its object's body to another one, or to the world, in the relative position that they have at the next fixed
// step. It destroys itself when the other body has been destroyed.
class Joint : public Component {
  RT_CLASS(Joint, Component)
 public:
  Ref<RigidBody> _ConnectedBody;  // null: the world
  bool _EnableCollision = false;  // whether the two bodies still collide with each other

  void OnEnable() override;
  void OnDisable() override;

 protected:
  Joint() = default;

 private:
  friend class physics::Dynamics;
  // The joint's anchor, in the local space of each body.
  struct Anchor {
    Ref<RigidBody> other;
    Vec3 ownPoint, otherPoint;
    Quat otherRotation;
  };
  std::optional<Anchor> m_anchor;
};

// Both bodies move and turn as one.
class FixedJoint : public Joint {
  RT_CLASS(FixedJoint, Joint)
};

// Pulls the body back to the anchor like a spring, and lets it turn.
class SpringJoint : public Joint {
  RT_CLASS(SpringJoint, Joint)
 public:
  float _Spring = 10;    // force for each unit of distance
  float _Damper = 0.2f;  // force for each unit of speed
};

}  // namespace rt
