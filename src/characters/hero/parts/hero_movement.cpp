#include "characters/hero/parts/hero_movement.h"

#include "characters/hero/parts/hero_parts.h"
#include "engine/space/nav_mesh_helpers.h"
#include "runtime/nav/nav_agent.h"

namespace rpg::gameobject {

using rt::Vec3;

constexpr float kArrived = 0.1f;
constexpr float kMaxChase = 50;

void HeroMovement::Init() {
  using Me = HeroMovement;
  m_parts.states.Bind<&Me::Move_Enter, &Me::Move_Update, &Me::Move_Leave>(State::Move, this);
  m_parts.states.Bind<&Me::Approach_Enter, &Me::Approach_Update, &Me::Approach_Leave>(State::Approach, this);
  m_parts.states.Bind<&Me::Fall_Enter, &Me::Fall_Update>(State::Fall, this);

  rt::NavAgent& agent = *m_hero._Agent;
  agent._Radius = m_hero.radius();
  agent._Speed = m_hero._Speed;
  agent._AngularSpeed = m_hero._RotationVelocity * rt::kToDegrees;
  agent._MovesObject = agent._TurnsObject = agent._Avoids = false;
}

// --- Setting out

HeroMovement::MoveParams& HeroMovement::Move(MoveParams::MoveType moveType) {
  auto* p = m_parts.states.GetCurrentStateParam<MoveParams>(State::Move);
  if (!p) {
    // A second command in one frame can't request the state again, so it changes the request of the first.
    if (!m_newMove || m_parts.states.CanSetNewStateTo(State::Move)) m_newMove = std::make_shared<MoveParams>();
    m_parts.states.SetState(State::Move, m_newMove);
    p = m_newMove.get();
  }
  p->moveType = moveType;
  return *p;
}

void HeroMovement::MoveToPoint(Vec3 point, bool direct) {
  MoveParams& p = Move(MoveParams::MoveType::ToPoint);
  p.moveToPoint = point;
  if (direct) StopPathMove(p);
  else MoveTrySetPath(point, p);
}

void HeroMovement::MoveAlong(Vec3 direction) {
  MoveParams& p = Move(MoveParams::MoveType::Directional);
  p.moveDir = direction.Normalized();
  StopPathMove(p);
}

void HeroMovement::MoveAutoTarget(const SceneTarget& target) {
  if (!target) return;
  if (m_parts.targets.AtMeleeStartDistance(target)) return m_parts.combat.Attack(target);
  m_parts.targets.autoTarget = target;
  Move(MoveParams::MoveType::AutoTarget);
}

void HeroMovement::MoveGIO(GameItemObject& gio) {
  MoveParams& p = Move(MoveParams::MoveType::GIO);
  p.io = &gio;
  MoveTrySetPath(gio.transform().position(), p);
}

bool HeroMovement::steered() const {
  auto* p = m_parts.states.GetCurrentStateParam<MoveParams>(State::Move);
  return p && p->moveType == MoveParams::MoveType::Directional && p->moveDir != Vec3{};
}

// --- Move

void HeroMovement::Move_Enter(MoveParams&) {
  m_parts.animation.PlayAnim(Gait());
}

void HeroMovement::Move_Update(float, MoveParams& p) {
  std::optional<Vec3> offset = OffsetToGoal(p);
  if (!offset) return m_parts.rest.IdleUnlessLeaving();

  m_parts.animation.Keep(Gait());
  m_parts.sounds.PlaySound(HeroSounds::SoundType::Steps);
  float speed = Speed();
  if (p.onPath) FollowPath(p, *offset, speed);
  if (!p.onPath) m_parts.body.velocity = offset->Normalized() * speed;
}

void HeroMovement::Move_Leave(MoveParams& p) {
  StopPathMove(p);
  m_parts.sounds.StopSounds();
  m_parts.body.velocity = {};
}

std::optional<Vec3> HeroMovement::OffsetToGoal(MoveParams& p) {
  switch (p.moveType) {
    case MoveParams::MoveType::ToPoint:
      if (OffsetTo(p.moveToPoint).Length() >= kArrived) return OffsetTo(p.moveToPoint);
      break;
    case MoveParams::MoveType::Directional:
      if (p.moveDir != Vec3{}) return p.moveDir;
      break;
    case MoveParams::MoveType::AutoTarget: return OffsetToTarget(p);
    case MoveParams::MoveType::GIO:
      if (!p.io) break;
      if (!m_parts.interactions.InReach(*p.io)) return OffsetTo(p.io->transform().position());
      m_parts.interactions.Action(p.io.get());
  }
  return {};
}

std::optional<Vec3> HeroMovement::OffsetToTarget(MoveParams& p) {
  SceneTarget target = m_parts.targets.autoTarget;
  if (!target || rt::Distance(target.GetPosition(), position()) > kMaxChase) return {};
  if (m_parts.targets.AtMeleeStartDistance(target)) {
    m_parts.combat.Attack(target);
    return {};
  }
  MoveTrySetPath(target.GetPosition(), p);
  return OffsetTo(target.GetPosition());
}

float HeroMovement::Speed() const {
  float bySkill = m_parts.skills.speedSkillValue(), byPowerUp = m_parts.item->GetSpeedPowerUpValue();
  float haste = std::max({bySkill, byPowerUp, 1.0f});
  if (bySkill > 1 && byPowerUp > 1) haste *= 1.1f;
  return m_hero._Speed * haste * (m_hero.carrying() ? m_hero._CarrySpeedMultiplier : 1);
}

rt::NameHash HeroMovement::Gait() const {
  if (m_hero.carrying()) return AnimationType::runCarry;
  return m_parts.look.weapon() ? AnimationType::run : AnimationType::runNoWeapon;
}

// --- The way

bool HeroMovement::MoveTrySetPath(Vec3 point, MoveParams& p) {
  rt::NavAgent& agent = *m_hero._Agent;
  if (p.onPath && !agent.stopped() && rt::Distance(point, p.pathDestination) < kArrived) return true;

  rt::NavPath path;
  p.onPath = agent.Warp(agent.transform().position()) &&
             (agent.FindPath(point, path) ? agent.SetPath(path) : agent.SetDestination(point));
  if (!p.onPath) {
    StopPathMove(p);
    return false;
  }
  p.pathDestination = point;
  p.pathNotStarted = true;
  agent.SetStopped(false);
  return true;
}

// Gives the way up where it is of no use.
void HeroMovement::FollowPath(MoveParams& p, Vec3 offset, float speed) {
  rt::NavAgent& agent = *m_hero._Agent;
  agent._Speed = speed;
  if (agent.pathPending()) return;
  agent.SetPosition(position());

  bool detour = std::exchange(p.pathNotStarted, false) &&
                NavMeshHelpers::GetPathLength(agent.path()) > 2 * rt::Distance(position(), agent.destination());
  if (detour) return StopPathMove(p);

  m_parts.body.velocity = agent.desiredVelocity();
  if (agent.remainingDistance() >= kArrived) return;
  if (offset.Length() < kArrived) m_parts.rest.Idle();
  else StopPathMove(p);
}

void HeroMovement::StopPathMove(MoveParams& p) {
  p.onPath = false;
  m_hero._Agent->SetStopped(true);
  m_hero._Agent->ResetPath();
}

// --- Approach

void HeroMovement::Approach(const SceneTarget& target, float maxDist) {
  if (!target.target()) return m_parts.rest.Idle();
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
  m_parts.animation.PlayAnim(Gait());
}

void HeroMovement::Approach_Update(float dt, ApproachParams& p) {
  if (!Approach(p.target.target() ? DirectionTo(p.target.GetPosition()) : p.dir, dt, p.data)) return;
  if (p.fightIdle) m_parts.rest.Idle_Fight();
  else m_parts.rest.Idle();
}

void HeroMovement::Approach_Leave(ApproachParams&) {
  m_parts.body.velocity = {};
}

// --- Fall. Whether it kills is the model's to say.

void HeroMovement::CheckFall() {
  if (!m_parts.In(State::Fall) && position().y < -1 && m_parts.body.rigidbody().velocity().y < -0.5f)
    m_parts.states.SetState(State::Fall);
}

void HeroMovement::Fall_Enter() {
  m_parts.sounds.PlaySound(HeroSounds::SoundType::Fall);
}

void HeroMovement::Fall_Update(float) {
  if (position().y < -100) return m_parts.body.SetKinematic(true);
  if (!m_hero.alive() || m_parts.body.rigidbody().velocity().y < -0.25f) return;  // a swamp is slower

  // Only landing ends a fall: no window and no blow does, so the way out is not among the transitions.
  m_parts.states.allowAllTransitions = true;
  m_parts.rest.Idle();
  m_parts.states.allowAllTransitions = false;
}

}  // namespace rpg::gameobject
