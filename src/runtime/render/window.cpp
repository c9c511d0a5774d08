#include "runtime/render/window.h"

#include <SDL2/SDL.h>

namespace rt {

std::shared_ptr<Window> Window::Open(const Display& display, std::string& reason) {
  if (display.offscreen) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  std::shared_ptr<Window> window(new Window);
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) {
    reason = SDL_GetError();
    return nullptr;
  }
  window->m_video = true;
  // Where no screen is found, one that nobody sees is offered; it is taken only on demand.
  std::string driver = SDL_GetCurrentVideoDriver();
  if (!display.offscreen && (driver == "offscreen" || driver == "dummy")) {
    reason = "no screen";
    return nullptr;
  }
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
  window->m_window = SDL_CreateWindow(display.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED,
                                      display.width, display.height, SDL_WINDOW_OPENGL | SDL_WINDOW_ALLOW_HIGHDPI);
  if (window->m_window) window->m_context = SDL_GL_CreateContext(window->m_window);
  if (!window->m_context) {
    reason = SDL_GetError();
    return nullptr;
  }
  window->Use();
  return window;
}

Window::~Window() {
  if (m_context) SDL_GL_DeleteContext(m_context);
  if (m_window) SDL_DestroyWindow(m_window);
  if (m_video) SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void Window::Change(const Display& display) {
  SDL_SetWindowTitle(m_window, display.title.c_str());
  SDL_SetWindowSize(m_window, display.width, display.height);
  SDL_SetWindowFullscreen(m_window, display.fullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
  Use();
  SDL_GL_SetSwapInterval(display.vsync ? 1 : 0);
}

void Window::Use() {
  if (SDL_GL_GetCurrentContext() != m_context) SDL_GL_MakeCurrent(m_window, m_context);
}

void Window::Show() { SDL_GL_SwapWindow(m_window); }

Graphics::Size Window::size() const {
  Graphics::Size size{};
  SDL_GL_GetDrawableSize(m_window, &size.width, &size.height);
  return size;
}

std::vector<Graphics::Size> Graphics::screenSizes() {
  std::vector<Size> sizes;
  if (!drawer()) return sizes;
  SDL_DisplayMode mode;
  for (int i = 0; i < SDL_GetNumDisplayModes(0); ++i)
    if (SDL_GetDisplayMode(0, i, &mode) == 0) sizes.push_back({mode.w, mode.h});
  std::sort(sizes.begin(), sizes.end(), [](Size a, Size b) { return std::tie(a.width, a.height) < std::tie(b.width, b.height); });
  sizes.erase(std::unique(sizes.begin(), sizes.end()), sizes.end());
  return sizes;
}

}  // namespace rt
