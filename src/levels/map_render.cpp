#include "levels/map_render.h"

#include "data/global_params.h"
#include "engine/space/layers.h"
#include "runtime/render/camera.h"
#include "runtime/render/shader.h"
#include "runtime/scene/world.h"

namespace rpg {

rt::Texture* MapRender::Render(rt::Texture& texture, const rt::Bounds& box) {
  const int width = texture.width(), height = texture.height();
  auto target = rt::RenderTexture::Make(width, height);
  if (!target || !(box.extents.x > 0 && box.extents.z > 0)) return nullptr;

  rt::SceneObject& eye = rt::World::current().Create("@MapRenderer");
  eye.transform().SetPlace(box.center + rt::kUp * 20, rt::Quat::Euler(90, 0, 0));
  auto& camera = eye.Add<rt::Camera>();
  camera.SetEnabled(false);
  camera._Orthographic = true;
  camera._Aspect = 1;
  camera._OrthographicSize = std::max(box.extents.x, box.extents.z);
  camera._Layers = Layers::ToMask(Layers::mapRender());
  camera._Near = 1;
  camera._Far = eye.transform().position().y + 0.5f;
  camera._Background = GlobalParams::map().backColor;
  camera._Target = target.get();
  camera.Render(GlobalParams::map().shader.get());

  const float ratio = box.extents.x / box.extents.z;
  const int x = ratio > 1 ? 0 : int((1 - ratio) * float(width) * 0.5f);
  const int y = ratio > 1 ? int((1 - 1 / ratio) * float(height) * 0.5f) : 0;
  texture.ReadFrom(*target, x, y, width - 2 * x, height - 2 * y, x, y);
  texture.Upload();
  rt::World::current().DestroyImmediate(&eye);
  return &texture;
}

}  // namespace rpg
