#pragma once

#include "runtime/core/type.h"

namespace rt {

// A piecewise linear function: straight lines from key to key, constant before the first and after the last.
// In content: {"keys": [[1, 0.5], [10, 1]]}
struct Curve {
  RT_STRUCT(Curve)
  std::vector<Vec2> keys;  // sorted by x

  float Evaluate(float x) const;  // 0 without keys
};

}  // namespace rt
