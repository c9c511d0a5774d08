#include "levels/plans/undergrowth.h"

#include "runtime/render/camera.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rpg::plans::Undergrowth) {}

namespace rpg::plans {

bool Undergrowth::CanInclude(const rt::SceneObject& original) {
  if (original.components().size() != 1 || original.transform().childCount() > 0) return false;
  if (!original.activeSelf() || original.layer() != 0) return false;
  const rt::Component& only = *original.components()[0];
  return &only.type() == &rt::MeshRenderer::StaticType() && !static_cast<const rt::MeshRenderer&>(only)._CastShadow;
}

void Undergrowth::Add(const rt::SceneObject& original, const rt::Matrix4& place, rt::Color color) {
  auto* shown = original.Get<rt::MeshRenderer>();
  if (!shown->_Mesh) return;
  const rt::Bounds bounds = rt::InWorld(shown->_Mesh->bounds(), place);
  if (m_plants.empty()) m_bounds = bounds;
  m_bounds.Add(bounds);
  m_plants.push_back({shown, place, bounds, color});
}

void Undergrowth::Draw(rt::DrawList& list) const {
  const rt::Frustum view = list.camera().frustum();
  for (const Plant& plant : m_plants)
    if (plant.original && Intersects(view, plant.bounds)) plant.original->Draw(list, plant.place, plant.color);
}

}  // namespace rpg::plans
