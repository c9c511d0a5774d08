#include "ui/framework/hints/control_slot.h"

#include "data/localization.h"
#include "input/game_input.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/text.h"
#include "ui/framework/navigation_builder.h"
#include "ui/framework/text_format.h"
#include "ui/framework/ui.h"

RT_DESCRIBE(rpg::ui::ControlSlot) {
  RT_EDITOR(_ControlName, _TextControl1, _ButtonControl1, _TextControl2, _ButtonControl2, _TextControl3,
            _ButtonControl3, _ListenWindow, _ListenBindingText, _CancelText, _ListenDoneActions);
  RT_CALL(UI_ListenForBiniding, UI_PlayButtonSound);
}

namespace rpg::ui {

void ControlSlot::Init(ControlType control) {
  m_controlType = control;
  _ControlName->SetText(Localization::GetControlName(rt::EnumName(control)));
}

void ControlSlot::ShowBinding(const rt::Ref<rt::Text>& text, InputType inputType) const {
  if (text && UI::input())
    text->SetText(Localization::GetControlName(UI::input()->GetBindingName(m_controlType, inputType)));
}

void ControlSlot::UpdateSlot() {
  const IInputActions* input = UI::input();
  if (!input) return;
  rt::Button* left = nullptr;
  auto show = [&](rt::Button& button, const rt::Ref<rt::Text>& text, InputType inputType, bool hasDevice) {
    ShowBinding(text, inputType);
    button.object().SetActive(hasDevice);
    button.SetInteractable(GameInput::IsAssignableForInputType(m_controlType, inputType));
    if (!hasDevice) return;
    // Links only visible buttons: links don't skip hidden ones.
    NavigationBuilder::SetRight(left, &button);
    NavigationBuilder::SetLeft(&button, std::exchange(left, &button));
    NavigationBuilder::SetRight(&button, nullptr);
  };
  show(*_ButtonControl1, _TextControl1, InputType::Keyboard, input->hasKeyboard());
  show(*_ButtonControl2, _TextControl2, InputType::Mouse, input->hasMouse());
  show(*_ButtonControl3, _TextControl3, InputType::Joystick, input->hasJoystick());
  // The device of the selected button may have been unplugged.
  const rt::SceneObject* selected = UI::selectedGameObject();
  if (selected && !selected->activeSelf() && selected->transform().IsChildOf(transform())) UI::Select(selectable());
}

rt::Button* ControlSlot::selectable() const {
  if (control1()->object().activeSelf()) return control1();
  return control2()->object().activeSelf() ? control2() : control3();
}

void ControlSlot::SetUpNeighbours(const Neighbour& s1, const Neighbour& s2, const Neighbour& s3) {
  NavigationBuilder::SetUp(_ButtonControl1, s1);
  NavigationBuilder::SetUp(_ButtonControl2, s2);
  NavigationBuilder::SetUp(_ButtonControl3, s3);
}

void ControlSlot::SetDownNeighbours(const Neighbour& s1, const Neighbour& s2, const Neighbour& s3) {
  NavigationBuilder::SetDown(_ButtonControl1, s1);
  NavigationBuilder::SetDown(_ButtonControl2, s2);
  NavigationBuilder::SetDown(_ButtonControl3, s3);
}

void ControlSlot::UI_ListenForBiniding(InputType inputType) {
  if (std::exchange(m_onListening, true)) return;
  m_listeningIndex = inputType;
  if (!GameInput::ListenForBinding(UI::input(), m_controlType, inputType)) return;
  // While a gamepad's button is awaited, B would be the new one.
  const bool byPad = inputType != InputType::Joystick && UI::input()->lastUsed() == InputType::Joystick;
  const std::string key = byPad ? UI::input()->GetBindingName(ControlType::Cancel, InputType::Joystick) : "Escape";
  _CancelText->SetText(FormatText(Localization::GetUIText("binding_leave"), Localization::GetControlName(key)));
  NotifyListening(true);
}

void ControlSlot::UI_PlayButtonSound() {
  if (auto play = playButtonSound) play();
}

void ControlSlot::OnUpdate() {
  if (!m_onListening) return;
  ShowBinding(_ListenBindingText, m_listeningIndex);
  if (GameInput::IsListeningForBindings()) return;
  m_onListening = false;
  NotifyListening(false);
  UpdateSlot();
  _ListenDoneActions.Invoke();
}

void ControlSlot::NotifyListening(bool listening) const {
  if (auto tell = onListening) tell(listening, _ListenWindow.get());
}

}  // namespace rpg::ui
