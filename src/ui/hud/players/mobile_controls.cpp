#include "ui/hud/players/mobile_controls.h"

#include "engine/showing.h"
#include "runtime/ui/controls/joystick.h"
#include "shell/settings.h"
#include "ui/hud/items/quick_panel.h"

RT_DESCRIBE(rpg::ui::MobileControls) {
  RT_EDITOR(_Root, _Joystick, _QuickPanel, _SocialButtons, _Scale);
}

namespace rpg::ui {

void MobileControls::ApplySettings() const {
  Show(_Joystick, App::settings().game.showMoveStick());
}

void MobileControls::Update(bool touched, bool gamepad, float dt, const rt::Ref<QuickPanel>& gamepadQuickPanel) {
  if (_Joystick) _Joystick->ManualUpdate(dt);
  bool wanted = touched || (_Joystick && _Joystick->isDragged()) || !gamepad;
  time = wanted ? 0 : time + dt;
  if (hidden != (time >= HIDE_DELAY)) SetVisibility(!hidden, gamepadQuickPanel);
}

void MobileControls::SetVisibility(bool gamepad, const rt::Ref<QuickPanel>& gamepadQuickPanel) {
  hidden = gamepad;
  Show(_Root, !gamepad);
  Show(gamepadQuickPanel, gamepad);
}

}  // namespace rpg::ui
