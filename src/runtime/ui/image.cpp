#include "runtime/ui/image.h"

RT_DESCRIBE(rt::Image) {
  type.editor("_Sprite", &Image::_Sprite).editor("_Color", &Image::_Color);
}
