#pragma once

#include "runtime/physics/rigid_body.h"

namespace vald::engine {

class PhysicsHelper {
 public:
  // Also sets the collision mode: ContinuousSpeculative for a kinematic body, else `notKinematicMode`.
  static void SetKinematic(bool kinematic, rt::CollisionMode notKinematicMode, const rt::Ref<rt::RigidBody>& rigidbody);
};

}  // namespace vald::engine
