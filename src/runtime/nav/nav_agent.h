#pragma once

#include "runtime/nav/navigation.h"
#include "runtime/scene/scene_object.h"

namespace rt {

// Walks its object along paths on the live navigation mesh, or only plans paths for an object that something else
// moves. It copes with other code that moves the object, and with a new mesh, on which it finds its path again. While
// it is disabled, or not on the mesh, it has no path, takes none, and doesn't move.
class NavAgent : public Component {
  RT_CLASS(NavAgent, Component)
 public:
  float _Speed = 3.5f;        // units a second
  float _Acceleration = 30;   // units a second, each second; also for braking before the goal
  float _AngularSpeed = 360;  // degrees a second
  float _Radius = 0.5f;       // for avoiding agents and obstacles; the distance to walls is baked into the mesh
  int _AgentType = 0;         // which of the live meshes it walks on
  std::uint32_t _AreaMask = kAllNavAreas;
  int _Priority = 50;   // avoids agents with the same or a smaller number, and ignores the others
  bool _Avoids = true;  // false: avoids nobody
  bool _MovesObject = true;
  bool _TurnsObject = true;

  void SetAreaCost(int area, float cost) { m_costs.at(area) = cost; }  // for paths that are found from now on

  void OnEnable() override;
  void OnDisable() override;

  // --- place
  bool isOnMesh() const { return bool(m_spot); }     // as of the last call or step
  Vec3 position() const { return m_spot.position; }  // on the ground, while it's on the mesh
  // Teleports the object and drops the path; with `_MovesObject` also snaps it to the ground. False when there is no
  // ground near.
  bool Warp(Vec3 position);
  // Call it for an agent that only plans, whenever its object has moved. It keeps its path, which continues from there.
  void SetPosition(Vec3 position);
  void Move(Vec3 offset);  // at once, sliding along the edges of the ground: for knockback and dashes

  // --- path
  // False, without any change, when there is no ground near the goal. The path is pending until the agents' next step,
  // which also comes in a pause. A goal that can't be reached gives no path.
  bool SetDestination(Vec3 goal);
  bool FindPath(Vec3 goal, NavPath& path);  // from the agent's position, over its areas; doesn't walk the path
  // The same, but leads to the ground nearest to the goal that the agent can reach over these areas, however far that
  // is from the goal.
  bool FindPathNear(Vec3 goal, std::uint32_t areaMask, NavPath& path);
  Vec3 SlideTowards(Vec3 goal);  // where a straight run at the goal ends, sliding along the edges
  // accepts a partial path, and one that starts elsewhere; false: the agent now has no path
  bool SetPath(const NavPath& path);
  void ResetPath();

  bool isPathPending() const { return m_isPathPending; }
  bool hasPath() const { return m_path.status() != NavPath::Status::Invalid; }  // true also when the agent has arrived
  const NavPath& path() const { return m_path; }                                // the part that is still ahead
  Vec3 destination() const;         // the end of the path; without one, its own position
  float remainingDistance() const;  // along the path, ignoring heights; infinite while it's pending, 0 without one

  // --- speed
  Vec3 desiredVelocity() const;  // horizontal, towards the next corner, before collision avoidance
  Vec3 velocity() const { return m_velocity; }
  bool stopped() const { return m_stopped; }
  void SetStopped(bool stopped) { m_stopped = stopped; }  // stands still, and keeps its path

 private:
  friend class NavCrowd;
  void SyncWithObject();
  void SetSpot(NavSpot spot);
  void PlaceObject();
  NavFilter filter() const { return {_AgentType, _AreaMask, m_costs}; }
  void FindPendingPath();
  void FindPathTo(Vec3 goal, NavFilter filter);
  float PathLengthLeft() const;
  Vec3 ToNextCorner() const;
  Vec3 Accelerate(Vec3 desired, float seconds);
  void Turn(float seconds);
  const std::vector<NavWall>& WallsWithin(float radius);

  Ref<NavGround> m_ground;  // the mesh that `m_spot` is on
  NavSpot m_spot;
  Vec3 m_objectPosition;         // the object's position when the agent last set or read it
  bool m_movedByOthers = false;  // something else has moved the object since the last step

  std::array<float, kNavAreaCount> m_costs = NavFilter().costs;
  NavPath m_path;
  Vec3 m_goal;  // valid while m_isPathPending
  bool m_isPathPending = false, m_stopped = false;
  Vec3 m_velocity;
  int m_passingSide = 0;  // the side on which the agent passes a standing group: -1 left, 1 right, 0 none
  struct {
    Ref<NavGround> ground;
    std::uint32_t areaMask = 0;
    float radius = 0;
    Vec3 from;
    std::vector<NavWall> found;
  } m_walls;  // cached by WallsWithin
  Vec3 m_blockedAt;
  float m_blockedDistance =
      0;  // how many metres the agent would have walked from m_blockedAt by now if nobody blocked it
};

}  // namespace rt
