#include "ui/framework/widgets/dialogs.h"

#include "data/localization.h"
#include "engine/showing.h"
#include "net/net_server.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "ui/framework/game_helpers.h"

RT_DESCRIBE(rpg::ui::MessageWindow) {
  RT_EDITOR(_Text);
}

RT_DESCRIBE(rpg::ui::YesNoWindow) {
  RT_EDITOR(_Text);
  RT_CALL(UI_Yes, UI_No);
}

RT_DESCRIBE(rpg::ui::DisconnectedWindow) {}

RT_DESCRIBE(rpg::ui::ValdrinWindow) {
  RT_EDITOR(_ButtonReport, _ButtonValdrin, _ButtonMailUs, _ButtonPrivacy, _ButtonTerms);
}

RT_DESCRIBE(rpg::ui::ControllerDisconnectedWindow) {}

namespace rpg::ui {

void MessageWindow::SetText(std::string text) {
  if (_Text) _Text->SetText(std::move(text));
}

const std::string& YesNoWindow::text() const {
  return _Text->text();
}

void YesNoWindow::SetText(std::string text) {
  if (_Text) _Text->SetText(std::move(text));
}

void DisconnectedWindow::ShowReason(bool heroIsSaved) {
  const bool hostHasLeft = App::server().connected();
  SetText(Localization::GetUIText(hostHasLeft ? "hud_host_left" : "hud_disconnected") + " " +
          Localization::GetUIText(heroIsSaved ? "hud_hero_saved" : "hud_hero_unsaved"));
}

void ValdrinWindow::OnCreateWindow() {
  Show(_ButtonValdrin, GameHelpers::HasPage("_VALDRIN_SITE_URL"));
  Show(_ButtonMailUs, GameHelpers::HasPage("SUPPORT_EMAIL"));
  Show(_ButtonPrivacy, GameHelpers::HasPage("_VALDRIN_PRIVACY_URL"));
  Show(_ButtonTerms, GameHelpers::HasPage("_VALDRIN_TERMS_URL"));
}

// Calls a copy, since the answer may replace the original.
void YesNoWindow::UI_Yes() {
  if (auto answer = onYes) answer();
}

void YesNoWindow::UI_No() {
  if (auto answer = onNo) answer();
}

}  // namespace rpg::ui
