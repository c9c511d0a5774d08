#pragma once

#include "runtime/core/math.h"

namespace vald::engine {

class UIHelper {
 public:
  static rt::Color SetAlpha(rt::Color c, float a) { return {c.r, c.g, c.b, a}; }
};

}  // namespace vald::engine
