#pragma once

#include "input/touch/touch.h"

namespace vald::ui {

// Collects the touches of a frame. Ignores events of a finger that isn't down.
class TouchProcessor {
 public:
  TouchProcessor() { m_touches.reserve(64); }

  // call it for each event of a provider
  void ProcessTouch(int fingerId, Touch::Phase phase, rt::Vec2 position, float deltaTime);
  int touchCount() const { return int(m_touches.size()); }
  std::vector<Touch> touches() const { return m_touches; }
  void ClearTouches() { m_touches.clear(); }  // fingers that are down still count as down

 private:
  std::array<Touch::Phase, Touch::MAX_ID> m_touchStates{};  // the last phase of each finger
  std::vector<Touch> m_touches;
};

}  // namespace vald::ui
