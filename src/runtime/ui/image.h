#pragma once

#include "runtime/render/texture.h"
#include "runtime/ui/skin.h"
#include "runtime/ui/widget.h"

namespace rt {

class Material;

// Shows the first that it has of sprite, texture and skin; without any, a plain rectangle. It has no size of its own.
class Image : public Widget {
  RT_CLASS(Image, Widget)
 public:
  // The direction in which the image grows; round: clockwise from the top.
  enum class Fill { Right, Left, Up, Down, Round };
  RT_NESTED_ENUM(Fill, Right, Left, Up, Down, Round)

  Ref<Sprite> _Sprite;
  Ref<Texture> _Texture;
  Ref<Skin> _Skin;
  Ref<Material> _Material;
  Color _Color{1, 1, 1, 1};
  Fill _Fill = Fill::Right;
  float _Amount = 1;  // how much of the image shows, 0 to 1
  bool _KeepAspect = false;
  bool _Icon = false;  // draws nothing while there is no picture; textures made of marks get an outline
  bool _TakesPointer = true;
};

}  // namespace rt
