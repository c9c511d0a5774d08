#include "ui/hud/pause_window.h"

#include "data/localization.h"
#include "engine/android.h"
#include "engine/platform.h"
#include "engine/platform_store.h"
#include "engine/showing.h"
#include "game/game.h"
#include "input/game_input.h"
#include "net/coop.h"
#include "net/net_server.h"
#include "runtime/scene/scene_object.h"
#include "runtime/scene/world.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "shell/saves/save_lock.h"
#include "shell/settings.h"
#include "stage/object_creator.h"
#include "ui/framework/game_helpers.h"
#include "ui/framework/hints/control_hint.h"
#include "ui/framework/navigation_builder.h"
#include "ui/framework/ui.h"
#include "ui/framework/widgets/dialogs.h"
#include "ui/framework/widgets/list_control.h"
#include "ui/menus/info/achievements_window.h"
#include "ui/menus/info/rate_us_windows.h"
#include "ui/menus/options_window.h"
#include "ui/menus/report/user_report_window.h"

RT_DESCRIBE(rpg::ui::PauseWindow) {
  RT_EDITOR(_GoCamp, _GoTavern, _TravelNote, _GoSwamp, _GoVillage, _Difficulty, _Achievements, _InviteToGame,
            _SocialPanel, _ButtonReport, _ButtonNews, _ButtonReview, _ButtonReviewiOS, _GamepadMapParent, _RateUsWindow,
            _LeaveWindow);
  RT_CALL(UI_OpenOptions, UI_OpenAchievements, UI_OpenNews, UI_InviteToGame, UI_RebuildNavigation, UI_RateUs,
          UI_Report);
}

