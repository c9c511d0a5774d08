/*
 * Describes the image's type and the fields that the editor shows.
 */
#include "runtime/ui/image.h"

#include "runtime/render/material.h"

RT_DESCRIBE(rt::Image) {
  RT_EDITOR(_Sprite, _Texture, _Skin, _Material, _Color, _Fill, _Amount, _KeepAspect, _Icon, _TakesPointer);
}
