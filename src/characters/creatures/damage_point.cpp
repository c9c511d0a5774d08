#include "characters/creatures/damage_point.h"

#include "engine/effects/auto_effect.h"
#include "stage/game_item_object.h"

RT_DESCRIBE(rpg::gameobject::DamagePoint) {
  type.editor("_PointID", &DamagePoint::_PointID)
      .editor("_DamageType", &DamagePoint::_DamageType)
      .editor("_DamageMultiplier", &DamagePoint::_DamageMultiplier)
      .editor("_TargetDetector", &DamagePoint::_TargetDetector)
      .editor("_Effect", &DamagePoint::_Effect)
      .editor("_EffectPoint", &DamagePoint::_EffectPoint)
      .editor("_EffectOnTheGround", &DamagePoint::_EffectOnTheGround);
}

namespace rpg::gameobject {

std::span<const rt::Ref<rt::SceneObject>> DamagePoint::triggedGameObjects() const {
  if (!_TargetDetector) return {};
  return _TargetDetector->triggedGameObjects();
}

bool DamagePoint::HasTarget(std::string_view loid) const {
  return !loid.empty() && std::ranges::any_of(triggedGameObjects(), [&](const rt::Ref<rt::SceneObject>& inside) {
    auto* gio = inside ? inside->Get<GameItemObject>() : nullptr;
    return gio && gio->loid() == loid;
  });
}

void DamagePoint::ShowEffect() const {
  const rt::Transform& at = _EffectPoint ? *_EffectPoint : transform();
  rt::Vec3 position = at.position();
  if (_EffectOnTheGround) position.y = 0;
  AutoEffect::Create(_Effect, position, at.rotation());
}

}  // namespace rpg::gameobject
