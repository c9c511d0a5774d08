#pragma once

#include "data/kinds.h"
#include "engine/components/trigger_actions.h"

class AutoEffect;

namespace rpg::gameobject {

// Where a creature's blow lands: a club, a ring on the ground. The damage event of a clip names it.
class DamagePoint : public rt::Component {
  RT_CLASS(DamagePoint, rt::Component)
 public:
  std::string _PointID;
  game::DamageType _DamageType = game::DamageType::Unknown;
  float _DamageMultiplier = 1;  // of what its creature's row says
  rt::Ref<vald::engine::TriggerDetector> _TargetDetector;
  rt::Ref<AutoEffect> _Effect;          // for each who is hit
  rt::Ref<rt::Transform> _EffectPoint;  // none: its own
  bool _EffectOnTheGround = false;

  const std::string& pointID() const { return _PointID; }
  game::DamageType damageType() const { return _DamageType; }
  std::span<const rt::Ref<rt::SceneObject>> triggedGameObjects() const;
  bool HasTarget(std::string_view loid) const;  // by a collider on that one's root
  void ShowEffect() const;
};

}  // namespace rpg::gameobject
