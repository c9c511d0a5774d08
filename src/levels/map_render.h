#pragma once

#include "runtime/core/math.h"

namespace rt {
class Texture;
}

namespace rpg {

// Renders the background of a location's map: the layer MapRender, seen from above.
class MapRender {
 public:
  // The longer side of the box fills the texture; the strips beside the shorter side keep their pixels. Null if it
  // can't render.
  static rt::Texture* Render(rt::Texture& texture, const rt::Bounds& box);
};

}  // namespace rpg
