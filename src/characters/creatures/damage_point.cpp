#include "characters/creatures/damage_point.h"

#include "engine/effects/auto_effect.h"
#include "engine/space/layers.h"
#include "runtime/physics/collider.h"
#include "runtime/physics/physics.h"
#include "stage/game_item_object.h"
#include "world/interaction/hio_carried_item.h"

RT_DESCRIBE(rpg::gameobject::DamagePoint) {
  RT_EDITOR(_PointID, _DamageType, _DamageMultiplier, _PushBackMultiplier, _TargetDetector, _Effect, _EffectPoint,
            _EffectOnTheGround, _Mark, _Tempted);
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

std::optional<rt::Vec3> DamagePoint::baitPosition() const {
  if (!_Tempted) return {};
  rt::Collider* found[16];
  for (const rt::Collider* inside : rt::Physics::Overlap(_Tempted->shape(), found, Layers::gameItemMask()))
    if (auto* thing = inside->Get<HIO_CarriedItem>(); thing && thing->state() != HIO_CarriedItem::State::Taken)
      return thing->transform().position();
  return {};
}

void DamagePoint::AimAt(std::optional<rt::Vec3> place) {
  auto* sphere = _TargetDetector ? _TargetDetector->Get<rt::SphereCollider>() : nullptr;
  if (!_Mark || !sphere) return;
  if (!m_originalPlace) m_originalPlace = _Mark->localPosition();
  _Mark->SetLocalPosition(*m_originalPlace);
  if (place) _Mark->SetPosition({place->x, _Mark->position().y, place->z});
  const rt::Vec3 center = sphere->transform().ToLocal(_Mark->position());
  sphere->SetCenter({center.x, sphere->center().y, center.z});
}

void DamagePoint::ShowEffect() const {
  const rt::Transform& at = _EffectPoint ? *_EffectPoint : transform();
  rt::Vec3 position = at.position();
  if (_EffectOnTheGround) position.y = 0;
  AutoEffect::Create(_Effect, position, at.rotation());
}

}  // namespace rpg::gameobject
