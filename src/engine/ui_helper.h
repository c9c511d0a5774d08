#pragma once

#include "runtime/ui/image.h"

namespace vald::engine {

class UIHelper {
 public:
  static rt::Color SetAlpha(rt::Color c, float a) { return {c.r, c.g, c.b, a}; }

  // Without a sprite the image becomes transparent, instead of a plain rectangle.
  static void SetSprite(const rt::Ref<rt::Image>& image, const rt::Ref<rt::Sprite>& sprite) {
    if (!image) return;
    image->_Sprite = sprite;
    image->_Color.a = sprite ? 1 : 0;
  }
};

}  // namespace vald::engine
