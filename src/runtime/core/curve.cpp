/*
 * Evaluates a curve between the first key strictly beyond x and the key before it, so that the
 * divisor can't be 0.
 */
#include "runtime/core/curve.h"

RT_DESCRIBE(rt::Curve) {
  type.field("keys", &Curve::keys);
}

namespace rt {

float Curve::Evaluate(float x) const {
  if (keys.empty()) return 0;
  auto next = std::ranges::find_if(keys, [x](Vec2 key) { return key.x > x; });
  if (next == keys.begin()) return next->y;
  Vec2 last = next[-1];
  return next == keys.end() ? last.y : Lerp(last.y, next->y, (x - last.x) / (next->x - last.x));
}

}  // namespace rt
