#pragma once

#include "runtime/physics/rigid_body.h"

namespace vald::engine {

// Pushes a body once, when it is created: for debris.
class RandomForce : public rt::Component {
  RT_CLASS(RandomForce, rt::Component)
 public:
  rt::Ref<rt::RigidBody> _Rigidbody;  // null: the one on the same object
  rt::ForceMode _ForceMode = rt::ForceMode::Force;
  rt::Vec3 _Direction;        // tilted about x, then turned about y by any angle
  float _ConeSize = 0;        // degrees by which the direction is tilted at most
  rt::Vec2 _Amplitude{1, 1};  // the force is _Direction times a random factor between these two

  void OnCreate() override;
};

}  // namespace vald::engine
