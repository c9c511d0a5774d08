#include "runtime/render/graphics.h"

#include "runtime/core/clock.h"
#include "runtime/input/device_events.h"
#include "runtime/render/gl/drawer.h"
#include "runtime/render/gl/window.h"
#include "runtime/render/renderer.h"
#include "runtime/render/view.h"
#include "runtime/scene/world.h"

namespace rt {

struct Graphics::State {
  Display display;
  ShaderValues globals;
  Counts counts;

  std::shared_ptr<Window> window;
  std::unique_ptr<Drawer> drawer;
  int (*overlay)(Drawer&) = nullptr;
  bool listening = false, minimised = false;
  std::function<bool()> mayClose;
  bool adaptsQuality = false;
  SceneQuality quality;
  bool dissolveBegins = false;
  float dissolveLeft = 0;  // 1 when a dissolve begins, 0 at its end

  struct Candidate {  // a renderer on the layers of the camera that is drawing
    Renderer* renderer;
    Bounds bounds;
    bool seen;
  };
  std::vector<Candidate> candidates;
  DrawList list;
  std::vector<Ref<Renderer>> trackedRenderers;  // visible in the last frame, or seen in this one

  State() {
    World::current().RegisterStep(World::Stage::Devices, [this] { counts = {}; });
    World::current().RegisterStep(World::Stage::Draw, &Graphics::DrawFrame);
  }
  bool onlyOnRequest = false;

