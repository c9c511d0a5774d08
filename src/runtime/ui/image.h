#pragma once

#include "runtime/render/texture.h"
#include "runtime/scene/component.h"

namespace rt {

// What a picture of the interface shows. Laying it out and drawing it is the business of a canvas; there is none yet.
class Image : public Component {
  RT_CLASS(Image, Component)
 public:
  Ref<Sprite> _Sprite;
  Color _Color{1, 1, 1, 1};
};

}  // namespace rt
