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

// UI/YesNo. Its layout closes it after an answer. Cancelling it calls neither onYes nor onNo.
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

// UI/Hud/Disconnected: an online game has ended. The screen that holds the window decides what happens next.
class DisconnectedWindow : public MessageWindow {
  RT_CLASS(DisconnectedWindow, MessageWindow)
 public:
  void ShowReason(bool heroIsSaved);  // why the game has ended, and what has become of the hero
};

// UI/Valdrin: about the developers. The screen that holds the window defines what its buttons do. Buttons without an
// address are hidden.
class ValdrinWindow : public Window {
  RT_CLASS(ValdrinWindow, Window)
 public:
  rt::Ref<rt::Button> _ButtonReport, _ButtonValdrin, _ButtonMailUs, _ButtonPrivacy, _ButtonTerms;

 private:
  void OnCreateWindow() override;
};

// For platforms that must pause the game when a gamepad is disconnected. Ours don't.
class ControllerDisconnectedWindow : public Window {
  RT_CLASS(ControllerDisconnectedWindow, Window)
 public:
  static bool isActive() { return false; }
  static bool IsAnyControllerDisconnected() { return false; }
  static void CreateWindow(rt::Transform* /*parent*/, std::function<void()> /*onReconnected*/) {}
};

}  // namespace rpg::ui
