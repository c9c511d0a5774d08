#pragma once

#include <map>

#include "runtime/render/camera.h"
#include "runtime/render/draw_list.h"
#include "runtime/render/light.h"
#include "runtime/render/window.h"

namespace rt {

struct GpuData {
  virtual ~GpuData() = default;
};

constexpr std::size_t kLights = 16;

// What a camera needs to draw its list.
struct View {
  Matrix4 camera;  // world to the screen's cube
  Matrix4 sun;     // the same for the shadow picture
  Vec3 eye;
  const RenderTexture* target = nullptr;  // none: the screen
  Camera::Clear clear = Camera::Clear::Color;
  Color background;

  Color ambient;
  Vec3 toSun;
  float shadow = 0;      // how dark it is where the sun doesn't reach; 0: no shadows
  float brightest = 0;   // what all lights together can't exceed
  float outline = 0;     // pixels
  float near = 0, far = 0;
  std::array<Vec4, kLights> lights{}, lightColors{};  // as in "_LightsPos" and "_LightsColor"
  int lightCount = 0;
  const PostEffects* effects = nullptr;
};

// All that talks to OpenGL.
class Drawer {
 public:
  explicit Drawer(std::shared_ptr<Window> window);
  ~Drawer();

  void Change(const Display& display);
  // Gives the number of draw calls.
  int Draw(const View& view, const DrawList& list, const DrawList& casters);
  void Show();  // the screen's picture

  void Upload(const Texture& texture);
  std::vector<std::uint8_t> Read(const RenderTexture* texture, int x, int y, int width, int height);  // none: the screen

 private:
  struct MeshData;
  struct Picture;
  struct Program;
  struct Impl;
  std::unique_ptr<Impl> m;
};

}  // namespace rt
