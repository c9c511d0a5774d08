#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>

#include "runtime/render/graphics.h"

struct SDL_Window;

namespace rt {

// Shows finished frames in the window, on a thread of its own. A software renderer is still filling pixels when a frame
// is handed over, and the window has to wait for the last one; meanwhile the game draws the next frame.
//
// The driver isn't safe for two threads: when it swaps the window's buffers, it reads lists that a thread that draws is
// just changing, and crashes on a half-written entry. So only one of the two threads uses it at a time.
class Presenter {
 public:
  // Shares the textures of the current OpenGL context; after success no context is current any more. Null where the
  // driver can't share them.
  static std::unique_ptr<Presenter> Make(SDL_Window* window);
  ~Presenter();
  Presenter(const Presenter&) = delete;

  struct Picture {
    unsigned texture = 0, program = 0;  // the program draws the texture over the whole window
    Graphics::Size size, window;
  };
  // Returns once the previous frame is on the screen. Leave this frame's texture unchanged until the next call, or
  // Wait, has returned.
  void Show(const Picture& picture);
  void Wait();
  void
  ReserveDriver();  // reserves the driver for the game's thread until Show; Wait lets the presenter use it meanwhile

 private:
  Presenter(SDL_Window* window, void* context);
  void Run();
  void Draw(const Picture& picture);
  template <class Work>
  void WithDriver(Work&& work);

  SDL_Window* m_window;
  void* m_context;
  std::mutex m_mutex;
  std::condition_variable m_changed;
  std::optional<Picture> m_next;  // the frame to show; empty once it is on the screen
  // m_gameDraws, m_presenterDraws: which thread uses the driver
  bool m_stopping = false, m_gameDraws = false, m_presenterDraws = false;
  unsigned m_nearestSampler = 0;  // a sampler that doesn't interpolate
  std::thread m_thread;
};

// Copies a framebuffer to the current window, scaled to fit, with its aspect ratio kept.
void BlitToWindow(unsigned framebuffer, Graphics::Size picture, Graphics::Size window);

}  // namespace rt
