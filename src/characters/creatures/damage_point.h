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
  float _DamageMultiplier = 1, _PushBackMultiplier = 1;  // of what its creature's row says
  rt::Ref<vald::engine::TriggerDetector> _TargetDetector;
  rt::Ref<AutoEffect> _Effect;          // for each who is hit
  rt::Ref<rt::Transform> _EffectPoint;  // none: its own
  bool _EffectOnTheGround = false;
  rt::Ref<rt::Transform> _Mark;    // the ring that announces the blow
  rt::Ref<rt::Collider> _Tempted;  // what is put down in here draws the blow; may be none

  // The ring and the blow go there, or with none to where they are by themselves. A detector's sphere is what moves.
  void AimAt(std::optional<rt::Vec3> place);

  const std::string& pointID() const { return _PointID; }
  game::DamageType damageType() const { return _DamageType; }
  std::span<const rt::Ref<rt::SceneObject>> triggedGameObjects() const;
  bool HasTarget(std::string_view loid) const;  // by a collider on that one's root
  std::optional<rt::Vec3> temptation() const;   // where the first such thing lies
  void ShowEffect() const;

 private:
  std::optional<rt::Vec3> m_ownPlace;  // of the ring, once it has been moved
};

}  // namespace rpg::gameobject
