#include "runtime/ui/font.h"

RT_DESCRIBE(rt::Font) {
  type.editor("families", &Font::families).editor("weight", &Font::weight).editor("features", &Font::features);
}

RT_DESCRIBE(rt::TextStyle) {
  type.editor("font", &TextStyle::font)
      .editor("size", &TextStyle::size)
      .editor("color", &TextStyle::color)
      .editor("outline", &TextStyle::outline)
      .editor("outlineColor", &TextStyle::outlineColor);
}
