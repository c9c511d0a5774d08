#pragma once

#include "runtime/scene/component.h"

namespace rt::net {

// What an owner tells of an object.
struct Pose {
  Vec3 position;  // both below its parent
  Quat rotation;
  bool held = false;               // that parent is, or lies below, another object with a view
  Vec3 velocity, angularVelocity;  // zero unless its body is told of
};

// Beside a View: where another peer owns the object, it glides to the place that was told last.
class TransformSync : public Component {
  RT_CLASS(TransformSync, Component)
 public:
  enum class Interpolation {
    Lerp,            // `lerpSpeed` of the way that is left, per second
    EstimatedSpeed,  // as fast as it went between the last two reports
  };
  Interpolation interpolation = Interpolation::Lerp;
  float lerpSpeed = 1;
  float turnSpeed = 1800;  // degrees per second
  bool withBody = false;   // its RigidBody takes the owner's velocities, too
  // Added to the local position before each step of the glide: this frame's share of a push that is shown at once.
  Vec3 localShift;

  // For its view
  Pose pose() const;
  void Receive(const Pose& pose, float secondsSinceLast);
  void Forget() { m_goal.reset(); }  // it stays where it is, until the next report
  void Glide(float seconds);

 private:
  bool held() const;

  std::optional<Pose> m_goal;
  float m_speed = 0;
};

}  // namespace rt::net
