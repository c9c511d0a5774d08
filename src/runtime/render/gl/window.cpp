#include "runtime/render/gl/window.h"

#include <SDL2/SDL.h>
#include <epoxy/gl.h>

#include <thread>

#include "runtime/render/gl/presenter.h"
#include "runtime/render/texture.h"

namespace rt {

static bool StartVideo(bool offscreen) {
  if (offscreen) SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
  bool started = SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
  SDL_ResetHint(SDL_HINT_VIDEODRIVER);
  return started;
}

// A software renderer fills pixels on all cores while this thread transforms the next triangles. With more than four
// cores, leaves one to this thread: otherwise a frame is late now and then, because one of the threads found no free
// core.
static void LeaveCoreToGame() {
  const unsigned cores = std::thread::hardware_concurrency();
  if (cores > 4) SDL_setenv("LP_NUM_THREADS", std::to_string(cores - 1).c_str(), false);
}

std::shared_ptr<Window> Window::Open(const Display& display, std::string& reason) {
  if (auto window = TryToOpen(display, reason)) return window;
  // The graphics card may lack OpenGL 3.3, as in every Raspberry Pi. While this variable is set, the drivers of Mesa
  // render on the processor.
  SDL_setenv("LIBGL_ALWAYS_SOFTWARE", "1", true);
  auto window = TryToOpen(display, reason);
  unsetenv("LIBGL_ALWAYS_SOFTWARE");  // a browser that the game opens may use the card
  return window;
}

std::shared_ptr<Window> Window::TryToOpen(const Display& display, std::string& reason) {
  auto fail = [&](const char* why) {
    reason = why;
    return nullptr;
  };
  // Keeps the program running when the window is closed, so that the game can ask the player first.
  SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
  if (!StartVideo(display.offscreen)) return fail(SDL_GetError());
  std::shared_ptr<Window> window(new Window);
  // Without a screen, SDL offers a driver that shows nothing. It is accepted only for an offscreen display.
  std::string_view driver = SDL_GetCurrentVideoDriver();
  if (!display.offscreen && (driver == "offscreen" || driver == "dummy")) return fail("no screen");

  LeaveCoreToGame();
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
  // The window needs no depth buffer: frames are drawn in framebuffers of their own.
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
  window->m_window = SDL_CreateWindow(display.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED,
                                      display.width, display.height, SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE);
  if (window->m_window) window->m_context = SDL_GL_CreateContext(window->m_window);
  if (!window->m_context) return fail(SDL_GetError());
  return window;
}

Window::~Window() {
  m_presenter.reset();
  if (m_context) SDL_GL_DeleteContext(m_context);
  for (SDL_Window* window : {m_hiddenWindow, m_window})
    if (window) SDL_DestroyWindow(window);
  SDL_FlushEvent(SDL_WINDOWEVENT);  // the next window has the same id, and would lose its focus with this one
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void Window::ApplyDisplay(const Display& display) {
  if (m_presenter) m_presenter->Wait();
  SDL_SetWindowTitle(m_window, display.title.c_str());
  if (display.fullScreen) CoverScreen();
  SDL_SetWindowFullscreen(m_window, display.fullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
  if (display.offscreen) SDL_SetWindowSize(m_window, display.width, display.height);
  else if (!display.fullScreen) SetSize({display.width, display.height});
  Use();
  SDL_GL_SetSwapInterval(display.vsync && !m_presenter ? 1 : 0);
}

// For full screen, a window manager makes the window as large as the screen. Without one (then the window has no title
// bar), this does it.
void Window::CoverScreen() {
  int title = 0;
  SDL_GetWindowBordersSize(m_window, &title, nullptr, nullptr, nullptr);
  SDL_Rect screen;
  const bool covers = SDL_GetWindowFlags(m_window) & SDL_WINDOW_FULLSCREEN;
  if (covers || title > 0 || SDL_GetDisplayBounds(SDL_GetWindowDisplayIndex(m_window), &screen) != 0) return;
  SDL_SetWindowPosition(m_window, screen.x, screen.y);
  SDL_SetWindowSize(m_window, screen.w, screen.h);
}

// Maximises a window that is too large for the screen: the window manager knows how much room there is.
void Window::SetSize(Graphics::Size wanted) {
  SDL_Rect room{};
  SDL_GetDisplayUsableBounds(SDL_GetWindowDisplayIndex(m_window), &room);
  if (wanted.width >= room.w || wanted.height >= room.h) return SDL_MaximizeWindow(m_window);
  if (auto [width, height] = size(); width == wanted.width && height == wanted.height) return;
  SDL_RestoreWindow(m_window);
  SDL_SetWindowSize(m_window, wanted.width, wanted.height);
}

Graphics::Size Window::size() const {
  Graphics::Size size{};
  SDL_GL_GetDrawableSize(m_window, &size.width, &size.height);
  return size;
}

void Window::SetIcon(const Texture& icon) {
  const int width = icon.width(), height = icon.height();
  SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormat(0, width, height, 32, SDL_PIXELFORMAT_RGBA32);
  if (!surface) return;
  for (int row = 0; row < height; ++row)
    std::ranges::copy(icon.pixels().subspan(std::size_t(height - 1 - row) * width * 4, std::size_t(width) * 4),
                      static_cast<std::uint8_t*>(surface->pixels) + row * surface->pitch);
  SDL_SetWindowIcon(m_window, surface);
  SDL_FreeSurface(surface);
}

Graphics::Place Window::place() const {
  Graphics::Place place{.size = size()};
  SDL_GetWindowPosition(m_window, &place.left, &place.top);
  return place;
}

void Window::MoveTo(int left, int top) {
  const auto [width, height] = size();
  const SDL_Point grip{left + width / 2, top};  // the middle of the title bar, by which the player drags the window
  SDL_Rect room;
  int above = 0, before = 0, below = 0, behind = 0;  // widths of the window's frame
  SDL_GetWindowBordersSize(m_window, &above, &before, &below, &behind);
  for (int screen = 0; screen < SDL_GetNumVideoDisplays(); ++screen) {
    if (SDL_GetDisplayUsableBounds(screen, &room) != 0 || !SDL_PointInRect(&grip, &room)) continue;
    left = std::max(room.x + before, std::min(left, room.x + room.w - width - behind));
    top = std::max(room.y + above, std::min(top, room.y + room.h - height - below));
    return SDL_SetWindowPosition(m_window, left, top);
  }
}

std::vector<Graphics::Size> Window::screenSizes() const {
  std::vector<Graphics::Size> sizes;
  int screen = SDL_GetWindowDisplayIndex(m_window);
  SDL_DisplayMode mode, desktop{};
  // Full screen keeps the desktop's resolution: a larger picture would only be scaled down.
  SDL_GetDesktopDisplayMode(screen, &desktop);
  for (int i = 0; i < SDL_GetNumDisplayModes(screen); ++i)
    if (SDL_GetDisplayMode(screen, i, &mode) == 0 && mode.w <= desktop.w && mode.h <= desktop.h)
      sizes.push_back({mode.w, mode.h});
  std::ranges::sort(sizes);
  sizes.erase(std::unique(sizes.begin(), sizes.end()), sizes.end());
  return sizes;
}

Window::EventKind Window::Read(const SDL_Event& event) const {
  if (event.type == SDL_QUIT) return EventKind::Terminated;
  if (event.type != SDL_WINDOWEVENT || event.window.windowID != SDL_GetWindowID(m_window)) return EventKind::None;
  switch (event.window.event) {
    case SDL_WINDOWEVENT_CLOSE: return EventKind::Closed;
    case SDL_WINDOWEVENT_FOCUS_LOST: return EventKind::FocusLost;
    case SDL_WINDOWEVENT_FOCUS_GAINED: return EventKind::FocusGained;
    case SDL_WINDOWEVENT_MINIMIZED: return EventKind::Minimised;
    case SDL_WINDOWEVENT_RESTORED:
    case SDL_WINDOWEVENT_MAXIMIZED: return EventKind::Restored;
    case SDL_WINDOWEVENT_SIZE_CHANGED: return EventKind::Resized;
    default: return EventKind::None;
  }
}

void Window::Use() {
  if (SDL_GL_GetCurrentContext() != m_context)
    SDL_GL_MakeCurrent(m_hiddenWindow ? m_hiddenWindow : m_window, m_context);
}

void Window::BeginToDraw() {
  Use();
  if (m_presenter) m_presenter->ReserveDriver();
}

void Window::ReleaseCompiler() {
  if (std::exchange(m_framesUntilCompilerRelease, 0) == 0) return;
  if (epoxy_has_gl_extension("GL_ARB_ES2_compatibility")) glReleaseShaderCompiler();
}

void Window::Show(unsigned framebuffer, unsigned texture, unsigned program, Graphics::Size picture) {
  EndPass();
  if (m_framesUntilCompilerRelease == 1) ReleaseCompiler();
  else if (m_framesUntilCompilerRelease > 1) --m_framesUntilCompilerRelease;
  if (m_presenter) return m_presenter->Show({texture, program, picture, size()});
  BlitToWindow(framebuffer, picture, size());
  EndPass();
  if (m_timer) m_timer->End();
  SDL_GL_SwapWindow(m_window);
}

void Window::ShowInBackground() {
  m_hiddenWindow = SDL_CreateWindow("", 0, 0, 16, 16, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
  if (m_hiddenWindow) m_presenter = Presenter::Make(m_window);
  if (!m_presenter && m_hiddenWindow) SDL_DestroyWindow(std::exchange(m_hiddenWindow, nullptr));
  SDL_GL_MakeCurrent(m_hiddenWindow ? m_hiddenWindow : m_window, m_context);
  // Without vsync: while the presenter waited for the screen, the game couldn't draw, and its frames would seem slow.
  if (m_presenter) SDL_GL_SetSwapInterval(0);
}

void Window::BeginToTime(const SceneQuality::Level& level) {
  Use();
  if (!m_timer) m_timer.emplace();
  m_timer->Begin(level);
}

void Window::WaitForLastFrame() {
  if (m_presenter) m_presenter->Wait();
}

void Window::LimitFrameRate(int framesPerSecond) {
  using std::chrono::steady_clock;
  if (framesPerSecond > 0) {
    m_frameDue = std::max(m_frameDue + std::chrono::nanoseconds(1'000'000'000 / framesPerSecond), steady_clock::now());
    std::this_thread::sleep_until(m_frameDue);
  }
  m_frameStart = steady_clock::now();
}

float Window::FrameMilliseconds() const {
  return std::chrono::duration<float, std::milli>(std::chrono::steady_clock::now() - m_frameStart).count();
}

}  // namespace rt
