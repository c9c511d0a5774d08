#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/actions.h"
#include "runtime/ui/controls/control.h"

namespace rt {

class Toggle : public Control, public IClickHandler, public ISubmitHandler {
  RT_CLASS(Toggle, Control)
 public:
  Ref<SceneObject> _Mark, _Page;  // both are active while the toggle is on
  Actions _OnChange, _OnTurnedOn;
  Signal<bool> onChange;

  bool on() const { return _On; }
  void SetOn(bool on);  // a change runs the handlers at once

  void OnCreate() override { ShowValue(); }
  void OnPointerClick(const PointerEvent&) override { OnSubmit(); }
  void OnSubmit() override;

 private:
  void ShowValue();
  void NotifyChange();
  bool _On = false;
};

// Radio buttons: one of the toggles below it is always on, hidden or not. The one that goes off reports before the one
// that goes on. The only one that is on can't be turned off: it stays on, and reports that again.
class ToggleGroup : public Widget {
  RT_CLASS(ToggleGroup, Widget)
 public:
  bool _AllowNone = false;

  std::vector<Toggle*> toggles() const;  // without those of groups further down
  Toggle* current() const;
};

}  // namespace rt
