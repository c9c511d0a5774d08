/*
 * Turns renderers into draw items: Item joins a mesh with the renderer's place, colour and
 * material, and the Draw methods adjust that item and add it to the list. A renderer's own copy of
 * a material goes before the shared one in the same slot. Bounds are boxes in the world, which
 * DistanceAlong also uses to rule out a mesh before it tests triangles.
 */
#include "runtime/render/renderer.h"

#include "runtime/render/camera.h"
#include "runtime/scene/scene_object.h"

namespace rt {

RT_DESCRIBE(rt::Renderer) {
  RT_EDITOR(_Materials, _Color, _Order, _CastShadow);
}

Material* Renderer::sharedMaterial(std::size_t index) const {
  return _Materials.empty() ? nullptr : _Materials[Slot(index)].get();
}

void Renderer::SetSharedMaterial(Material* material, std::size_t index) {
  if (index < m_ownMaterials.size() && m_ownMaterials[index]) {
    // The own copy itself may be passed in; resetting it would destroy the material that is about
    // to be stored.
    if (m_ownMaterials[index].get() == material) return;
    m_ownMaterials[index].reset();
  }
  // New slots take what they resolved to until now, the last material: setting index 2 of {A} to B
  // gives {A, A, B}.
  if (index >= _Materials.size()) _Materials.resize(index + 1, sharedMaterial(index));
  _Materials[index] = material;
}

Material* Renderer::material(std::size_t index) {
  index = Slot(index);
  if (index >= m_ownMaterials.size()) m_ownMaterials.resize(index + 1);
  if (m_ownMaterials[index]) return m_ownMaterials[index].get();
  if (_Materials.empty()) m_ownMaterials[index] = std::make_unique<Material>();
  else if (_Materials[index]) m_ownMaterials[index] = _Materials[index]->Copy();
  return m_ownMaterials[index].get();
}

DrawItem Renderer::Item(const Mesh& mesh, std::uint32_t submesh) const {
  std::size_t slot = Slot(submesh);
  return {.mesh = &mesh,
          .submesh = submesh,
          .material =
              slot < m_ownMaterials.size() && m_ownMaterials[slot] ? m_ownMaterials[slot].get() : sharedMaterial(slot),
          .values = &values,
          .place = transform().matrix(),
          .color = _Color,
          .order = _Order};
}

// Absolute values keep the terms from cancelling out, so the box encloses all turned corners.
// Extents of 2, 1, 1 turned by 45 degrees around y reach 0.707 * 2 + 0.707 * 1 = 2.12 along x.
Bounds InWorld(const Bounds& local, const Matrix4& place) {
  auto reach = [&, e = local.extents](std::size_t row) {
    return std::abs(place.m[row]) * e.x + std::abs(place.m[4 + row]) * e.y + std::abs(place.m[8 + row]) * e.z;
  };
  return {place.TransformPoint(local.center), {reach(0), reach(1), reach(2)}};
}

RT_DESCRIBE(rt::MeshRenderer) {
  RT_EDITOR(_Mesh);
}

Bounds MeshRenderer::bounds() const {
  return InWorld(_Mesh ? _Mesh->bounds() : Bounds(), transform().matrix());
}

void MeshRenderer::Draw(DrawList& list) const {
  Draw(list, transform().matrix(), _Color);
}

void MeshRenderer::Draw(DrawList& list, const Matrix4& place, Color color) const {
  for (std::uint32_t i = 0; _Mesh && i < _Mesh->submeshes.size(); ++i) {
    DrawItem item = Item(*_Mesh, i);
    item.place = place;
    item.color = color;
    list.Add(item);
  }
}

// Solves for the hit as a + u * ab + v * ac. Both sides of the triangle count, as the sign of
// `volume` cancels out. If the ray is parallel to it, `volume` is 0, and the infinities or NaNs
// that follow fail the comparisons.
static float DistanceToTriangle(const Ray& ray, Vec3 a, Vec3 b, Vec3 c) {
  const Vec3 ab = b - a, ac = c - a, aside = Cross(ray.direction, ac), offset = ray.origin - a, up = Cross(offset, ab);
  const float volume = Dot(ab, aside);
  const float u = Dot(offset, aside) / volume, v = Dot(ray.direction, up) / volume, distance = Dot(ac, up) / volume;
  return u >= 0 && v >= 0 && u + v <= 1 && distance >= 0 ? distance : INFINITY;
}

float MeshRenderer::DistanceAlong(const Ray& ray) const {
  const Bounds box = bounds();
  const Vec3 nearest = ray.origin + ray.direction * Dot(box.center - ray.origin, ray.direction);
  if (!_Mesh || Distance(nearest, box.center) > box.extents.Length()) return INFINITY;
  const Matrix4 toLocal = transform().matrix().Inverse();
  // The direction isn't brought back to length 1, which keeps distances in world units: at scale 2
  // it is 0.5 long, and a triangle 5 local units away gives 10.
  const Ray local{toLocal.TransformPoint(ray.origin), toLocal.TransformDirection(ray.direction)};
  const std::shared_ptr<const Mesh> mesh = _Mesh->WithVertices();
  float first = INFINITY;
  for (const Mesh::Submesh& submesh : mesh->submeshes) {
    if (submesh.topology != Mesh::Topology::Triangles) continue;
    auto corner = [&](std::size_t i) { return mesh->vertices[submesh.indices[i]]; };
    for (std::size_t i = 0; i + 2 < submesh.indices.size(); i += 3)
      first = std::min(first, DistanceToTriangle(local, corner(i), corner(i + 1), corner(i + 2)));
  }
  return first;
}

RT_DESCRIBE(rt::SpriteRenderer) {
  RT_EDITOR(_Sprite, _Height, _FaceCamera);
}

Bounds SpriteRenderer::LocalBounds() const {
  Vec2 pixels = _Sprite ? _Sprite->size() : Vec2();
  if (pixels.y <= 0) return {};
  Vec3 size{_Height * pixels.x / pixels.y, _Height, 0};
  // A sprite of 200 by 100 pixels and height 1 is 2 wide. A pivot of (0.5, 0) puts its centre at
  // (0, 0.5), so it stands on the object.
  return {Scale(size, {0.5f - _Sprite->pivot.x, 0.5f - _Sprite->pivot.y, 0}), size / 2};
}

Bounds SpriteRenderer::bounds() const {
  Bounds local = LocalBounds();
  if (!_FaceCamera) return InWorld(local, transform().matrix());
  Vec3 scale = transform().scale();
  // The camera isn't known here, so the box has room for the sprite in every rotation around its
  // pivot.
  return {transform().position(), kOne * (Scale(local.center, scale).Length() + Scale(local.extents, scale).Length())};
}

void SpriteRenderer::Draw(DrawList& list) const {
  if (!_Sprite || !_Sprite->texture) return;
  DrawItem item = Item(Mesh::Of(Part::Shape::Quad));
  if (_FaceCamera)
    item.place = Matrix4::Compose(transform().position(), list.camera().transform().rotation(), transform().scale());
  Bounds local = LocalBounds();
  // The sprite has no depth; adding kForward makes the z scale 1, as a scale of 0 would leave a
  // matrix without an inverse.
  item.place = item.place * Matrix4::Compose(local.center, {}, local.size() + kForward);
  item.shader = Shader::Find("Blended");
  item.texture = _Sprite->texture.get();
  item.uv = _Sprite->uv();
  list.Add(item);
}

}  // namespace rt
