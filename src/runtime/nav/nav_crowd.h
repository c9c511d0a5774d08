#pragma once

#include <memory>
#include <vector>

#include "runtime/nav/nav_mesh.h"

class dtObstacleAvoidanceQuery;

namespace rt {

class NavAgent;
class NavObstacle;

// Moves the agents of a peer once a frame, and lets them avoid each other and obstacles.
class NavCrowd {
 public:
  static NavCrowd& current();
  NavCrowd();
  ~NavCrowd();

  // The enabled ones, in the order in which they were enabled
  std::vector<NavAgent*> agents;
  std::vector<NavObstacle*> obstacles;

  const std::vector<NavHole>& holes() const { return m_holes; }  // cut by stationary obstacles

 private:
  // An agent or an obstacle, as the others see it at the start of a step.
  struct Body {
    Vec3 position, velocity;
    float radius = 0;
    int priority = 0;
    NavAgent* agent = nullptr;
  };

  void Step(float seconds);
  void AddObstacles(float seconds);
  void MoveAgent(const Body& self, float seconds);
  void FindNeighbours(const Body& self);
  static bool IsBlockedTooLong(NavAgent& agent, Vec3 desired, float seconds);
  void IgnoreEqualPriority(const Body& self, Vec3 desired);
  bool WillCollide(const Body& self, Vec3 desired) const;
  Vec3 SteerAroundIdleAgents(const Body& self, Vec3 desired) const;
  Vec3 AvoidNeighbours(const Body& self, Vec3 desired);
  Vec3 PushApart(const Body& self, Vec3 step, float seconds) const;

  std::vector<NavHole> m_holes;
  std::vector<Body> m_bodies;
  std::vector<const Body*> m_neighbours;  // those that the current agent avoids, nearest first
  std::unique_ptr<dtObstacleAvoidanceQuery> m_avoidance;
};

}  // namespace rt
