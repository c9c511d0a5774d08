#include "input/touch/touch_processor.h"

namespace vald::ui {

void TouchProcessor::ProcessTouch(int fingerId, Touch::Phase phase, rt::Vec2 position, float deltaTime) {
  using enum Touch::Phase;
  const Touch touch{fingerId, position, deltaTime, phase};
  if (!touch.valid()) return;
  Touch::Phase& last = m_touchStates[std::size_t(fingerId)];
  if (phase != Begin && last != Begin && last != Move) return;
  last = phase;
  m_touches.push_back(touch);
}

}  // namespace vald::ui
