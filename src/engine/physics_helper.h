#pragma once

#include "runtime/physics/rigid_body.h"

namespace vald::engine {

class PhysicsHelper {
 public:
  // A kinematic body looks ahead speculatively; one that is set free gets `notKinematicMode`.
  static void SetKinematic(bool kinematic, rt::CollisionMode notKinematicMode, const rt::Ref<rt::RigidBody>& rigidbody);
};

}  // namespace vald::engine
