#include "stage/game_item_components.h"

#include "engine/effects/auto_effect.h"
#include "engine/space/layers.h"
#include "game/location/location_object_params.h"
#include "runtime/physics/physics.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/world.h"
#include "stage/game_item_object.h"

RT_DESCRIBE(rpg::gameobject::GameItemObjectTransformWatcher) {}

RT_DESCRIBE_NESTED(rpg::gameobject::GameItemLocationParams, Param) {
  RT_EDITOR(_Type, _Value);
}

RT_DESCRIBE(rpg::gameobject::GameItemLocationParams) {
  RT_EDITOR(_Params);
}

RT_DESCRIBE(rpg::gameobject::DecorationArea) {
  RT_EDITOR(_Effect);
}

RT_DESCRIBE(rpg::gameobject::TouchRaycastTarget) {
  RT_EDITOR(_GameObject);
}

namespace rpg::gameobject {

void GameItemObjectTransformWatcher::OnCreate() {
  m_gio = Get<GameItemObject>();
  m_lastPos = transform().position();
}

void GameItemObjectTransformWatcher::OnUpdate() {
  rt::Vec3 position = transform().position(), moved = position - m_lastPos;
  if (std::max({std::abs(moved.x), std::abs(moved.y), std::abs(moved.z)}) <= SAME_POSITION_DELTA) return;
  if (m_gio) m_gio->UpdatePosition();
  m_lastPos = position;
}

void GameItemLocationParams::ApplyGameInstanceParams(const rt::SceneObject* source,
                                                     location::LocationObjectParams* params) {
  static constexpr std::string_view kNames[] = {"drop",   "dropContainer", "location",        "enter",
                                                "hidden", "drop",          "locationComplete"};  // by ParamType
  auto* given = source && params ? source->Get<GameItemLocationParams>() : nullptr;
  if (!given) return;
  for (const auto& [kind, value] : given->_Params) {
    if (std::size_t(kind) >= std::size(kNames)) continue;
    std::string_view name = kNames[std::size_t(kind)];
    if (kind == ParamType::Hidden || kind == ParamType::LocationComplete) params->Set(name, true);
    else if (!value.empty()) params->Set(name, value);
  }
}

std::vector<GameItemObject*> TouchRaycastTarget::FindObjects(const rt::Ray& ray) {
  std::vector<GameItemObject*> objects;
  float nearest = INFINITY;
  for (const rt::MeshRenderer* part : rt::World::current().All<rt::MeshRenderer>()) {
    // Leaves out the marks on the ground that belong to creatures: they cast no shadow.
    const float distance = part->visible() && part->_CastShadow ? part->DistanceAlong(ray) : INFINITY;
    if (distance >= nearest) continue;
    auto* object = part->object().GetInParents<GameItemObject>();
    const bool isClickable = object && object->object().GetInChildren<TouchRaycastTarget>();
    if (!isClickable && part->object().layer() != Layers::mapRender()) continue;  // only houses and walls hide things
    nearest = distance;
    objects.clear();
    if (isClickable) objects.push_back(object);
  }
  std::vector<rt::CastHit> hits;
  rt::Physics::CastAll(rt::Shape::Point(ray.origin), ray.direction, 100, hits, Layers::ToMask(Layers::touchRaycast()));
  for (const rt::CastHit& hit : hits)
    if (auto* target = hit.collider->Get<TouchRaycastTarget>(); target && target->gameItemObject())
      objects.push_back(target->gameItemObject());
  return objects;
}

}  // namespace rpg::gameobject
