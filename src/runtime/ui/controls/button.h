#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/actions.h"
#include "runtime/ui/controls/control.h"

namespace rt {

class Button : public Control, public IClickHandler, public ISubmitHandler {
  RT_CLASS(Button, Control)
 public:
  Actions _OnClick;
  Signal<> onClick;

  void Click();  // runs _OnClick and onClick, also while it is disabled

  void OnPointerClick(const PointerEvent&) override { OnSubmit(); }
  void OnSubmit() override;
};

}  // namespace rt
