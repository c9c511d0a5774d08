#pragma once

#include "characters/hero/parts/hero_part.h"
#include "runtime/physics/rigid_body.h"
#include "runtime/physics/shape.h"
#include "stage/impulse_simulator.h"

namespace rpg::gameobject {

// In every fixed step, turns the velocity that the current state asks for into the rigid body's. Takes into account how
// fast the hero turns, knockback, swamps, a moving block under the hero, and the edge of the camera's view.
class HeroBody : public HeroPart {
 public:
  using HeroPart::HeroPart;

  // Set by the current state
  rt::Vec3 velocity;
  // Used while the hero stands, blocks or pushes; otherwise it faces where it runs.
  rt::Vec3 forwardDirection = rt::kForward;

  rt::Ref<HeroCamera> camera;

  void Init();
  void MoveHero(float dt);
  void GiveWay(float dt);  // call it every frame; does something only for another player's hero
  bool isGivingWay() const { return m_rigidbody && m_rigidbody->passedBy; }

  rt::RigidBody& rigidbody() const { return *m_rigidbody; }
  void SetKinematic(bool kinematic);
  void AddImpulse(float distance, float startSpeed, rt::Vec3 direction);

  bool IsGrounded() const;
  bool HasGround(rt::Vec3 point) const;  // whether a hero can step there without falling
  bool isOnSwamp() const { return m_isOnSwamp; }
  bool isLeavingView() const { return m_isLeavingView; }  // whether he runs against the edge of the camera's view
  // A capsule for obstacle tests: a little slimmer than the hero, and above the steps that it can climb.
  rt::Shape ObstacleCapsule() const;

 private:
  rt::Vec3 AdvanceImpulses(float dt);
  rt::Vec3 TurnTowardsStep(rt::Vec3 step, float dt);
  rt::Vec3 KeepInView(rt::Vec3 step);

  void UpdateCurrentTerrainType(float dt);
  void EnterTerrain(bool swamp);
  void Sink(float dt);
  void WarnOfDrowning(float dt, float shareOfDeadlyDepth);
  void SetSinkDepth(float depth);
  void SetMoveOnSwamp(bool on);

  rt::Shape GroundProbe() const;
  rt::Vec3 UpdateOnMovable();  // returns how far the block under the hero has moved since the last step

  rt::Ref<rt::RigidBody> m_rigidbody;
  rt::CollisionMode m_notKinematicCDMode{};
  std::vector<ImpulseSimulator> m_impulses;

  bool m_isLeavingView = false;
  bool m_isOnSwamp = false;
  float m_currentTerrainTime = 0;
  float m_drownTime = 0;      // seconds since the last damage
  float m_timeToWarning = 0;  // seconds until the next effect

  float m_pushedSeconds = 0;  // seconds for which this hero and this device's have been running against each other

  rt::Ref<rt::Transform> m_onMovable;
  rt::Vec3 m_lastMovablePos;
};

}  // namespace rpg::gameobject
