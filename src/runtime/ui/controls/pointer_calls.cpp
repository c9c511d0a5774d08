/*
 * Describes the actions that pointer and selection events run.
 */
#include "runtime/ui/controls/pointer_calls.h"

RT_DESCRIBE(rt::PointerCalls) {
  RT_EDITOR(_OnEnter, _OnExit, _OnDown, _OnUp, _OnSelect, _OnDeselect);
}
