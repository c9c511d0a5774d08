#pragma once

#include "runtime/scene/actions.h"
#include "runtime/ui/pointer.h"
#include "runtime/ui/widget.h"

namespace rt {

// Lets interface files bind actions to pointer and selection events: for a button that works while it is held, or a row
// that explains itself.
class PointerCalls : public Widget, public IHoverHandler, public IPressHandler, public ISelectHandler {
  RT_CLASS(PointerCalls, Widget)
 public:
  Actions _OnEnter, _OnExit, _OnDown, _OnUp, _OnSelect, _OnDeselect;

  void OnPointerEnter(const PointerEvent&) override { _OnEnter.Invoke(); }
  void OnPointerExit(const PointerEvent&) override { _OnExit.Invoke(); }
  void OnPointerDown(const PointerEvent&) override { _OnDown.Invoke(); }
  void OnPointerUp(const PointerEvent&) override { _OnUp.Invoke(); }
  void OnSelect() override { _OnSelect.Invoke(); }
  void OnDeselect() override { _OnDeselect.Invoke(); }
};

}  // namespace rt
