#pragma once

#include "runtime/scene/actions.h"
#include "stage/targets/damage.h"
#include "world/effects/net_object.h"
#include "world/effects/timed_targets.h"

namespace vald::engine {
class TriggerDetector;
}

// Volumes that hurt what enters them. Each is harmless until its Init, and so are its copies on other peers. The volume
// is a trigger on its own object, or `_TargetDetector` on another.
namespace rpg::gameobject {

// What a volume does to each whom it hits.
struct Blow {
  std::string attackerLOID;
  float damage = 0;
  game::DamageType damageType{};
  float pushBack = 0;

  // It pushes along the ground, away from `from`; one who stands right there, any way.
  void Strike(const SceneTarget& target, rt::Vec3 from) const;
};

// Hits each target once.
class AutoDamageTrigger : public NetObject {
  RT_CLASS(AutoDamageTrigger, NetObject)
 public:
  rt::Ref<vald::engine::TriggerDetector> _TargetDetector;
  TargetType _DoNoDamageTargets{};
  rt::LayerMask _DoNoDamageLayers = 0;

  static AutoDamageTrigger* Create(std::string_view path, rt::Vec3 position, rt::Quat rotation) {
    return NetObject::Create<AutoDamageTrigger>(path, position, rotation);
  }
  void Init(std::string_view loid, float damage, game::DamageType damageType, float pushBack);  // forgets whom it hit
  bool initialized() const { return m_initialized; }

  void OnTriggerEnter(rt::Collider& other) override;

 private:
  Blow m_blow;
  std::vector<SceneTarget> m_damaged;
  bool m_initialized = false;
};

// Hits each target inside again and again. When its time is up it stops, but stays.
class AutoDamageRepeatTrigger : public NetObject {
  RT_CLASS(AutoDamageRepeatTrigger, NetObject)
 public:
  float _RepeatInterval = 1;  // seconds
  bool _EnemyOnly = false;
  TargetType _DoNoDamageTargets{};
  rt::Ref<vald::engine::TriggerDetector> _TargetDetector;

  static AutoDamageRepeatTrigger* Create(std::string_view path, rt::Vec3 position, rt::Quat rotation) {
    return NetObject::Create<AutoDamageRepeatTrigger>(path, position, rotation);
  }
  // A duration of 0 or less has no end.
  void Init(std::string_view loid, float damage, game::DamageType damageType, float duration, float pushBack);
  bool initialized() const { return m_initialized; }
  float duration() const { return m_duration; }
  float time() const { return m_time; }

  // Switches the damage, not the component. Whoever is inside when it comes on is hit at once.
  void SetEnabled(bool enabled);

  void OnMessage(std::string_view message, const rt::Value& param) override;
  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;
  void OnUpdate() override;

 private:
  void DoSetEnable(bool enabled);

  Blow m_blow;
  TimedTargets m_targets;
  float m_duration = 0, m_time = 0;
  bool m_initialized = false, m_hurting = true;
};

// What a fire pillar and a ghost share: a repeat trigger that steers over the ground, plays a finish, and is gone two
// seconds after its time. Its copies glide after it.
class RoamingTrigger : public AutoDamageRepeatTrigger {
  RT_CLASS(RoamingTrigger, AutoDamageRepeatTrigger)
 public:
  float _Speed = 3;            // units a second; also how briskly a copy catches up
  float _RotationSpeed = 180;  // degrees a second
  rt::Actions _FinishActions;

  void Finish();    // once, on every peer
  void StayHere();  // a copy, until it hears more; "OnStart" to a template

  void OnCreate() override { StayHere(); }
  void OnMessage(std::string_view message, const rt::Value& param) override;
  void OnUpdate() override;

 protected:
  void InitRoaming(std::string_view loid, float damage, game::DamageType damageType, float duration);
  virtual void Roam(float /*dt*/) {}  // a frame on the creator
  virtual void OnFinished() {}        // on the creator

  rt::Vec3 StepTowards(rt::Vec3 direction, float dt);  // turns as far as it may; gives where that would take it
  void MoveTo(rt::Vec3 position);

 private:
  NetGlide m_glide;
  bool m_waitForDestroy = false;
};

// Chases an object of the location.
class FirePillar : public RoamingTrigger {
  RT_CLASS(FirePillar, RoamingTrigger)
 public:
  void Init(std::string_view loid, std::string_view targetLoid, float damage, game::DamageType damageType,
            float duration);

 private:
  void Roam(float dt) override;

  SceneTarget::SharedObject m_target;
};

}  // namespace rpg::gameobject
