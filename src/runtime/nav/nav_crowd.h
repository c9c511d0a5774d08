#pragma once

#include <memory>
#include <vector>

#include "runtime/nav/nav_mesh.h"

class dtObstacleAvoidanceQuery;

namespace rt {

class NavAgent;
class NavObstacle;

// Steps the agents of a peer once a frame, and keeps them out of each other and out of obstacles.
class NavCrowd {
 public:
  static NavCrowd& current();
  NavCrowd();
  ~NavCrowd();

  // Those that are on, in the order in which they were switched on
  std::vector<NavAgent*> agents;
  std::vector<NavObstacle*> obstacles;

  const std::vector<NavHole>& holes() const { return m_holes; }  // of the obstacles that rest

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
  void Walk(const Body& self, float seconds);
  void FindNeighbours(const Body& self);
  static bool LosesPatience(NavAgent& agent, Vec3 wish, float seconds);
  void OverlookEquals(const Body& self, Vec3 wish);
  bool Threatened(const Body& self, Vec3 wish) const;
  Vec3 PassStanding(const Body& self, Vec3 wish) const;
  Vec3 Dodge(const Body& self, Vec3 wish);
  Vec3 Push(const Body& self, Vec3 step, float seconds) const;

  std::vector<NavHole> m_holes;
  std::vector<Body> m_bodies;
  std::vector<const Body*> m_neighbours;  // that the agent whose turn it is gives way to, nearest first
  std::unique_ptr<dtObstacleAvoidanceQuery> m_avoidance;
};

}  // namespace rt
