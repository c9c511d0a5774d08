#include "input/game_input.h"

#include "engine/object_helper.h"
#include "engine/resource_helper.h"
#include "input/game_input_data.h"
#include "input/im_controller.h"
#include "input/input_module.h"
#include "runtime/input/devices.h"
#include "runtime/input/input_mapping.h"

namespace rpg {

using vald::engine::ResourceHelper;

GameInput::Data& GameInput::data() {
  static rt::PerPeer<Data> s_data;
  return *s_data;
}

void GameInput::Init(std::shared_ptr<IDataProvider> dataProvider) {
  Data& s = data();
  if (s.initialized) return;
  s.dataProvider = std::move(dataProvider);
  ResourceHelper::Create("Core/InputMapInputManager");

  rt::Devices& devices = rt::Devices::current();
  devices.touchMovesMouse = false;
  devices.gamepads.onConnected.Add(&s, &IM_OnControllerConnected);
  devices.gamepads.onDisconnecting.Add(&s, &IM_OnControllerPreDisconnected);
  ListenToMapper();

  s.singlePlayerInput = CreateActionSet("SinglePlayer", InputActionsMode::Default);
  for (int number = 0; IInputActions * &couch : s.couchPlayerInputs)
    couch = CreateActionSet(fmt::format("CouchPlayer{}", number++), InputActionsMode::ControllerOnly);
  s.couchPlayerKNMInput = CreateActionSet("CouchPlayerK&M", InputActionsMode::NoController);
  if (!s.singlePlayerInput) throw std::runtime_error("GameInput.Init: the content has no single player");
  CreateInputModule();

  UpdateDeadZone();
  IM_LogController(devices.keyboard, "Controller detected");
  IM_LogController(devices.mouse, "Controller detected");
  for (rt::Controller* pad : devices.gamepads.connected()) IM_LogController(*pad, "Controller detected");
  for (rt::Controller* pad : devices.gamepads.connected()) s.singlePlayerInput->AddJoystic(IMController::Create(pad));
  s.initialized = true;
}

void GameInput::Update() {
  if (data().listeningFrameCountDown > 0) --data().listeningFrameCountDown;
  ReplaceLostGamepads();
}

GameInput::ActionSet* GameInput::CreateActionSet(std::string_view playerName, InputActionsMode mode) {
  rt::InputPlayer* player = rt::InputMapping::current().FindPlayer(playerName);
  return player ? data().actionSets.emplace_back(std::make_unique<ActionSet>(*player, mode)).get() : nullptr;
}

void GameInput::CreateInputModule() {
  vald::engine::ObjectHelper::Destroy(data().inputModule);
  data().inputModule = ResourceHelper::Create<InputModule_InputMap>("Core/InputMapEventSystem");
}

int GameInput::IM_GetActionID(std::string_view name) {
  return rt::InputMapping::current().config().FindAction(name);
}

ControlType GameInput::GetControlType(std::string_view actionName) {
  return ControlType(rt::TypeOf<ControlType>().EnumeratorNumber(actionName).value_or(0));
}

// --- players

void GameInput::ResetInput(const std::vector<IInputActions*>& couchInputs) {
  Data& s = data();
  const bool couch = !couchInputs.empty();
  for (auto& set : s.actionSets) {
    const bool single = set.get() == s.singlePlayerInput;
    set->player.playing = single != couch;
    if (!single && !couch) set->RemoveAllJoystics();
  }
  s.assignedPlayerInputs = {couch ? nullptr : s.singlePlayerInput};
  std::copy_n(couchInputs.begin(), std::min<std::size_t>(couchInputs.size(), kMaxPlayerInputs),
              s.assignedPlayerInputs.begin());
}

IInputActions* GameInput::GetPlayerInput(int playerIndex) {
  return playerIndex >= 0 && playerIndex < kMaxPlayerInputs ? data().assignedPlayerInputs[std::size_t(playerIndex)]
                                                            : nullptr;
}

std::span<IInputActions* const> GameInput::assignedPlayerInputs() {
  return data().assignedPlayerInputs;
}

IInputActions* GameInput::singlePlayerInput() {
  return data().singlePlayerInput;
}

std::span<IInputActions* const> GameInput::counchPlayerInputs() {
  return data().couchPlayerInputs;
}

IInputActions* GameInput::counchPlayerKNMInput() {
  return data().couchPlayerKNMInput;
}

const std::vector<std::unique_ptr<GameInput::ActionSet>>& GameInput::inputActions() {
  return data().actionSets;
}

void GameInput::IgnoreEarlyPresses(rt::PromptDelay answer) {
  if (data().inputModule) data().inputModule->IgnoreEarlyPresses(answer);
}

void GameInput::IgnorePresses() {
  if (data().inputModule) data().inputModule->IgnorePresses();
}

bool GameInput::AcceptsKeys(const IInputActions& player) {
  return !data().inputModule || data().inputModule->AcceptsKeys(player.systemID());
}

void GameInput::ClearInputState() {
  if (data().inputModule) data().inputModule->ClearInputState();
}

void GameInput::SetInputTo(IInputActions* inputActions) {
  Data& s = data();
  if (s.inputModule) s.inputModule->SetInputActions(inputActions);
  if (s.windowInputListener) s.windowInputListener(inputActions);
}

void GameInput::SetWindowInputListener(std::function<void(IInputActions*)> listener) {
  data().windowInputListener = std::move(listener);
}

}  // namespace rpg
