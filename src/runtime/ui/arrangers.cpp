/*
 * Describes the editor fields of the Stack and Grid layout containers.
 */
#include "runtime/ui/arrangers.h"

RT_DESCRIBE(rt::Stack) {
  RT_EDITOR(_Direction, _Gap, _Pad, _Align);
}

RT_DESCRIBE(rt::Grid) {
  RT_EDITOR(_Columns, _Cell, _Gap, _Pad);
}
