#pragma once

#include <chrono>

#include "runtime/render/gl/frame_timer.h"
#include "runtime/render/gl/pass_fences.h"
#include "runtime/render/graphics.h"

struct SDL_Window;
union SDL_Event;

namespace rt {

class Presenter;

// The window on the screen, or an invisible one, with its OpenGL context.
class Window {
 public:
  // Renders on the processor if the graphics card can't. Null, with the reason, where there is no screen or no driver.
  static std::shared_ptr<Window> Open(const Display& display, std::string& reason);
  ~Window();
  Window(const Window&) = delete;
  Window& operator=(const Window&) = delete;

  void ApplyDisplay(const Display& display);
  Graphics::Size size() const;
  Graphics::Place place() const;
  // Moves the window there, shifted so far that all of it is visible. Does nothing when the screen at that place is
  // gone.
  void MoveTo(int left, int top);
  std::vector<Graphics::Size> screenSizes() const;
  void SetIcon(const Texture& icon);

  // Closed: by its button. Terminated: by the system, at once. FocusLost, FocusGained: the keyboard went to another
  // window, or came back.
  enum class EventKind { None, Closed, Terminated, Minimised, Restored, Resized, FocusLost, FocusGained };
  EventKind Read(const SDL_Event& event) const;

  void Use();          // makes its OpenGL context current
  void BeginToDraw();  // Use(), and keeps the presenter's thread off the driver until Show()
  void Show(unsigned framebuffer, unsigned texture, unsigned program, Graphics::Size picture);

  // For a software renderer, which would crash otherwise: see gl::PassFences.
  void KeepFences() { m_fences.emplace(); }
  void BeginPass(unsigned framebuffer) {
    if (m_fences) m_fences->BeginPass(framebuffer);
  }
  void EndPass() {
    if (m_fences) m_fences->EndPass();
  }

  // From now on shows frames on a thread of its own. Call WaitForLastFrame before drawing into a frame that was
  // shown.
  void ShowInBackground();
  void WaitForLastFrame();                   // until it is on the screen
  void LimitFrameRate(int framesPerSecond);  // waits until the next frame is due
  float FrameMilliseconds() const;           // since LimitFrameRate last returned
  // Times the graphics card from now until Show. Only for windows that don't show frames in the background.
  void BeginToTime(const SceneQuality::Level& level);
  std::optional<gl::FrameTimer::Time> NextFrameTime() { return m_timer ? m_timer->Next() : std::nullopt; }

  // The driver keeps its shader compiler in memory, some megabytes. It is released after 60 frames without a new
  // program.
  void KeepCompiler() { m_framesUntilCompilerRelease = 60; }
  void ReleaseCompiler();

 private:
  Window() = default;
  static std::shared_ptr<Window> TryToOpen(const Display& display, std::string& reason);
  void CoverScreen();
  void SetSize(Graphics::Size wanted);
  SDL_Window* m_window = nullptr;
  SDL_Window* m_hiddenWindow = nullptr;  // for the game's OpenGL context, while the presenter uses m_window
  void* m_context = nullptr;
  std::unique_ptr<Presenter> m_presenter;
  std::optional<gl::FrameTimer> m_timer;
  std::optional<gl::PassFences> m_fences;
  int m_framesUntilCompilerRelease = 0;  // frames until the shader compiler is released; 0: it isn't in memory
  std::chrono::steady_clock::time_point m_frameDue, m_frameStart;
};

}  // namespace rt
