#include "runtime/render/view.h"

#include "runtime/core/clock.h"
#include "runtime/render/graphics.h"
#include "runtime/render/light.h"
#include "runtime/scene/world.h"

namespace rt {

View::View(const Camera& seeing, const Shader* shader, float floor)
    : camera(seeing), replacement(shader), m_floorHeight(floor) {
  const Lighting& lighting = Lighting::current();
  const ShaderValues& globals = Graphics::globals();
  Matrix4 projection = camera.projection();
  ChooseSizes();
  m_pixelSize = 2 / projection.m[5] / float(height);
  frame.camera = projection * camera.view();
  m_frustum = Camera::FrustumOf(frame.camera);
  frame.eye = camera.transform().position();
  // After some days, a float counts the seconds too coarsely for smooth waves, so the time begins again at 0. Waves
  // don't jump then if their speed is a multiple of 0.001 turns or of 0.01 radians a second: 710 radians are 113 turns.
  constexpr double kRepeatSeconds = 71000;
  frame.time = float(std::fmod(Clock::current().time, kRepeatSeconds));
  frame.outline = globals.Get(lighting.names.outline, lighting.outline) * 2 / projection.m[5];
  // Pixels: a thinner line would break into dashes, and along bevelled edges lines are thinner still.
  constexpr float kMinOutlinePixels = 1.4f;
  if (lowQuality && frame.outline > 0) frame.outline = std::max(frame.outline, m_pixelSize * kMinOutlinePixels);

  Color ambient = globals.Get(lighting.names.ambient, lighting.ambient);
  frame.ambient = {ambient.r, ambient.g, ambient.b};
  frame.brightest = globals.Get(lighting.names.brightest, lighting.brightest);
  frame.toSun = lighting.toSun.Normalized();
  AddSlotLights();
  AddSceneLights();
  if (frame.sunlight == Vec3() && !globals.Find(lighting.names.ambient)) AddLight(lighting.toSun, 0, lighting.daylight);
  FitLampMap();

  if (replacement || camera._Orthographic || lighting.shadow <= 0) return;
  frame.shadow = lighting.shadow;
  FitShadowMap();
}

// Textures that cameras draw into are shown in the interface, so they keep their full resolution.
void View::ChooseSizes() {
  const Display& display = Graphics::display();
  const SceneQuality::Level& scene = Graphics::sceneQuality();
  shadowPixels = scene.lowQuality ? 1024 : 2048;
  if (const RenderTexture* target = camera._Target.get()) {
    // Pixels high: in low quality, only textures up to this size are antialiased: portraits, but not the map of a
    // level.
    constexpr int kMaxSmoothHeight = 512;
    lowQuality = false;
    width = target->width();
    height = target->height();
    samples = scene.lowQuality && height > kMaxSmoothHeight ? 0 : display.samples;
    return;
  }
  const bool clears = camera._Clear == Camera::Clear::Color;
  lowQuality = scene.lowQuality;
  height = clears ? scene.rows : display.height;
  width = std::max(1, display.width * height / display.height);
  samples = scene.samples;
}

void View::AddLight(Vec3 place, float falloff, Color color) {
  if (color.r <= 0 && color.g <= 0 && color.b <= 0) return;
  if (falloff == 0 && frame.sunlight == Vec3()) {  // the first sun is the one that throws shadows
    if (place != Vec3()) frame.toSun = place.Normalized();
    frame.sunlight = {color.r, color.g, color.b};
    return;
  }
  if (frame.lightCount == int(kMaxLights)) return;
  if (falloff > 0 && !Intersects(m_frustum, {place, kOne / std::sqrt(falloff)})) return;
  if (falloff == 0) place = place.Normalized() * 10000;
  auto slot = std::size_t(frame.lightCount++);
  frame.lights[slot] = {place.x, place.y, place.z, falloff};
  frame.lightColors[slot] = {color.r, color.g, color.b, 1};
}

void View::AddSlotLights() {
  const Lighting::Names& names = Lighting::current().names;
  const ShaderValues& globals = Graphics::globals();
  auto* places = std::get_if<std::vector<Vec4>>(globals.Find(names.slotPlaces));
  auto* colors = std::get_if<std::vector<Vec4>>(globals.Find(names.slotColors));
  if (!places || !colors) return;
  std::size_t count = std::min({places->size(), colors->size(), std::size_t(globals.Get<int>(names.slotCount))});
  for (std::size_t i = 0; i < count; ++i) {
    Vec4 place = (*places)[i], color = (*colors)[i];
    AddLight({place.x, place.y, place.z}, place.w, {color.x, color.y, color.z, 1});
  }
}

// Suns first, then the lights that reach nearest to the eye.
void View::AddSceneLights() {
  std::vector<Light*> lights = World::current().All<Light>();
  std::erase_if(lights, [](const Light* light) { return !light->enabled(); });
  std::ranges::stable_sort(lights, {}, [&](const Light* light) {
    return light->_Range > 0 ? Distance(light->transform().position(), frame.eye) - light->_Range : -INFINITY;
  });
  for (const Light* light : lights)
    if (light->_Range > 0)
      AddLight(light->transform().position(), 1 / (light->_Range * light->_Range), light->emittedColor());
    else AddLight(-light->transform().forward(), 0, light->emittedColor());
}

// The shadow map covers a sphere around the view, down to the floor: the smaller it is, the sharper the shadows.
void View::FitShadowMap() {
  constexpr float kMaxShadowDistance = 45;  // metres
  std::array<Vec3, 5> corners{frame.eye};
  for (std::size_t i = 0; i < 4; ++i) {
    Vec3 far = camera.ViewportToWorld({float(i % 2), float(i / 2), std::min(camera._Far, kMaxShadowDistance)});
    bool below = far.y < m_floorHeight && m_floorHeight < frame.eye.y;
    corners[i + 1] = below ? Lerp(frame.eye, far, (frame.eye.y - m_floorHeight) / (frame.eye.y - far.y)) : far;
  }
  Vec3 middle;
  for (Vec3 corner : corners) middle += corner / float(corners.size());
  float radius = 1;
  for (Vec3 corner : corners) radius = std::max(radius, Distance(corner, middle));

  // Rounds size and position to steps: otherwise the edges of shadows would shimmer while the camera moves.
  radius = std::pow(1.25f, std::ceil(std::log(radius) / std::log(1.25f)));
  frame.shadowPixel = radius * 2 / float(shadowPixels);
  Quat look = Quat::Look(-frame.toSun);
  Vec3 local = look.Inverse() * middle / frame.shadowPixel;
  middle = look * Vec3{std::floor(local.x), std::floor(local.y), local.z} * frame.shadowPixel;
  frame.sunCamera = Matrix4::Orthographic(radius, 1, -radius, radius) * Matrix4::Compose(middle, look, kOne).Inverse();
  m_shadowFrustum = Camera::FrustumOf(frame.sunCamera);
  (*m_shadowFrustum)[4] = {{}, 1};  // no near plane: things at any distance towards the sun cast shadows
}

// Culls shadows: one is invisible if the thing and the place where its shadow reaches the floor are both beyond the
// same side of the view.
bool View::SeesShadowOf(const Bounds& thing) const {
  if (!m_shadowFrustum || !Intersects(*m_shadowFrustum, thing)) return false;
  Vec3 fall = frame.toSun * -(std::max(thing.max().y - m_floorHeight, 0.0f) / std::max(frame.toSun.y, 0.01f));
  Frustum widened = m_frustum;
  for (Plane& side : widened) side.distance += std::max(Dot(side.normal, fall), 0.0f);
  return Intersects(widened, thing);
}

// The lamp map covers the area that the lamps reach.
void View::FitLampMap() {
  constexpr float kMaxLampDistance = 50;  // metres
  Vec2 min{INFINITY, INFINITY}, max{-INFINITY, -INFINITY};
  for (Vec4 lamp : std::span(frame.lights).first(std::size_t(frame.lightCount))) {
    if (lamp.w <= 0) continue;
    float range = std::min(1 / std::sqrt(lamp.w), kMaxLampDistance) + 1;
    min = {std::min(min.x, lamp.x - range), std::min(min.y, lamp.z - range)};
    max = {std::max(max.x, lamp.x + range), std::max(max.y, lamp.z + range)};
  }
  frame.lampArea = min.x < max.x ? Vec4{min.x, min.y, 1 / (max.x - min.x), 1 / (max.y - min.y)} : Vec4{0, 0, 1, 1};
}

}  // namespace rt
