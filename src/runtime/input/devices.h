#pragma once

#include "runtime/input/gamepads.h"

namespace rt {

// A finger on the screen.
struct Finger {
  enum class Phase { Began, Moved, Stationary, Ended, Cancelled };
  int id = 0;  // the lowest that was free when it came down
  Phase phase = Phase::Began;
  Vec2 position;  // pixels of the picture, from its lower left corner
  float deltaTime = 0;
};

// Events for the interface, in the order in which they happened: PointerInput from the mouse and fingers,
// KeyInput from the keyboard.
struct PointerInput {
  enum class Kind { Move, Press, Release, Cancel, Wheel };
  Kind kind;
  bool finger = false;
  int id = 0;  // the finger's id
  Vec2 position;
  float notches = 0;  // notches of the wheel; up is positive
};
struct KeyInput {
  std::string text;  // typed, or empty for a key
  int key = 0;       // an SDL_Keycode; held keys repeat
  bool shift = false, control = false;
};

// The keyboard, mouse, pads and touch screen of a peer, as they stand in this frame.
class Devices {
 public:
  static Devices& current();
  Devices();

  Controller keyboard{ControllerType::Keyboard, 0}, mouse{ControllerType::Mouse, 0};
  Gamepads gamepads;

  Vec2 mousePosition() const { return m_mousePosition; }  // pixels of the picture, from its lower left corner
  const std::vector<Finger>& fingers() const { return m_fingers; }
  const std::vector<PointerInput>& pointerInputs() const { return m_input.pointerInputs; }
  const std::vector<KeyInput>& keyInputs() const { return m_input.keyInputs; }

  bool touchMovesMouse = true;     // the first finger also moves and clicks the mouse, as the system reports it
  bool isTextInputActive = false;  // a text is being typed: keys that write or edit it don't trigger actions
  bool staysAwake = false;         // keeps the screen lit, even if nobody touches a device

 private:
  struct Contact {
    bool down = false;
    std::int64_t systemId = 0;
    Vec2 position;
  };
  struct InputEvents {
    std::vector<PointerInput> pointerInputs;
    std::vector<KeyInput> keyInputs;
  };

  void Read(const SDL_Event& event);
  void ReadKey(const SDL_Event& event);
  void ReadMouse(const SDL_Event& event);
  void ReadFinger(const SDL_Event& event);
  void LoseFocus();
  void Advance();
  void AdvanceFingers();
  void NoteUse();
  void AllowSleep();

  InputEvents m_nextInput, m_input;
  Vec2 m_mousePosition;
  std::array<Contact, 10> m_contacts;  // by the finger's id
  std::vector<Finger> m_fingers;
  double m_lastUse = 0;  // of any device, in Clock::unscaledTime
};

}  // namespace rt
