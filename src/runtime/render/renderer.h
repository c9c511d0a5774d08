#pragma once

#include "runtime/render/draw_list.h"
#include "runtime/scene/component.h"

namespace rt {

Bounds InWorld(const Bounds& local, const Matrix4& place);

// Something that cameras draw. When it comes into view or leaves it, all components of its object get OnBecameVisible
// or OnBecameInvisible, also without a screen.
class Renderer : public Component {
  RT_CLASS(Renderer, Component)
 public:
  // One for each submesh; further submeshes use the last one. Materials are shared between renderers. Empty: plain
  // white.
  std::vector<Ref<Material>> _Materials;
  Color _Color{1, 1, 1, 1};  // tints the materials' colours
  int _Order = 0;            // transparent things: greater numbers are drawn on top
  bool _CastShadow = true;

  std::size_t materialCount() const { return std::max<std::size_t>(1, _Materials.size()); }
  Material* sharedMaterial(std::size_t index = 0) const;
  void SetSharedMaterial(Material* material, std::size_t index = 0);  // discards this renderer's own copy
  // The renderer's own copy, made at the first call and the same from then on. Null where the list has a gap.
  Material* material(std::size_t index = 0);

  ShaderValues values;  // shader values of this renderer alone; they override its materials'

  bool visible() const { return m_visible; }  // to a camera, in the last frame
  virtual Bounds bounds() const = 0;          // in the world
  virtual void Draw(DrawList& list) const = 0;

 protected:
  DrawItem Item(const Mesh& mesh, std::uint32_t submesh = 0) const;  // with this renderer's place, material and colour

 private:
  friend class Graphics;
  std::size_t Slot(std::size_t index) const { return std::min(index, materialCount() - 1); }

  std::vector<std::unique_ptr<Material>> m_ownMaterials;
  bool m_visible = false, m_seen = false;  // m_visible: in the last frame; m_seen: so far in this one
};

class MeshRenderer : public Renderer {
  RT_CLASS(MeshRenderer, Renderer)
 public:
  Ref<Mesh> _Mesh;

  Bounds bounds() const override;
  void Draw(DrawList& list) const override;
  void Draw(DrawList& list, const Matrix4& place, Color color) const;  // at that place instead of its object's
  // The distance from the ray's origin to the first triangle that it hits; infinite if there is none. The ray's
  // direction must have length 1.
  float DistanceAlong(const Ray& ray) const;
};

// Shows a sprite in the world, upright and seen from -z, with its pivot at the object.
class SpriteRenderer : public Renderer {
  RT_CLASS(SpriteRenderer, Renderer)
 public:
  Ref<Sprite> _Sprite;
  float _Height = 1;         // the width follows from the sprite
  bool _FaceCamera = false;  // however the object is turned

  Bounds bounds() const override;
  void Draw(DrawList& list) const override;

 private:
  Bounds LocalBounds() const;
};

}  // namespace rt
