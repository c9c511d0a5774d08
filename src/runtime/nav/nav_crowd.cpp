#include "runtime/nav/nav_crowd.h"

#include <recastnavigation/DetourObstacleAvoidance.h>

#include <climits>

#include "runtime/core/clock.h"
#include "runtime/core/peer.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/nav/nav_ground.h"
#include "runtime/nav/nav_obstacle.h"
#include "runtime/scene/world.h"

namespace rt {

constexpr float kLookAhead = 1;  // seconds that collision avoidance looks ahead
constexpr float kPushSpeed = 2;  // units a second at which overlapping agents are pushed apart
// An obstacle that moves less than this distance in this time is stationary, and cuts a hole into the ground.
constexpr float kRestSeconds = 0.25f, kRestDistance = 0.1f;
constexpr int kMaxNeighbours = 6, kMaxWalls = 8;
constexpr dtObstacleAvoidanceParams kAvoidanceParams{.velBias = 0.5f,
                                                     .weightDesVel = 2,
                                                     .weightCurVel = 0.75f,
                                                     .weightSide = 0.75f,
                                                     .weightToi = 2.5f,
                                                     .horizTime = kLookAhead,
                                                     .adaptiveDivs = 7,
                                                     .adaptiveRings = 2,
                                                     .adaptiveDepth = 3};

static PerPeer<NavCrowd> s_crowd;
NavCrowd& NavCrowd::current() {
  return *s_crowd;
}

NavCrowd::NavCrowd() : m_avoidance(std::make_unique<dtObstacleAvoidanceQuery>()) {
  m_avoidance->init(kMaxNeighbours, kMaxWalls);
  World::current().RegisterStep(World::Stage::Agents, [this] { Step(Clock::current().step()); });
}

NavCrowd::~NavCrowd() = default;

void NavCrowd::Step(float seconds) {
  m_bodies.clear();
  for (NavAgent* agent : agents) {
    agent->SyncWithObject();
    agent->FindPendingPath();
    if (agent->isOnMesh())
      m_bodies.push_back({agent->position(), agent->velocity(), agent->_Radius, agent->_Priority, agent});
  }
  if (seconds <= 0) return;
  AddObstacles(seconds);
  for (const Body& body : m_bodies)
    if (body.agent && body.agent->_MovesObject) MoveAgent(body, seconds);
}

void NavCrowd::AddObstacles(float seconds) {
  m_holes.clear();
  for (NavObstacle* obstacle : obstacles) {
    Vec3 position = obstacle->transform().position();
    obstacle->m_restTime += seconds;
    if (!(Distance(position, obstacle->m_restPosition) <= kRestDistance)) {
      obstacle->m_restPosition = position;
      obstacle->m_restTime = 0;
    }
    if (obstacle->m_restTime >= kRestSeconds)
      m_holes.push_back({position = obstacle->m_restPosition, obstacle->_Radius});
    m_bodies.push_back({position, {}, obstacle->_Radius, INT_MIN});
  }
}

void NavCrowd::MoveAgent(const Body& self, float seconds) {
  NavAgent& agent = *self.agent;
  Vec3 desired = agent.desiredVelocity();
  // Something else moves this agent, for instance a jump. Don't push it: that would snap it back to the ground.
  bool carried = std::exchange(agent.m_movedByOthers, false) && desired == Vec3();
  m_neighbours.clear();
  if (agent._Avoids && !carried) FindNeighbours(self);
  if (IsBlockedTooLong(agent, desired, seconds)) IgnoreEqualPriority(self, desired);
  desired = SteerAroundIdleAgents(self, desired);
  if (WillCollide(self, desired)) desired = AvoidNeighbours(self, desired);
  Vec3 step = agent.Accelerate(desired, seconds);
  agent.Move(step + PushApart(self, step, seconds));
  agent.Turn(seconds);
}

void NavCrowd::FindNeighbours(const Body& self) {
  float sight = self.radius + self.agent->_Speed * kLookAhead, height = self.agent->m_ground->settings().height;
  for (const Body& other : m_bodies) {
    Vec3 offset = other.position - self.position;
    float reach = sight + other.radius;
    if (WithoutHeight(offset).LengthSquared() < reach * reach && std::abs(offset.y) < height && &other != &self &&
        other.priority <= self.priority && (other.agent || !self.agent->m_ground->Has({other.position, other.radius})))
      m_neighbours.push_back(&other);
  }
  std::ranges::sort(m_neighbours, {}, [&](const Body* other) {
    return std::pair((other->position - self.position).LengthSquared(), other);
  });
  if (m_neighbours.size() > kMaxNeighbours) m_neighbours.resize(kMaxNeighbours);
}

// Whether an agent has been blocked for too long. Agents of equal priority would deadlock in a narrow place, since all
// of them give way.
bool NavCrowd::IsBlockedTooLong(NavAgent& agent, Vec3 desired, float seconds) {
  constexpr float kMinProgress = 1.5f, kMaxBlockedDistance = 5;  // metres: see NavAgent::m_blockedDistance
  if (agent.m_blockedDistance == 0) agent.m_blockedAt = agent.position();
  bool isBlocked = desired != Vec3() && Dot(agent.position() - agent.m_blockedAt, desired.Normalized()) < kMinProgress;
  agent.m_blockedDistance = isBlocked ? agent.m_blockedDistance + desired.Length() * seconds : 0;
  return agent.m_blockedDistance > kMaxBlockedDistance;
}

// Lets the agent push through others of equal priority, but not through those that go in its direction: it stays in
// line behind them.
void NavCrowd::IgnoreEqualPriority(const Body& self, Vec3 desired) {
  std::erase_if(m_neighbours, [&](const Body* other) {
    const NavAgent* it = other->agent;
    bool yields = it && it->_Avoids && it->_MovesObject && other->priority == self.priority;
    return yields && Dot(it->desiredVelocity().Normalized(), desired.Normalized()) < 0.5f;
  });
}

// Whether the agent would run into a neighbour soon, and before it has arrived.
bool NavCrowd::WillCollide(const Body& self, Vec3 desired) const {
  if (m_neighbours.empty() || desired == Vec3()) return false;
  float soon = std::min(kLookAhead, self.agent->remainingDistance() / desired.Length());
  return std::ranges::any_of(m_neighbours, [&](const Body* other) {
    Vec3 offset = WithoutHeight(other->position - self.position), approach = desired - other->velocity;
    if (Dot(offset, approach) <= 0) return false;
    float closest = std::min(Dot(offset, approach) / approach.LengthSquared(), soon);
    return Distance(offset, approach * closest) < self.radius + other->radius;
  });
}

// Treats agents that stand shoulder to shoulder as one wall, and steers past its end, on the side that it has once
// chosen. Dodging each of them separately would lead into the gap between them.
Vec3 NavCrowd::SteerAroundIdleAgents(const Body& self, Vec3 desired) const {
  NavAgent& agent = *self.agent;
  if (desired == Vec3()) return desired;
  float edges[2] = {0, 0};  // in radians, to the left and to the right of the wish
  Vec3 ahead = desired.Normalized(), right = Cross(kUp, ahead);
  for (bool widened = true; std::exchange(widened, false);)
    for (const Body* other : m_neighbours) {
      Vec3 offset = WithoutHeight(other->position - self.position);
      float room = (self.radius + other->radius) * 1.05f;
      if (other->velocity != Vec3() || offset.Length() + room > agent.remainingDistance()) continue;
      float middle = std::atan2(Dot(offset, right), Dot(offset, ahead));
      float half = std::asin(std::min(room / offset.Length(), 1.0f));
      if (middle + half <= edges[0] || middle - half >= edges[1]) continue;
      widened |= middle - half < edges[0] || middle + half > edges[1];
      edges[0] = std::min(edges[0], middle - half);
      edges[1] = std::max(edges[1], middle + half);
    }
  if (edges[0] == edges[1]) {
    agent.m_passingSide = 0;
    return desired;
  }
  auto towards = [&](int side) { return ahead * std::cos(edges[side > 0]) + right * std::sin(edges[side > 0]); };
  auto isOpen = [&](int side) {
    Vec3 reached = agent.m_ground->Slide(agent.m_spot, towards(side) * self.radius, agent._AreaMask).position;
    return Dot(reached - self.position, towards(side)) > self.radius * 0.9f;
  };
  if (agent.m_passingSide == 0) agent.m_passingSide = -edges[0] < edges[1] ? -1 : 1;
  if (!isOpen(agent.m_passingSide) && isOpen(-agent.m_passingSide)) agent.m_passingSide = -agent.m_passingSide;
  return towards(agent.m_passingSide) * desired.Length();
}

Vec3 NavCrowd::AvoidNeighbours(const Body& self, Vec3 desired) {
  NavAgent& agent = *self.agent;
  m_avoidance->reset();
  for (const Body* other : m_neighbours)
    m_avoidance->addCircle(&other->position.x, other->radius, &other->velocity.x, &other->velocity.x);
  for (const auto& [from, to] : agent.WallsWithin(agent._Speed * kLookAhead))
    // Only walls that face the agent.
    if (Cross(from - self.position, to - self.position).y >= 0) m_avoidance->addSegment(&from.x, &to.x);
  Vec3 dodge;
  m_avoidance->sampleVelocityAdaptive(&self.position.x, self.radius, desired.Length(), &self.velocity.x, &desired.x,
                                      &dodge.x, &kAvoidanceParams);
  return dodge;
}

// Pushes the agent out of neighbours that it would overlap after its step.
Vec3 NavCrowd::PushApart(const Body& self, Vec3 step, float seconds) const {
  Vec3 push;
  for (const Body* other : m_neighbours) {
    Vec3 away = WithoutHeight(self.position + step + push - other->position);
    float depth = self.radius + other->radius - away.Length();
    if (depth <= 0) continue;
    if (other->priority == self.priority) depth /= 2;  // the other one moves by the other half
    if (away == Vec3()) away = &self < other ? kRight : -kRight;
    away = away.Normalized();
    // Steps aside when the neighbour approaches: otherwise it would be pushed along in front of the neighbour.
    if (Dot(away, other->velocity) > 0) {
      Vec3 aside = Cross(kUp, other->velocity).Normalized();
      away = Dot(away, aside) < 0 ? -aside : aside;
    }
    push += away * std::min(depth, step.Length() + (other->velocity.Length() + kPushSpeed) * seconds);
  }
  return push;
}

}  // namespace rt
