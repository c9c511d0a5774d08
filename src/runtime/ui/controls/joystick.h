#pragma once

#include "runtime/core/signal.h"
#include "runtime/ui/pointer.h"
#include "runtime/ui/widget.h"

namespace rt {

// A stick on the screen, for the first finger or the mouse that is put on it.
class Joystick : public Widget, public IPressHandler, public IDragHandler {
  RT_CLASS(Joystick, Widget)
 public:
  Ref<Rect> _Knob;  // a free child
  float _DeadZone = 0.15f;
  Signal<Vec2> onChange;  // zero when it is let go or hidden

  Vec2 value() const { return m_value; }  // no longer than 1; y is up
  bool isDragged() const { return m_pointer.has_value(); }
  void ManualUpdate(float dt);  // lets the knob spring back

  void OnPointerDown(const PointerEvent& event) override;
  void OnDrag(const PointerEvent& event) override;
  void OnPointerUp(const PointerEvent& event) override;
  void OnDisable() override { Release(); }

 private:
  void Release();
  void SetValue(Vec2 value);

  std::optional<int> m_pointer;
  Vec2 m_value;
};

}  // namespace rt
