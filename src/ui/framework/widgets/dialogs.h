#pragma once

#include "ui/framework/window.h"

namespace rt {
class Button;
class Text;
}  // namespace rt

namespace rpg::ui {

// UI/Message
class MessageWindow : public Window {
  RT_CLASS(MessageWindow, Window)
 public:
  rt::Ref<rt::Text> _Text;

  void SetText(std::string text);
};

// UI/YesNo. It is the layout that closes it after an answer; cancelling it gives none.
class YesNoWindow : public Window {
  RT_CLASS(YesNoWindow, Window)
 public:
  rt::Ref<rt::Text> _Text;
  std::function<void()> onYes, onNo;

  const std::string& text() const;
  void SetText(std::string text);

  void UI_Yes();
  void UI_No();
};

// UI/Hud/Disconnected: an online game is over. The screen that holds it says what follows.
class DisconnectedWindow : public MessageWindow {
  RT_CLASS(DisconnectedWindow, MessageWindow)
 private:
  void OnOpenWindow() override;
};

// UI/Valdrin: who has made the game. The screen that holds it says what its buttons do; those without an address go.
class ValdrinWindow : public Window {
  RT_CLASS(ValdrinWindow, Window)
 public:
  rt::Ref<rt::Button> _ButtonReport, _ButtonValdrin, _ButtonMailUs, _ButtonPrivacy, _ButtonTerms;

 private:
  void OnCreateWindow() override;
};

// For a platform that must stop the game when a gamepad is lost. None of ours does.
class ControllerDisconnectedWindow : public Window {
  RT_CLASS(ControllerDisconnectedWindow, Window)
 public:
  static bool isActive() { return false; }
  static bool IsAnyControllerDisconnected() { return false; }
  static void CreateWindow(rt::Transform* /*parent*/, std::function<void()> /*onReconnected*/) {}
};

}  // namespace rpg::ui
