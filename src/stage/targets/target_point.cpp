#include "stage/targets/target_point.h"

#include "engine/effects/auto_effect.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/physics/collider.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE_NESTED(rpg::gameobject::TargetPoint, DamageModifier) {
  RT_EDITOR(_DamageType, _DamageMultiplier);
}

RT_DESCRIBE(rpg::gameobject::TargetPoint) {
  RT_EDITOR(_PointID, _DamageModifiers, _DamageEffect, _DamageEffectPoint, _DamageSound, _HighlightColor,
            _UseHighlightColor);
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
