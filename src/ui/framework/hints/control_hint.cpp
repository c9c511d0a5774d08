#include "ui/framework/hints/control_hint.h"

#include "data/localization.h"
#include "engine/platform.h"
#include "engine/showing.h"
#include "engine/ui_helper.h"
#include "input/game_input.h"
#include "runtime/scene/world.h"
#include "runtime/ui/text.h"
#include "ui/framework/ui.h"

RT_DESCRIBE(rpg::ui::ControlHint) {
  RT_EDITOR(_ControlType, _ControlNameObject, _ControlName, _ControlIcon, _Text, _ControllerOnlyPlatform, _Input);
  RT_CALL(UpdateHint);
}

namespace rpg::ui {

void ControlHint::OnStart() {
  UpdateHint();
  if (_Text) _Text->SetText(Localization::GetUIText(_Text->text()));
}

IInputActions* ControlHint::actions() const {
  if (_Input == Input::UI && UI::input()) return UI::input();
  // In the couch lobby, no single player controls the windows, and anybody may press.
  if (_Input == Input::UI || _Input == Input::SinglePlayer) return GameInput::singlePlayerInput();
  return GameInput::GetPlayerInput(int(_Input) - int(Input::Player1));
}

// With a mouse, a left click walks in any direction and uses things. So the hints for MoveUp and Action name the left
// button, and those for the other directions stay empty. Block names its mouse button. All others name their keys:
// many mice have only three buttons, and touchpads two.
static std::string NameOf(ControlType control, const IInputActions& input) {
  using enum ControlType;
  const InputType used = input.lastUsed();
  if (used != InputType::Mouse) return input.GetBindingName(control, used);
  if (control == MoveUp || control == Action) return "Left Mouse Button";
  if (control == MoveLeft || control == MoveDown || control == MoveRight) return {};
  std::string button = control == Block ? input.GetBindingName(control, used) : "";
  return button.empty() ? input.GetBindingName(control, InputType::Keyboard) : button;
}

// Action and Block both put down what the hero carries. But with a mouse, Action is the left click, which also makes
// him walk. So the hint names Block there.
static ControlType ButtonFor(ControlType control, InputType used) {
  if (control != ControlType::PutDown) return control;
  return used == InputType::Mouse ? ControlType::Block : ControlType::Action;
}

void ControlHint::UpdateHint() {
  if (_ControlType == ControlType::None || (_ControllerOnlyPlatform && !vald::engine::Platform::console()))
    return object().SetActive(false);
  IInputActions* input = actions();
  if (!input) return;

  const ControlType control = ButtonFor(_ControlType, input->lastUsed());
  const bool pad = input->lastUsed() == InputType::Joystick, named = !pad || !_ControlIcon;
  Show(_ControlIcon, !named);
  if (!named)
    vald::engine::UIHelper::SetSprite(_ControlIcon, GameInput::GetControllerIcon(control, input->GetFirstJoystic()));
  const std::string name = named ? Localization::GetControlName(NameOf(control, *input)) : "";
  Show(_ControlNameObject, !name.empty() && (pad || !vald::engine::Platform::android()));
  if (named && _ControlName) _ControlName->SetText(name);
}

void ControlHint::UpdateAllHints(bool includeInactive) {
  for (ControlHint* hint : rt::World::current().All<ControlHint>(includeInactive)) hint->UpdateHint();
}

void ControlHint::UpdateAllHints(const rt::Ref<rt::SceneObject>& root, bool includeInactive) {
  if (!root) return;
  for (ControlHint* hint : root->GetAllInChildren<ControlHint>(includeInactive)) hint->UpdateHint();
}

void ControlHint::ShowKeysOf(int localHero, rt::SceneObject& root) {
  for (ControlHint* hint : root.GetAllInChildren<ControlHint>()) {
    hint->_Input = Input(int(Input::Player1) + localHero);
    hint->UpdateHint();
  }
}

}  // namespace rpg::ui
