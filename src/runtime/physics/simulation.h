#pragma once

#include "runtime/physics/dynamics.h"

namespace rt::physics {

// The physics of one peer and its place in the frame. The game uses the components and rt::Physics; this namespace is
// what lies behind them:
//   Space      where the colliders are, and which are close to each other
//   Geometry   whether and where two of them touch
//   Body       between a RigidBody, its transform and Bullet
//   Dynamics   contacts, joints and the solver
class Simulation {
  Dynamics m_dynamics;  // outlives the contacts in the space

 public:
  static Simulation& current();
  Simulation();

  Space space;
  std::vector<Joint*> joints;  // the running ones
  void Add(Body& body);
  void Remove(Body& body);
  void TakeOut(SceneObject& object);  // see rt::Physics

 private:
  void Step();
  void Show(float share);
  void SortBodies();

  void Report();
  void Tell(const Pair& pair, Callback callback, bool toA);

  std::vector<Body*> m_bodies;  // parents before their children
  std::vector<const Pair*> m_exits, m_enters, m_stays;
  std::vector<Ref<Component>> m_listeners;
};

}  // namespace rt::physics
