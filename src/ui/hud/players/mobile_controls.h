#pragma once

#include "runtime/core/type.h"

namespace rt {
class Joystick;
class SceneObject;
}  // namespace rt

namespace rpg::ui {

class QuickPanel;

// The stick and the buttons of a touch screen. They are hidden while a gamepad is used.
struct MobileControls {
  RT_STRUCT(MobileControls)
  static constexpr float HIDE_DELAY = 3;  // seconds

  rt::Ref<rt::SceneObject> _Root;
  rt::Ref<rt::Joystick> _Joystick;
  rt::Ref<QuickPanel> _QuickPanel;
  rt::Ref<rt::SceneObject> _SocialButtons;  // online only
  float _Scale = 1.5f;                      // scales the boxes of a dialogue

  bool hidden = false;
  float time = 0;  // seconds since the last touch, while there is a gamepad

  void ApplySettings() const;
  void Update(bool touched, bool gamepad, float dt, const rt::Ref<QuickPanel>& gamepadQuickPanel);
  void SetVisibility(bool gamepad, const rt::Ref<QuickPanel>& gamepadQuickPanel);
};

}  // namespace rpg::ui
