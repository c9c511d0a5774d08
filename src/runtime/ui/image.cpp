#include "runtime/ui/image.h"

#include "runtime/render/material.h"

RT_DESCRIBE(rt::Image) {
  type.editor("_Sprite", &Image::_Sprite)
      .editor("_Texture", &Image::_Texture)
      .editor("_Skin", &Image::_Skin)
      .editor("_Material", &Image::_Material)
      .editor("_Color", &Image::_Color)
      .editor("_Fill", &Image::_Fill)
      .editor("_Amount", &Image::_Amount)
      .editor("_KeepAspect", &Image::_KeepAspect)
      .editor("_Icon", &Image::_Icon)
      .editor("_TakesPointer", &Image::_TakesPointer);
}