namespace rpg::ui {

using game::Game;

namespace {

// The id of the text that says why the party can't travel now; empty when it can.
std::string_view ReasonForNoTravel(const Game& game) {
  const std::string& here = game.currentLocationID();
  const auto has = [&](std::string_view variable) {
    return game.gameVariables()->GetGlobalQuestVariable_Bool(variable);
  };
  if (!App::isMaster()) return "pause_guest";
  if (GameHelpers::isGFCitadelDisableSavesOn()) return "pause_stay";
  if (here == "level_c2_road_encounter_first_warrior") return has("bailiff_beaten") ? "pause_settled" : "pause_stay";
  return here == "level_gloamfen_07" && has("gf_on_story_complete") ? "pause_settled" : "";
}

void UpdateButtonState(bool enabled, bool interactable, const rt::Ref<rt::Button>& button) {
  if (!button) return;
  button->object().SetActive(enabled);
  button->SetInteractable(interactable);
}

}  // namespace

void PauseWindow::OnCreateWindow() {
  if (_Difficulty)
    _Difficulty->onSelectedIndexChanged.Add(
        this, [this](int index) { App::game()->SetDifficulty(m_difficulties.at(index)); });
  Show(_SocialPanel, true);
  Show(_ButtonNews, GameHelpers::HasPage("TQ_NEWS_URL"));
  Show(_ButtonReport, true);
  const bool store = vald::utils::PlatformStore::available();
  Show(_ButtonReviewiOS, store && App::giveUs5Stars());
  Show(_ButtonReview, store && !App::giveUs5Stars());
  Show(_InviteToGame, false);
  if (_RateUsWindow) Adopt(*_RateUsWindow);
  if (_LeaveWindow) Adopt(*_LeaveWindow);
  if (_GamepadMapParent && GameInput::isGamepadPresent() && vald::engine::Platform::console())
    if (rt::SceneObject* map = ObjectCreator::CreateGamepadMap())
      map->transform().SetParent(_GamepadMapParent.get(), false);
}

void PauseWindow::UpdateWindow() {
  Game& game = *App::game();
  if (_Difficulty) {
    m_difficulties = ListControl::InitAsDifficulty(_Difficulty, game.difficulty());  // the master may have changed it
    _Difficulty->SetInteractable(game.difficultyParams().canBeChanged && App::isMaster() &&
                                 !game.currentLocationSurvival() && !game.currentLocationCitadel());
  }
  const std::string_view why = ReasonForNoTravel(game);
  const bool travel = why.empty();
  Show(_TravelNote, !travel);
  if (_TravelNote && !travel) _TravelNote->SetText(Localization::GetUIText(why));
  auto isOpen = [&](std::string_view level) { return game.gameVariables()->IsLevelOpen(level); };
  UpdateButtonState(true, travel && isOpen(Game::campLocationID), _GoCamp);
  UpdateButtonState(isOpen(Game::tavernLocationID), travel && game.CanGoTavern(), _GoTavern);
  UpdateButtonState(isOpen(Game::swampLocationID), travel && game.CanGoSwamp(), _GoSwamp);
  UpdateButtonState(isOpen(Game::villageLocationID), travel && game.CanGoVillage(), _GoVillage);
}

void PauseWindow::RebuildNavigation(bool selectFirst) {
  NavigationBuilder::BuildNavigation(&object(), NavigationBuilder::NavigationMode::Vertical, selectFirst);
}

Window* PauseWindow::openChild() const {
  for (Window* child : std::initializer_list<Window*>{m_optionsWindow.get(), _RateUsWindow.get(),
                                                      m_achievementsWindow.get(), _LeaveWindow.get()})
    if (child && child->open()) return child;
  return nullptr;
}

void PauseWindow::Adopt(Window& child) {
  child.onOpen.Add(this, [this](Window& opened) {
    opened.SetControlInfoPanel(controlInfoPanel);
    opened.UpdateControlInfoPanel();
  });
  child.onClose.Add(this, [this](Window&) { UpdateControlInfoPanel(); });
}

bool PauseWindow::OnCancel() {
  Window* child = openChild();
  if (!child) return UserReportWindow::isOpen();
  if (!child->OnCancel()) child->CloseWindow();
  return true;
}

void PauseWindow::OnOpenWindow() {
  UpdateWindow();
  if (Coop* coop = App::coop()) coop->SetPauseOpen(true);
}

void PauseWindow::OnCloseWindow() {
  if (Coop* coop = App::coop()) coop->SetPauseOpen(false);
  while (Window* child = openChild()) child->CloseWindow();
  Show(controlInfoPanel, false);
  App::UpdateSettings();
  App::SaveSettings();
  ControlHint::UpdateAllHints(false);
}

void PauseWindow::ManualUpdate(float dt) {
  // Whether the question was cancelled in this frame: that press must not close the report, too.
  const bool cancelled = UI::input() && UI::input()->cancel().down();
  if (m_unfinishedReport && !_LeaveWindow->open() && !cancelled) Show(std::exchange(m_unfinishedReport, nullptr), true);
  if (Window* child = openChild()) child->ManualUpdate(dt);
  Window::ManualUpdate(dt);
}

void PauseWindow::Ask(std::string question, std::function<void()> yes) {
  if (!_LeaveWindow) return yes();
  // Closes the windows that would hide the question. An unfinished report is hidden until there is an answer.
  while (Window* child = openChild()) child->CloseWindow();
  for (UserReportWindow* report : rt::World::current().All<UserReportWindow>()) m_unfinishedReport = &report->object();
  Show(m_unfinishedReport, false);
  _LeaveWindow->SetText(std::move(question));
  _LeaveWindow->onYes = std::move(yes);
  _LeaveWindow->OpenWindow();
}

std::string PauseWindow::LeaveWarningText(std::string own) {
  if (!App::isCoop() || !App::isMaster() || !App::server().inGame() || App::coop()->playerCount() < 2) return own;
  if (own.empty()) own = Localization::GetUIText("leave_all_the_same");
  return Localization::GetUIText("leave_host") + " " + own;
}

void PauseWindow::UI_OpenOptions() {
  if (!m_optionsWindow) {
    m_optionsWindow = OptionsWindow::Create(transform(), true);
    m_optionsWindow->onClose.Add(this, [](Window&) {
      App::UpdateSettings();
      App::SaveSettings();
    });
    Adopt(*m_optionsWindow);
  }
  m_optionsWindow->OpenWindow();
}

void PauseWindow::UI_OpenAchievements() {
  if (vald::engine::platforms::Android::googlePlayAutentificated()) return GameHelpers::OpenAchievements();
  if (!m_achievementsWindow) {
    m_achievementsWindow = ObjectCreator::CreateAchievements<AchievementsWindow>();
    Localization::LocalizeUI(&m_achievementsWindow->object());
    m_achievementsWindow->transform().SetParent(&transform(), false);
    Adopt(*m_achievementsWindow);
  }
  m_achievementsWindow->OpenWindow();
}

void PauseWindow::UI_OpenNews() {
  GameHelpers::OpenPage("TQ_NEWS_URL");
}

void PauseWindow::UI_RateUs() {
  GameHelpers::OpenRateUs(App::game()->currentLocationMap() ? "map_pause" : "game_pause");
}

void PauseWindow::OnScreenshot(bool on) {
  object().SetActive(!on);
}

void PauseWindow::UI_Report() {
  auto hide = [self = rt::Ref(this)](bool on) {
    if (self) self->OnScreenshot(on);
  };
  UserReportWindow::ShowReportWindow(
      UI::input(), [hide] { hide(true); }, [hide] { hide(false); }, {});
}

}  // namespace rpg::ui
