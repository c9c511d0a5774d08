#pragma once

#include "input/touch/touch.h"
#include "runtime/core/signal.h"
#include "runtime/scene/component.h"
#include "runtime/ui/pointer.h"

namespace vald::ui {

// Finger id, phase, position and delta time.
using TouchEvent = rt::Signal<int, Touch::Phase, rt::Vec2, float>;
using ProcessTouchDelegate = TouchEvent::Handler;

// Reports the touches on this object's rectangle, unless a button or a window above it takes them.
class LocalTouchProvider : public rt::Component, public rt::IPressHandler, public rt::IDragHandler {
  RT_CLASS(LocalTouchProvider, rt::Component)
 public:
  TouchEvent OnTouchEvent;

  static int GetTouchID(const rt::PointerEvent& eventData);
  void Process(const rt::PointerEvent& eventData, Touch::Phase phase) const;

  void OnPointerDown(const rt::PointerEvent& event) override { Process(event, Touch::Phase::Begin); }
  void OnPointerUp(const rt::PointerEvent& event) override { Process(event, Touch::Phase::End); }
  void OnBeginDrag(const rt::PointerEvent& event) override;
  void OnDrag(const rt::PointerEvent& event) override { Process(event, Touch::Phase::Move); }
  void OnEndDrag(const rt::PointerEvent& event) override { Process(event, Touch::Phase::End); }
};

// Reports all touches on the screen.
class GlobalTouchProvider {
 public:
  TouchEvent OnTouchEvent;
  void ProcessTouches() const;  // reports the touches of this frame
};

}  // namespace vald::ui
