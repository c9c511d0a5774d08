#include "runtime/render/renderer.h"

#include "runtime/render/draw_list.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/scene_object.h"

namespace rt {

RT_DESCRIBE(rt::Renderer) {
  type.editor("_Materials", &Renderer::_Materials)
      .editor("_Color", &Renderer::_Color)
      .editor("_Order", &Renderer::_Order)
      .editor("_CastShadow", &Renderer::_CastShadow);
}

Material* Renderer::sharedMaterial(std::size_t index) const {
  if (_Materials.empty()) return nullptr;
  return _Materials[std::min(index, _Materials.size() - 1)].get();
}

void Renderer::SetSharedMaterial(Material* material, std::size_t index) {
  if (index >= _Materials.size()) _Materials.resize(index + 1);
  _Materials[index] = material;
  if (index < m_own.size()) m_own[index].reset();
}

Material* Renderer::material(std::size_t index) {
  if (index >= m_own.size()) m_own.resize(index + 1);
  if (!m_own[index]) {
    const Material* shared = sharedMaterial(index);
    m_own[index] = shared ? shared->Copy() : std::make_unique<Material>();
  }
  return m_own[index].get();
}

const Material* Renderer::DrawnMaterial(std::size_t index) const {
  return index < m_own.size() && m_own[index] ? m_own[index].get() : sharedMaterial(index);
}

RT_DESCRIBE(rt::MeshRenderer) { type.editor("_Mesh", &MeshRenderer::_Mesh); }

Bounds MeshRenderer::bounds() const {
  const Mesh* shown = _Mesh.get();
  if (!shown) return {transform().position(), {}};
  const auto& m = transform().matrix().m;
  Vec3 e = shown->bounds().extents;
  auto reach = [&](std::size_t row) {
    return std::abs(m[row]) * e.x + std::abs(m[4 + row]) * e.y + std::abs(m[8 + row]) * e.z;
  };
  return {transform().ToWorld(shown->bounds().center), {reach(0), reach(1), reach(2)}};
}

void MeshRenderer::Draw(DrawList& list) const {
  const Mesh* shown = _Mesh.get();
  if (!shown) return;
  for (std::uint32_t i = 0; i < shown->submeshes.size(); ++i)
    list.Add({.mesh = shown, .submesh = i, .material = DrawnMaterial(i), .values = &values,
              .place = transform().matrix(), .color = _Color, .order = _Order, .shadow = _CastShadow});
}

}  // namespace rt
