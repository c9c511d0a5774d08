#pragma once

#include "runtime/physics/space.h"

namespace rt {
class Joint;
}

namespace rt::physics {

class Body;

// Bullet's contact points, solver and sleep. Its own broadphase stays idle: that knows layers only per body, while ours
// belong to each collider, and it lets bodies trip over the seams between a floor's parts.
class Dynamics {
 public:
  Dynamics();
  ~Dynamics();

  // Call these before each step, in this order: for all bodies, all joints, all pairs of solid colliders.
  void Update(Body& body);
  void AddJoint(Joint& joint);
  void UpdateContact(Pair& pair);
  void Step(float seconds);

  void Remove(Body& body);

  static bool AreTouching(const Pair& pair);                    // after the step
  static Collision MakeCollision(const Pair& pair, bool forA);  // from one collider's point of view

 private:
  struct Data;
  std::unique_ptr<Data> m_data;
};

}  // namespace rt::physics
