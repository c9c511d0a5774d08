#pragma once

#include <cstdint>

namespace rt {

using LayerMask = std::uint32_t;  // bit n stands for layer n
constexpr LayerMask kAllLayers = ~0u;

// The collision matrix: which layers collide, and meet each other's triggers. It's read from "collisions" in
// "layers.json"; without that entry, all layers do.
class LayerTable {
 public:
  static LayerMask CollisionMask(int layer);  // none for a number outside 0 to 31
  static bool CanCollide(int a, int b) { return b >= 0 && b < 32 && (CollisionMask(a) >> b & 1); }
};

}  // namespace rt
