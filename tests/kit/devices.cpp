#include "kit/devices.h"

#include <SDL2/SDL.h>

#include "runtime/input/device_events.h"
#include "runtime/input/devices.h"
#include "runtime/render/graphics.h"

namespace kit {

void Device::Send(const SDL_Event& event) const {
  rt::Peer::Scope scope(*m_peer);
  rt::Devices::current();  // listens from its first use on
  rt::DeviceEvents::Send(event);
}

rt::Vec2 Device::pictureSize() const {
  rt::Peer::Scope scope(*m_peer);
  return {float(rt::Graphics::display().width), float(rt::Graphics::display().height)};
}

// --- the keyboard, with an English layout

static SDL_Event KeyEvent(SDL_EventType type, SDL_Scancode key, SDL_Keymod modifiers = KMOD_NONE) {
  const SDL_Keycode code = SDL_GetKeyFromName(SDL_GetScancodeName(key));
  return {.key = {.type = type, .state = type == SDL_KEYDOWN, .keysym = {key, code, std::uint16_t(modifiers)}}};
}

void Keyboard::Press(SDL_Scancode key) const {
  Send(KeyEvent(SDL_KEYDOWN, key));
}

void Keyboard::Release(SDL_Scancode key) const {
  Send(KeyEvent(SDL_KEYUP, key));
}

void Keyboard::Tap(SDL_Scancode key) const {
  Press(key);
  Release(key);
}

void Keyboard::Shortcut(SDL_Scancode key) const {
  Press(SDL_SCANCODE_LCTRL);
  Send(KeyEvent(SDL_KEYDOWN, key, KMOD_LCTRL));
  Release(key);
  Release(SDL_SCANCODE_LCTRL);
}

void Keyboard::Type(std::string_view text) const {
  while (!text.empty()) {
    SDL_Event event{.text = {.type = SDL_TEXTINPUT}};
    text.remove_prefix(SDL_utf8strlcpy(event.text.text, std::string(text).c_str(), sizeof event.text.text));
    Send(event);
  }
}

void Keyboard::LoseFocus() const {
  Send({.window = {.type = SDL_WINDOWEVENT, .event = SDL_WINDOWEVENT_FOCUS_LOST}});
}

// --- the mouse and the touch screen; the system counts rows from the top

void Mouse::Move(rt::Vec2 to) {
  m_x = int(std::lround(to.x));
  m_y = int(std::lround(pictureSize().y - to.y));
  Send({.motion = {.type = SDL_MOUSEMOTION, .x = m_x, .y = m_y}});
}

void Mouse::Press(int button) const {
  Send({.button = {.type = SDL_MOUSEBUTTONDOWN, .button = std::uint8_t(button), .state = 1, .x = m_x, .y = m_y}});
}

void Mouse::Release(int button) const {
  Send({.button = {.type = SDL_MOUSEBUTTONUP, .button = std::uint8_t(button), .x = m_x, .y = m_y}});
}

void Mouse::Click(rt::Vec2 at, int button) {
  Move(at);
  Press(button);
  Release(button);
}

void Mouse::Turn(int notches) const {
  Send({.wheel = {.type = SDL_MOUSEWHEEL, .y = notches, .preciseY = float(notches)}});
}

void TouchScreen::Touch(std::uint32_t type, int finger, rt::Vec2 at) const {
  const rt::Vec2 size = pictureSize();
  Send({.tfinger = {.type = type, .touchId = 1, .fingerId = finger, .x = at.x / size.x, .y = 1 - at.y / size.y}});
}

void TouchScreen::Press(int finger, rt::Vec2 at) const {
  Touch(SDL_FINGERDOWN, finger, at);
}

void TouchScreen::Move(int finger, rt::Vec2 to) const {
  Touch(SDL_FINGERMOTION, finger, to);
}

void TouchScreen::Release(int finger, rt::Vec2 at) const {
  Touch(SDL_FINGERUP, finger, at);
}

// --- gamepads

static void StartJoysticks() {
  if (SDL_WasInit(SDL_INIT_GAMECONTROLLER)) return;
  SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");  // a window that nobody sees never has the focus
  SDL_SetHint(SDL_HINT_JOYSTICK_HIDAPI, "0");
  SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
  if (SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) != 0) throw std::runtime_error(SDL_GetError());
  SDL_FlushEvents(SDL_JOYAXISMOTION, SDL_CONTROLLERSENSORUPDATE);  // of the machine's own pads
}

Gamepad::Gamepad(GamepadModel model) : m_model(std::move(model)) {
  Plug();
}

Gamepad::~Gamepad() {
  Unplug();
}

void Gamepad::Plug() {
  if (m_joystick) return;
  StartJoysticks();
  const SDL_VirtualJoystickDesc description{.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION,
                                            .type = std::uint16_t(m_model.type),
                                            .naxes = SDL_CONTROLLER_AXIS_MAX,
                                            .nbuttons = SDL_CONTROLLER_BUTTON_MISC1,
                                            .vendor_id = m_model.vendor,
                                            .product_id = m_model.product,
                                            .name = m_model.name.c_str()};
  m_joystick = SDL_JoystickOpen(SDL_JoystickAttachVirtualEx(&description));
  if (!m_joystick) throw std::runtime_error(SDL_GetError());
  Forward();
}

void Gamepad::Unplug() {
  if (!m_joystick) return;
  for (int index = 0; index < SDL_NumJoysticks(); ++index)
    if (SDL_JoystickGetDeviceInstanceID(index) == SDL_JoystickInstanceID(m_joystick)) SDL_JoystickDetachVirtual(index);
  Forward();
  SDL_JoystickClose(std::exchange(m_joystick, nullptr));
}

void Gamepad::Press(SDL_GameControllerButton button) const {
  SDL_JoystickSetVirtualButton(m_joystick, button, SDL_PRESSED);
  Forward();
}

void Gamepad::Release(SDL_GameControllerButton button) const {
  SDL_JoystickSetVirtualButton(m_joystick, button, SDL_RELEASED);
  Forward();
}

void Gamepad::Tap(SDL_GameControllerButton button) const {
  Press(button);
  Release(button);
}

void Gamepad::LeftStick(rt::Vec2 to) const {
  Axis(SDL_CONTROLLER_AXIS_LEFTX, to.x);
  Axis(SDL_CONTROLLER_AXIS_LEFTY, -to.y);
}

void Gamepad::RightStick(rt::Vec2 to) const {
  Axis(SDL_CONTROLLER_AXIS_RIGHTX, to.x);
  Axis(SDL_CONTROLLER_AXIS_RIGHTY, -to.y);
}

void Gamepad::Pull(SDL_GameControllerAxis trigger, float way) const {
  Axis(trigger, way * 2 - 1);
}

void Gamepad::Axis(SDL_GameControllerAxis axis, float value) const {
  SDL_JoystickSetVirtualAxis(m_joystick, axis, std::int16_t(std::clamp(value, -1.0f, 1.0f) * SDL_JOYSTICK_AXIS_MAX));
  Forward();
}

// SDL has one queue for the whole process: what this pad has caused is taken out before another peer can get it.
void Gamepad::Forward() const {
  SDL_JoystickUpdate();
  SDL_Event event;
  while (SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_JOYAXISMOTION, SDL_CONTROLLERSENSORUPDATE) == 1) Send(event);
}

}  // namespace kit
