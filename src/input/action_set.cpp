#include "input/action_set.h"

#include "input/im_controller.h"
#include "runtime/core/clock.h"
#include "runtime/input/devices.h"
#include "runtime/input/element_names.h"
#include "runtime/input/input_player.h"

namespace rpg {

using ActionSet = GameInput::ActionSet;

// --- single actions

ActionSet::InputAction::InputAction(const rt::InputPlayer& player, ActionRef action,
                                    const IInputActionModifier* modifier)
    : m_player(&player), m_actionID(action.id), m_modifier(modifier) {}

rt::ButtonState ActionSet::InputAction::state() const {
  if (m_modifier && m_modifier->inUse() && !m_modifier->isOn()) return {};
  return m_player->state(m_actionID).side(m_negative);
}

bool ActionSet::InputAction::pressed() const {
  return state().pressed;
}

bool ActionSet::InputAction::down() const {
  return state().down();
}

bool ActionSet::InputAction::up() const {
  return state().up();
}

bool ActionSet::InputAction::repeated() const {
  return state().repeated;
}

std::vector<std::shared_ptr<IController>> ActionSet::InputAction::GetInputControllers() const {
  std::vector<std::shared_ptr<IController>> controllers;
  for (rt::Controller* source : m_player->ControllersTriggering(m_actionID))
    controllers.push_back(IMController::Create(source));
  return controllers;
}

ActionSet::OneAxisInputAction::OneAxisInputAction(const rt::InputPlayer& player, ActionRef action)
    : m_player(&player), m_positive(player, action), m_negative(player, action) {}

float ActionSet::OneAxisInputAction::rawValue() const {
  return m_player->state(actionID()).value;
}

std::vector<std::shared_ptr<IController>> ActionSet::OneAxisInputAction::GetInputControllers() const {
  return m_positive.GetInputControllers();
}

ActionSet::TwoAxisInputAction::TwoAxisInputAction(const rt::InputPlayer& player, ActionRef x, ActionRef y)
    : m_x(player, x), m_y(player, y) {}

int ActionSet::TwoAxisInputAction::actionID() const {
  throw std::logic_error("not implemented: two axes are two actions");
}

std::vector<std::shared_ptr<IController>> ActionSet::TwoAxisInputAction::GetInputControllers() const {
  throw std::logic_error("not implemented: two axes are two actions");
}

// --- the set

ActionSet::ActionSet(rt::InputPlayer& mappedPlayer, InputActionsMode mode)
    : player(mappedPlayer),
      m_mode(mode),
      m_move(player, "MoveHorizontal", "MoveVertical"),
      m_view(player, "ViewHorizontal", "ViewVertical"),
      m_uiNavigation(player, "Horizontal", "Vertical"),
      m_verticalScroll(player, "VerticalScroll"),
      m_horizontalScroll(player, "HorizontalScroll") {
  using enum ControlType;
  for (ControlType button : {Action,        Block,         Dig,
                             Skill1,        Skill2,        Skill3,
                             QuickPanel1,   QuickPanel2,   QuickPanel3,
                             QuickPanel4,   SocialMenu,    SocialMenu2,
                             Map,           DialogAnswer1, DialogAnswer2,
                             DialogAnswer3, Pause,         Inventory,
                             Character,     Journal,       Quests,
                             Submit,        Cancel,        UIAction1,
                             UIAction2,     Info,          MoveToChestBackpack,
                             SellAll,       TabLeft,       TabRight})
    m_actionsMap.try_emplace(button, player, button);
  m_verticalScroll.sensitivity = m_horizontalScroll.sensitivity = 0.01f;
}

const IInputAction* ActionSet::GetInputAction(ControlType controlType) const {
  if (controlType == ControlType::UINavigation) return &m_uiNavigation;
  auto found = m_actionsMap.find(controlType);
  return found != m_actionsMap.end() ? &found->second : nullptr;
}

double ActionSet::idleSeconds() const {
  double lastUse = -std::numeric_limits<double>::infinity();
  for (auto& held : player.controllers()) lastUse = std::max(lastUse, held.controller->lastUse);
  return rt::Clock::current().unscaledTime - lastUse;
}

int ActionSet::systemID() const {
  return player.id;
}

bool ActionSet::hasKeyboard() const {
  return player.LastUsedController(rt::ControllerType::Keyboard);
}

bool ActionSet::hasMouse() const {
  return player.LastUsedController(rt::ControllerType::Mouse);
}

bool ActionSet::hasJoystick() const {
  return player.LastUsedController(rt::ControllerType::Joystick);
}

InputType ActionSet::lastUsed() const {
  auto lastActive = [this](rt::ControllerType type) {
    const rt::Controller* device = player.LastUsedController(type);
    return device ? device->lastActiveFrame() : -1;
  };
  const int pad = lastActive(rt::ControllerType::Joystick);
  const int desk = std::max(lastActive(rt::ControllerType::Keyboard), lastActive(rt::ControllerType::Mouse));
  if (pad < 0 && desk < 0) return InputType::None;
  if (pad >= desk) return InputType::Joystick;
  return walksByMouse ? InputType::Mouse : InputType::Keyboard;
}

int ActionSet::lastUsedGamepad() const {
  const rt::Controller* pad = player.LastUsedController(rt::ControllerType::Joystick);
  return pad ? pad->id : -1;
}

void ActionSet::AddJoystic(const std::shared_ptr<IController>& controller) {
  // a fingerprint reader that reports itself as a joystick
  constexpr std::string_view kFingerprintReader = "uinput-fpc";
  auto pad = std::dynamic_pointer_cast<IMController>(controller);
  if (!pad || pad->inputType() != InputType::Joystick) return;
  if (pad->name() == kFingerprintReader || pad->controller.hardwareName == kFingerprintReader) return;
  IM_AddControllerToPlayer(rt::Devices::current().gamepads.Find(pad->id()), player);
  if (pad->deviceGuid() != rt::Guid() && !IsAssigned(*pad)) m_assignedJoysticks.push_back(pad);
}

void ActionSet::RemoveJoystic(const std::shared_ptr<IController>& controller) {
  auto pad = std::dynamic_pointer_cast<IMController>(controller);
  if (pad && std::erase_if(m_assignedJoysticks, [&](auto& assigned) { return *assigned == *pad; }))
    IM_RemoveControllerFromPlayer(pad->controller, player);
}

void ActionSet::RemoveAllJoystics() {
  m_assignedJoysticks.clear();
  player.RemoveAll(rt::ControllerType::Joystick);
}

bool ActionSet::HasController(const std::shared_ptr<IController>& controller) const {
  auto* device = dynamic_cast<IMController*>(controller.get());
  if (!device) return false;
  return IsAssigned(*device) || (device->inputType() == InputType::Keyboard && player.Has(device->controller));
}

bool ActionSet::IsAssigned(const IMController& controller) const {
  return std::ranges::any_of(m_assignedJoysticks, [&](auto& assigned) { return *assigned == controller; });
}

std::shared_ptr<IController> ActionSet::GetFirstJoystic() const {
  if (rt::Controller* pad = player.LastUsedController(rt::ControllerType::Joystick)) return IMController::Create(pad);
  return m_assignedJoysticks.empty() ? nullptr : m_assignedJoysticks.front();
}

std::string ActionSet::GetBindingName(ControlType controlType, InputType inputType) const {
  const rt::Controller* controller = player.LastUsedController(IM_GetControllerType(inputType));
  const rt::Binding* binding = IM_GetElement(controlType, controller, player).binding;
  return binding ? rt::PrintedLabelOf(*controller, binding->source) : "";
}

void ActionSet::EnableRule(std::string_view ruleSetTag, bool enable) {
  for (rt::LayoutRule& rule : player.layoutRules)
    if (rule.tag == ruleSetTag) rule.enabled = enable;
}

}  // namespace rpg
