#include "ui/menus/lobby/lobby_windows.h"

#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/text_field.h"
#include "runtime/ui/text.h"
#include "ui/framework/ui.h"

RT_DESCRIBE(rpg::ui::ConnectingWindow) {
  RT_CALL(UI_Cancel);
}

RT_DESCRIBE(rpg::ui::CreateCoopWindow) {
  RT_EDITOR(_GameName, _Password, _GameNameText, _PasswordText, _ButtonCreateGame);
  RT_CALL(UI_StartGame);
}

RT_DESCRIBE(rpg::ui::EnterPasswordWindow) {
  RT_EDITOR(_GameName, _Password, _ButtonSubmit);
  RT_CALL(UI_Submit);
}

RT_DESCRIBE(rpg::ui::EnterTextWindow) {
  RT_EDITOR(_InputField, _ButtonSubmit);
  RT_CALL(UI_Submit, UpdateSubmitButton);
}

namespace rpg::ui {

// Each window calls a copy of its callback, since the callback may replace the original.

void ConnectingWindow::UI_Cancel() {
  if (auto action = onCancel) action();
}

// --- CreateCoopWindow

void CreateCoopWindow::OnOpenWindow() {
  _GameName->SetText({});
  _Password->SetText({});
  lastSelected = &_GameName->object();
  UI::Select(_GameName);
}

void CreateCoopWindow::ManualUpdate(float dt) {
  Window::ManualUpdate(dt);
  _ButtonCreateGame->SetInteractable(!_GameName->text().empty());
}

void CreateCoopWindow::UI_StartGame() {
  if (auto action = createGame) action(_GameName->text(), _Password->text());
}

std::string CreateCoopWindow::GetInputName(const rt::TextField* inputField) const {
  return _GameName == inputField ? _GameNameText->text() : _Password == inputField ? _PasswordText->text() : "";
}

// --- EnterPasswordWindow

void EnterPasswordWindow::OnOpenWindow() {
  _Password->SetText({});
  UI::Select(_Password);
  UpdateNavigation();
}

void EnterPasswordWindow::ManualUpdate(float dt) {
  Window::ManualUpdate(dt);
  _ButtonSubmit->SetInteractable(!_Password->text().empty());
  UpdateNavigation();
}

// While the password is empty, the field links to nothing. Its mode stays Explicit: with None, a pointer couldn't
// select it.
void EnterPasswordWindow::UpdateNavigation() {
  using enum rt::Links::Mode;
  bool empty = _Password->text().empty();
  _Password->_Links = {.mode = Explicit, .down = empty ? nullptr : _ButtonSubmit.get()};
  _ButtonSubmit->_Links = empty ? rt::Links{.mode = None} : rt::Links{.mode = Explicit, .up = _Password};
}

void EnterPasswordWindow::SetGameName(std::string gameName) {
  _GameName->SetText(std::move(gameName));
}

void EnterPasswordWindow::UI_Submit() {
  if (auto action = onSumbit) action(_Password->text());
}

// --- EnterTextWindow

void EnterTextWindow::ManualUpdate(float dt) {
  Window::ManualUpdate(dt);
  UpdateSubmitButton();
}

void EnterTextWindow::UpdateSubmitButton() {
  _ButtonSubmit->SetInteractable(!_InputField->text().empty());
}

void EnterTextWindow::SetText(std::string text) {
  _InputField->SetText(std::move(text));
}

void EnterTextWindow::UI_Submit() {
  if (auto action = onSumbit) action(_InputField->text());
}

}  // namespace rpg::ui
