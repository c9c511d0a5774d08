#pragma once

#include "runtime/ui/controls/toggle.h"

// Runs actions when a toggle is switched on or off. The toggle must call it:
//   "_OnChange": [{"target": ".", "method": "OnToggle", "argument": "."}]
class ToggleEvents : public rt::Component {
  RT_CLASS(ToggleEvents, rt::Component)
 public:
  rt::Actions _OnEvents, _OffEvents;

  void OnToggle(rt::Ref<rt::Toggle> toggle);
};

namespace vald::engine::ui {

// A toggle that runs actions when it becomes disabled, and whenever it returns to its normal look.
class ToggleTransmitionEvents : public rt::Toggle {
  RT_CLASS(ToggleTransmitionEvents, rt::Toggle)
 public:
  rt::Actions _OnEnabled, _OnDisabled;

  void OnStateChanged(State state) override;
};

}  // namespace vald::engine::ui
