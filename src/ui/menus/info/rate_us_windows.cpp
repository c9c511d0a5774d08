#include "ui/menus/info/rate_us_windows.h"

#include "engine/platform_store.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "ui/framework/game_helpers.h"
#include "ui/framework/navigation_builder.h"

RT_DESCRIBE(rpg::ui::ChangelogWindow) {
  RT_EDITOR(_TextChangelog, _ButtonReview, _ButtonReviewiOS);
  RT_CALL(UI_RebuildNavigation, UI_RateUs);
}

RT_DESCRIBE(rpg::ui::RateUsWindow) {
  RT_CALL(UI_SetPlace, UI_RateUs);
}

namespace rpg::ui {

void ChangelogWindow::OnCreateWindow() {
  const bool store = vald::utils::PlatformStore::available();
  _ButtonReviewiOS->object().SetActive(store && App::giveUs5Stars());
  _ButtonReview->object().SetActive(store && !App::giveUs5Stars());
}

void ChangelogWindow::UI_RebuildNavigation() {
  NavigationBuilder::Create(&object())
      .SetNavigationMode(NavigationBuilder::NavigationMode::Matrix, 2)
      .BuildNavigation(true)
      .SelectFirst();
}

void ChangelogWindow::UI_RateUs() {
  GameHelpers::OpenRateUs("changelog");
}

void RateUsWindow::UI_RateUs() {
  GameHelpers::OpenRateUs(place);
  CloseWindow();
}

}  // namespace rpg::ui
