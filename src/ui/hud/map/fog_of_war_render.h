#pragma once

#include <memory>
#include <vector>

#include "runtime/core/math.h"
#include "runtime/core/object.h"

namespace rt {
class Camera;
class Texture;
class Transform;
}  // namespace rt

namespace rpg::game {
class FogOfWarData;
}

namespace rpg::ui {

// The fog of war on a location's map, as a mask: transparent where nobody has been, with a soft spot for each cell that
// has been seen. A camera high above the level draws the spots in batches, only when the map asks and new cells have
// been seen.
class FogOfWarRender {
 public:
  static constexpr float HEIGHT = 100;  // metres
  static constexpr std::size_t ZONE_OBJ_COUNT = 32;

  FogOfWarRender();
  ~FogOfWarRender();

  // Call it once. Without the template of a spot, the other functions do nothing.
  void Init(rt::Bounds bounds, int textureSize, std::shared_ptr<game::FogOfWarData> fogOfWarData);
  void SetPoint(rt::Vec3 position);  // call it for the position of a hero: its cell has been seen
  void UpdateTexture();
  rt::Texture* texture() const { return m_texture.get(); }  // a square around the level; x to the right, z up

 private:
  void Render();
  void BegingRenderPoints();  // clears the target
  void RenderPoint(rt::Vec3 position);
  void EndRenderPoints();  // draws the current batch

  rt::Bounds m_bounds;
  std::shared_ptr<game::FogOfWarData> m_fogOfWarData;
  std::unique_ptr<rt::Texture> m_texture;
  rt::Ref<rt::Camera> m_camera;  // null until everything else has been created
  std::vector<rt::Ref<rt::Transform>> m_zoneObjects;
  std::size_t m_curPoint = 0;
  bool m_texutreActual = false;
};

}  // namespace rpg::ui
