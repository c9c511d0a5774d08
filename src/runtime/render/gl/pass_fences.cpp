#include "runtime/render/gl/pass_fences.h"

#include <epoxy/gl.h>

namespace rt::gl {

void PassFences::BeginPass(unsigned framebuffer) {
  if (framebuffer == m_framebuffer) return;
  EndPass();
  m_framebuffer = framebuffer;
}

void PassFences::EndPass() {
  m_framebuffer = 0;
  auto makeFence = [] { return glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0); };
  m_passes.push_back({.kept = makeFence(), .asked = makeFence()});
  while (m_passes.size() > 1 && glClientWaitSync(m_passes[1].asked, 0, 0) != GL_TIMEOUT_EXPIRED) {
    glDeleteSync(m_passes[0].kept);
    glDeleteSync(m_passes[0].asked);
    m_passes.pop_front();
  }
}

}  // namespace rt::gl
