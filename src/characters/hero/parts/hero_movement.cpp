#include "characters/hero/parts/hero_movement.h"

#include <ranges>

#include "characters/hero/parts/hero_parts.h"
#include "engine/space/layers.h"
#include "engine/space/nav_mesh_areas.h"
#include "game/game.h"
#include "game/location/behavior.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/physics/physics.h"
#include "shell/app.h"
#include "stage/terrain_areas.h"
#include "world/interaction/stove.h"

namespace rpg::gameobject {

using rt::Vec3;

constexpr float kArrivalDistance = 0.1f;  // metres from the goal
constexpr float kMaxChaseDistance = 50;   // metres
// A steered hero takes no path that is longer than this many times the straight line.
constexpr float kMaxDetourFactor = 2;
constexpr float kProgressCheckInterval = 0.25f;  // seconds between two checks for progress
constexpr float kStuckDistance = 0.25f;  // metres; the hero is stuck if two checks find it this near to where it was
constexpr Vec3 kNowhere{0, -1e6f, 0};
constexpr float kFirewoodThrowRange = 1.7f;  // metres from a stove at which firewood is thrown into it
constexpr float kDigRange = 0.7f;            // metres from a treasure's cross at which digging begins
// metres ahead of the hero in which it checks the ground where there is no path
constexpr float kGroundCheckAhead = 0.4f;
constexpr float kBadGroundCost = 10;  // path cost of a metre of swamp or spikes

void HeroMovement::Init() {
  using Self = HeroMovement;
  m_parts.states.Bind<&Self::Move_Enter, &Self::Move_Update, &Self::Move_Leave>(State::Move, this);
  m_parts.states.Bind<&Self::Approach_Enter, &Self::Approach_Update, &Self::Approach_Leave>(State::Approach, this);
  m_parts.states.Bind<&Self::Fall_Enter, &Self::Fall_Update>(State::Fall, this);

  rt::NavAgent& agent = *m_hero._Agent;
  agent._AgentType = NavMeshAreas::kHeroAgent;
  agent._Radius = m_hero.radius();
  agent._Speed = m_hero._Speed;
  agent._AngularSpeed = m_hero._RotationVelocity * rt::kToDegrees;
  agent._MovesObject = agent._TurnsObject = agent._Avoids = false;
  m_obstacleLayers =
      Layers::CalculateLayerCollisionMask(Layers::hero()) &
      ~Layers::ToMask({Layers::hero(), Layers::pet(), Layers::enemy(), Layers::drop(), Layers::decorationPhysics()});
  for (int area : {NavMeshAreas::swamp(), NavMeshAreas::hazard()}) agent.SetAreaCost(area, kBadGroundCost);
}

// --- Commands

HeroMovement::MoveParams& HeroMovement::Move(MoveParams::MoveType moveType) {
  auto* p = m_parts.states.GetCurrentStateParam<MoveParams>(State::Move);
  if (!p) {
    // A second command in one frame can't request the state again, so it changes the request of the first.
    auto move = std::make_shared<MoveParams>();
    if (m_parts.ChangeTo(State::Move, move) || !m_newMove) m_newMove = std::move(move);
    p = m_newMove.get();
  }
  p->moveType = moveType;
  return *p;
}

float HeroMovement::LengthOfRunTo(Vec3 point, bool direct) {
  MoveParams run{.moveToPoint = point, .direct = direct};
  return MoveTrySetPath(point, run) ? m_hero._Agent->remainingDistance() : OffsetTo(point).Length();
}

void HeroMovement::MoveToPoint(Vec3 point, bool direct) {
  // A touch that is held on unreachable ground doesn't start a run.
  if (m_parts.IsIn(State::Idle) && LengthOfRunTo(point, direct) < kArrivalDistance) return;
  MoveParams& p = Move(MoveParams::MoveType::ToPoint);
  p.moveToPoint = point;
  p.direct = direct;
  if (direct) return;
  p.isStuck = false;
  p.onPath = false;  // finds a new path: that of a held touch may have ended before a wall
  p.lastPositions.fill(kNowhere);
}

void HeroMovement::MoveAlong(Vec3 direction) {
  MoveParams& p = Move(MoveParams::MoveType::Directional);
  const Vec3 before = std::exchange(p.moveDir, direction.Normalized());
  // If the stick was only tapped, the hero finishes a larger turn while standing.
  if (p.moveDir == Vec3{} && before != Vec3{} &&
      rt::DegreesBetween(forward(), before) > HeroInputBuffer::kMaxReleaseDegrees)
    m_parts.body.forwardDirection = before;
}

void HeroMovement::MoveAutoTarget(const SceneTarget& target) {
  if (!target) return;
  if (m_parts.targets.AtMeleeStartDistance(target)) return m_parts.combat.Attack(target);
  m_parts.targets.autoTarget = target;
  Move(MoveParams::MoveType::AutoTarget);
}

void HeroMovement::MoveGIO(GameItemObject& gio) {
  Move(MoveParams::MoveType::GIO).io = &gio;
}

bool HeroMovement::isSteered() const {
  auto* p = m_parts.states.GetCurrentStateParam<MoveParams>(State::Move);
  return p && p->moveType == MoveParams::MoveType::Directional && p->moveDir != Vec3{};
}

bool HeroMovement::isChasing() const {
  auto* p = m_parts.states.GetCurrentStateParam<MoveParams>(State::Move);
  return p && p->moveType == MoveParams::MoveType::AutoTarget;
}

// --- Move

void HeroMovement::Move_Enter(MoveParams& p) {
  p.lastPositions.fill(kNowhere);
  m_parts.animation.PlayAnim(GaitAnimation());
}

static void AttackTargetInTheWay(HeroParts& parts) {
  const SceneTarget other = parts.actionButton.Target();
  if (other && other != parts.targets.autoTarget && parts.targets.AtMeleeDistance(other)) parts.combat.Attack(other);
}

void HeroMovement::Move_Update(float, MoveParams& p) {
  std::optional<Vec3> goal = GoalOf(p);
  if (goal && p.isStuck && p.moveType == MoveParams::MoveType::AutoTarget) AttackTargetInTheWay(m_parts);
  if (!goal || p.isStuck) return m_parts.idling.IdleUnlessLeaving();

  m_parts.animation.KeepPlaying(GaitAnimation());
  m_parts.sounds.PlaySound(HeroSounds::SoundType::Steps);
  p.goal = *goal;
  p.speed = Speed();
}

void HeroMovement::Move_Leave(MoveParams&) {
  m_hero._Agent->ResetPath();
  m_parts.sounds.StopSounds();
  m_parts.body.velocity = {};
}

std::optional<Vec3> HeroMovement::GoalOf(MoveParams& p) {
  switch (p.moveType) {
    case MoveParams::MoveType::ToPoint:
      if (OffsetTo(p.moveToPoint).Length() < kArrivalDistance) break;
      if (MoveTrySetPath(p.moveToPoint, p) && m_hero._Agent->remainingDistance() < kArrivalDistance) break;
      return p.moveToPoint;
    case MoveParams::MoveType::Directional:
      if (p.moveDir != Vec3{}) return position() + p.moveDir;
      break;
    case MoveParams::MoveType::AutoTarget: return ChasedTarget(p);
    case MoveParams::MoveType::GIO:
      if (!p.io) break;
      if (m_parts.interactions.IsInReach(*p.io)) {
        m_parts.interactions.UseInReach(*p.io);
        break;
      }
      if (m_hero.isCarrying() && AcceptsFirewood(*p.io) &&
          OffsetTo(p.io->transform().position()).Length() < kFirewoodThrowRange) {
        m_hero.transform().SetForward(DirectionTo(p.io->transform().position()));
        m_parts.hands.DropCarriedItem();
        break;
      }
      if (BehaviorTypeOf(p.io->loid()) == location::BehaviorType::iTreasure &&
          OffsetTo(p.io->transform().position()).Length() < kDigRange) {
        m_parts.digAndPush.Dig();
        break;
      }
      MoveTrySetPath(p.io->transform().position(), p);
      return p.io->transform().position();
  }
  return {};
}

std::optional<Vec3> HeroMovement::ChasedTarget(MoveParams& p) {
  SceneTarget target = m_parts.targets.autoTarget;
  if (!target || rt::Distance(target.GetPosition(), position()) > kMaxChaseDistance) return {};
  if (m_parts.targets.AtMeleeStartDistance(target)) {
    m_parts.combat.Attack(target);
    return {};
  }
  MoveTrySetPath(target.GetPosition(), p);
  return target.GetPosition();
}

float HeroMovement::Speed() const {
  float bySkill = m_parts.skills.speedSkillValue(), byPowerUp = m_parts.item->GetSpeedPowerUpValue();
  float speedFactor = std::max({bySkill, byPowerUp, 1.0f});
  if (bySkill > 1 && byPowerUp > 1) speedFactor *= 1.1f;
  return m_hero._Speed * speedFactor * (m_hero.isCarrying() ? m_hero._CarrySpeedMultiplier : 1);
}

rt::NameHash HeroMovement::GaitAnimation() const {
  if (m_hero.isCarrying()) return AnimationType::runCarry;
  return m_parts.look.weapon() ? AnimationType::run : AnimationType::runNoWeapon;
}

// --- Path

// Finds a path around walls, pits and hazards, and through a swamp only when the hero or the goal is in one. If there
// is none, a click leads near its point; otherwise the path ends where a straight run would end, as it does when a
// steered hero would make a long detour.
bool HeroMovement::MoveTrySetPath(Vec3 point, MoveParams& p) {
  rt::NavAgent& agent = *m_hero._Agent;
  if (p.onPath && agent.hasPath() && rt::Distance(point, p.pathDestination) < kArrivalDistance) return true;

  const bool wades = m_parts.body.isOnSwamp() || TerrainAreas::IsSwamp(point);
  agent._AreaMask = wades ? rt::kAllNavAreas : ~NavMeshAreas::ToMask(NavMeshAreas::swamp());
  p.pathDestination = point;
  p.onPath = agent.Warp(agent.transform().position());
  if (!p.onPath) return false;

  bool found = agent.FindPath(point, m_path);
  // No path leads to the centre of something wide, such as a stall, since that stands in a hole of the nav mesh. Then
  // the path leads to the nearest edge of the hole: a straight run might end at a person in between.
  constexpr float kMaxHoleRadius = 2.5f;
  const rt::NavFilter filter{.agentType = agent._AgentType, .areaMask = agent._AreaMask};
  rt::NavHit rim;
  if (!found && p.moveType != MoveParams::MoveType::ToPoint &&
      rt::Navigation::FindGround(point, kMaxHoleRadius, filter, rim))
    found = agent.FindPath(rim.position, m_path);
  const bool isClick = p.moveType == MoveParams::MoveType::ToPoint && !p.direct;
  const bool detour = p.direct && m_path.Length() > kMaxDetourFactor * rt::Distance(position(), point);
  if (isClick && m_path.status() != rt::NavPath::Status::Complete) FindPathNearClick(point);
  else if (!found || detour) agent.FindPath(agent.SlideTowards(point), m_path);
  return p.onPath = agent.SetPath(m_path);
}

// For a click on a rock, in the woods or past the end of a road: finds a path to the reachable ground nearest to it. If
// the way there is long and a straight run ends hardly farther from the click, as before a wall, the hero runs
// straight.
void HeroMovement::FindPathNearClick(Vec3 point) {
  constexpr float kMissCost = 4;  // metres that the hero runs to end one metre nearer to the click
  const std::uint32_t safeAreas = ~NavMeshAreas::ToMask({NavMeshAreas::Area::Swamp, NavMeshAreas::Area::Hazard});
  rt::NavAgent& agent = *m_hero._Agent;
  const Vec3 straight = agent.SlideTowards(point);
  auto cost = [&](float length, Vec3 end) { return length + kMissCost * rt::Distance(end, point); };
  if (!agent.FindPathNear(point, safeAreas, m_path) ||
      cost(m_path.Length(), m_path.corners().back()) >= cost(rt::Distance(position(), straight), straight))
    agent.FindPath(straight, m_path);
}

// Called in fixed steps, so that the hero doesn't run past a corner of the path or the goal when the frame rate is low.
void HeroMovement::Steer(float dt) {
  auto* p = m_parts.states.GetCurrentStateParam<MoveParams>(State::Move);
  if (!p) return;
  if (p->moveType == MoveParams::MoveType::Directional) {
    const GameItemObject* goal = m_parts.interactions.current();
    m_parts.body.velocity = SteerAroundObstacle(p->moveDir, goal ? goal->transform().position() : kNowhere) * p->speed;
    return;
  }
  if ((p->sinceProgressCheck += dt) >= kProgressCheckInterval) {
    p->isStuck =
        rt::Distance(position(), std::exchange(p->lastPositions[0], std::exchange(p->lastPositions[1], position()))) <
        kStuckDistance;
    p->sinceProgressCheck = 0;
  }

  const Vec3 way = OffsetToNextCorner(*p), direction = way.Normalized();
  // Slows down for sharp turns: the hero runs where it faces, and at full speed would circle a goal at its side.
  const float pace = p->speed * std::max(0.25f, rt::Dot(forward(), direction));
  m_parts.body.velocity = direction * std::min(pace, way.Length() / dt);
}

// The offset to the next corner of the path. After the last one, leads straight to the thing or target: the path to
// something wide ends at the edge of its hole in the nav mesh. A hero inside that hole doesn't go back to the edge.
Vec3 HeroMovement::OffsetToNextCorner(const MoveParams& p) {
  if (p.onPath) {
    rt::NavAgent& agent = *m_hero._Agent;
    agent.SetPosition(position());
    // An obstacle may have pushed the hero off the path, to the edge of a pit: then it first goes back to the path.
    const Vec3 back = OffsetTo(agent.position());
    if (back.Length() > 0.05f && !m_parts.body.HasGround(position() - back.Normalized() * kGroundCheckAhead))
      return back;
    if (!IsInHoleOf(p))
      for (Vec3 corner : agent.path().corners() | std::views::drop(1))
        if (OffsetTo(corner).Length() > kArrivalDistance) return OffsetTo(corner);
    if (p.moveType == MoveParams::MoveType::ToPoint) return {};
  }
  const Vec3 way = OffsetTo(LeaveGapInNavMesh(p.goal));
  const Vec3 ahead = position() + way.Normalized() * std::min(kGroundCheckAhead, way.Length());
  const bool sinks = TerrainAreas::IsSwamp(ahead) && !m_parts.body.isOnSwamp() && !TerrainAreas::IsSwamp(p.goal);
  return sinks || !m_parts.body.HasGround(ahead) ? Vec3{} : way;
}

// Whether the target stands in a hole of the nav mesh, as wide things do, and the hero is already inside that hole. A
// foe beyond a wall stands on the mesh: the hero then waits at the end of his path.
bool HeroMovement::IsInHoleOf(const MoveParams& p) const {
  constexpr float kMinHoleRadius = 0.5f;  // metres
  const rt::NavAgent& agent = *m_hero._Agent;
  const std::vector<Vec3>& corners = agent.path().corners();
  if (p.moveType == MoveParams::MoveType::ToPoint || corners.empty() ||
      rt::Distance(corners.back(), p.goal) < rt::Distance(position(), p.goal))
    return false;
  const rt::NavFilter filter{.agentType = agent._AgentType, .areaMask = agent._AreaMask};
  rt::NavHit ground;
  return !rt::Navigation::FindGround(p.goal, kMinHoleRadius, filter, ground);
}

// No path begins in a gap without nav mesh, such as the one behind a tree: there the hero first steps back onto the
// mesh.
Vec3 HeroMovement::LeaveGapInNavMesh(Vec3 goal) const {
  constexpr float kMaxGapWidth = 2;  // metres
  const rt::NavAgent& agent = *m_hero._Agent;
  const rt::NavFilter filter{.agentType = agent._AgentType, .areaMask = agent._AreaMask};
  rt::NavHit ground;
  const bool stuck =
      agent.isRunning() && !agent.isOnMesh() && rt::Navigation::FindGround(position(), kMaxGapWidth, filter, ground);
  return stuck ? ground.position : goal;
}

// Steers around a small obstacle or the edge of a doorway, if the stick runs the hero straight against it: he would be
// stuck there for as long as the key is held. But he stops at the thing that he is going to use. A path leads around
// obstacles by itself.
Vec3 HeroMovement::SteerAroundObstacle(Vec3 direction, Vec3 goal) const {
  constexpr float kWalkable = 0.75f;  // the least upward part of a ground's normal
  constexpr float kHeadOnCosine =
      0.8f;  // cosine of an angle: if the hero hits a wall at a flatter one, he slides along it
  constexpr float kObstacleRange = 0.15f, kMaxSidestep = 1.6f, kSidestepIncrement = 0.2f, kFreeDistanceAhead = 0.5f,
                  kCrowdRadius = 3;  // metres
  if (direction == Vec3{}) return direction;
  const rt::Shape heroCapsule = m_parts.body.ObstacleCapsule();
  auto findObstacle = [&](Vec3 aside, Vec3 way, float distance) {
    rt::Shape there = heroCapsule;
    there.center += aside;
    return rt::Physics::Cast(there, way, distance, m_obstacleLayers, rt::Triggers::Ignore);
  };
  const auto obstacle = findObstacle({}, direction, kObstacleRange);
  if (!obstacle || obstacle->normal.y > kWalkable) return direction;
  // Ignores the slope of the obstacle: the foot of a cliff leans back.
  const Vec3 face = Vec3{obstacle->normal.x, 0, obstacle->normal.z}.Normalized();
  if (-rt::Dot(face, direction) < kHeadOnCosine) return direction;
  // Does nothing near another hero: two who are both steered around in a doorway would block each other.
  for (const auto& item : App::game()->heroes()) {
    const auto* otherHero = GameItemObject::GetByLOID<Hero>(item->instanceID());
    if (otherHero && otherHero != &m_hero && rt::Distance(otherHero->transform().position(), position()) < kCrowdRadius)
      return direction;
  }
  const rt::Bounds itself = obstacle->collider->bounds();
  if (itself.Contains({goal.x, itself.center.y, goal.z})) return direction;

  for (float far = kSidestepIncrement; far <= kMaxSidestep; far += kSidestepIncrement)
    for (Vec3 side : {Vec3{direction.z, 0, -direction.x}, Vec3{-direction.z, 0, direction.x}}) {
      const Vec3 beyond = position() + side * far + direction * kFreeDistanceAhead;
      if (findObstacle({}, side, far) || findObstacle(side * far, direction, kFreeDistanceAhead)) continue;
      if (m_parts.body.HasGround(beyond) && (m_parts.body.isOnSwamp() || !TerrainAreas::IsSwamp(beyond)))
        return (side + direction * 0.5f).Normalized();
    }
  return direction;
}

// --- Approach

void HeroMovement::Approach(const SceneTarget& target, float maxDist) {
  if (!target.target()) return m_parts.idling.Idle();
  m_parts.states.SetState(State::Approach, ApproachParams{.target = target, .data = StartApproach(maxDist)});
}

void HeroMovement::Approach(Vec3 direction, float maxDist) {
  m_parts.states.SetState(State::Approach,
                          ApproachParams{.dir = direction, .fightIdle = true, .data = StartApproach(maxDist)});
}

bool HeroMovement::Approach(Vec3 direction, float dt, ApproachData& data) {
  data.dist += rt::Distance(position(), std::exchange(data.lastPos, position()));
  if (data.dist >= data.maxDist || data.time >= data.maxTime) {
    m_parts.body.velocity = {};
    return true;
  }
  data.time += dt;
  float left = data.maxDist - data.dist;
  m_parts.body.forwardDirection = direction;
  m_parts.body.velocity = direction * (m_hero._Speed * dt > left ? left / dt : m_hero._Speed);
  return false;
}

void HeroMovement::Approach_Enter(ApproachParams& p) {
  p.data.lastPos = position();
  m_parts.animation.PlayAnim(GaitAnimation());
}

void HeroMovement::Approach_Update(float dt, ApproachParams& p) {
  if (!Approach(p.target.target() ? DirectionTo(p.target.GetPosition()) : p.dir, dt, p.data)) return;
  if (p.fightIdle) m_parts.idling.Idle_Fight();
  else m_parts.idling.Idle();
}

void HeroMovement::Approach_Leave(ApproachParams&) {
  m_parts.body.velocity = {};
}

// --- Fall. The game model decides whether it kills.

void HeroMovement::CheckFall() {
  if (!m_parts.IsIn(State::Fall) && position().y < -1 && m_parts.body.rigidbody().velocity().y < -0.5f)
    m_parts.states.SetState(State::Fall);
}

void HeroMovement::Fall_Enter() {
  m_parts.sounds.PlaySound(HeroSounds::SoundType::Fall);
}

void HeroMovement::Fall_Update(float) {
  if (position().y < -100) return m_parts.body.SetKinematic(true);
  // Waits while the hero is still falling. Sinking into a swamp is slower than this.
  if (!m_hero.alive() || m_parts.body.rigidbody().velocity().y < -0.25f) return;

  // The transition table has no way from Fall to Idle, so that neither an open window nor a hit can end a fall.
  m_parts.states.allowAllTransitions = true;
  m_parts.idling.Idle();
  m_parts.states.allowAllTransitions = false;
}

}  // namespace rpg::gameobject
