#include "runtime/ui/controls/pointer_calls.h"

RT_DESCRIBE(rt::PointerCalls) {
  type.editor("_OnEnter", &PointerCalls::_OnEnter)
      .editor("_OnExit", &PointerCalls::_OnExit)
      .editor("_OnDown", &PointerCalls::_OnDown)
      .editor("_OnUp", &PointerCalls::_OnUp)
      .editor("_OnSelect", &PointerCalls::_OnSelect)
      .editor("_OnDeselect", &PointerCalls::_OnDeselect);
}
