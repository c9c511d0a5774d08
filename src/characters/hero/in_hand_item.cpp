#include "characters/hero/in_hand_item.h"

#include "engine/object_helper.h"
#include "runtime/physics/collider.h"
#include "runtime/render/material.h"
#include "runtime/render/renderer.h"

RT_DESCRIBE(rpg::gameobject::LocObjPlaceChecker) {
  RT_EDITOR(_Indicators, _AllowedPlaceColor, _ProhibitedPlaceColor);
}

RT_DESCRIBE(rpg::gameobject::InHandItem) {}

RT_DESCRIBE(rpg::gameobject::InHandItem_LocObj) {
  RT_EDITOR(_PlaceChecker, _ZoneVisualizer, _DistanceFromHero, _AllowRotation, _PlaceEffect);
}

namespace rpg::gameobject {

// --- The checker

bool LocObjPlaceChecker::CanPlaceHere() const {
  std::erase_if(m_colliders, [](const rt::Ref<rt::Collider>& collider) { return !collider || !collider->isRunning(); });
  return m_colliders.empty();
}

void LocObjPlaceChecker::OnTriggerEnter(rt::Collider& other) {
  if (!other.isTrigger() && std::ranges::count(m_colliders, &other, &rt::Ref<rt::Collider>::get) == 0)
    m_colliders.emplace_back(&other);
}

void LocObjPlaceChecker::OnTriggerExit(rt::Collider& other) {
  std::erase(m_colliders, &other);
}

void LocObjPlaceChecker::SetAllowed(bool allowed) {
  if (std::exchange(m_allowed, allowed) == allowed) return;
  const rt::Color color = allowed ? _AllowedPlaceColor : _ProhibitedPlaceColor;
  for (const auto& indicator : _Indicators)
    if (rt::Material* own = indicator ? indicator->material() : nullptr) {
      own->Set("_HighlightColor", color);
      own->Set("_XRayColor", color);  // shows the indicator through whatever hides it
    }
}

// --- The preview

void InHandItem_LocObj::OnCreate() {
  _PlaceChecker->transform().SetParent(nullptr);
  if (_ZoneVisualizer) _ZoneVisualizer->SetParent(nullptr);
}

void InHandItem_LocObj::OnDestroy() {
  vald::engine::ObjectHelper::Destroy(_PlaceChecker);
  vald::engine::ObjectHelper::Destroy(_ZoneVisualizer);
}

void InHandItem_LocObj::SetHeroTransform(rt::Vec3 position, rt::Vec3 forward) {
  UpdatePlaceAllowance();
  rt::Vec3 ahead = rt::Vec3{forward.x, 0, forward.z}.Normalized();
  placePos = position + ahead * _DistanceFromHero;
  if (_AllowRotation) placeRot = rt::Quat::Look(ahead);
  m_placeSet = true;
  m_placeChecked = false;

  _PlaceChecker->transform().SetPlace(placePos, placeRot);
  if (_ZoneVisualizer) _ZoneVisualizer->SetPlace(placePos, placeRot);
}

void InHandItem_LocObj::UpdatePlaceAllowance() {
  if (!m_placeChecked || !CanPlaceHere()) return;
  lastAllowedPlacePos = placePos;
  lastAllowedPlaceRot = placeRot;
  hasAllowedPlace = true;
}

}  // namespace rpg::gameobject
