#include "ui/menus/scenes/intro.h"

#include "data/localization.h"
#include "engine/platform.h"
#include "engine/showing.h"
#include "levels/shaders.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "ui/framework/ui.h"

RT_DESCRIBE(rpg::ui::Intro) {
  RT_EDITOR(_Default, _Xbox);
  RT_CALL(UI_LoadTutorial, UI_LoadMainMenu);
}

RT_DESCRIBE_NESTED(rpg::ui::Intro, PlatformDepend) {
  RT_EDITOR(_ShowSkipButton, _SkipButton, _StartText);
}

RT_DESCRIBE(rpg::ui::XboxChooseUserScreen) {}

RT_DESCRIBE(rpg::ui::XboxSignInScreen) {
  RT_CALL(SignIn, Exit);
}

namespace rpg::ui {

using vald::engine::Platform;

void Intro::PlatformDepend::SetActive(bool active) const {
  Show(_ShowSkipButton, active);
  Show(_SkipButton, active);
  Show(_StartText, active);
}

void Intro::OnCreate() {
  _Default.SetActive(!Platform::console());
  _Xbox.SetActive(Platform::console());
  Localization::LocalizeUI(&object());
  Shaders::SetShaderParams(false, false, false, false);
}

// Keeps the only visible button selected.
void Intro::OnUpdate() {
  if (App::state() != App::State::NonGameScene) return UI::ClearSelection();
  UI::Update();
  const PlatformDepend& current = Platform::console() ? _Xbox : _Default;
  const auto &reveal = current._ShowSkipButton, &skip = current._SkipButton;
  const bool reveals = reveal && reveal->object().activeInHierarchy();
  if (reveals && skip && skip->object().activeSelf()) return;
  const auto& button = reveals ? reveal : skip;
  if (button && button->object().activeInHierarchy() && UI::selectedOrDealyedGameObject() != &button->object())
    UI::Select(button);
}

void Intro::UI_LoadTutorial() {
  App::LoadTutorial();
}

void Intro::UI_LoadMainMenu() {
  App::LoadMainMenu();
}

}  // namespace rpg::ui
