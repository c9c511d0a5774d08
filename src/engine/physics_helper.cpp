/*
 * Switches a body between kinematic and simulated.
 */
#include "engine/physics_helper.h"

namespace vald::engine {

void PhysicsHelper::SetKinematic(bool kinematic, rt::CollisionMode notKinematicMode,
                                 const rt::Ref<rt::RigidBody>& rigidbody) {
  if (!rigidbody) return;
  // The mode changes before the body becomes kinematic, but after it stops being so:
  // `notKinematicMode` is never set on a kinematic body.
  if (kinematic) rigidbody->_CollisionMode = rt::CollisionMode::ContinuousSpeculative;
  rigidbody->SetKinematic(kinematic);
  if (!kinematic) rigidbody->_CollisionMode = notKinematicMode;
}

}  // namespace vald::engine
