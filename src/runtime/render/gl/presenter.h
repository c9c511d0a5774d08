#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>

#include "runtime/render/graphics.h"

struct SDL_Window;

namespace rt {

// Brings pictures to the window on a thread of its own. Without a graphics card a picture is still being filled when it
// is handed over, and the window waits for the last pixel; meanwhile the game goes on with the next picture.
//
// The driver itself isn't up to that: when a window is given its picture, it looks through the lists of what other
// threads are drawing just then, and falls over half an entry. So only one of the two is with the driver at a time.
class Presenter {
 public:
  // For pictures of the context that is in use. Another one is afterwards. Null where the driver can't share them.
  static std::unique_ptr<Presenter> Make(SDL_Window* window);
  ~Presenter();
  Presenter(const Presenter&) = delete;

  struct Picture {
    unsigned texture = 0, program = 0;  // it draws the texture over all
    Graphics::Size size, window;
  };
  // Returns once the picture before it is on the screen. This one must stay as it is until the next call, or Wait.
  void Show(const Picture& picture);
  void Wait();
  void KeepOff();  // the game draws, until it shows what it has drawn or waits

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
  std::optional<Picture> m_next;                                 // until it is on the screen
  bool m_ends = false, m_gameDraws = false, m_presents = false;  // who is with the driver
  unsigned m_exact = 0;                                          // a sampler
  std::thread m_thread;
};

// Over the whole window that is being drawn in, keeping the picture's shape.
void Stretch(unsigned framebuffer, Graphics::Size picture, Graphics::Size window);

}  // namespace rt
