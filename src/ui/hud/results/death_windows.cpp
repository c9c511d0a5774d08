#include "ui/hud/results/death_windows.h"

#include "data/localization.h"
#include "engine/showing.h"
#include "game/game.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "services/social/social.h"
#include "shell/app.h"
#include "ui/framework/game_helpers.h"
#include "ui/framework/navigation_builder.h"
#include "ui/framework/text_format.h"
#include "ui/framework/ui.h"

RT_DESCRIBE(rpg::ui::DeathWindow) {
  RT_EDITOR(_Question, _RestartButton, _GoCampButton, _GoTavernButton, _GoSwampButton, _GoVillageButton, _RestartText,
            _GoCampText);
}

RT_DESCRIBE(rpg::ui::SurvivalDeathWindow) {
  RT_EDITOR(_Caption, _ScoreText, _BestScore, _ButtonRatings);
  RT_CALL(UI_OpenScores);
}

RT_DESCRIBE(rpg::ui::SurvivalWaveWindow) {
  RT_EDITOR(_TextWaveNumber);
}

namespace rpg::ui {

namespace {

void SetInactive(rt::Button& button, rt::Text& text) {
  button.SetInteractable(false);
  button.Get<rt::Image>()->_Color = GlobalParams::game().uiDisabledColor;
  text.SetColor(GlobalParams::game().uiDisabledColor);
}

}  // namespace

void DeathWindow::OnOpenWindow() {
  game::Game& game = *App::game();
  if (!game.gameVariables()->IsLevelOpen(game::Game::campLocationID)) SetInactive(*_GoCampButton, *_GoCampText);

  bool tavern = game.CanGoTavern(), swamp = game.CanGoSwamp(), village = game.CanGoVillage();
  bool camp = !village && !tavern;
  tavern = tavern && !swamp && !village;
  swamp = swamp && !village;
  Show(_GoCampButton, camp);
  Show(_GoCampText, camp);
  Show(_GoTavernButton, tavern);
  Show(_GoSwampButton, swamp);
  Show(_GoVillageButton, village);
  if (!App::isMaster()) {
    for (auto& button : {_RestartButton, _GoCampButton, _GoTavernButton, _GoSwampButton, _GoVillageButton})
      button->SetInteractable(false);
    if (_Question) _Question->SetText(_Question->text() + " " + Localization::GetUIText("pause_guest"));
    return;
  }
  auto goTo = camp ? _GoCampButton : tavern ? _GoTavernButton : swamp ? _GoSwampButton : _GoVillageButton;

  if (game::Game::IsRoadLevel(game.currentLocationID())) {  // a road encounter can't be restarted
    SetInactive(*_RestartButton, *_RestartText);
    if (_Question) _Question->SetText(Localization::GetUIText("hud_death_on_road"));
    UI::Select(goTo);
    goTo->_Links.mode = rt::Links::Mode::None;
  } else {
    UI::Select(_RestartButton);
    NavigationBuilder::SetRight(_RestartButton, goTo);
  }
}

void SurvivalDeathWindow::SetScore(int score, std::string_view leaderboardID) {
  _ScoreText->SetText(std::to_string(score));
  Show(_ButtonRatings, GameHelpers::HasLeaderboards());
  const auto* board = App::social() ? App::social()->GetLeaderboard(leaderboardID) : nullptr;
  Show(_BestScore, board != nullptr);
  if (board) _BestScore->SetText(FormatText(Localization::GetUIText("hud_best_score"), board->value));
}

void SurvivalDeathWindow::SetNights(int nights) {
  SetScore(nights, {});
  _Caption->SetText(Localization::GetUIText("hud_nights"));
}

void SurvivalDeathWindow::UI_OpenScores() {
  GameHelpers::OpenSurvivalLeaderboard(App::game()->currentLocationID());
}

void SurvivalWaveWindow::SetWaveNumber(int number) {
  if (_TextWaveNumber) _TextWaveNumber->SetText(std::to_string(number));
}

}  // namespace rpg::ui
