#include "runtime/ui/font.h"

RT_DESCRIBE(rt::Font) {
  RT_EDITOR(families, weight, features);
}

RT_DESCRIBE(rt::TextStyle) {
  RT_EDITOR(font, size, color, outline, outlineColor);
}
