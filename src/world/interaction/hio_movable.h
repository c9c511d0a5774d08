#pragma once

#include "world/interaction/hero_interaction_object.h"

namespace rt {
class BoxCollider;
class ParticleSystem;
class RigidBody;
}  // namespace rt

namespace rpg::gameobject {

// A block that a hero grabs to push and pull it.
class HIO_Movable : public HeroInteractionObject {
  RT_CLASS(HIO_Movable, HeroInteractionObject)
 public:
  enum class MoveType { None, X, Z, XZ };
  RT_NESTED_ENUM(MoveType, None, X, Z, XZ)

  rt::Ref<rt::RigidBody> _Rigidbody;
  rt::Ref<rt::BoxCollider> _BoxCollider;
  rt::Ref<rt::SceneObject> _MoveEffect;  // this and the particles show while a hero moves the block
  rt::Ref<rt::ParticleSystem> _MoveParitcles;
  float _DeltaHeroPos = 0;  // how far a hero may stand beside the middle of a side and still grab the block

  float deltaHeroPos() const { return _DeltaHeroPos; }
  rt::RigidBody* rigidbody() const;
  rt::Vec3 velocity() const;
  void SetVelocity(rt::Vec3 velocity);

  void EnableMove(MoveType type);  // lets the block move along these axes, and fixes its height; None: it can only fall
  void SetOnMove(bool onMove);
  void UpdateOnEndMove();
  bool IsGrounded() const;

  void OnFixedUpdate() override;

 protected:
  void Init() override;

 private:
  void ShowMoving(bool show);

  rt::Vec3 m_lastPos;
  rt::Vec3 m_restPos;  // where the block last came to rest; it returns there when it falls out of the level
  bool m_moving = false, m_effectMoving = false;
  bool m_onMove = false;  // a hero holds the block
};

}  // namespace rpg::gameobject
