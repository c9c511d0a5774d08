/*
 * Turns toggle changes into configurable actions: ToggleEvents chooses by whether the toggle is
 * on, ToggleTransmitionEvents by the state it enters, after the base class has handled it.
 */
#include "engine/ui/toggle_events.h"

RT_DESCRIBE(ToggleEvents) {
  RT_EDITOR(_OnEvents, _OffEvents);
  RT_CALL(OnToggle);
}

RT_DESCRIBE(vald::engine::ui::ToggleTransmitionEvents) {
  RT_EDITOR(_OnEnabled, _OnDisabled);
}

void ToggleEvents::OnToggle(rt::Ref<rt::Toggle> toggle) {
  (toggle->on() ? _OnEvents : _OffEvents).Invoke();
}

void vald::engine::ui::ToggleTransmitionEvents::OnStateChanged(State state) {
  Toggle::OnStateChanged(state);
  if (state == State::Disabled) _OnDisabled.Invoke();
  if (state == State::Normal) _OnEnabled.Invoke();
}
