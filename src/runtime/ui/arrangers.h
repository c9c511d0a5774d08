#pragma once

#include "runtime/ui/widget.h"

// Layout containers: they place the active children of their object, except those with a `_Place` of their own or being
// destroyed. While disabled, they leave the children where they are.

namespace rt {

class Stack : public Widget {
  RT_CLASS(Stack, Widget)
 public:
  enum class Direction { Row, Column };
  RT_NESTED_ENUM(Direction, Row, Column)

  Direction _Direction = Direction::Row;
  float _Gap = 0;
  Vec4 _Pad;  // left, bottom, right, top; one number is all four
  Spot _Align = Spot::Center;
};

// Row by row from the top left corner.
class Grid : public Widget {
  RT_CLASS(Grid, Widget)
 public:
  int _Columns = 1;
  Vec2 _Cell{96, 96};
  float _Gap = 0;
  Vec4 _Pad;
};

}  // namespace rt
