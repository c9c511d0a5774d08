#pragma once

#include "runtime/core/type.h"

namespace rt {

// A number that depends on another: straight lines from key to key, and level before the first and behind the last.
// In content: {"keys": [[1, 0.5], [10, 1]]}
struct Curve {
  RT_STRUCT(Curve)
  std::vector<Vec2> keys;  // by x

  float Evaluate(float x) const;  // 0 without keys
};

}  // namespace rt
