#pragma once

#include <span>

#include "runtime/core/math.h"
#include "runtime/core/type.h"
#include "runtime/input/guid.h"

namespace rt {

enum class ControllerType { Keyboard, Mouse, Joystick };
RT_ENUM(ControllerType, Keyboard, Mouse, Joystick)

// Something that an action can be bound to: a key, a button, a trigger, or one direction of a stick's axis.
struct Source {
  int element = 0;  // index among the controller's elements
  bool negative = false;
  bool operator==(const Source&) const = default;
};

// A key, button or axis. Its value never changes within a frame. Presses and releases that arrive between two frames
// are queued, and each gets a frame of its own: so a short tap isn't lost.
class Element {
 public:
  static constexpr float kPressThreshold = 0.5f;  // the share of its full travel that counts as a press

  float deadZone = 0;  // 0 to 1

  void Set(float value);       // the value as the device reports it, -1 to 1
  void Advance();              // to the next frame
  void IgnoreUntilReleased();  // ignores the element until it is released

  float strength(bool negative) const {  // 0 to 1, from the dead zone's edge on
    float value = negative ? -m_value : m_value;
    return value > deadZone && !m_isIgnored ? (value - deadZone) / (1 - deadZone) : 0;
  }
  bool wentDown(bool negative) const { return m_justToggled && SignOf(m_value) == (negative ? -1 : 1); }
  bool isIdle() const { return !m_queued && !m_justToggled; }  // Advance would change nothing

 private:
  static int SignOf(float value) { return (value > kPressThreshold) - (value < -kPressThreshold); }

  float m_value = 0;
  std::array<float, 4> m_queue{};
  std::uint8_t m_queued = 0;
  bool m_justToggled = false;  // the element was pressed or released in this frame
  bool m_isIgnored = false;
};

// A gamepad's stick. Ignores what a stick does by itself: a worn one rests beside its centre, one that is let go swings
// past it, and the contact of a held one may break for some milliseconds.
class Stick {
 public:
  void Set(int axis, float value);              // the value as the device reports it, -1 to 1
  Vec2 Advance(float seconds, float deadZone);  // to the next frame; returns where the player holds it, zero at rest

 private:
  Vec2 m_position;      // as the device reports it
  Vec2 m_furthest;      // the furthest position since the last frame
  Vec2 m_push;          // what Advance has last returned
  float m_lostFor = 1;  // seconds since the last frame in which the player was seen to hold it
};

// The keyboard, the mouse or a gamepad. It lives as long as its peer: a gamepad that is plugged in again gets the same
// object.
class Controller {
 public:
  Controller(ControllerType type, int id);

  const ControllerType type;
  const int id;  // unique among the devices of its type
  std::string name, hardwareName, hardwareId, tag;
  Guid deviceGuid;    // this very device
  Guid hardwareGuid;  // the device's family (pad_families.h); empty for an unknown one

  // Keys by their scan code, mouse buttons and the parts of a pad as in element_names.cpp.
  std::span<Element> elements() { return m_elements; }
  std::span<const Element> elements() const { return m_elements; }
  int buttonCount() const;
  int templateCount() const { return type == ControllerType::Joystick; }  // all pads number their elements alike
  std::string mapType() const { return fmt::format("{}Map", type); }
  void ResetCalibration();
  void Reset();  // to the state of a new device

  void Set(int element, float value);  // ignores elements that the device doesn't have
  void ReleaseAll();                   // releases all elements
  void Advance();

  float strength(Source source) const { return m_elements[std::size_t(source.element)].strength(source.negative); }
  std::optional<Source> pressed() const { return m_pressed; }          // the first that went down in this frame
  std::optional<Source> lastPressed() const { return m_lastPressed; }  // the latest of these, also from earlier frames
  bool anyButtonDown() const { return m_buttonDown; }
  bool isHeld() const;                                  // whether anything on the device is pressed or pushed
  int lastActiveFrame() const { return m_lastActive; }  // the frame in which something on the device was last pressed
  double lastUse = 0;                                   // when it was last in use, in Clock::unscaledTime

 private:
  void AdvanceSticks();

  std::vector<Element> m_elements;
  std::array<Stick, 2> m_sticks;  // a gamepad's
  bool m_hasChanges = false;      // some element has changed, or has values in its queue
  std::optional<Source> m_pressed, m_lastPressed;
  bool m_buttonDown = false;
  int m_lastActive = 0;
};

}  // namespace rt
