#pragma once

#include "runtime/render/material.h"
#include "runtime/render/mesh.h"
#include "runtime/scene/component.h"

namespace rt {

class DrawList;

// Something that cameras see. Its object's components are told when it comes into view and when it leaves, also
// without a screen.
class Renderer : public Component {
  RT_CLASS(Renderer, Component)
 public:
  // One for each part of a mesh that wants its own; the first serves the rest. Shared by all who use them.
  std::vector<Ref<Material>> _Materials;
  Color _Color{1, 1, 1, 1};  // tints the materials' colours
  int _Order = 0;            // transparent things: greater numbers lie on top
  bool _CastShadow = true;

  Material* sharedMaterial(std::size_t index = 0) const;
  void SetSharedMaterial(Material* material, std::size_t index = 0);
  // The renderer's own copy, made at the first call and the same from then on.
  Material* material(std::size_t index = 0);
  std::size_t materialCount() const { return std::max<std::size_t>(1, _Materials.size()); }

  ShaderValues values;  // of this renderer alone, in front of its materials'

  bool visible() const { return m_visible; }  // to a camera, in the last frame
  virtual Bounds bounds() const = 0;          // in the world
  virtual void Draw(DrawList& list) const = 0;

  void OnEnable() override;
  void OnDisable() override;

 protected:
  const Material* DrawnMaterial(std::size_t index = 0) const;  // its own copy, or the shared one

 private:
  friend class Graphics;
  std::vector<std::unique_ptr<Material>> m_own;
  bool m_visible = false, m_seen = false;  // in the last frame; so far in this one
};

// Shows a mesh.
class MeshRenderer : public Renderer {
  RT_CLASS(MeshRenderer, Renderer)
 public:
  Ref<Mesh> _Mesh;

  Bounds bounds() const override;
  void Draw(DrawList& list) const override;
};

}  // namespace rt
