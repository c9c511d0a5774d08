#include "runtime/render/gl/presenter.h"

#include <SDL2/SDL.h>
#include <epoxy/gl.h>

#include "runtime/render/gl/pass_fences.h"

namespace rt {

namespace {

struct Place {
  int x, y, width, height;
};

// The part of the window that the picture covers with its aspect ratio kept. Paints the borders that remain black.
Place FitPicture(Graphics::Size picture, Graphics::Size window) {
  int width = std::min(window.width, window.height * picture.width / picture.height);
  int height = std::min(window.height, window.width * picture.height / picture.width);
  int x = (window.width - width) / 2, y = (window.height - height) / 2;
  glBindFramebuffer(GL_FRAMEBUFFER, 0);
  if (x > 0 || y > 0) {
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
  }
  return {x, y, width, height};
}

}  // namespace

void BlitToWindow(unsigned framebuffer, Graphics::Size picture, Graphics::Size window) {
  auto [x, y, width, height] = FitPicture(picture, window);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
  glBlitFramebuffer(0, 0, picture.width, picture.height, x, y, x + width, y + height, GL_COLOR_BUFFER_BIT,
                    height == picture.height ? GL_NEAREST : GL_LINEAR);
}

std::unique_ptr<Presenter> Presenter::Make(SDL_Window* window) {
  SDL_GL_SetAttribute(SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 1);
  void* context = SDL_GL_CreateContext(window);
  SDL_GL_SetAttribute(SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 0);
  if (!context) return nullptr;
  SDL_GL_MakeCurrent(window, nullptr);
  return std::unique_ptr<Presenter>(new Presenter(window, context));
}

Presenter::Presenter(SDL_Window* window, void* context)
    : m_window(window), m_context(context), m_thread([this] { Run(); }) {}

Presenter::~Presenter() {
  {
    std::lock_guard lock(m_mutex);
    m_stopping = true;
    m_gameDraws = false;
  }
  m_changed.notify_all();
  m_thread.join();
  SDL_GL_DeleteContext(m_context);
}

void Presenter::ReserveDriver() {
  std::unique_lock lock(m_mutex);
  m_changed.wait(lock, [&] { return !m_presenterDraws; });
  m_gameDraws = true;
}

void Presenter::Wait() {
  std::unique_lock lock(m_mutex);
  if (!m_next) return;
  if (m_gameDraws) glFlush();  // what was drawn so far is filled during the wait
  const bool draws = std::exchange(m_gameDraws, false);
  m_changed.notify_all();
  m_changed.wait(lock, [&] { return !m_next; });
  m_gameDraws = draws;
}

void Presenter::Show(const Picture& picture) {
  glFlush();  // otherwise the presenter's thread could show an older state of the texture
  Wait();
  {
    std::lock_guard lock(m_mutex);
    m_next = picture;
    m_gameDraws = false;
  }
  m_changed.notify_all();
}

template <class Work>
void Presenter::WithDriver(Work&& work) {
  std::unique_lock lock(m_mutex);
  m_changed.wait(lock, [&] { return !m_gameDraws; });
  m_presenterDraws = true;
  lock.unlock();
  work();
  lock.lock();
  m_presenterDraws = false;
  lock.unlock();
  m_changed.notify_all();
}

// Draws the texture instead of copying it: for copies the driver would keep another megabyte.
void Presenter::Draw(const Picture& picture) {
  auto [x, y, width, height] = FitPicture(picture.size, picture.window);
  glViewport(x, y, width, height);
  glUseProgram(picture.program);
  glBindTexture(GL_TEXTURE_2D, picture.texture);
  // at full size nothing needs to be interpolated, which halves the time
  glBindSampler(0, height == picture.size.height ? m_nearestSampler : 0);
  glDrawArrays(GL_TRIANGLES, 0, 6);
}

void Presenter::Run() {
  GLsync filled = nullptr;
  gl::PassFences fences;
  WithDriver([&] {
    SDL_GL_MakeCurrent(m_window, m_context);
    GLuint emptyVertexArray = 0;
    glGenVertexArrays(1, &emptyVertexArray);
    glBindVertexArray(emptyVertexArray);
    glGenSamplers(1, &m_nearestSampler);
    for (GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
      glSamplerParameteri(m_nearestSampler, filter, GL_NEAREST);
  });
  for (;;) {
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [&] { return m_next || m_stopping; });
    if (m_stopping) break;
    const Picture picture = *m_next;
    lock.unlock();

    WithDriver([&] {
      Draw(picture);
      fences.EndPass();
      filled = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
      glFlush();
    });
    constexpr GLuint64 kTimeoutNanoseconds = 1'000'000'000;
    glClientWaitSync(filled, 0,
                     kTimeoutNanoseconds);  // waiting for the pixels takes longest, and the game draws meanwhile
    WithDriver([&] {
      glDeleteSync(filled);
      SDL_GL_SwapWindow(m_window);
    });

    lock.lock();
    m_next.reset();
    lock.unlock();
    m_changed.notify_all();
  }
  SDL_GL_MakeCurrent(m_window, nullptr);
}

}  // namespace rt
