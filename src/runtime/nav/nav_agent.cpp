#include "runtime/nav/nav_agent.h"

#include "runtime/nav/nav_crowd.h"
#include "runtime/nav/nav_ground.h"

RT_DESCRIBE(rt::NavAgent) {
  RT_EDITOR(_Speed, _Acceleration, _AngularSpeed, _Radius, _AgentType, _AreaMask, _Priority, _Avoids, _MovesObject,
            _TurnsObject);
}

namespace rt {

constexpr float kRescueRadius = 5;  // when a bake removes the ground below an agent, it looks so far for new ground
constexpr float kArrivalDistance = 0.001f;  // a corner this near counts as reached

void NavAgent::OnEnable() {
  NavCrowd::current().agents.push_back(this);
}

void NavAgent::OnDisable() {
  std::erase(NavCrowd::current().agents, this);
  m_ground = nullptr;
  SetSpot({0, position()});
}

// --- place

// Adapts to a new mesh, and to an object that other code has moved.
void NavAgent::SyncWithObject() {
  NavGround* live = isRunning() ? Navigation::ground(_AgentType) : nullptr;
  Vec3 position = transform().position();
  bool moved = position != m_objectPosition, newGround = live != m_ground.get();
  m_objectPosition = position;
  m_ground = live;
  if (!live) return SetSpot({0, position});
  if (!moved && !newGround) return;

  bool stoodHere = isOnMesh() && !moved;
  if (stoodHere) position = m_spot.position;
  NavSpot spot = live->FindGroundBelow(position, _AreaMask);
  if (!spot && stoodHere) spot = live->FindNearest(position, kRescueRadius, _AreaMask);
  SetSpot(spot ? spot : NavSpot{0, position});
  if (newGround) PlaceObject();
  else m_movedByOthers = true;
}

void NavAgent::SetSpot(NavSpot spot) {
  m_spot = spot;
  if (!spot) return ResetPath();
  if (!hasPath()) return;
  bool allowed = (m_path.m_filter.areaMask & ~_AreaMask) == 0;
  if (!allowed || !m_ground->Advance(m_path, spot)) FindPathTo(m_path.corners().back(), m_path.m_filter);
}

void NavAgent::PlaceObject() {
  if (!_MovesObject || !isOnMesh()) return;
  transform().SetPosition(m_spot.position);
  m_objectPosition = transform().position();
}

bool NavAgent::Warp(Vec3 position) {
  ResetPath();
  if (position != transform().position()) transform().SetPosition(position);
  m_ground = nullptr;  // makes SyncWithObject look for the ground anew
  m_spot = {};
  SyncWithObject();
  return isOnMesh();
}

void NavAgent::SetPosition(Vec3 position) {
  SyncWithObject();
  NavSpot spot = m_ground ? m_ground->FindGroundBelow(position, _AreaMask) : NavSpot();
  SetSpot(spot ? spot : NavSpot{0, position});
  PlaceObject();
}

void NavAgent::Move(Vec3 offset) {
  SyncWithObject();
  if (!isOnMesh() || WithoutHeight(offset) == Vec3()) return;
  SetSpot(m_ground->Slide(m_spot, offset, _AreaMask));
  PlaceObject();
}

// --- path

bool NavAgent::SetDestination(Vec3 goal) {
  SyncWithObject();
  if (!isOnMesh() || !m_ground->FindGroundBelow(goal, _AreaMask)) return false;
  m_goal = goal;
  m_isPathPending = true;
  return true;
}

bool NavAgent::FindPath(Vec3 goal, NavPath& path) {
  SyncWithObject();
  if (isOnMesh()) return m_ground->FindPath(m_spot, goal, filter(), path);
  path.Clear();
  return false;
}

bool NavAgent::FindPathNear(Vec3 goal, std::uint32_t areaMask, NavPath& path) {
  SyncWithObject();
  path.Clear();
  if (!isOnMesh()) return false;
  NavFilter areas = filter();
  areas.areaMask &= areaMask;
  return m_ground->FindPath(m_spot, m_ground->FindNearestReachable(m_spot, goal, areas.areaMask), areas, path);
}

Vec3 NavAgent::SlideTowards(Vec3 goal) {
  SyncWithObject();
  return isOnMesh() ? m_ground->Slide(m_spot, goal - position(), _AreaMask).position : position();
}

bool NavAgent::SetPath(const NavPath& path) {
  SyncWithObject();
  m_isPathPending = false;
  m_path = path;
  SetSpot(m_spot);
  return hasPath();
}

void NavAgent::ResetPath() {
  m_isPathPending = false;
  m_path.Clear();
  m_velocity = {};
  m_blockedDistance = 0;
}

void NavAgent::FindPendingPath() {
  if (std::exchange(m_isPathPending, false)) FindPathTo(m_goal, filter());
}

// Takes a complete path, or none.
void NavAgent::FindPathTo(Vec3 goal, NavFilter filter) {
  filter.areaMask &= _AreaMask;
  NavSpot end = m_ground->FindGroundBelow(goal, filter.areaMask);
  if (!m_ground->AreConnected(m_spot, end, filter.areaMask)) return m_path.Clear();
  m_ground->FindPath(m_spot, end, filter, m_path);
  if (m_path.status() != NavPath::Status::Complete) m_path.Clear();
}

Vec3 NavAgent::destination() const {
  if (m_isPathPending) return m_goal;
  return hasPath() ? m_path.corners().back() : position();
}

float NavAgent::remainingDistance() const {
  return m_isPathPending ? INFINITY : PathLengthLeft();
}

// Ignores heights: where two polygons meet, one place may have two.
float NavAgent::PathLengthLeft() const {
  const std::vector<Vec3>& corners = m_path.corners();
  float length = 0;
  for (std::size_t i = 1; i < corners.size(); ++i) length += WithoutHeight(corners[i] - corners[i - 1]).Length();
  return length;
}

// --- speed

// Horizontal, and zero at the end of the path.
Vec3 NavAgent::ToNextCorner() const {
  for (Vec3 corner : m_path.corners())
    if (Vec3 offset = WithoutHeight(corner - position()); offset.Length() > kArrivalDistance) return offset;
  return {};
}

Vec3 NavAgent::desiredVelocity() const {
  if (m_stopped) return {};
  return ToNextCorner().Normalized() * std::min(_Speed, std::sqrt(2 * _Acceleration * PathLengthLeft()));
}

// Returns this frame's movement. An agent that wants to stand does so at once, without braking.
Vec3 NavAgent::Accelerate(Vec3 desired, float seconds) {
  if (desired == Vec3()) return m_velocity = {};
  Vec3 change = desired - m_velocity;
  m_velocity += change.Normalized() * std::min(change.Length(), _Acceleration * seconds);
  Vec3 step = m_velocity * seconds;
  return PathLengthLeft() < step.Length() ? WithoutHeight(m_path.corners().back() - position()) : step;
}

void NavAgent::Turn(float seconds) {
  if (!_TurnsObject || m_velocity == Vec3()) return;
  Vec3 forward = transform().forward();
  float now = std::atan2(forward.x, forward.z) * kToDegrees;
  float left = std::remainder(std::atan2(m_velocity.x, m_velocity.z) * kToDegrees - now, 360.0f);
  float turn = std::copysign(std::min(std::abs(left), _AngularSpeed * seconds), left);
  transform().SetRotation(Quat::AxisAngle(kUp, now + turn));
}

// Cached, since an agent that dodges others hardly moves: searches again only when it has moved a little.
const std::vector<NavWall>& NavAgent::WallsWithin(float radius) {
  constexpr float kCacheTolerance = 0.25f;  // metres
  if (m_walls.ground != m_ground || m_walls.areaMask != _AreaMask || m_walls.radius != radius ||
      Distance(m_walls.from, position()) > kCacheTolerance) {
    m_ground->FindWalls(m_spot, radius + kCacheTolerance, _AreaMask, m_walls.found);
    m_walls = {m_ground, _AreaMask, radius, position(), std::move(m_walls.found)};
  }
  return m_walls.found;
}

}  // namespace rt
