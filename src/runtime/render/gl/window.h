#pragma once

#include <chrono>

#include "runtime/render/graphics.h"

struct SDL_Window;
union SDL_Event;

namespace rt {

class Presenter;

// The window on the screen, or one that nobody sees, with what OpenGL needs to draw in it.
class Window {
 public:
  // Null, with the reason, where there is no screen or no driver.
  static std::shared_ptr<Window> Open(const Display& display, std::string& reason);
  ~Window();
  Window(const Window&) = delete;
  Window& operator=(const Window&) = delete;

  void Change(const Display& display);
  Graphics::Size size() const;
  Graphics::Place place() const;
  void MoveTo(int left, int top);  // or near it, where all of it is seen; not to a screen that is gone
  std::vector<Graphics::Size> screenSizes() const;
  void SetIcon(const Texture& icon);

  // Closed by its button; ended by the system, at once; left for another window.
  enum class News { None, Closed, Ended, Minimised, Restored, Resized, Left, Returned };
  News Read(const SDL_Event& event) const;

  void Use();          // OpenGL's calls are for this window
  void BeginToDraw();  // the same; until the picture is shown, only this thread draws
  void Show(unsigned framebuffer, unsigned texture, unsigned program, Graphics::Size picture);
  // On a thread of its own: a picture then stays as it is until the next one is shown.
  void ShowInBackground();
  void WaitForLastPicture();         // until it is on the screen
  void Pace(int framesPerSecond);    // waits until the next frame is due
  float MillisecondsAtWork() const;  // since it has waited

  // The driver keeps its compiler ready, which is some megabytes. After a while without a new program it is sent home.
  void CompilerWasUsed() { m_picturesToCompiler = 60; }
  void ReleaseCompiler();

 private:
  Window() = default;
  void CoverScreen();
  void SetSize(Graphics::Size wanted);
  SDL_Window* m_window = nullptr;
  SDL_Window* m_unseen = nullptr;  // to draw with, while the presenter has the other one
  void* m_context = nullptr;
  std::unique_ptr<Presenter> m_presenter;
  int m_picturesToCompiler = 0;  // until its end; 0: it isn't there
  std::chrono::steady_clock::time_point m_due, m_began;
};

}  // namespace rt
