#pragma once

#include "engine/effects/auto_effect.h"
#include "stage/targets/damage.h"
#include "world/effects/net_object.h"

namespace rpg::gameobject {

// A projectile; its template decides the kind. It has no range limit of its own: an AutoEffect on the template ends one
// that hits nothing.
//
//   if (auto* shot = NetObject::Create<FireballBase>(path, position, rotation)) shot->Init(...);
class FireballBase : public NetObject {
  RT_CLASS(FireballBase, NetObject)
 public:
  float _Speed = 10;               // units a second
  rt::Ref<AutoEffect> _Explosion;  // a template, shown where the projectile ends

  virtual void Init(std::string_view loid, std::string_view targetLOID, rt::Vec3 targetPos, float damage,
                    game::DamageType damageType) = 0;

 protected:
  void Arm(std::string_view loid, float damage, game::DamageType damageType);
  // True for anything solid except debris and drops, once it is armed and until it explodes.
  bool IsStoppedBy(const rt::Collider& other) const;
  void ShowExplosion() const;

  std::string m_attackerLOID;
  float m_damage = 0;
  game::DamageType m_damageType{};
  rt::Vec3 m_startPos, m_dir;
  float m_time = 0;
  bool m_initialized = false, m_exploded = false;
};

// Flies straight or in an arc, and explodes at the first solid thing. A living target is damaged.
class Fireball : public FireballBase {
  RT_CLASS(Fireball, FireballBase)
 public:
  enum class Trajectory { Line, Parabolic };
  RT_NESTED_ENUM(Trajectory, Line, Parabolic)
  // Towards the target, or in the direction that it faced when it was created.
  enum class Aim { Target, Initial, Initial_Horizontal };
  RT_NESTED_ENUM(Aim, Target, Initial, Initial_Horizontal)

  Trajectory _Trajectory = Trajectory::Line;
  Aim _Aim = Aim::Target;
  float _TargetSpread = 0;  // misses by up to this much on x and z
  float _G = -9.1f;
  bool _DontDamageHps = false;

  void Init(std::string_view loid, std::string_view targetLOID, rt::Vec3 targetPos, float damage,
            game::DamageType damageType) override;
  void InitMoving(rt::Vec3 targetPos);
  void Move(float time);  // to the fireball's position after `time` seconds of flight
  rt::Vec3 CalculateParabolickPos(float time) const;
  void Explode();
  void Disable() { m_disabled = true; }  // stops the fireball; it will be destroyed without an explosion

  void OnCreate() override;
  void OnMessage(std::string_view message, const rt::Value& param) override;
  void OnUpdate() override;
  void OnTriggerEnter(rt::Collider& other) override;
  void OnDestroy() override;

 private:
  float m_startYSpeed = 0;
  bool m_disabled = false;
};

// Hovers, then flies at its target and explodes. If it is hit while it still hovers, it damages the boss instead and
// breaks his cage.
class StoneBossFireball : public FireballBase, public IExplodesWhenHit {
  RT_CLASS(StoneBossFireball, FireballBase)
 public:
  float _StartDelay = 2;  // seconds
  float _DamageRadius = 3;
  float _BossDamage = 100;

  void Init(std::string_view loid, std::string_view targetLOID, rt::Vec3 targetPos, float damage,
            game::DamageType damageType) override;
  void InitFlying(rt::Vec3 targetPos);
  bool flying() const { return m_flying; }
  void Explode() override;

  void OnMessage(std::string_view message, const rt::Value& param) override;
  void OnUpdate() override;
  void OnTriggerEnter(rt::Collider& other) override;
  void OnDestroy() override;

 private:
  rt::Ref<GameItemObject> m_boss;
  SceneTarget m_target;
  bool m_flying = false;
};

}  // namespace rpg::gameobject
