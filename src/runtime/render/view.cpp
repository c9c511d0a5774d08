#include "runtime/render/view.h"

#include "runtime/core/clock.h"
#include "runtime/render/graphics.h"
#include "runtime/render/light.h"
#include "runtime/scene/world.h"

namespace rt {

View::View(const Camera& seeing, const Shader* shader, float floor) : camera(seeing), replacement(shader) {
  const Lighting& lighting = Lighting::current();
  const ShaderValues& globals = Graphics::globals();
  Matrix4 projection = camera.projection();
  frame.camera = projection * camera.view();
  frame.eye = camera.transform().position();
  frame.time = float(Clock::current().time);
  frame.outline = globals.Get(lighting.names.outline, lighting.outline) * 2 / projection.m[5];

  Color ambient = globals.Get(lighting.names.ambient, lighting.ambient);
  frame.ambient = {ambient.r, ambient.g, ambient.b};
  frame.brightest = globals.Get(lighting.names.brightest, lighting.brightest);
  frame.toSun = lighting.toSun.Normalized();
  AddSlots();
  AddSceneLights();
  if (frame.sunlight == Vec3() && !globals.Find(lighting.names.ambient)) AddLight(lighting.toSun, 0, lighting.daylight);

  if (replacement || camera._Orthographic || lighting.shadow <= 0) return;
  frame.shadow = lighting.shadow;
  AimShadows(floor);
}

void View::AddLight(Vec3 place, float falloff, Color color) {
  if (color.r <= 0 && color.g <= 0 && color.b <= 0) return;
  if (falloff == 0 && frame.sunlight == Vec3()) {  // the first sun is the one that throws shadows
    if (place != Vec3()) frame.toSun = place.Normalized();
    frame.sunlight = {color.r, color.g, color.b};
    return;
  }
  if (frame.lightCount == int(kLights)) return;
  if (falloff == 0) place = place.Normalized() * 10000;
  auto slot = std::size_t(frame.lightCount++);
  frame.lights[slot] = {place.x, place.y, place.z, falloff};
  frame.lightColors[slot] = {color.r, color.g, color.b, 1};
}

void View::AddSlots() {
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
  Frustum frustum = Camera::FrustumOf(frame.camera);
  std::vector<Light*> lights = World::current().All<Light>();
  std::erase_if(lights, [&](const Light* light) {
    return !light->enabled() ||
           (light->_Range > 0 && !Intersects(frustum, {light->transform().position(), kOne * light->_Range}));
  });
  std::ranges::stable_sort(lights, {}, [&](const Light* light) {
    return light->_Range > 0 ? Distance(light->transform().position(), frame.eye) - light->_Range : -INFINITY;
  });
  for (const Light* light : lights)
    if (light->_Range > 0) AddLight(light->transform().position(), 1 / (light->_Range * light->_Range), light->shine());
    else AddLight(-light->transform().forward(), 0, light->shine());
}

// The shadow picture covers a ball around the view as far as the floor: the smaller, the sharper.
void View::AimShadows(float floor) {
  constexpr float kFarthest = 45;
  std::array<Vec3, 5> corners{frame.eye};
  for (std::size_t i = 0; i < 4; ++i) {
    Vec3 far = camera.ViewportToWorld({float(i % 2), float(i / 2), std::min(camera._Far, kFarthest)});
    bool below = far.y < floor && floor < frame.eye.y;
    corners[i + 1] = below ? Lerp(frame.eye, far, (frame.eye.y - floor) / (frame.eye.y - far.y)) : far;
  }
  Vec3 middle;
  for (Vec3 corner : corners) middle += corner / float(corners.size());
  float radius = 1;
  for (Vec3 corner : corners) radius = std::max(radius, Distance(corner, middle));

  // Size and place go in steps, so that the edges of shadows stand still while the camera moves.
  radius = std::pow(1.25f, std::ceil(std::log(radius) / std::log(1.25f)));
  frame.shadowPixel = radius * 2 / kShadowPixels;
  Quat look = Quat::Look(-frame.toSun);
  Vec3 local = look.Inverse() * middle / frame.shadowPixel;
  middle = look * Vec3{std::floor(local.x), std::floor(local.y), local.z} * frame.shadowPixel;
  frame.sunCamera = Matrix4::Orthographic(radius, 1, -radius, radius) * Matrix4::Place(middle, look, kOne).Inverse();
  shadowed = Camera::FrustumOf(frame.sunCamera);
  (*shadowed)[4] = {{}, 1};  // no near side: whatever stands towards the sun counts
}

}  // namespace rt
