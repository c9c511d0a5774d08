#pragma once

#include "characters/hero/parts/hero_part.h"
#include "runtime/physics/rigid_body.h"
#include "runtime/physics/shape.h"
#include "stage/impulse_simulator.h"

namespace rpg::gameobject {

// Turns what the states want into a velocity of the rigid body, at every fixed step: with turning, pushes, the swamp,
// the block that the hero stands on, and the edge of the camera's view.
class HeroBody : public HeroPart {
 public:
  using HeroPart::HeroPart;

  // What the states want
  rt::Vec3 velocity;
  rt::Vec3 forwardDirection = rt::kForward;  // counts while it stands, blocks or pushes; else it turns to its way

  rt::Ref<HeroCamera> camera;

  void Init();
  void MoveHero(float dt);

  rt::RigidBody& rigidbody() const { return *m_rigidbody; }
  void SetKinematic(bool kinematic);
  void AddImpulse(float distance, float startSpeed, rt::Vec3 direction);

  bool IsGrounded() const;
  bool HasGround(rt::Vec3 point) const;  // a step there is no fall
  bool onSwamp() const { return m_onSwamp; }
  rt::Shape Trunk() const;  // a little slimmer than it is, and above the steps that it takes

 private:
  rt::Vec3 AdvanceImpulses(float dt);
  rt::Vec3 TurnInto(rt::Vec3 step, float dt);
  rt::Vec3 KeepInView(rt::Vec3 step) const;

  void UpdateCurrentTerrainType(float dt);
  void EnterTerrain(bool swamp);
  void Sink(float dt);
  void Gulp(float dt, float partOfDeadly);
  void SetSinkDepth(float depth);
  void SetMoveOnSwamp(bool on);

  rt::Shape Sole() const;
  rt::Vec3 UpdateOnMovable();  // how far the block under it has moved

  rt::Ref<rt::RigidBody> m_rigidbody;
  rt::CollisionMode m_notKinematicCDMode{};
  std::vector<ImpulseSimulator> m_impulses;

  bool m_onSwamp = false;
  float m_currentTerrainTime = 0;
  float m_drownTime = 0;  // towards the next hit
  float m_gulpTime = 0;   // until the next one

  rt::Ref<rt::Transform> m_onMovable;
  rt::Vec3 m_lastMovablePos;
};

}  // namespace rpg::gameobject
