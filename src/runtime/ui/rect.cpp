#include "runtime/ui/rect.h"

namespace rt {

RT_DESCRIBE(rt::Rect) {
  type.editor("_Width", &Rect::_Width)
      .editor("_Height", &Rect::_Height)
      .editor("_Min", &Rect::_Min)
      .editor("_Max", &Rect::_Max)
      .editor("_Place", &Rect::_Place)
      .editor("_Margin", &Rect::_Margin);
}

}  // namespace rt
