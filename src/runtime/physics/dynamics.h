#pragma once

#include "runtime/physics/space.h"

namespace rt {
class Joint;
}

namespace rt::physics {

class Body;

// Bullet's contact points, solver and sleep. Its own search for pairs is left idle: that knows layers only for whole
// bodies, where ours belong to each collider, and it lets bodies trip over the seams of a floor.
class Dynamics {
 public:
  Dynamics();
  ~Dynamics();

  // Before each step: all bodies, then all joints, then all pairs of solid colliders.
  void Update(Body& body);
  void Tie(Joint& joint);
  void Collide(Pair& pair);
  void Step(float seconds);

  void Remove(Body& body);

  static bool Touches(const Pair& pair);                   // after the step
  static Collision Describe(const Pair& pair, bool forA);  // as one of its two sides sees it

 private:
  struct Data;
  std::unique_ptr<Data> m_data;
};

}  // namespace rt::physics
