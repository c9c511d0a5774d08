#pragma once

#include "ui/framework/window.h"

namespace rt {
class Button;
class Text;
class TextField;
}  // namespace rt

namespace rpg::ui {

// UI/Lobby/Connecting. Only its button cancels, not the cancel key.
class ConnectingWindow : public Window {
  RT_CLASS(ConnectingWindow, Window)
 public:
  std::function<void()> onCancel;
  void UI_Cancel();
};

// UI/Lobby/CreateGame: the name of a new room, and perhaps a password.
class CreateCoopWindow : public Window {
  RT_CLASS(CreateCoopWindow, Window)
 public:
  rt::Ref<rt::TextField> _GameName, _Password;
  rt::Ref<rt::Text> _GameNameText, _PasswordText;
  rt::Ref<rt::Button> _ButtonCreateGame;
  std::function<void(std::string gameName, std::string password)> createGame;

  void UI_StartGame();
  std::string GetInputName(const rt::TextField* inputField) const;  // the field's caption, for an on-screen keyboard
  void ManualUpdate(float dt) override;

 private:
  void OnOpenWindow() override;
};

// UI/Lobby/EnterPassword
class EnterPasswordWindow : public Window {
  RT_CLASS(EnterPasswordWindow, Window)
 public:
  rt::Ref<rt::Text> _GameName;
  rt::Ref<rt::TextField> _Password;
  rt::Ref<rt::Button> _ButtonSubmit;
  std::function<void(std::string password)> onSumbit;

  void SetGameName(std::string gameName);
  void UI_Submit();
  void UpdateNavigation();
  void ManualUpdate(float dt) override;

 private:
  void OnOpenWindow() override;
};

// UI/Lobby/EnterName
class EnterTextWindow : public Window {
  RT_CLASS(EnterTextWindow, Window)
 public:
  rt::Ref<rt::TextField> _InputField;
  rt::Ref<rt::Button> _ButtonSubmit;
  std::function<void(std::string text)> onSumbit;

  void SetText(std::string text);
  void UI_Submit();
  void UpdateSubmitButton();
  void ManualUpdate(float dt) override;

 private:
  void OnOpenWindow() override { UpdateSubmitButton(); }
};

}  // namespace rpg::ui
