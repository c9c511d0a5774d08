#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/actions.h"
#include "runtime/ui/controls/control.h"
#include "runtime/ui/press_series.h"

namespace rt {

class Button : public Control, public IClickHandler, public ISubmitHandler {
  RT_CLASS(Button, Control)
 public:
  Actions _OnClick;
  Signal<> onClick;
  bool ignoresSecondPress = false;  // of a double press: it would undo the first, or pay again

  void Click();  // runs _OnClick and onClick, also while it is disabled

  void OnPointerClick(const PointerEvent&) override { OnSubmit(); }
  void OnSubmit() override;

 private:
  PressSeries m_presses;
};

}  // namespace rt
