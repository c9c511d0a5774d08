#pragma once

#include "runtime/render/renderer.h"

namespace rpg::plans {

// Draws the plants and the litter on one tile of a land. A location has thousands of these, too many for a scene object
// each.
class Undergrowth : public rt::Renderer {
  RT_CLASS(Undergrowth, rt::Renderer)
 public:
  struct Plant {
    rt::Ref<rt::MeshRenderer> original;  // the renderer in the template
    rt::Matrix4 place;                   // the pose in the world
    rt::Bounds bounds;
    rt::Color color;
  };

  Undergrowth() { _CastShadow = false; }
  static bool CanInclude(const rt::SceneObject& original);  // only templates that are just a mesh without a shadow
  void Add(const rt::SceneObject& original, const rt::Matrix4& place, rt::Color color);
  const std::vector<Plant>& plants() const { return m_plants; }

  rt::Bounds bounds() const override { return m_bounds; }
  void Draw(rt::DrawList& list) const override;

 private:
  std::vector<Plant> m_plants;
  rt::Bounds m_bounds;
};

}  // namespace rpg::plans
