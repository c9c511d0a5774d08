#include "world/effects/ghost.h"

#include "engine/space/layers.h"
#include "runtime/physics/physics.h"
#include "stage/game_item_object.h"
#include "stage/helpers.h"

RT_DESCRIBE(rpg::gameobject::Ghost) {
  RT_EDITOR(_FlyHeight, _FlyToAttackHeightDistance, _AttackInterval, _TrajectoryTransitionDuration,
            _TrajectoryCircleRadius, _TargetDetectionRadius);
}

namespace rpg::gameobject {

void Ghost::OnCreate() {
  RoamingTrigger::OnCreate();
  if (_TrajectoryCircleRadius > 0) m_circleAngleSpeed = _Speed / _TrajectoryCircleRadius * rt::kToDegrees;
}

void Ghost::Init(std::string_view ownerLoid, float damage, game::DamageType damageType, float duration, int index,
                 int totalCount) {
  InitRoaming(ownerLoid, damage, damageType, duration);
  m_owner = GameItemObject::GetByLOID(ownerLoid);
  m_ownerPos = m_owner ? m_owner->transform().position() : rt::Vec3{0, 1000, 0};
  m_state = State::RoundOwner;
  m_timeSinceLastAttack = 0.9f * _AttackInterval;

  float share = float(index) / float(std::max(totalCount, 1));
  m_roundAngle = share * 360;
  _RotationSpeed += share * 0.1f * _RotationSpeed;
  _Speed += share * 0.1f * _Speed;
}

void Ghost::Roam(float dt) {
  if (time() < duration() && m_owner && m_owner->sceneTarget()) {
    m_ownerPos = m_owner->transform().position();
    m_timeSinceLastAttack += dt;
    ChooseNextState();
  } else {
    Finish();
  }
  Move(dt);
}

// --- Hunting

void Ghost::ChooseNextState() {
  bool canAttack = m_timeSinceLastAttack >= _AttackInterval;
  if (m_target && m_state != State::Target && GetDistToTarget(m_target) > _TargetDetectionRadius) m_target = {};
  if (!m_target) {
    m_state = State::RoundOwner;
    m_nextState = State::None;
    if (canAttack) m_target = FindTarget();
  }
  if (m_target && canAttack) SetNextState(State::Target);
}

SceneTarget Ghost::FindTarget() const {
  rt::Collider* buffer[16];
  SceneTarget nearest;
  for (rt::Collider* collider : rt::Physics::Overlap(rt::Shape::Sphere(m_ownerPos, _TargetDetectionRadius), buffer,
                                                     Layers::enemyMask(), rt::Triggers::Ignore)) {
    SceneTarget target = GameHelpers::GetSceneTarget(*collider);
    if (target && (!nearest || GetDistToTarget(target) < GetDistToTarget(nearest))) nearest = target;
  }
  return nearest;
}

float Ghost::GetDistToTarget(const SceneTarget& target) const {
  return rt::Distance(m_ownerPos, target.GetPosition());
}

void Ghost::OnTriggerEnter(rt::Collider& other) {
  RoamingTrigger::OnTriggerEnter(other);
  if (other.isTrigger() || !m_target || GameHelpers::GetSceneTarget(other) != m_target) return;
  m_timeSinceLastAttack = 0;
  if (m_state == State::Target) SetNextState(State::FromTarget);
}

// --- Flying

void Ghost::SetNextState(State state) {
  if (state == m_state || state == m_nextState) return;  // repeated calls must not restart the blend
  m_nextState = state;
  m_transitionTime = 0;
  if (state == State::Target) m_attackHeight = m_target.GetTargetPosition().y;
  if (state != State::FromTarget) return;
  m_directionDir = transform().forward();
  m_state = std::exchange(m_nextState, State::None);
}

rt::Vec3 Ghost::Move(float dt, State state) {
  switch (state) {
    case State::RoundOwner:
    case State::RoundOwnerTarget:
      if (state == m_state) m_roundAngle += m_circleAngleSpeed * dt;
      return m_ownerPos + rt::Quat::AxisAngle(rt::kUp, m_roundAngle) * (rt::kRight * _TrajectoryCircleRadius);
    case State::Target: return m_target.GetPosition();
    case State::FromTarget: return transform().position() + m_directionDir * (_Speed * dt);
    default: return transform().position();
  }
}

void Ghost::Move(float dt) {
  rt::Vec3 from = transform().position(), goal = Move(dt, m_state);
  if (m_nextState != State::None) {
    rt::Vec3 next = Move(dt, m_nextState);
    m_transitionTime += dt;
    bool blending = m_transitionTime < _TrajectoryTransitionDuration;
    goal = blending ? rt::Lerp(goal, next, m_transitionTime / _TrajectoryTransitionDuration) : next;
    if (!blending) m_state = std::exchange(m_nextState, State::None);
  } else if (m_state == State::FromTarget) {
    if (!m_target || rt::Distance(from, m_target.GetPosition()) > 1.5f * _TrajectoryCircleRadius)
      SetNextState(State::RoundOwnerTarget);
  }

  rt::Vec3 position = StepTowards(Helpers::GetDir3(from, goal), dt);
  position.y = GroundHeightAt(from);
  transform().SetPosition(position);
}

float Ghost::GroundHeightAt(rt::Vec3 position) const {
  if (m_state != State::Target && m_state != State::FromTarget) return _FlyHeight;
  float gap = Helpers::GetDist2(position, m_target.GetPosition());
  if (gap >= _FlyToAttackHeightDistance) return _FlyHeight;
  return rt::Lerp(_FlyHeight, m_attackHeight, std::cos(gap / _FlyToAttackHeightDistance * rt::kPi / 2));
}

}  // namespace rpg::gameobject
