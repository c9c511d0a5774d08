#pragma once

#include "runtime/ui/pointer.h"
#include "runtime/ui/widget.h"

namespace rt {

class Button;

// For a page with only one way to go on: a click anywhere on this element, except on a control, presses the button.
class ClickArea : public Widget, public IClickHandler {
  RT_CLASS(ClickArea, Widget)
 public:
  Ref<Button> _Button;

  void OnPointerClick(const PointerEvent& event) override;
};

}  // namespace rt
