#pragma once

#include <memory>
#include <string>

#include "runtime/render/graphics.h"

struct SDL_Window;

namespace rt {

// The window on the screen, or one that nobody sees, with what OpenGL needs to draw in it.
class Window {
 public:
  // Null, with the reason, where there is no screen or no driver.
  static std::shared_ptr<Window> Open(const Display& display, std::string& reason);
  ~Window();
  Window(const Window&) = delete;
  Window& operator=(const Window&) = delete;

  void Change(const Display& display);
  void Use();   // what is drawn from now on is drawn here
  void Show();  // what was drawn
  Graphics::Size size() const;  // in pixels

 private:
  Window() = default;
  SDL_Window* m_window = nullptr;
  void* m_context = nullptr;
  bool m_video = false;  // the library's screen part was started for it
};

}  // namespace rt
