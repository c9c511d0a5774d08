#pragma once

#include "data/kinds.h"
#include "engine/components/trigger_actions.h"

class AutoEffect;

namespace rpg::gameobject {

// The area that a creature's attack hits: around a club, or in a ring on the ground. The damage event of a clip names
// it.
class DamagePoint : public rt::Component {
  RT_CLASS(DamagePoint, rt::Component)
 public:
  std::string _PointID;
  game::DamageType _DamageType = game::DamageType::Unknown;
  float _DamageMultiplier = 1, _PushBackMultiplier = 1;  // factors on the creature's damage and knockback
  rt::Ref<vald::engine::TriggerDetector> _TargetDetector;
  rt::Ref<AutoEffect> _Effect;          // played for each target hit
  rt::Ref<rt::Transform> _EffectPoint;  // null: this object's transform
  bool _EffectOnTheGround = false;
  rt::Ref<rt::Transform> _Mark;    // ring on the ground that announces the attack
  rt::Ref<rt::Collider> _Tempted;  // things that are put down in here attract the attack; may be null

  // Moves the ring and the detector's sphere to `place`, or back to their original place with nullopt.
  void AimAt(std::optional<rt::Vec3> place);

  const std::string& pointID() const { return _PointID; }
  game::DamageType damageType() const { return _DamageType; }
  std::span<const rt::Ref<rt::SceneObject>> triggedGameObjects() const;
  bool HasTarget(std::string_view loid) const;   // only by a collider on the target's root object
  std::optional<rt::Vec3> baitPosition() const;  // position of the first thing that was put down in _Tempted
  void ShowEffect() const;

 private:
  std::optional<rt::Vec3> m_originalPlace;  // the ring's original position, once it has been moved
};

}  // namespace rpg::gameobject
