/*
 * Turns the drags of one pointer into a value and moves the knob along. The first press claims the
 * stick, and other pointers are ignored until Release gives it up. Release only resets the value;
 * the knob returns through ManualUpdate.
 */
#include "runtime/ui/controls/joystick.h"

#include "runtime/scene/scene_object.h"
#include "runtime/ui/rect.h"

namespace rt {

RT_DESCRIBE(rt::Joystick) {
  RT_EDITOR(_Knob, _DeadZone);
}

void Joystick::OnPointerDown(const PointerEvent& event) {
  if (!m_pointer) m_pointer = event.id;
  OnDrag(event);
}

void Joystick::OnDrag(const PointerEvent& event) {
  std::optional<Vec2> at = rect().FromScreen(event.position);
  float reach = (rect().size().x - (_Knob ? _Knob->size().x : 0)) / 2;
  if (m_pointer != event.id || !at || reach <= 0) return;
  // Proportional within reach and capped beyond it: with a reach of 50, a distance of 25 gives 0.5
  // and 200 gives 1.
  Vec2 push = *at * (1 / std::max(at->Length(), reach));
  if (_Knob) _Knob->transform().SetLocalPosition({push.x * reach, push.y * reach, 0});
  // In the dead zone the knob still follows; only the value stays zero.
  SetValue(push.Length() < _DeadZone ? Vec2{} : push);
}

void Joystick::OnPointerUp(const PointerEvent& event) {
  if (m_pointer == event.id) Release();
}

void Joystick::Release() {
  m_pointer.reset();
  SetValue({});
}

void Joystick::SetValue(Vec2 value) {
  if (std::exchange(m_value, value) != value) onChange(value);
}

void Joystick::ManualUpdate(float dt) {
  constexpr float kReturnSpeed = 25;  // share of the remaining distance, per second
  if (isDragged() || !_Knob) return;
  Transform& knob = _Knob->transform();
  // From a dt of 0.04 on, the factor is 0 and the knob lands in the middle instead of
  // overshooting.
  knob.SetLocalPosition(knob.localPosition() * std::max(1 - kReturnSpeed * dt, 0.0f));
}

}  // namespace rt
