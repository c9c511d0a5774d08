#include "runtime/render/graphics.h"

#include "runtime/render/drawer.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/world.h"

namespace rt {

struct Graphics::State {
  Display display;
  ShaderValues globals;
  Counts counts;
  std::unique_ptr<Drawer> drawer;
  std::vector<Renderer*> renderers;                // enabled ones
  std::vector<Ref<Renderer>> visible, lastVisible;  // to the cameras of a frame
  DrawList list, casters;

  State() { World::current().Join(World::Stage::Draw, &Graphics::DrawFrame); }
};

Graphics::State& Graphics::state() {
  static PerPeer<State> s;
  return *s;
}

bool Graphics::Open(const Display& display) {
  State& s = state();
  s.display = display;
  if (!s.drawer) {
    std::string reason;
    auto window = Window::Open(display, reason);
    if (!window) {
      LogWarning("Nothing will be drawn: {}", reason);
      return false;
    }
    s.drawer = std::make_unique<Drawer>(std::move(window));
  }
  s.drawer->Change(display);
  return true;
}

void Graphics::Close() { state().drawer.reset(); }
Drawer* Graphics::drawer() { return state().drawer.get(); }
const Display& Graphics::display() { return state().display; }
ShaderValues& Graphics::globals() { return state().globals; }
const Graphics::Counts& Graphics::counts() { return state().counts; }

void Renderer::OnEnable() { Graphics::state().renderers.push_back(this); }
void Renderer::OnDisable() { std::erase(Graphics::state().renderers, this); }

namespace {

// What the sun's shadows are needed for: the nearer part of the view.
constexpr float kShadowReach = 45;
constexpr float kShadowTexels = 2048;

Matrix4 SunCamera(const Camera& camera, Vec3 toSun) {
  std::array<Vec3, 8> corners;
  for (std::size_t i = 0; i < 8; ++i)
    corners[i] = camera.ViewportToWorld({float(i & 1), float(i >> 1 & 1), i < 4 ? camera._Near : std::min(camera._Far, kShadowReach)});
  Vec3 middle;
  for (Vec3 corner : corners) middle += corner / 8;
  float radius = 0;
  for (Vec3 corner : corners) radius = std::max(radius, Distance(corner, middle));
  radius = std::ceil(radius);
  // In steps of whole shadow pixels, so that edges stand still while the camera moves.
  Quat look = Quat::Look(-toSun);
  Vec3 local = look.Inverse() * middle;
  float step = radius * 2 / kShadowTexels;
  local.x = std::floor(local.x / step) * step, local.y = std::floor(local.y / step) * step;
  Matrix4 place = Matrix4::Place(look * local, look, kOne);
  return Matrix4::Orthographic(radius, 1, -radius, radius) * place.Inverse();
}

// The light slots that the game fills, then the lights of the scene that are nearest to the eye.
void AddLights(View& view) {
  const ShaderValues& globals = Graphics::globals();
  auto add = [&](Vec4 light, Vec4 color) {
    if (view.lightCount == int(kLights) || (color.x <= 0 && color.y <= 0 && color.z <= 0)) return;
    view.lights[std::size_t(view.lightCount)] = light;
    view.lightColors[std::size_t(view.lightCount++)] = color;
  };
  if (auto* positions = std::get_if<std::vector<Vec4>>(globals.Find("_LightsPos"))) {
    auto colors = globals.Get<std::vector<Vec4>>("_LightsColor");
    std::size_t count = std::min({positions->size(), colors.size(), std::size_t(std::max(0, globals.Get<int>("_LightCount")))});
    for (std::size_t i = 0; i < count; ++i) add((*positions)[i], colors[i]);
  }
  std::vector<Light*> lights = World::current().All<Light>();
  std::erase_if(lights, [](Light* light) { return !light->running(); });
  auto nearness = [&](const Light* light) {
    return light->_Range > 0 ? Distance(light->transform().position(), view.eye) - light->_Range : -1e9f;
  };
  std::sort(lights.begin(), lights.end(), [&](Light* a, Light* b) { return nearness(a) < nearness(b); });
  for (const Light* light : lights) {
    // A sun shines along its forward axis, from far away.
    Vec3 at = light->_Range > 0 ? light->transform().position() : light->transform().forward() * -10000;
    Color color = light->_Color * light->_Intensity;
    add({at.x, at.y, at.z, light->_Range > 0 ? 1 / (light->_Range * light->_Range) : 0}, {color.r, color.g, color.b, 1});
  }
}

}  // namespace

void Graphics::Draw(const Camera& camera, const Shader* replacement, bool watch) {
  State& s = state();
  ++s.counts.passes;
  auto gather = [&](const Frustum& frustum, DrawList& list, bool seen) {
    list.Clear();
    for (Renderer* renderer : s.renderers) {
      if (!(camera._Layers >> renderer->object().layer() & 1) || !Intersects(frustum, renderer->bounds())) continue;
      if (seen && !std::exchange(renderer->m_seen, true)) s.visible.emplace_back(renderer);
      if (s.drawer) renderer->Draw(list);
    }
  };
  View view;
  view.camera = camera.projection() * camera.view();
  gather(Camera::FrustumOf(view.camera), s.list, watch);
  if (camera._Target && camera._Clear == Camera::Clear::Color) camera._Target->m_cleared = camera._Background;
  if (!s.drawer) return;

  view.eye = camera.transform().position();
  view.near = camera._Near, view.far = camera._Far;
  view.target = camera._Target.get();
  view.clear = camera._Clear;
  view.background = camera._Background;
  AddLights(view);
  bool lit = view.lightCount > 0 || s.globals.Find("_Ambient");
  view.ambient = s.globals.Find("_Ambient") ? s.globals.Get<Color>("_Ambient") : Color{0.34f, 0.37f, 0.45f, 1};
  float most = s.globals.Get<float>("_MaxLightsIntensity");
  view.brightest = most > 0 ? most : 4;
  view.toSun = Vec3{-0.4f, 1, -0.55f}.Normalized();
  if (!lit) {  // nobody has thought of light yet
    view.lights[0] = {view.toSun.x * 10000, view.toSun.y * 10000, view.toSun.z * 10000, 0};
    view.lightColors[0] = {0.95f, 0.88f, 0.75f, 1};
    view.lightCount = 1;
  }
  for (int i = 0; i < view.lightCount; ++i) {
    Vec4 light = view.lights[std::size_t(i)];
    if (light.w == 0) {
      view.toSun = (Vec3{light.x, light.y, light.z} - view.eye).Normalized();
      break;
    }
  }
  if (!replacement && !camera._Orthographic) {
    view.shadow = 0.8f;
    view.sun = SunCamera(camera, view.toSun);
    Frustum reach = Camera::FrustumOf(view.sun);
    reach[4] = {{}, 1};  // whatever stands towards the sun throws its shadow
    gather(reach, s.casters, false);
    s.casters.Build(nullptr, view.toSun);
    if (!view.target && camera._Clear == Camera::Clear::Color) view.outline = s.globals.Get<float>("_Outline");
  }
  if (const auto* effects = camera.Get<PostEffects>(); effects && effects->running()) view.effects = effects;
  Vec3 axis = camera._SortAxis.LengthSquared() > 0 ? camera._SortAxis : camera.transform().forward();
  s.list.Build(replacement, axis);
  s.counts.objects += int(s.list.instances().size());
  s.counts.drawCalls += s.drawer->Draw(view, s.list, s.casters);
}

void Graphics::DrawFrame() {
  State& s = state();
  s.counts = {};
  std::vector<Camera*> cameras = World::current().All<Camera>();
  std::erase_if(cameras, [](Camera* camera) { return !camera->running(); });
  std::stable_sort(cameras.begin(), cameras.end(), [](Camera* a, Camera* b) { return a->_Order < b->_Order; });
  std::swap(s.visible, s.lastVisible);
  s.visible.clear();
  for (Camera* camera : cameras) Draw(*camera, nullptr, true);
  if (s.drawer) s.drawer->Show();
  TellVisibility();
}

void Graphics::TellVisibility() {
  State& s = state();
  auto tell = [](Renderer& renderer, bool visible) {
    if (std::exchange(renderer.m_visible, visible) == visible) return;
    SceneObject& object = renderer.object();
    for (std::size_t i = 0; i < object.components().size(); ++i) {
      Component& component = *object.components()[i];
      if (!component.alive() || !(component.type().callbacks & kVisibility)) continue;
      Guarded(object.name(), [&] { visible ? component.OnBecameVisible() : component.OnBecameInvisible(); });
    }
  };
  // Handlers may end or move anything, so only references are walked.
  std::vector<Ref<Renderer>> lost = std::move(s.lastVisible), seen = s.visible;
  std::erase_if(lost, [](auto& renderer) { return renderer && renderer->m_seen; });
  for (auto& renderer : seen) renderer->m_seen = false;
  for (auto& renderer : lost)
    if (renderer) tell(*renderer, false);
  for (auto& renderer : seen)
    if (renderer) tell(*renderer, true);
}

std::unique_ptr<Texture> Graphics::Screenshot(int width) {
  State& s = state();
  Size from{s.display.width, s.display.height};
  width = std::clamp(width, 1, from.width);
  auto picture = std::make_unique<Texture>(width, std::max(1, from.height * width / from.width));
  if (!s.drawer) return picture;
  std::vector<std::uint8_t> pixels = s.drawer->Read(nullptr, 0, 0, from.width, from.height);
  // Each pixel is the mean of those that it stands for.
  for (int y = 0; y < picture->height(); ++y)
    for (int x = 0; x < width; ++x) {
      int left = x * from.width / width, right = (x + 1) * from.width / width;
      int bottom = y * from.height / picture->height(), top = (y + 1) * from.height / picture->height();
      int sum[3] = {}, count = (right - left) * (top - bottom);
      for (int j = bottom; j < top; ++j)
        for (int i = left; i < right; ++i)
          for (int part = 0; part < 3; ++part) sum[part] += pixels[std::size_t(j * from.width + i) * 4 + std::size_t(part)];
      std::uint8_t* to = &picture->pixels()[std::size_t(y * width + x) * 4];
      for (int part = 0; part < 3; ++part) to[part] = std::uint8_t(sum[part] / count);
      to[3] = 255;
    }
  return picture;
}

}  // namespace rt
