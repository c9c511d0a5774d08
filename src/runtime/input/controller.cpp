#include "runtime/input/controller.h"

#include "runtime/core/clock.h"
#include "runtime/input/element_names.h"

namespace rt {

void Element::Set(float value) {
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

static float CosineBetween(Vec2 a, Vec2 b) {
  a = a.Normalized(), b = b.Normalized();
  return a.x * b.x + a.y * b.y;
}

void Stick::Set(int axis, float value) {
  (axis == 0 ? m_position.x : m_position.y) = value;
  if (m_position.Length() > m_furthest.Length()) m_furthest = m_position;
}

Vec2 Stick::Advance(float seconds, float deadZone) {
  constexpr float kMaxBreakSeconds = 0.01f, kMaxSwingSeconds = 0.12f;
  constexpr float kMinPush = 0.15f, kMinPushWhileSwinging = 0.6f;  // shares of the way outside the dead zone
  constexpr float kSlowFrameSeconds = 0.05f;

  const bool wasHeld = m_push != Vec2{};
  const Vec2 now = wasHeld ? m_position : m_furthest;  // a flick may be shorter than a frame
  m_furthest = m_position;

  // If a held stick seems to have moved far, its contact may only be broken: waits for the next frame. When frames are
  // slow, that would stop the hero too late, and swallow quick taps.
  const float cosine = CosineBetween(now, m_push);  // 0 while the stick rests
  const bool isHeldOn = cosine > 0.9f && now.Length() > 0.8f * m_push.Length();
  if (wasHeld && !isHeldOn && m_lostFor < kMaxBreakSeconds && seconds < kSlowFrameSeconds) {
    m_lostFor += seconds;
    return m_push;
  }

  // A stick that was let go swings past its centre: for a moment, only a clear push gives a new direction.
  const bool maySwing = m_lostFor < kMaxSwingSeconds && cosine <= 0;
  const float minPush = maySwing ? kMinPushWhileSwinging : kMinPush;
  const bool isHeld = now.Length() > deadZone + (1 - deadZone) * minPush;
  m_lostFor = isHeld ? 0 : m_lostFor + seconds;
  return m_push = isHeld ? now : Vec2{};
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

void Controller::Reset() {
  std::ranges::fill(m_elements, Element());
  m_sticks = {};
  ResetCalibration();
}

void Controller::Set(int element, float value) {
  if (element < 0 || element >= int(m_elements.size())) return;
  if (type == ControllerType::Joystick && element < kFirstTrigger)
    return m_sticks[std::size_t(element / 2)].Set(element % 2, value);
  m_elements[std::size_t(element)].Set(value);
  m_hasChanges = true;
}

void Controller::ReleaseAll() {
  for (Element& element : m_elements) element.Set(0);
  m_hasChanges = true;
}

bool Controller::isHeld() const {
  return std::ranges::any_of(m_elements, [](const Element& e) { return e.strength(false) + e.strength(true) > 0; });
}

void Controller::AdvanceSticks() {
  for (Element* axis = m_elements.data(); Stick & stick : m_sticks) {
    const Vec2 push = stick.Advance(Clock::current().unscaledDelta, axis->deadZone);
    for (float value : {push.x, push.y}) (axis++)->Set(value);
  }
  m_hasChanges = true;
}

void Controller::Advance() {
  if (type == ControllerType::Joystick) AdvanceSticks();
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
    if (!m_pressed) m_pressed = m_lastPressed = source;
    m_buttonDown |= source.element >= firstButton;
    m_lastActive = Clock::current().frame;
  }
}

}  // namespace rt
