#include "runtime/input/devices.h"

#include <SDL2/SDL.h>

#include "runtime/core/clock.h"
#include "runtime/input/device_events.h"
#include "runtime/input/element_names.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/world.h"

namespace rt {

static PerPeer<Devices> s_devices;

static Vec2 FramebufferSize() {
  return {float(Graphics::display().width), float(Graphics::display().height)};
}

// Without a window, the positions in events are those in the picture.
static Vec2 WindowSize(std::uint32_t windowID) {
  SDL_Window* window = windowID ? SDL_GetWindowFromID(windowID) : nullptr;
  if (!window) return FramebufferSize();
  int width, height;
  SDL_GetWindowSize(window, &width, &height);
  return {float(width), float(height)};
}

// Converts a position in the window to one in the picture, which lies in the window's middle, as large as fits. In a
// window y points down, in the picture up.
static Vec2 WindowToFramebuffer(Vec2 inWindow, Vec2 window) {
  const Vec2 picture = FramebufferSize();
  Vec2 fromMiddle = (inWindow - window * 0.5f) * std::max(picture.x / window.x, picture.y / window.y);
  return picture * 0.5f + Vec2{fromMiddle.x, -fromMiddle.y};
}

static bool IsTextKey(SDL_Keycode key) {
  if (key >= SDLK_KP_DIVIDE && key <= SDLK_KP_PERIOD) return key != SDLK_KP_ENTER;
  if (key >= SDLK_SPACE && !(key & SDLK_SCANCODE_MASK)) return true;
  return key == SDLK_TAB || key == SDLK_BACKSPACE || key == SDLK_LEFT || key == SDLK_RIGHT || key == SDLK_HOME ||
         key == SDLK_END;
}

Devices& Devices::current() {
  return *s_devices;
}

Devices::Devices() {
  keyboard.deviceGuid = {0, 1};
  mouse.deviceGuid = {0, 2};
  DeviceEvents::Listen([this](const SDL_Event& event) { Read(event); });
  World::current().RegisterStep(World::Stage::Devices, [this] { Advance(); });
}

// --- between two frames

void Devices::Read(const SDL_Event& event) {
  switch (event.type) {
    case SDL_KEYDOWN:
    case SDL_KEYUP: return ReadKey(event);
    case SDL_TEXTINPUT: return m_nextInput.keyInputs.push_back({.text = event.text.text});
    case SDL_MOUSEMOTION:
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
    case SDL_MOUSEWHEEL: return ReadMouse(event);
    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: return ReadFinger(event);
    case SDL_WINDOWEVENT:
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) LoseFocus();
      if (event.window.event == SDL_WINDOWEVENT_LEAVE)
        m_nextInput.pointerInputs.push_back({PointerInput::Kind::Cancel});
      return;
    default: return gamepads.Read(event);
  }
}

void Devices::ReadKey(const SDL_Event& event) {
  const SDL_Keysym& key = event.key.keysym;
  if (event.type == SDL_KEYUP) return keyboard.Set(key.scancode, 0);
  m_nextInput.keyInputs.push_back(
      {.key = key.sym, .shift = bool(key.mod & KMOD_SHIFT), .control = bool(key.mod & KMOD_CTRL)});
  if (!event.key.repeat && !(isTextInputActive && IsTextKey(key.sym))) keyboard.Set(key.scancode, 1);
}

void Devices::ReadMouse(const SDL_Event& event) {
  using enum PointerInput::Kind;
  // `which` and `windowID` are at the same place in all mouse events, so `motion` can be read for each of them.
  if (event.motion.which == SDL_TOUCH_MOUSEID && !touchMovesMouse) return;
  auto moveTo = [&](int x, int y) {
    m_mousePosition = WindowToFramebuffer({float(x), float(y)}, WindowSize(event.motion.windowID));
  };
  auto report = [&](PointerInput::Kind kind, float notches = 0) {
    m_nextInput.pointerInputs.push_back({.kind = kind, .position = m_mousePosition, .notches = notches});
  };

  if (event.type == SDL_MOUSEMOTION) {
    moveTo(event.motion.x, event.motion.y);
    report(Move);
  } else if (event.type == SDL_MOUSEWHEEL) {
    report(Wheel, event.wheel.preciseY);
    if (event.wheel.y != 0)
      for (float value : {1.0f, 0.0f}) mouse.Set(event.wheel.y > 0 ? kWheelUp : kWheelDown, value);
  } else {
    const bool down = event.type == SDL_MOUSEBUTTONDOWN;
    moveTo(event.button.x, event.button.y);
    if (event.button.button == SDL_BUTTON_LEFT) report(down ? Press : Release);
    if (event.button.button <= SDL_BUTTON_X2) mouse.Set(event.button.button - 1, down);
  }
}

