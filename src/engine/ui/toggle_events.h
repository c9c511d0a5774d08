#pragma once

#include "runtime/ui/controls/toggle.h"

// Calls for a toggle that goes on or off: "_OnChange": [{"target": ".", "method": "OnToggle", "argument": "."}]
class ToggleEvents : public rt::Component {
  RT_CLASS(ToggleEvents, rt::Component)
 public:
  rt::Actions _OnEvents, _OffEvents;

  void OnToggle(rt::Ref<rt::Toggle> toggle);
};

namespace vald::engine::ui {

// A toggle with calls for when it turns grey, and for whenever it gets back its plain look.
class ToggleTransmitionEvents : public rt::Toggle {
  RT_CLASS(ToggleTransmitionEvents, rt::Toggle)
 public:
  rt::Actions _OnEnabled, _OnDisabled;

  void OnStateChanged(State state) override;
};

}  // namespace vald::engine::ui
