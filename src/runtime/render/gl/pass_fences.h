#pragma once

#include <deque>

struct __GLsync;

namespace rt::gl {

// Prevents crashes in Mesa's software renderer, which has a fence for each pass. It frees the fence as soon as the last
// of its threads has signalled it, although that thread still has to unlock it. On a busy computer, the thread does so
// too late, and writes into freed memory. This class keeps each fence until a later pass is filled: by then, all
// threads have left the earlier fence. It can't keep those of glGenerateMipmap, which runs when a texture is first
// drawn.
class PassFences {
 public:
  // Call it before you bind a framebuffer. Ends the last pass, unless that fills the same one: the interface binds the
  // screen for each of its parts, and a pass for each would take time.
  void BeginPass(unsigned framebuffer);
  void EndPass();  // call it after a pass, before the next one or a flush

 private:
  struct Pass {
    // Both refer to the pass's fence. `asked` says whether the pass is filled, but then releases the fence.
    __GLsync *kept, *asked;
  };
  std::deque<Pass> m_passes;
  unsigned m_framebuffer = 0;  // which the current pass fills; 0 after EndPass
};

}  // namespace rt::gl
