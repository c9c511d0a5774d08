#include "engine/ui/toggle_events.h"

RT_DESCRIBE(ToggleEvents) {
  type.editor("_OnEvents", &ToggleEvents::_OnEvents)
      .editor("_OffEvents", &ToggleEvents::_OffEvents)
      .call("OnToggle", &ToggleEvents::OnToggle);
}

RT_DESCRIBE(vald::engine::ui::ToggleTransmitionEvents) {
  type.editor("_OnEnabled", &ToggleTransmitionEvents::_OnEnabled)
      .editor("_OnDisabled", &ToggleTransmitionEvents::_OnDisabled);
}

void ToggleEvents::OnToggle(rt::Ref<rt::Toggle> toggle) {
  (toggle->on() ? _OnEvents : _OffEvents).Invoke();
}

void vald::engine::ui::ToggleTransmitionEvents::OnStateChanged(State state) {
  Toggle::OnStateChanged(state);
  if (state == State::Disabled) _OnDisabled.Invoke();
  if (state == State::Normal) _OnEnabled.Invoke();
}
