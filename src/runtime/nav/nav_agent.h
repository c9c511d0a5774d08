#pragma once

#include "runtime/nav/navigation.h"
#include "runtime/scene/scene_object.h"

namespace rt {

// Walks its object over the live navigation mesh, or only plans for one that something else moves. It keeps up with
// whatever else places the object, and with new ground, on which it finds its way again. While it is off, or has no
// ground under it, it has no way, takes none, and does not move.
class NavAgent : public Component {
  RT_CLASS(NavAgent, Component)
 public:
  float _Speed = 3.5f;        // units a second
  float _Acceleration = 30;   // units a second, each second; also for braking before the goal
  float _AngularSpeed = 360;  // degrees a second
  float _Radius = 0.5f;       // among agents and obstacles; the distance to walls is baked into the mesh
  int _AgentType = 0;         // which of the live meshes it walks on
  std::uint32_t _AreaMask = kAllNavAreas;
  int _Priority = 50;   // gives way to agents with the same or a smaller number, and is blind to the others
  bool _Avoids = true;  // false: gives way to nothing
  bool _MovesObject = true;
  bool _TurnsObject = true;

  void SetAreaCost(int area, float cost) { m_costs.at(area) = cost; }  // for the ways that it finds from now on

  void OnEnable() override;
  void OnDisable() override;

  // --- place
  bool onMesh() const { return bool(m_spot); }       // as of the last order or step
  Vec3 position() const { return m_spot.position; }  // on the ground, while there is some
  // Puts the object there and forgets the way; an agent that moves its object sets it on the ground. False when there
  // is no ground near.
  bool Warp(Vec3 position);
  void SetPosition(Vec3 position);  // where the body of an agent that only plans has got to; the way goes on from there
  void Move(Vec3 offset);           // at once, sliding along the edges of the ground: push-backs, dashes

  // --- way
  // False, and nothing changed, when there is no ground near the goal. The way is pending until the agents' next step,
  // also in a pause; a goal that can't be reached gives none.
  bool SetDestination(Vec3 goal);
  bool FindPath(Vec3 goal, NavPath& path);  // from here, over its areas; it is not taken
  Vec3 Reach(Vec3 goal);                    // how far one gets who runs straight at it, sliding along the edges
  bool SetPath(const NavPath& path);        // also a partial one, or one that starts elsewhere; false leaves none
  void ResetPath();

  bool pathPending() const { return m_pending; }
  bool hasPath() const { return m_path.status() != NavPath::Status::Invalid; }  // also when it has arrived
  const NavPath& path() const { return m_path; }                                // what is left of it
  Vec3 destination() const;         // the end of the way; without one, its own position
  float remainingDistance() const;  // along the way, seen from above; endless while it is pending, 0 without one

  // --- pace
  Vec3 desiredVelocity() const;  // level, towards the next corner, before any avoiding
  Vec3 velocity() const { return m_velocity; }
  bool stopped() const { return m_stopped; }
  void SetStopped(bool stopped) { m_stopped = stopped; }  // it stands, and keeps its way

 private:
  friend class NavCrowd;
  void KeepUp();
  void StandOn(NavSpot spot);
  void PlaceObject();
  NavFilter filter() const { return {_AgentType, _AreaMask, m_costs}; }
  void Plan();
  void FindWayTo(Vec3 goal, NavFilter filter);
  float WayLeft() const;
  Vec3 ToNextCorner() const;
  Vec3 Accelerate(Vec3 wish, float seconds);
  void Turn(float seconds);
  const std::vector<NavWall>& WallsWithin(float radius);

  Ref<NavGround> m_ground;  // that the spot is on
  NavSpot m_spot;
  Vec3 m_objectPosition;   // as last set or seen
  bool m_carried = false;  // something else has moved the object since the last step

  std::array<float, kNavAreas> m_costs = NavFilter().costs;
  NavPath m_path;
  Vec3 m_goal;  // that is pending
  bool m_pending = false, m_stopped = false;
  Vec3 m_velocity;
  int m_side = 0;  // on which it is passing a group that stands: -1 left, 1 right
  struct {
    Ref<NavGround> ground;
    std::uint32_t areaMask = 0;
    float radius = 0;
    Vec3 from;
    std::vector<NavWall> found;
  } m_walls;  // as it last looked for them
  Vec3 m_heldAt;
  float m_heldWay = 0;  // that it would have gone by now, had nobody held it there
};

}  // namespace rt
