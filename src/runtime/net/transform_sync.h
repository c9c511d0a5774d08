#pragma once

#include "runtime/scene/component.h"

namespace rt::net {

// The state of an object that its owner sends to the other peers.
struct Pose {
  Vec3 position;  // like the rotation, relative to the parent
  Quat rotation;
  bool held = false;  // whether the parent or one of its ancestors has a View, as when a hero carries the object
  Vec3 velocity, angularVelocity;  // zero unless TransformSync::syncsRigidBody is set
};

// Goes beside a View. While another peer owns the object, interpolates it towards the last pose received.
class TransformSync : public Component {
  RT_CLASS(TransformSync, Component)
 public:
  enum class Interpolation {
    Lerp,            // covers `lerpSpeed` times the remaining distance per second
    EstimatedSpeed,  // moves at the speed that it had between the last two updates
  };
  Interpolation interpolation = Interpolation::Lerp;
  float lerpSpeed = 1;
  float turnSpeed = 1800;       // degrees per second
  bool syncsRigidBody = false;  // also replicates the velocities of its RigidBody
  // Added to the local position before each interpolation step: this frame's share of a knockback that is shown at
  // once.
  Vec3 localShift;

  // Called by its View
  Pose pose() const;
  void Receive(const Pose& pose, float secondsSinceLast);
  void Forget() { m_goal.reset(); }  // the object stays where it is until the next update
  void Interpolate(float seconds);

 private:
  bool held() const;

  std::optional<Pose> m_goal;
  float m_speed = 0;
};

}  // namespace rt::net
