#pragma once

#include "data/kinds.h"
#include "runtime/scene/component.h"

class AutoEffect;

namespace rt {
class AudioClip;
}

namespace rpg::gameobject {

// A part of a creature's body that takes damage in its own way, such as an eye or a shell. Its area is the sphere
// collider on the same object.
class TargetPoint : public rt::Component {
  RT_CLASS(TargetPoint, rt::Component)
 public:
  struct DamageModifier {
    RT_STRUCT(DamageModifier)
    game::DamageType _DamageType = game::DamageType::Hit;
    float _DamageMultiplier = 1;
  };

  std::string _PointID;  // unique on the creature
  std::vector<DamageModifier> _DamageModifiers;
  rt::Ref<AutoEffect> _DamageEffect;
  rt::Ref<rt::Transform> _DamageEffectPoint;  // null: this object's transform
  rt::Ref<rt::AudioClip> _DamageSound;
  rt::Color _HighlightColor{0, 0, 0, 0};
  bool _UseHighlightColor = false;  // use that colour instead of the usual flash

  const std::string& pointID() const { return _PointID; }
  AutoEffect* damageEffect() const { return _DamageEffect.get(); }
  rt::Transform& damageEffectPoint() const;
  rt::AudioClip* damageSound() const { return _DamageSound.get(); }
  rt::Color highlightColor() const { return _HighlightColor; }
  bool useHighlightColor() const { return _UseHighlightColor; }
  float radius() const { return m_radius; }

  float GetMultiplier(game::DamageType damageType) const;  // from the first modifier for this type; 1 without one

  void OnCreate() override;

 private:
  float m_radius = 0;
};

}  // namespace rpg::gameobject