void Devices::ReadFinger(const SDL_Event& event) {
  using enum PointerInput::Kind;
  const SDL_TouchFingerEvent& touch = event.tfinger;
  if (touch.touchId == SDL_MOUSE_TOUCHID) return;
  const PointerInput::Kind kind = event.type == SDL_FINGERDOWN ? Press : event.type == SDL_FINGERUP ? Release : Move;

  auto contact = std::ranges::find_if(m_contacts, [&](Contact& c) { return c.down && c.systemId == touch.fingerId; });
  if (contact == m_contacts.end() && kind == Press) contact = std::ranges::find(m_contacts, false, &Contact::down);
  if (contact == m_contacts.end()) return;

  const Vec2 window = WindowSize(touch.windowID);
  *contact = {kind != Release, touch.fingerId, WindowToFramebuffer({touch.x * window.x, touch.y * window.y}, window)};
  m_nextInput.pointerInputs.push_back({kind, true, int(contact - m_contacts.begin()), contact->position});
}

// Releases everything that is held: from now on the other window gets the releases.
void Devices::LoseFocus() {
  keyboard.ReleaseAll();
  mouse.ReleaseAll();
  m_nextInput.pointerInputs.push_back({PointerInput::Kind::Cancel});
  for (int id = 0; Contact & contact : m_contacts) {
    if (std::exchange(contact.down, false))
      m_nextInput.pointerInputs.push_back({PointerInput::Kind::Cancel, true, id, contact.position});
    ++id;
  }
}

// --- at the start of a frame

void Devices::Advance() {
  keyboard.Advance();
  mouse.Advance();
  for (Controller* pad : gamepads.connected()) pad->Advance();
  std::swap(m_input, m_nextInput);
  m_nextInput.pointerInputs.clear();
  m_nextInput.keyInputs.clear();
  AdvanceFingers();
  NoteUse();
  AllowSleep();
}

void Devices::NoteUse() {
  auto note = [this](Controller& device, bool isInUse) {
    if (isInUse || device.isHeld()) device.lastUse = m_lastUse = Clock::current().unscaledTime;
  };
  note(keyboard, !m_input.keyInputs.empty());
  note(mouse, !m_input.pointerInputs.empty() || !m_fingers.empty());
  for (Controller* pad : gamepads.connected()) note(*pad, false);
}

// Lets the X server darken the screen again. Where the desktop has no service for that, SDL 2.26 asks the X server to
// keep the screen lit, but never takes that back.
static void LetXServerSleep() {
  const char* driver = SDL_GetCurrentVideoDriver();
  if (!driver || std::string_view(driver) != "x11") return;
  using GetDisplay = void* (*)();
  using Suspend = void (*)(void* display, int suspended);
  static void* library = SDL_LoadObject("libXss.so.1");
  const auto getDisplay = reinterpret_cast<GetDisplay>(SDL_GL_GetProcAddress("glXGetCurrentDisplay"));
  const auto suspend = library ? reinterpret_cast<Suspend>(SDL_LoadFunction(library, "XScreenSaverSuspend")) : nullptr;
  void* display = getDisplay ? getDisplay() : nullptr;
  if (display && suspend) suspend(display, 0);
}

// While somebody plays, also with a gamepad, keeps the screen lit and the computer awake. Leaves that to the system
// after 15 minutes without input. Not earlier: the system may darken the screen at once then, and no gamepad lights it
// again.
void Devices::AllowSleep() {
  constexpr double kMaxIdleSeconds = 900;
  if (staysAwake || Clock::current().unscaledTime - m_lastUse < kMaxIdleSeconds) return SDL_DisableScreenSaver();
  if (SDL_IsScreenSaverEnabled()) return;
  SDL_EnableScreenSaver();
  LetXServerSleep();
}

// Lists a finger once for each of its events since the last frame, or else as Stationary.
void Devices::AdvanceFingers() {
  using enum Finger::Phase;
  const float elapsed = Clock::current().unscaledDelta;
  m_fingers.clear();
  for (const PointerInput& event : m_input.pointerInputs) {
    constexpr Finger::Phase kPhases[] = {Moved, Began, Ended, Cancelled};  // by PointerInput::Kind
    if (event.finger) m_fingers.push_back({event.id, kPhases[int(event.kind)], event.position, elapsed});
  }
  for (int id = 0; const Contact& contact : m_contacts) {
    if (contact.down && std::ranges::find(m_fingers, id, &Finger::id) == m_fingers.end())
      m_fingers.push_back({id, Stationary, contact.position, elapsed});
    ++id;
  }
}

}  // namespace rt
