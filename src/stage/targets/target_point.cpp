#include "stage/targets/target_point.h"

#include "engine/effects/auto_effect.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/physics/collider.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE_NESTED(rpg::gameobject::TargetPoint, DamageModifier) {
  type.editor("_DamageType", &DamageModifier::_DamageType)
      .editor("_DamageMultiplier", &DamageModifier::_DamageMultiplier);
}

RT_DESCRIBE(rpg::gameobject::TargetPoint) {
  type.editor("_PointID", &TargetPoint::_PointID)
      .editor("_DamageModifiers", &TargetPoint::_DamageModifiers)
      .editor("_DamageEffect", &TargetPoint::_DamageEffect)
      .editor("_DamageEffectPoint", &TargetPoint::_DamageEffectPoint)
      .editor("_DamageSound", &TargetPoint::_DamageSound)
      .editor("_HighlightColor", &TargetPoint::_HighlightColor)
      .editor("_UseHighlightColor", &TargetPoint::_UseHighlightColor);
}

namespace rpg::gameobject {

void TargetPoint::OnCreate() {
  if (auto* sphere = Get<rt::SphereCollider>()) m_radius = sphere->radius();
}

rt::Transform& TargetPoint::damageEffectPoint() const {
  return _DamageEffectPoint ? *_DamageEffectPoint : transform();
}

float TargetPoint::GetMultiplier(game::DamageType damageType) const {
  auto found = std::ranges::find(_DamageModifiers, damageType, &DamageModifier::_DamageType);
  return found == _DamageModifiers.end() ? 1 : found->_DamageMultiplier;
}

}  // namespace rpg::gameobject
