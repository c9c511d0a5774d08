#include "runtime/input/gamepads.h"

#include <SDL2/SDL.h>

#include "runtime/input/element_names.h"
#include "runtime/input/pad_families.h"

namespace rt {

struct Gamepads::Pad {
  explicit Pad(int id) : controller(ControllerType::Joystick, id) {}

  Controller controller;
  std::string model;                     // includes the serial number, if there is one
  std::string port;                      // where the gamepad was plugged in last
  SDL_GameController* handle = nullptr;  // null while the gamepad is unplugged
  SDL_JoystickID instance = -1;
};

static std::string Text(const char* text) {
  return text ? text : "";
}

static std::string ModelOf(int deviceIndex) {
  char text[33];
  SDL_JoystickGetGUIDString(SDL_JoystickGetDeviceGUID(deviceIndex), text, sizeof text);
  return text;
}

// Gives a gamepad that SDL doesn't know the most common layout. Ignores devices without a stick and four buttons: some
// keyboards and sensors call themselves joysticks. Also ignores wheels, throttles and flight sticks: a pedal or lever
// that doesn't rest in the middle would be a stick that is always pushed.
static void AssumeCommonLayout(int deviceIndex) {
  const SDL_JoystickType type = SDL_JoystickGetDeviceType(deviceIndex);
  if (type == SDL_JOYSTICK_TYPE_WHEEL || type == SDL_JOYSTICK_TYPE_THROTTLE || type == SDL_JOYSTICK_TYPE_FLIGHT_STICK)
    return;
  SDL_Joystick* joystick = SDL_JoystickOpen(deviceIndex);
  if (!joystick) return;
  const int axes = SDL_JoystickNumAxes(joystick), buttons = SDL_JoystickNumButtons(joystick);
  SDL_JoystickClose(joystick);
  if (axes < 2 || buttons < 4) return;
  std::string mapping = ModelOf(deviceIndex).replace(4, 4, "0000") +  // without the checksum of the gamepad's name
                        ",*,a:b0,b:b1,x:b2,y:b3,leftshoulder:b4,rightshoulder:b5,lefttrigger:b6,righttrigger:b7,"
                        "back:b8,start:b9,leftstick:b10,rightstick:b11,"
                        "dpup:h0.1,dpright:h0.2,dpdown:h0.4,dpleft:h0.8,leftx:a0,lefty:a1,";
  // Maps a second stick only for four axes: with more, these could be triggers, which don't rest in the middle.
  if (axes == 4) mapping += "rightx:a2,righty:a3,";
  SDL_GameControllerAddMapping(mapping.c_str());
}

Gamepads::Gamepads() = default;

Gamepads::~Gamepads() {
  for (auto& pad : m_pads)
    if (pad->handle) SDL_GameControllerClose(pad->handle);
  if (m_open) SDL_QuitSubSystem(SDL_INIT_GAMECONTROLLER);
}

void Gamepads::Open() {
  if (m_open) return;
  m_open = SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) == 0;
  if (!m_open) return LogWarning("there are no gamepads: {}", SDL_GetError());
  for (int index = 0; index < SDL_NumJoysticks(); ++index) Connect(index);
}

void Gamepads::Read(const SDL_Event& event) {
  switch (event.type) {
    case SDL_JOYDEVICEADDED: return Connect(event.jdevice.which);
    case SDL_JOYDEVICEREMOVED:
      if (Pad* pad = FindByInstance(event.jdevice.which)) Disconnect(*pad);
      return;
    case SDL_CONTROLLERBUTTONDOWN:
    case SDL_CONTROLLERBUTTONUP:
      if (Pad* pad = FindByInstance(event.cbutton.which))
        pad->controller.Set(kFirstPadButton + event.cbutton.button, event.cbutton.state == SDL_PRESSED);
      return;
    case SDL_CONTROLLERAXISMOTION:
      if (Pad* pad = FindByInstance(event.caxis.which))
        pad->controller.Set(event.caxis.axis, std::max(-1.0f, float(event.caxis.value) / SDL_JOYSTICK_AXIS_MAX));
      return;
  }
}

Controller* Gamepads::Find(int id) const {
  auto found = std::ranges::find(m_connected, id, &Controller::id);
  return found != m_connected.end() ? *found : nullptr;
}

void Gamepads::Connect(int deviceIndex) {
  const SDL_JoystickID instance = SDL_JoystickGetDeviceInstanceID(deviceIndex);
  if (FindByInstance(instance)) return;
  if (!SDL_IsGameController(deviceIndex)) AssumeCommonLayout(deviceIndex);
  SDL_GameController* handle = SDL_GameControllerOpen(deviceIndex);
  if (!handle) return;

  Pad& pad = FindOrAddPad(ModelOf(deviceIndex) + Text(SDL_GameControllerGetSerial(handle)),
                          Text(SDL_GameControllerPath(handle)));
  pad.handle = handle;
  pad.instance = instance;
  Controller& controller = pad.controller;
  controller.name = Text(SDL_GameControllerName(handle));
  controller.hardwareName = Text(SDL_JoystickNameForIndex(deviceIndex));
  controller.hardwareId = ModelOf(deviceIndex);
  controller.hardwareGuid = PadFamily(SDL_GameControllerGetType(handle), SDL_GameControllerGetVendor(handle));
  m_connected.push_back(&controller);
  onConnected(controller);
}

void Gamepads::Disconnect(Pad& pad) {
  onDisconnecting(pad.controller);
  std::erase(m_connected, &pad.controller);
  pad.controller.Reset();
  SDL_GameControllerClose(std::exchange(pad.handle, nullptr));
}

// Finds a gamepad that was plugged in before, or adds a new one. Two of the same model without serial numbers can only
// be distinguished by their ports.
Gamepads::Pad& Gamepads::FindOrAddPad(const std::string& model, const std::string& port) {
  Pad* known = nullptr;
  for (auto& pad : m_pads)
    if (!pad->handle && pad->model == model && (!known || (pad->port == port && known->port != port)))
      known = pad.get();
  if (!known) {
    known = m_pads.emplace_back(std::make_unique<Pad>(int(m_pads.size()))).get();
    known->model = model;
    known->controller.deviceGuid = {std::hash<std::string>()(model), m_pads.size()};
  }
  known->port = port;
  return *known;
}

Gamepads::Pad* Gamepads::FindByInstance(int instance) {
  for (auto& pad : m_pads)
    if (pad->handle && pad->instance == instance) return pad.get();
  return nullptr;
}

}  // namespace rt
