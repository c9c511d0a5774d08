#pragma once

#include "runtime/scene/component.h"

namespace rt::net {

// What an owner tells of an object. All of it in the space of the world, so that it holds in a hand as on the ground.
struct Pose {
  Vec3 position;
  Quat rotation;
  Vec3 velocity, angularVelocity;  // of its body, where that is told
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
  // Added to the local position before each step of the glide: this frame's share of a push that is shown at once.
  Vec3 localShift;

  void Receive(const Pose& pose, float secondsSinceLast);
  void Forget() { m_goal.reset(); }  // it stays where it is, until the next report
  void Glide(float seconds);         // its view calls it

 private:
  std::optional<Pose> m_goal;
  float m_speed = 0;
};

}  // namespace rt::net
