#pragma once

#include "runtime/render/camera.h"

namespace rt {

// What is the same for all that one camera draws.
class View {
 public:
  static constexpr std::size_t kLights = 16;
  static constexpr int kShadowPixels = 2048;

  // `floor`: the lowest point of what the camera sees.
  View(const Camera& camera, const Shader* replacement, float floor);

  const Camera& camera;
  const Shader* replacement;
  std::optional<Frustum> shadowed;  // what stands in here throws its shadow; none: no shadows

  // As the shaders read it: see glsl::kFrame.
  struct Frame {
    Matrix4 camera, sunCamera;
    Vec3 eye;
    float time = 0;
    Vec3 ambient;
    float brightest = 0;
    Vec3 toSun;
    float shadow = 0;
    Vec3 sunlight;
    float shadowPixel = 0;  // its width in the world
    std::array<Vec4, kLights> lights, lightColors;
    int lightCount = 0;
    float outline = 0;  // its width in the world, at a distance of 1
    float unused[2] = {};
  } frame;

 private:
  void AddSlots();
  void AddSceneLights();
  void AddLight(Vec3 place, float falloff, Color color);
  void AimShadows(float floor);
};

}  // namespace rt