  bool SkipsDrawing(bool ofFrame) const { return ofFrame && (minimised || onlyOnRequest); }
};

Graphics::State& Graphics::state() {
  static PerPeer<State> s;
  return *s;
}

const Display& Graphics::display() {
  return state().display;
}
ShaderValues& Graphics::globals() {
  return state().globals;
}
const Graphics::Counts& Graphics::counts() {
  return state().counts;
}
Drawer* Graphics::drawer() {
  return state().drawer.get();
}
void Graphics::SetLoading(bool underway) {
  Dissolve();
  if (drawer()) drawer()->SetLoading(underway);
}
void Graphics::SetOverlay(int (*draw)(Drawer&)) {
  state().overlay = draw;
}

// --- the window

bool Graphics::Open(const Display& display) {
  State& s = state();
  SetDisplay(display);
  if (s.window) return true;
  std::string reason;
  s.window = Window::Open(s.display, reason);
  if (!s.window) {
    LogWarning("Nothing will be drawn: {}", reason);
    return false;
  }
  s.window->ApplyDisplay(s.display);
  s.drawer = std::make_unique<Drawer>(s.window);
  s.quality.SetDisplay(s.display, isSoftwareRendered());
  s.adaptsQuality = !s.display.offscreen;
  if (s.adaptsQuality && s.drawer->isSoftwareRendered()) s.window->ShowInBackground();
  if (!std::exchange(s.listening, true)) ListenToWindow();
  return true;
}

void Graphics::SetIcon(const Texture& icon) {
  if (state().window) state().window->SetIcon(icon);
}

void Graphics::DrawOnlyOnRequest() {
  state().onlyOnRequest = true;
}

void Graphics::Close() {
  State& s = state();
  s.drawer.reset();
  s.window.reset();
  s.minimised = false;
  if (World::current().paused()) World::current().Pause(false);
}

void Graphics::SetSize(Size size) {
  State& s = state();
  s.display.width = std::clamp(size.width, 1, Texture::kMaxSide);
  s.display.height = std::clamp(size.height, 1, Texture::kMaxSide);
  s.quality.SetDisplay(s.display, isSoftwareRendered());
}

void Graphics::SetDisplay(const Display& display) {
  State& s = state();
  s.display = display;
  SetSize({display.width, display.height});
  if (!s.window) return;
  s.window->ApplyDisplay(s.display);
  if (!s.display.fullScreen) SetSize(s.window->size());
}

std::optional<Graphics::Place> Graphics::windowPlace() {
  const State& s = state();
  if (!s.window || s.minimised || s.display.fullScreen) return {};
  return s.window->place();
}

void Graphics::MoveWindow(int left, int top) {
  if (windowPlace()) state().window->MoveTo(left, top);
}

std::vector<Graphics::Size> Graphics::screenSizes() {
  return state().window ? state().window->screenSizes() : std::vector<Size>();
}

const SceneQuality::Level& Graphics::sceneQuality() {
  return state().quality.level();
}

bool Graphics::isSoftwareRendered() {
  return state().drawer && state().drawer->isSoftwareRendered();
}

void Graphics::SetCloseHandler(std::function<bool()> mayClose) {
  state().mayClose = std::move(mayClose);
}

void Graphics::ListenToWindow() {
  DeviceEvents::Listen([](const SDL_Event& event) {
    using enum Window::EventKind;
    State& s = state();
    Window::EventKind kind = s.window ? s.window->Read(event) : None;
    if (kind == Terminated || (kind == Closed && (!s.mayClose || s.mayClose()))) World::current().Quit();
    if (kind == Resized && !s.display.fullScreen) {
      s.window->WaitForLastFrame();
      SetSize(s.window->size());
    }
    if (kind == Minimised || kind == Restored) s.minimised = kind == Minimised;
    const bool left = kind == Minimised || kind == FocusLost, back = kind == Restored || kind == FocusGained;
    if (World::current().paused() ? back : left) World::current().Pause(left);
  });
}

// --- drawing

void Graphics::DrawFrame() {
  constexpr int kMinimisedFrameRate = 30;  // without a visible window, vsync doesn't limit the frame rate
  State& s = state();
  const bool isShown = s.window && !s.onlyOnRequest && !s.minimised, adapts = s.adaptsQuality && isShown;
  if (adapts && !isSoftwareRendered()) s.window->BeginToTime(sceneQuality());
  if (isShown && std::exchange(s.dissolveBegins, false)) s.drawer->KeepFrame();
  DrawCameras(true);
  if (isShown) DrawDissolve(), s.drawer->Show();
  if (adapts) AdaptQuality();
  if (s.window && !s.onlyOnRequest)
    s.window->LimitFrameRate(s.minimised ? kMinimisedFrameRate : s.display.maxFrameRate);
  SendVisibilityEvents();
}

void Graphics::Dissolve() {
  state().dissolveBegins = true;
  state().dissolveLeft = 1;
}

void Graphics::DrawDissolve() {
  constexpr float kSeconds = 0.2f, kMaxStep = 0.04f;  // a slow frame counts as kMaxStep
  float& left = state().dissolveLeft;
  if (left <= 0) return;
  left = std::max(left - std::min(Clock::current().unscaledDelta, kMaxStep) / kSeconds, 0.0f);
  state().drawer->BlendKeptFrame(left);
}

// The processor that renders also plays, so then the whole frame counts. Otherwise only the graphics card's time does:
// a frame may also take long because it waits for the screen.
void Graphics::AdaptQuality() {
  State& s = state();
  std::optional<gl::FrameTimer::Time> time;
  if (isSoftwareRendered()) time = {s.window->FrameMilliseconds(), sceneQuality()};
  else time = s.window->NextFrameTime();
  // Loading and dissolving take time that a coarser scene wouldn't save.
  if (time && !s.drawer->loading() && s.dissolveLeft <= 0) s.quality.AddFrameTime(time->milliseconds, time->level);
}

void Graphics::DrawCameras(bool tracksVisibility) {
  std::vector<Camera*> cameras = World::current().All<Camera>();
  std::erase_if(cameras, [](Camera* camera) { return !camera->enabled(); });
  std::ranges::stable_sort(cameras, {}, &Camera::_Order);
  auto clearsScreen = [](Camera* camera) { return !camera->_Target && camera->_Clear == Camera::Clear::Color; };
  if (drawer() && !state().SkipsDrawing(tracksVisibility) && std::ranges::none_of(cameras, clearsScreen))
    drawer()->ClearScreen();
  for (Camera* camera : cameras) Draw(*camera, nullptr, tracksVisibility);
  State& s = state();
  if (!s.overlay || !s.drawer || s.SkipsDrawing(tracksVisibility)) return;
  s.counts.overlayCalls = s.overlay(*s.drawer);
}

void Graphics::Draw(const Camera& camera, const Shader* replacement, bool tracksVisibility) {
  State& s = state();
  ++s.counts.passes;
  if (camera._Target && camera._Clear == Camera::Clear::Color) camera._Target->m_clearColor = camera._Background;

  Frustum frustum = camera.frustum();
  float floor = INFINITY;
  s.candidates.clear();
  for (Renderer* renderer : World::current().All<Renderer>()) {
    if (!renderer->enabled() || !(camera._Layers >> renderer->object().layer() & 1)) continue;
    Bounds bounds = renderer->bounds();
    bool seen = Intersects(frustum, bounds);
    s.candidates.push_back({renderer, bounds, seen});
    if (!seen) continue;
    ++s.counts.objects;
    floor = std::min(floor, bounds.min().y);
    if (tracksVisibility && !std::exchange(renderer->m_seen, true) && !renderer->m_visible)
      s.trackedRenderers.emplace_back(renderer);
  }
  if (!s.drawer || s.SkipsDrawing(tracksVisibility)) return;

  View view(camera, replacement, floor);
  s.list.Begin(view);
  for (auto& [renderer, bounds, seen] : s.candidates) {
    bool castsShadow = renderer->_CastShadow && view.SeesShadowOf(bounds);
    if (seen || castsShadow) s.list.Add(*renderer, seen, castsShadow);
  }
  s.list.Finish();
  s.counts.triangles += s.list.triangleCount();
  s.counts.drawCalls += s.drawer->Draw(view, s.list);
}

void Graphics::SendVisibilityEvents() {
  // Collects all of them before it calls any handler: handlers may destroy or move anything.
  std::vector<Ref<Renderer>> changed;
  std::erase_if(state().trackedRenderers, [&](const Ref<Renderer>& renderer) {
    if (!renderer) return true;
    if (renderer->m_visible != renderer->m_seen) changed.push_back(renderer);
    renderer->m_visible = std::exchange(renderer->m_seen, false);
    return !renderer->m_visible;
  });
  for (const Ref<Renderer>& renderer : changed) {
    if (!renderer) continue;
    bool visible = renderer->m_visible;
    std::vector<Component*> all = renderer->object().GetAll<Component>();
    for (const Ref<Component>& component : std::vector<Ref<Component>>(all.begin(), all.end()))
      if (component)
        CatchAndLog(component->type().name,
                    [&] { visible ? component->OnBecameVisible() : component->OnBecameInvisible(); });
  }
}

// Scales a picture down: the mean of all pixels of `from` that the pixel (x, y) of `to` covers.
static Color AverageColor(const Texture& from, const Texture& to, int x, int y) {
  int left = x * from.width() / to.width(), right = std::max(left + 1, (x + 1) * from.width() / to.width());
  int bottom = y * from.height() / to.height(), top = std::max(bottom + 1, (y + 1) * from.height() / to.height());
  Vec3 sum;
  for (int row = bottom; row < top; ++row)
    for (int column = left; column < right; ++column) {
      Color color = from.Pixel(column, row);
      sum += {color.r, color.g, color.b};
    }
  sum = sum / float((right - left) * (top - bottom));
  return {sum.x, sum.y, sum.z, 1};
}

std::unique_ptr<Texture> Graphics::Screenshot(int width) {
  Texture screen(display().width, display().height);
  if (drawer()) {
    DrawCameras(false);
    drawer()->Read(nullptr, 0, 0, screen);
  }
  width = std::clamp(width, 1, Texture::kMaxSide);
  auto picture = std::make_unique<Texture>(width, std::max(1, screen.height() * width / screen.width()));
  for (int y = 0; y < picture->height(); ++y)
    for (int x = 0; x < width; ++x) picture->SetPixel(x, y, AverageColor(screen, *picture, x, y));
  return picture;
}

}  // namespace rt
