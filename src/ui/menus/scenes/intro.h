#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Button;
class Text;
}  // namespace rt

namespace rpg::ui {

// UI/Intro: the story page before a new game.
class Intro : public rt::Component {
  RT_CLASS(Intro, rt::Component)
 public:
  struct PlatformDepend {
    RT_STRUCT(PlatformDepend)
    rt::Ref<rt::Button> _ShowSkipButton, _SkipButton;
    rt::Ref<rt::Text> _StartText;

    void SetActive(bool active) const;
  };

  PlatformDepend _Default, _Xbox;

  void UI_LoadTutorial();
  void UI_LoadMainMenu();
  void OnCreate() override;
  void OnUpdate() override;
};

// For consoles on which a player must be chosen and signed in first. Our platforms don't need them.
class XboxChooseUserScreen : public rt::Component {
  RT_CLASS(XboxChooseUserScreen, rt::Component)
};

class XboxSignInScreen : public rt::Component {
  RT_CLASS(XboxSignInScreen, rt::Component)
 public:
  void SignIn() {}
  void Exit() {}
};

}  // namespace rpg::ui
