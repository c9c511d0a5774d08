#pragma once

#include <SDL2/SDL_gamecontroller.h>
#include <SDL2/SDL_mouse.h>
#include <SDL2/SDL_scancode.h>

#include <string>

#include "runtime/core/math.h"
#include "runtime/core/peer.h"

union SDL_Event;

// Devices for a test or the scripted player to work. Each belongs to the peer that was running when it was made, and
// reaches it alone, by the events that real hardware sends. What is done to one shows in that peer's next frame; a tap
// is down in that frame and up in the one after.

namespace kit {

class Device {
 protected:
  void Send(const SDL_Event& event) const;
  rt::Vec2 pictureSize() const;

 private:
  rt::Peer* m_peer = &rt::Peer::current();
};

class Keyboard : Device {
 public:
  void Press(SDL_Scancode key) const;
  void Release(SDL_Scancode key) const;
  void Tap(SDL_Scancode key) const;
  void Shortcut(SDL_Scancode key) const;  // presses the key while Ctrl is held
  void Type(std::string_view text) const;
  void LoseFocus() const;  // as when the player goes to another window
};

// Positions are pixels of the picture, from its lower left corner.
class Mouse : Device {
 public:
  void Move(rt::Vec2 to);
  void Press(int button = SDL_BUTTON_LEFT) const;
  void Release(int button = SDL_BUTTON_LEFT) const;
  void Click(rt::Vec2 at, int button = SDL_BUTTON_LEFT);
  void Turn(int notches) const;  // turns the wheel; up is positive

 private:
  int m_x = 0, m_y = 0;
};

class TouchScreen : Device {
 public:
  void Press(int finger, rt::Vec2 at) const;
  void Move(int finger, rt::Vec2 to) const;
  void Release(int finger, rt::Vec2 at) const;

 private:
  void Touch(std::uint32_t type, int finger, rt::Vec2 at) const;
};

struct GamepadModel {
  std::string name = "Test Pad";
  std::uint16_t vendor = 0, product = 0;                     // as its USB plug reports them: they tell the family
  SDL_JoystickType type = SDL_JOYSTICK_TYPE_GAMECONTROLLER;  // SDL knows the layout of this type only
};

// A virtual joystick of SDL, plugged in from the start. It must end before its peer.
class Gamepad : Device {
 public:
  explicit Gamepad(GamepadModel model = {});
  ~Gamepad();
  Gamepad(const Gamepad&) = delete;
  Gamepad& operator=(const Gamepad&) = delete;

  void Plug();
  void Unplug();
  void Press(SDL_GameControllerButton button) const;
  void Release(SDL_GameControllerButton button) const;
  void Tap(SDL_GameControllerButton button) const;
  void LeftStick(rt::Vec2 to) const;  // -1 to 1, y up
  void RightStick(rt::Vec2 to) const;
  void Pull(SDL_GameControllerAxis trigger, float way) const;  // 0 to 1

 private:
  void Axis(SDL_GameControllerAxis axis, float value) const;
  void Forward() const;
  GamepadModel m_model;
  SDL_Joystick* m_joystick = nullptr;
};

}  // namespace kit
