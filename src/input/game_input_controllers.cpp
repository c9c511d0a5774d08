// Assigns gamepads to players, and sets the dead zone of their sticks.
#include "engine/platform.h"
#include "foundation/log.h"
#include "input/game_input_data.h"
#include "input/im_controller.h"
#include "runtime/input/devices.h"
#include "runtime/input/element_names.h"
#include "runtime/input/input_mapping.h"

namespace rpg {

using vald::LOG;

static const std::vector<rt::Controller*>& ConnectedGamepads() {
  return rt::Devices::current().gamepads.connected();
}

static void IM_SetDeadZoneForSticks(rt::Controller& joystick, float deadZone) {
  for (int axis = 0; axis < rt::kFirstPadButton; ++axis)
    if (rt::ElementName(joystick.type, axis).find("Stick") != std::string::npos)
      joystick.elements()[std::size_t(axis)].deadZone = deadZone;
}

// --- pads

bool GameInput::isGamepadPresent() {
  return !ConnectedGamepads().empty();
}

std::shared_ptr<IController> GameInput::GetNotAssignedJoysticReadyToAssign() {
  auto& players = rt::InputMapping::current().players();
  for (rt::Controller* pad : ConnectedGamepads())
    if (pad->anyButtonDown() && std::ranges::none_of(players, [&](auto& player) { return player.Has(*pad); }))
      return IMController::Create(pad);
  return nullptr;
}

void GameInput::IM_OnControllerConnected(rt::Controller& controller) {
  Data& s = data();
  IM_LogController(controller, "Controller connected");
  if (s.overrideDeadZone) IM_SetDeadZoneForSticks(controller, DeadZone_ToDevice(s.lowerDeadZone));

  // Gives a gamepad that was unplugged back to the player who had it, even in the couch lobby, where nobody has a slot
  // yet.
  std::shared_ptr<IController> pad = IMController::Create(&controller);
  for (auto& set : s.actionSets)
    if (set.get() == s.singlePlayerInput || set->HasController(pad)) set->AddJoystic(pad);
  NoteGamepadsInUse();  // a gamepad that has fallen asleep is woken by a press, which must not give it to somebody else
}

void GameInput::IM_OnControllerPreDisconnected(rt::Controller& controller) {
  IM_LogController(controller, "Controller disconnected");
}

// On a couch, also in its lobby, a player whose gamepad is unplugged goes on with any other on which he presses a
// button or trigger, unless somebody else is playing with it. Often it is the same one, which the system takes for
// another when it changes from radio to cable.
void GameInput::ReplaceLostGamepads() {
  const auto players = counchPlayerInputs();
  const auto& inUse = data().gamepadsInUse;
  for (rt::Controller* pad : ConnectedGamepads()) {
    if (!pad->pressed() || pad->pressed()->element < rt::kFirstTrigger || std::ranges::count(inUse, pad->id)) continue;
    const auto player = std::ranges::find_if(
        players, [](IInputActions* input) { return input->GetFirstJoystic() && !input->hasJoystick(); });
    if (player == players.end()) break;
    // This press does nothing else: no hero strikes, and no window is answered.
    for (rt::Element& button : pad->elements().subspan(rt::kFirstTrigger)) button.IgnoreUntilReleased();
    const auto found = IMController::Create(pad);
    for (auto& set : data().actionSets)
      if (set.get() != data().singlePlayerInput && set->HasController(found)) {
        set->RemoveJoystic(found);
        set->player.Advance(0);
      }
    (*player)->AddJoystic(found);
  }
  NoteGamepadsInUse();
}

void GameInput::NoteGamepadsInUse() {
  std::ranges::transform(counchPlayerInputs(), data().gamepadsInUse.begin(), &IInputActions::lastUsedGamepad);
}

void GameInput::IM_AddControllerToPlayer(rt::Controller* controller, rt::InputPlayer& player) {
  if (!controller || player.Has(*controller)) return;
  player.Add(*controller);
  IM_LoadMaps(player, *controller);
  LOG::LogF("controller '{0}'('{1}','{2}') added to player '{3}'", controller->name, controller->hardwareName,
            controller->hardwareId, player.name);
}

void GameInput::IM_RemoveControllerFromPlayer(rt::Controller& controller, rt::InputPlayer& player) {
  player.Remove(controller);
  LOG::LogF("controller '{0}'('{1}','{2}') removed from player '{3}'", controller.name, controller.hardwareName,
            controller.hardwareId, player.name);
}

void GameInput::IM_LogController(const rt::Controller& c, std::string_view prefix) {
  try {
    std::string text = fmt::format(
        "\n{0}:\ntype={1}\ntag={2}\nname={3}\nhwname={4}\nhwid={5}\nmaptype={6}\nbcount={7}\necount={8}\ntcount={9}\n",
        prefix, c.type, c.tag, c.name, c.hardwareName, c.hardwareId, c.mapType(), c.buttonCount(), c.elements().size(),
        c.templateCount());
    if (c.type == rt::ControllerType::Joystick)
      text += fmt::format("diguid={0}\nhtguid={1}\n", c.deviceGuid.text(), c.hardwareGuid.text());
    LOG::Log(text);
  } catch (...) {
    LOG::Exception("GameInput.IM_LogController");
  }
}

// --- the dead zone

int GameInput::DeadZone_FromDevice(float value) {
  return int(std::nearbyint(value * DEAD_ZONE_TO_INT));
}

float GameInput::GetLowerDeadZone() {
  return vald::engine::Platform::android() ? ANDROID_DEAD_ZONE : DeadZone_ToDevice(data().lowerDeadZone);
}

void GameInput::SetLowerDeadZone(float value) {
  Data& s = data();
  const int percent = DeadZone_FromDevice(value >= MIN_DEAD_ZONE ? std::min(value, MAX_DEAD_ZONE) : MIN_DEAD_ZONE);
  if (percent == s.lowerDeadZone) return;
  if (percent == DEFAULT_LOW_DEAD_ZONE) return ResetLowerDeadZoneToDefault();
  s.overrideDeadZone = true;
  s.lowerDeadZone = percent;
  UpdateDeadZone();
}

void GameInput::ResetLowerDeadZoneToDefault() {
  data().overrideDeadZone = false;
  data().lowerDeadZone = DEFAULT_LOW_DEAD_ZONE;
  for (rt::Controller* pad : ConnectedGamepads()) pad->ResetCalibration();
}

void GameInput::UpdateDeadZone() {
  for (rt::Controller* pad : ConnectedGamepads()) IM_SetDeadZoneForSticks(*pad, GetLowerDeadZone());
}

}  // namespace rpg
