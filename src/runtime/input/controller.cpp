#include "runtime/input/controller.h"

#include "runtime/core/clock.h"
#include "runtime/input/element_names.h"

namespace rt {

void Element::Set(float value, bool isStick) {
  // While a worn stick is held, its contact breaks now and then for less than a frame: that is no release.
  if (isStick && SignOf(value) != 0 && SignOf(value) == SignOf(m_value)) m_queued = 0;
  // Merges queued values. A value needs a frame of its own only if it presses or releases the element, and the next one
  // undoes that.
  if (m_queued > 0) {
    int last = SignOf(m_queue[m_queued - 1]), before = SignOf(m_queued > 1 ? m_queue[m_queued - 2] : m_value);
    if (last == SignOf(value) || last == before || m_queued == m_queue.size()) --m_queued;
  }
  m_queue[m_queued++] = value;
}

void Element::Advance() {
  m_justToggled = m_queued > 0 && SignOf(m_queue[0]) != SignOf(m_value);
  if (m_queued == 0) return;
  m_value = m_queue[0];
  std::shift_left(m_queue.begin(), m_queue.end(), 1);
  --m_queued;
  if (SignOf(m_value) == 0) m_isIgnored = false;
}

void Element::IgnoreUntilReleased() {
  m_isIgnored = SignOf(m_value) != 0;
}

Controller::Controller(ControllerType controllerType, int number)
    : type(controllerType), id(number), name(EnumName(type)), m_elements(std::size_t(ElementCount(type))) {
  hardwareName = name;
  ResetCalibration();
}

int Controller::buttonCount() const {
  return int(m_elements.size()) - (type == ControllerType::Joystick ? kFirstPadButton : 0);
}

void Controller::ResetCalibration() {
  constexpr float kAxisDeadZone = 0.2f;
  for (Element& axis : elements().first(m_elements.size() - std::size_t(buttonCount()))) axis.deadZone = kAxisDeadZone;
}

void Controller::Set(int element, float value) {
  if (element < 0 || element >= int(m_elements.size())) return;
  m_elements[std::size_t(element)].Set(value, type == ControllerType::Joystick && element < kFirstTrigger);
  m_hasChanges = true;
}

void Controller::ReleaseAll() {
  for (Element& element : m_elements) element.Set(0);
  m_hasChanges = true;
}

void Controller::Advance() {
  m_pressed.reset();
  m_buttonDown = false;
  if (!std::exchange(m_hasChanges, false)) return;

  const int firstButton = int(m_elements.size()) - buttonCount();
  for (int number = 0; Element & element : m_elements) {
    Source source{number++};
    if (element.isIdle()) continue;
    element.Advance();
    m_hasChanges = true;
    source.negative = element.wentDown(true);
    if (!element.wentDown(source.negative)) continue;
    if (!m_pressed) m_pressed = source;
    m_buttonDown |= source.element >= firstButton;
    m_lastActive = Clock::current().frame;
  }
}

}  // namespace rt
