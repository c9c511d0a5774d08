#pragma once

#include "runtime/render/camera.h"

namespace rt {

// All that stays the same while one camera draws a frame.
class View {
 public:
  static constexpr std::size_t kMaxLights = 16;

  // `floor`: the lowest point of what the camera sees.
  View(const Camera& camera, const Shader* replacement, float floor);

  bool SeesShadowOf(const Bounds& thing) const;
  // How wide a pixel is in the world.
  float PixelSizeAt(float distance) const { return m_pixelSize * (camera._Orthographic ? 1 : distance); }

  const Camera& camera;
  const Shader* replacement;
  bool lowQuality;
  int width, height, samples;  // of the framebuffer
  int shadowPixels;            // width of the shadow map

  // As the shaders read it: see glsl::kSceneShaderStart.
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
    std::array<Vec4, kMaxLights> lights, lightColors;
    Vec4 lampArea;  // area of the lamp map: least x and z, then 1 / its width and depth
    int lightCount = 0;
    float outline = 0;  // its width in the world, at a distance of 1
    float unused[2] = {};
  } frame;

 private:
  void AddSlotLights();
  void AddSceneLights();
  void AddLight(Vec3 place, float falloff, Color color);
  void FitShadowMap();
  void FitLampMap();
  void ChooseSizes();

  Frustum m_frustum;
  std::optional<Frustum> m_shadowFrustum;  // what the shadow map covers; empty: no shadows
  float m_floorHeight;
  float m_pixelSize;
};

}  // namespace rt
