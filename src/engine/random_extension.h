#pragma once

#include "foundation/random.h"
#include "runtime/core/math.h"

namespace vald::engine {

// Random directions of length 1, or zero. They are drawn from a square or a cube, so diagonals are more frequent.
class RandomExtension {
 public:
  static rt::Vec2 NextDir2(math::Random& random) {
    return rt::Vec2{random.nextFloatSym(), random.nextFloatSym()}.Normalized();
  }
  static rt::Vec3 NextDir3(math::Random& random) {
    return rt::Vec3{random.nextFloatSym(), random.nextFloatSym(), random.nextFloatSym()}.Normalized();
  }
};

}  // namespace vald::engine
