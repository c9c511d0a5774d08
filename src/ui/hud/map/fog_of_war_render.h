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

// The mask of a location's map: clear where nobody has been, and covered by a soft spot on each cell that was seen. A
// camera high over the level draws the spots, a handful at a time, and only when the map asks and there is a new one.
class FogOfWarRender {
 public:
  static constexpr float HEIGHT = 100;
  static constexpr std::size_t ZONE_OBJ_COUNT = 32;

  FogOfWarRender();
  ~FogOfWarRender();

  // Once. Without the template of a spot, the other operations do nothing.
  void Init(rt::Bounds bounds, int textureSize, std::shared_ptr<game::FogOfWarData> fogOfWarData);
  void SetPoint(rt::Vec3 position);  // a hero stands there
  void UpdateTexture();
  rt::Texture* texture() const { return m_texture.get(); }  // the square around the level; x to the right, z up

 private:
  void Render();
  void BegingRenderPoints();  // on a cleared picture
  void RenderPoint(rt::Vec3 position);
  void EndRenderPoints();  // of one handful

  rt::Bounds m_bounds;
  std::shared_ptr<game::FogOfWarData> m_fogOfWarData;
  std::unique_ptr<rt::Texture> m_texture;
  rt::Ref<rt::Camera> m_camera;  // set when all else is there
  std::vector<rt::Ref<rt::Transform>> m_zoneObjects;
  std::size_t m_curPoint = 0;
  bool m_texutreActual = false;
};

}  // namespace rpg::ui
