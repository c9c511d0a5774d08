#pragma once

#include "world/effects/damage_triggers.h"

namespace rpg::gameobject {

// One of a hero's ghosts. It damages what it flies through.
//
//   RoundOwner -> Target -> FromTarget -> RoundOwnerTarget -> Target ...       without a target: RoundOwner
class Ghost : public RoamingTrigger {
  RT_CLASS(Ghost, RoamingTrigger)
 public:
  enum class State { None, RoundOwnerTarget, Target, FromTarget, RoundOwner };

  float _FlyHeight = 1.5f;  // above the world's origin
  // Within this distance of its target, the ghost descends to the target's height.
  float _FlyToAttackHeightDistance = 2;
  float _AttackInterval = 1.5f;                // seconds between touching the target and the next dive
  float _TrajectoryTransitionDuration = 0.3f;  // seconds of blending from one state's movement to the next
  float _TrajectoryCircleRadius = 2;
  float _TargetDetectionRadius = 7;  // metres around the owner

  // The ghosts of one cast start evenly spaced around the owner. Later ones are up to 10 % faster, so that they drift
  // apart.
  void Init(std::string_view ownerLoid, float damage, game::DamageType damageType, float duration, int index,
            int totalCount);
  State state() const { return m_state; }

  void OnCreate() override;
  void OnTriggerEnter(rt::Collider& other) override;

 private:
  void Roam(float dt) override;
  void OnFinished() override { SetNextState(State::RoundOwner); }

  void ChooseNextState();
  SceneTarget FindTarget() const;
  float GetDistToTarget(const SceneTarget& target) const;  // measured from the owner
  void SetNextState(State state);
  void Move(float dt);
  rt::Vec3 Move(float dt, State state);  // the point that this state steers towards
  float GroundHeightAt(rt::Vec3 position) const;

  rt::Ref<GameItemObject> m_owner;
  rt::Vec3 m_ownerPos;

  SceneTarget m_target;
  float m_timeSinceLastAttack = 0;
  float m_attackHeight = 0;
  rt::Vec3 m_directionDir;  // the direction in which the ghost flies away after a hit

  State m_state = State::None, m_nextState = State::None;
  float m_transitionTime = 0;
  float m_roundAngle = 0, m_circleAngleSpeed = 0;  // degrees, and degrees a second
};

}  // namespace rpg::gameobject
