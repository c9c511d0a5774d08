#pragma once

#include "runtime/physics/dynamics.h"

namespace rt::physics {

// Runs the physics of one peer in its stages of the frame. The game uses the components and rt::Physics; this namespace
// is their implementation:
//   Space      broadphase: where the colliders are, and which are close to each other
//   Geometry   narrowphase: whether and where two of them touch
//   Body       keeps a RigidBody, its transform and Bullet in sync
//   Dynamics   contacts, joints and the solver
class Simulation {
  Dynamics m_dynamics;  // comes first, since it must outlive the contacts in `space`

 public:
  static Simulation& current();
  Simulation();

  Space space;
  std::vector<Joint*> joints;  // the running ones
  void Add(Body& body);
  void Remove(Body& body);
  void DisableColliders(SceneObject& object);  // see rt::Physics

 private:
  void Step();
  void Interpolate(float share);
  void SortBodies();

  void ReportPairs();
  void SendCallbacks(const Pair& pair, Callback callback, bool toA);

  std::vector<Body*> m_bodies;  // parents before their children
  std::vector<const Pair*> m_exits, m_enters, m_stays;
  std::vector<Ref<Component>> m_listeners;
};

}  // namespace rt::physics
