#pragma once

#include "runtime/core/math.h"

namespace rt {
class Texture;
}

namespace rpg {

// The picture behind the map of a location: what lies on the layer MapRender, from above.
class MapRender {
 public:
  // The longer side of the box fills the texture; beside the shorter one it keeps what it had. None when it can't draw.
  static rt::Texture* Render(rt::Texture& texture, const rt::Bounds& box);
};

}  // namespace rpg
