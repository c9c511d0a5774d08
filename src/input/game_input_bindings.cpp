// Rebinding, and its record in the settings. All players share one set of bindings.
#include "foundation/log.h"
#include "input/game_input_data.h"
#include "input/input_state.h"
#include "runtime/input/input_mapping.h"

namespace rpg {

using rt::BindingMapper;
using rt::ControllerType;
using rt::InputMapping;

constexpr ControllerType kControllerTypes[] = {ControllerType::Keyboard, ControllerType::Mouse,
                                               ControllerType::Joystick};

// --- what is bound where

std::string_view GameInput::IM_GetCategory(ControlType controlType) {
  using enum ControlType;
  static constexpr ControlType kDefault[] = {MoveLeft,    MoveRight, MoveUp, MoveDown,    Action,      Block,
                                             Skill1,      Skill2,    Skill3, QuickPanel1, QuickPanel2, QuickPanel3,
                                             QuickPanel4, Map,       Dig,    SocialMenu,  SocialMenu2};
  static constexpr ControlType kSharedMenu[] = {Inventory, Character, Journal, Quests};
  if (std::ranges::count(kDefault, controlType)) return IMCategories::Default;
  return std::ranges::count(kSharedMenu, controlType) ? IMCategories::SharedMenu : "";
}

bool GameInput::IsAssignableForInputType(ControlType controlType, InputType inputType) {
  using enum ControlType;
  static constexpr ControlType kMouse[] = {Action,      Block,       Skill1,      Skill2,      Skill3,
                                           QuickPanel1, QuickPanel2, QuickPanel3, QuickPanel4, Dig};
  return inputType != InputType::Mouse || std::ranges::count(kMouse, controlType);
}

ControllerType GameInput::IM_GetControllerType(InputType inputType) {
  if (inputType == InputType::Keyboard) return ControllerType::Keyboard;
  return inputType == InputType::Joystick ? ControllerType::Joystick : ControllerType::Mouse;
}

InputType GameInput::IM_GetControllerInputType(ControllerType controllerType) {
  if (controllerType == ControllerType::Keyboard) return InputType::Keyboard;
  return controllerType == ControllerType::Joystick ? InputType::Joystick : InputType::Mouse;
}

GameInput::Element GameInput::IM_GetElement(ControlType controlType, const rt::Controller* controller,
                                            const rt::InputPlayer& player) {
  const std::string name = GetActionName(controlType);
  const int action = IM_GetActionID(name);
  const std::vector<rt::ControllerMap>* maps = controller ? player.maps(*controller) : nullptr;
  if (action < 0 || !maps) return {};
  const rt::Direction direction = InputMapping::current().config().DirectionOf(action, name);
  for (const rt::ControllerMap& map : *maps)
    for (const rt::Binding& binding : map.bindings)
      if (binding.Drives(action, direction)) return {&map, &binding};
  return {};
}

// --- listening

void GameInput::ListenToMapper() {
  BindingMapper& mapper = InputMapping::current().mapper;
  mapper.onConflict = [](bool isProtected) {
    return isProtected ? BindingMapper::Answer::Ignore : BindingMapper::Answer::Replace;
  };
  mapper.onMapped.Add(&data(), [] { data().hasNewBindings = true; });
  mapper.onEnded.Add(&data(), [](BindingMapper::End) { IM_OnEndListening(); });
}

bool GameInput::ListenForBinding(IInputActions* inputActions, ControlType controlType, InputType inputType) {
  auto* set = dynamic_cast<ActionSet*>(inputActions);
  if (!IsAssignableForInputType(controlType, inputType) || !set || IsListeningForBindings()) return false;
  const std::string name = GetActionName(controlType);
  const int action = IM_GetActionID(name);
  const rt::Controller* controller = set->player.LastUsedController(IM_GetControllerType(inputType));
  if (action < 0 || !controller) return false;

  InputMapping& mapping = InputMapping::current();
  BindingMapper::Target target{.player = &set->player,
                               .controller = controller,
                               .category = std::string(IM_GetCategory(controlType)),
                               .layout = "Default",
                               .action = action,
                               .direction = mapping.config().DirectionOf(action, name)};
  if (auto [map, binding] = IM_GetElement(controlType, controller, set->player); binding) {
    target.category = map->category;
    target.layout = map->layout;
    target.replace = *binding;
  }
  if (!mapping.mapper.Start(std::move(target))) return false;

  set->player.SetMapsEnabled(IMCategories::UI, false);
  data().listeningPlayerInput = set;
  data().listeningController = controller;
  return true;
}

bool GameInput::IsListeningForBindings() {
  return !InputMapping::current().mapper.idle() || data().listeningFrameCountDown > 0;
}

void GameInput::IM_OnEndListening() {
  Data& s = data();
  ActionSet* set = std::exchange(s.listeningPlayerInput, nullptr);
  if (!set) return;
  if (s.hasNewBindings) {
    CheckedSave(set);
    IM_ReloadMaps();
    s.hasNewBindings = false;
  }
  set->player.SetMapsEnabled(IMCategories::UI, true);
  s.listeningFrameCountDown = 2;
}

// --- the record in the settings

void GameInput::CheckedSave(const ActionSet* playerInput) {
  Data& s = data();
  if (!s.currentState && (s.hasNewBindings || s.overrideDeadZone)) s.currentState = std::make_shared<State>();
  if (!s.currentState) return;
  State& state = *s.currentState;
  if (s.overrideDeadZone || state.overrideDeadZone) {
    state.overrideDeadZone = s.overrideDeadZone;
    state.lowerDeadZone = s.lowerDeadZone;
  }
  if (!s.hasNewBindings) return;

  if (!state.imData) state.imData.emplace();
  const rt::InputPlayer& player = (playerInput ? playerInput : s.singlePlayerInput)->player;
  for (ControllerType type : kControllerTypes) {
    const rt::Controller* controller =
        type == s.listeningController->type ? s.listeningController : player.LastUsedController(type);
    if (!controller || !player.Has(*controller)) continue;
    std::vector<State::IMData::ControllerMap> saved;
    for (const rt::ControllerMap& map : *player.maps(*controller))
      if (map.userAssignable)
        saved.push_back(
            {map.ToText(InputMapping::current().config()), map.category, map.layout, controller->mapType()});
    if (!saved.empty()) state.imData->GetControllerMaps(type) = std::move(saved);
  }
}

std::shared_ptr<GameInput::State> GameInput::GetState() {
  CheckedSave(nullptr);
  return data().currentState;
}

void GameInput::Reinit(std::shared_ptr<State> state) {
  Data& s = data();
  ResetToDefaults();
  ResetLowerDeadZoneToDefault();
  s.currentState = std::move(state);
  if (!s.currentState) return;
  for (rt::InputPlayer& player : InputMapping::current().players()) IM_LoadMaps(player);

  // Ignores the record's percentage unless it is marked as an override: it is 0 if the player has only rebound keys.
  if (!s.currentState->overrideDeadZone) return;
  s.overrideDeadZone = true;
  s.lowerDeadZone =
      std::clamp(s.currentState->lowerDeadZone, DeadZone_FromDevice(MIN_DEAD_ZONE), DeadZone_FromDevice(MAX_DEAD_ZONE));
  UpdateDeadZone();
}

void GameInput::ResetToDefaults() {
  if (!data().initialized) return;
  ResetLowerDeadZoneToDefault();
  data().currentState = nullptr;
  for (rt::InputPlayer& player : InputMapping::current().players())
    for (ControllerType type : kControllerTypes) player.LoadDefaultMaps(type);
}

void GameInput::IM_LoadMaps(rt::InputPlayer& player) {
  for (const rt::InputPlayer::ControllerMaps& held : player.controllers()) IM_LoadMaps(player, *held.controller);
}

// Each saved map replaces the one of the same device, category and layout. If one of them can't be read, none is
// replaced: a damaged record must not leave the player without controls.
void GameInput::IM_LoadMaps(rt::InputPlayer& player, const rt::Controller& controller) {
  State* state = data().currentState.get();
  std::vector<rt::ControllerMap>* maps = player.maps(controller);
  if (!state || !state->imData || !maps || maps->empty()) return;
  State::IMData::Maps& saved = state->imData->GetControllerMaps(controller.type);
  if (!saved || saved->empty()) return;

  std::vector<rt::ControllerMap> loaded = *maps;
  try {
    for (const State::IMData::ControllerMap& entry : *saved) {
      auto map = rt::ControllerMap::FromText(entry.dataJson, InputMapping::current().config());
      auto old = std::ranges::find_if(loaded, [&](const rt::ControllerMap& known) {
        return known.device == map.device && known.category == map.category && known.layout == map.layout;
      });
      if (old == loaded.end() || !old->userAssignable) throw std::runtime_error("it doesn't belong here");
      *old = std::move(map);
    }
  } catch (const std::exception& error) {
    vald::LOG::ErrorF("GameInput.IM_LoadMaps: a saved {0} map can't be read, the defaults stay: {1}", controller.type,
                      error.what());
    return;
  }
  *maps = std::move(loaded);
}

void GameInput::IM_ReloadMaps() {
  for (auto& set : data().actionSets) IM_LoadMaps(set->player);
}

}  // namespace rpg
