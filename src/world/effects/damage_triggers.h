#pragma once

#include "runtime/scene/actions.h"
#include "stage/targets/damage.h"
#include "world/effects/net_object.h"
#include "world/effects/timed_targets.h"

namespace vald::engine {
class TriggerDetector;
}

// Volumes that damage what enters them. A volume is harmless until Init, which only its creator calls: copies on other
// peers do no damage. The volume is a trigger on its own object, or `_TargetDetector` on another.
namespace rpg::gameobject {

// The hit that a volume deals to each target.
struct AreaHit {
  std::string attackerLOID;
  float damage = 0;
  game::DamageType damageType{};
  float pushBack = 0;

  // Pushes the target along the ground, away from `from`. A target that stands right there is pushed in a random
  // direction.
  void Apply(const SceneTarget& target, rt::Vec3 from) const;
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
  // Also forgets which targets the volume has hit.
  void Init(std::string_view loid, float damage, game::DamageType damageType, float pushBack);
  bool initialized() const { return m_initialized; }

  void OnTriggerEnter(rt::Collider& other) override;

 private:
  AreaHit m_areaHit;
  std::vector<SceneTarget> m_damaged;
  bool m_initialized = false;
};

// Hits each target inside once in each interval. After its duration it does no more damage, but it isn't destroyed.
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
  // A duration of 0 or less means for ever.
  void Init(std::string_view loid, float damage, game::DamageType damageType, float duration, float pushBack);
  bool initialized() const { return m_initialized; }
  float duration() const { return m_duration; }
  float time() const { return m_time; }

  // Switches the damage on and off, not the component. Targets that are inside when it is switched on are hit at once.
  void SetEnabled(bool enabled);

  void OnMessage(std::string_view message, const rt::Value& param) override;
  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;
  void OnUpdate() override;

 private:
  void DoSetEnable(bool enabled);

  AreaHit m_areaHit;
  TimedTargets m_targets;
  float m_duration = 0, m_time = 0;
  bool m_initialized = false, m_dealsDamage = true;
};

// The base of the fire pillar and the ghost: a repeat trigger that moves over the ground, runs its finish actions, and
// is destroyed two seconds after its duration. Copies on other peers follow the original smoothly.
class RoamingTrigger : public AutoDamageRepeatTrigger {
  RT_CLASS(RoamingTrigger, AutoDamageRepeatTrigger)
 public:
  float _Speed = 3;            // units a second; also how fast a copy catches up
  float _RotationSpeed = 180;  // degrees a second
  rt::Actions _FinishActions;

  void Finish();    // once, on every peer
  void StayHere();  // a copy waits at its present position for the first message; templates call this as "OnStart"

  void OnCreate() override { StayHere(); }
  void OnMessage(std::string_view message, const rt::Value& param) override;
  void OnUpdate() override;

 protected:
  void InitRoaming(std::string_view loid, float damage, game::DamageType damageType, float duration);
  virtual void Roam(float /*dt*/) {}  // each frame, on the creator's peer
  virtual void OnFinished() {}        // on the creator's peer

  // Turns by _RotationSpeed at most; returns the position one step ahead, without moving there.
  rt::Vec3 StepTowards(rt::Vec3 direction, float dt);

 private:
  void SendPosition(float dt);

  NetPositionSmoother m_positionSmoother;
  rt::Vec3 m_sentPosition;
  float m_sinceSent = 0;  // seconds
  bool m_waitForDestroy = false;
};

// Chases one object of the location.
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
