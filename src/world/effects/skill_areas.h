#pragma once

#include "runtime/scene/component.h"
#include "stage/targets/damage.h"
#include "world/effects/timed_targets.h"

namespace rt {
class SphereCollider;
}
namespace vald::engine {
class TriggerDetector;
}

// Hero skills that affect everything in an area. They do nothing until Init, which only the hero's own peer calls.
namespace rpg::gameobject {

class TriggerGameObjectDetector;

// Hits everything but heroes once in each interval, and throws creatures out over its edge.
class Tornado : public rt::Component {
  RT_CLASS(Tornado, rt::Component)
 public:
  float _RepeatInterval = 1;  // seconds
  float _AdditionalDist = 0;  // how far beyond the edge creatures are thrown
  TargetType _DoNoDamageTargets{};
  rt::LayerMask _DoNoDamageLayers = 0;
  rt::Ref<rt::SphereCollider> _Trigger;  // its radius is the tornado's edge
  rt::Ref<vald::engine::TriggerDetector> _TargetDetector;

  void Init(std::string_view loid, float damage, game::DamageType damageType, float duration);

  void OnUpdate() override;

 private:
  void OnTargetEnter(rt::Collider& other);
  rt::Vec3 PushOf(const SceneTarget& target) const;

  std::string m_attackerLOID;
  float m_damage = 0;
  game::DamageType m_damageType{};
  float m_duration = 0, m_time = 0;
  TimedTargets m_targets;
};

// Freezes each target that enters, once.
class FreezeTrigger : public rt::Component {
  RT_CLASS(FreezeTrigger, rt::Component)
 public:
  rt::Ref<vald::engine::TriggerDetector> _TargetDetector;

  void Init(std::string_view loid, float duration);

 private:
  void OnTargetEnter(rt::Collider& other);

  std::string m_freezerLOID;
  float m_freezeDuration = 0;
  std::vector<SceneTarget> m_freezed;
};

// Grants a power-up to the heroes inside, and takes it back when they leave or the area ends.
class PowerUpArea : public rt::Component {
  RT_CLASS(PowerUpArea, rt::Component)
 public:
  rt::Ref<TriggerGameObjectDetector> _TargetDetector;
  game::PowerUpType _PowerUpType{};

  void Init(float value);
  const std::string& id() const { return m_id; }  // distinguishes its power-ups from those of other areas
  float value() const { return m_value; }

  void OnCreate() override;
  void OnDestroy() override;

 private:
  void _OnTriggerEnter(GameItemObject& gio);
  void _OnTriggerExit(const rt::Ref<GameItemObject>& gio);
  void SendEvent(std::string_view loid, bool enter) const;

  std::string m_id;
  float m_value = 0;
  std::vector<std::string> m_gios;  // the loids of those inside
};

}  // namespace rpg::gameobject
