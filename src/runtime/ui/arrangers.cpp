#include "runtime/ui/arrangers.h"

RT_DESCRIBE(rt::Stack) {
  type.editor("_Direction", &Stack::_Direction)
      .editor("_Gap", &Stack::_Gap)
      .editor("_Pad", &Stack::_Pad)
      .editor("_Align", &Stack::_Align);
}

RT_DESCRIBE(rt::Grid) {
  type.editor("_Columns", &Grid::_Columns)
      .editor("_Cell", &Grid::_Cell)
      .editor("_Gap", &Grid::_Gap)
      .editor("_Pad", &Grid::_Pad);
}
