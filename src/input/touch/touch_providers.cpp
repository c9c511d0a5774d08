#include "input/touch/touch_providers.h"

#include "engine/platform.h"
#include "runtime/input/devices.h"

RT_DESCRIBE(vald::ui::LocalTouchProvider) {}

namespace vald::ui {

int LocalTouchProvider::GetTouchID(const rt::PointerEvent& eventData) {
  return eventData.id == rt::PointerEvent::kMouseID && engine::Platform::desktop() ? 0 : eventData.id;
}

void LocalTouchProvider::Process(const rt::PointerEvent& eventData, Touch::Phase phase) const {
  OnTouchEvent(GetTouchID(eventData), phase, eventData.position, 0);
}

void LocalTouchProvider::OnBeginDrag(const rt::PointerEvent& event) {
  if (isRunning()) Process(event, Touch::Phase::Begin);
}

static Touch::Phase ToPhase(rt::Finger::Phase phase) {
  switch (phase) {
    case rt::Finger::Phase::Began: return Touch::Phase::Begin;
    case rt::Finger::Phase::Moved: return Touch::Phase::Move;
    case rt::Finger::Phase::Ended: return Touch::Phase::End;
    case rt::Finger::Phase::Cancelled: return Touch::Phase::Abort;
    default: return Touch::Phase::None;
  }
}

void GlobalTouchProvider::ProcessTouches() const {
  for (const rt::Finger& finger : rt::Devices::current().fingers())
    OnTouchEvent(finger.id, ToPhase(finger.phase), finger.position, finger.deltaTime);
}

}  // namespace vald::ui
