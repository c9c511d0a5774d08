#pragma once

#include "runtime/physics/rigid_body.h"
#include "world/interaction/hero_interaction_object.h"

class AutoEffect;
namespace rt {
class AudioClip;
class AudioSource;
class NavObstacle;
namespace net {
class View;
}
}  // namespace rt

namespace rpg::gameobject {

// The base of what a hero can pick up. The hero attaches it and detaches it; everything else is done here.
//
//   Dropped -> Laying -> Taken -> Dropped ...      either of the first two -> Controlled, by a platform or a firebox
class HIO_CarriedItem : public HeroInteractionObject {
  RT_CLASS(HIO_CarriedItem, HeroInteractionObject)
 public:
  enum class State { None, Laying, Taken, Dropped, Controlled };
  RT_NESTED_ENUM(State, None, Laying, Taken, Dropped, Controlled)

  static constexpr float kLostHeight = -20;  // below this height a thing has fallen out of the level

  rt::Ref<rt::Transform> _TakePoint;  // this point is placed at the hero's carry point
  float _DropImpulse = 1;
  rt::Ref<rt::AudioClip> _TakeSound, _DropLandingSound;
  rt::Ref<AutoEffect> _DropLandingEffect, _RestoringEffect;

  State state() const { return m_state; }
  bool SetState(State state);  // false: the thing was in that state already

  // These do nothing until initialized(): until InitGameItemObject has found the thing's record in the game model.
  void OnTake();
  void OnDrop(rt::Vec3 force);
  void OnLay();
  void OnControlled();

  float dropImpulse() const { return _DropImpulse; }
  rt::Vec3 takePointShift() const { return m_takePointShift; }
  void SetTakePointShift(rt::Vec3 shift) { m_takePointShift = shift; }
  rt::RigidBody* rigidbody() const { return m_rigidbody.get(); }
  rt::NavObstacle* obstacle() const;
  rt::net::View* netView() const;  // null offline; on a guest it comes some frames after the object

  // What happens to a thing that falls out of the level. True: it is destroyed; false: it is put back.
  virtual bool consumable() const { return false; }
  virtual bool useGravityWhenLaying() const { return true; }

  bool IsGrounded() const;
  void SetKinematic(bool kinematic, bool laying);
  void EnableColliders(bool enable);

  void OnFixedUpdate() override;
  void OnUpdate() override;
  void OnCollisionEnter(const rt::Collision& collision) override;

 protected:
  void Init() override;
  virtual void OnNewState(State /*newState*/) {}
  void EnableObstacle(bool enable);

 private:
  void OnFallenOut();

  rt::Ref<rt::RigidBody> m_rigidbody;
  std::vector<rt::Ref<rt::Collider>> m_colliders;  // the solid ones
  rt::Vec3 m_takePointShift;

  rt::Vec3 m_initialPos;
  rt::Quat m_initialRot;
  rt::Freeze m_initialConstraints = rt::Freeze::None;

  State m_state = State::None;
  bool m_onInitialDrop = false;  // true until the thing has settled after loading: no landing sound
};

// An item that platforms hold, fireboxes burn and scales weigh.
class HIO_PlatformItem : public HIO_CarriedItem {
  RT_CLASS(HIO_PlatformItem, HIO_CarriedItem)
 public:
  enum class PlatformItemType { Box, Sphere, Firewood, Rails };
  RT_NESTED_ENUM(PlatformItemType, Box, Sphere, Firewood, Rails)

  PlatformItemType _PlatformItemType = PlatformItemType::Box;
  rt::Ref<rt::SceneObject> _PlatformEffect;
  rt::Ref<rt::AudioSource> _PlatformSound;

  PlatformItemType platformItemType() const { return _PlatformItemType; }
  bool isFirewood() const { return _PlatformItemType == PlatformItemType::Firewood; }
  bool consumable() const override { return isFirewood(); }
  bool useGravityWhenLaying() const override { return isFirewood(); }

  void EnablePlatformEffect(bool enable);
  void PlayOnPlatformSound();
};

}  // namespace rpg::gameobject
