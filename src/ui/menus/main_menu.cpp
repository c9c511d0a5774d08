#include "ui/menus/main_menu.h"

#include "data/global_params.h"
#include "data/localization.h"
#include "engine/android.h"
#include "engine/platform.h"
#include "engine/showing.h"
#include "engine/sound/music_manager.h"
#include "foundation/game_time.h"
#include "foundation/url.h"
#include "input/game_input.h"
#include "input/input_actions.h"
#include "levels/shaders.h"
#include "net/net_server.h"
#include "runtime/audio/audio_source.h"
#include "runtime/render/graphics.h"
#include "runtime/render/post_effects.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"
#include "runtime/scene/world.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/control.h"
#include "runtime/ui/group.h"
#include "runtime/ui/image.h"
#include "runtime/ui/scroll_view.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "shell/build_settings.h"
#include "shell/saves/saves.h"
#include "shell/saves/slot_backups.h"
#include "shell/settings.h"
#include "stage/lights/simple_light_manager.h"
#include "stage/object_creator.h"
#include "ui/framework/game_helpers.h"
#include "ui/framework/hints/control_hint.h"
#include "ui/framework/text_format.h"
#include "ui/framework/ui.h"
#include "ui/framework/widgets/dialogs.h"
#include "ui/menus/info/achievements_window.h"
#include "ui/menus/info/news_window.h"
#include "ui/menus/lobby/lobby.h"
#include "ui/menus/options_window.h"
#include "ui/menus/report/user_report_window.h"
#include "ui/menus/slots/game_slot.h"
#include "ui/menus/slots/slot_windows.h"
#include "ui/menus/start/customisation_window.h"
#include "ui/menus/start/difficulty_window.h"
#include "ui/menus/start/start_couch_window.h"

RT_DESCRIBE(rpg::ui::MainMenuCreator) {}

RT_DESCRIBE(rpg::ui::MainMenu) {
  RT_EDITOR(_Canvas, _Single, _Couch, _Coop);
  RT_EDITOR(_Lobby);
  RT_EDITOR(_GameSlotTemplate, _DeleteGameIcon, _BottomButtons, _ButtonSingle, _ButtonCouch, _ButtonCoop, _ButtonExit,
            _HasNewsSign, _GameVersion, _GameModeSwitchSound, _EnableGFEntourage, _GraveyardEvent, _HalloweenEvent,
            _TrophiesObject, _TrophyStory, _TrophySurvival, _TrophyHalloween, _TrophyGloamfen, _ButtonNews,
            _NoCoopObject, _XboxAvatarObject, _GamepadRequiredObject);
  RT_EDITOR(_OptionsParent, _AchievementsParent, _News, _Valdrin, _DifficultyWindow, _CustomisationWindow,
            _StartCouchWindow, _SelectHeroWindow, _CoopSelectSaveWindow, _DeleteGameSaveWindow, _SelectCopyWindow,
            _TakeBackWindow, _LeaveWindow, _ErrorWindow, _DisconnectedWindow);
  RT_CALL(UI_PlaySurvival, UI_OnSingle, UI_OnCouch, UI_Exit, UI_OpenOptions, UI_OpenAchievements, UI_OpenLeaderboard,
          UI_StoryCompleteTrophy, UI_GloamfenCompleteTrophy, UI_ReportFromValdrin, UI_OpenPage, UI_OpenChangelog,
          UI_MailUs, UI_XboxChangeUser);
}

RT_DESCRIBE_NESTED(rpg::ui::MainMenu, GameMode) {
  RT_EDITOR(_Object, _GameSlots, _GamesScrollRect);
}

RT_DESCRIBE_NESTED(rpg::ui::MainMenu, Event) {
  RT_EDITOR(_Object, _On, _Off, _OpenEffect, _ButtonPlay, _ButtonScores, _Score);
}

RT_DESCRIBE_NESTED(rpg::ui::MainMenu, Trophy) {
  RT_EDITOR(_Object, _Effect, _Button);
}

RT_DESCRIBE_NESTED(rpg::ui::MainMenu, MenuData) {
  type.stored("lastNewsNumber", &MenuData::lastNewsNumber)
      .stored("changelogVersion", &MenuData::changelogVersion)
      .stored("survivalOpen", &MenuData::survivalOpen)
      .stored("storyComplete", &MenuData::storyComplete)
      .stored("survivalComplete", &MenuData::survivalComplete)
      .stored("halloweenComplete", &MenuData::halloweenComplete)
      .stored("gloamfenComplete", &MenuData::gloamfenComplete)
      .stored("halloweenOpenYear", &MenuData::halloweenOpenYear)
      .stored("look", &MenuData::look);
}

namespace rpg::ui {

using vald::engine::Platform;

namespace {

constexpr std::string_view kMenuDataID = "main_menu";

// Applies the graphics options to the scene behind the menu, so that the player sees their effect.
void ApplyEffects() {
  for (rt::PostEffects* effects : rt::World::current().All<rt::PostEffects>()) {
    if (effects->_Bloom) effects->_Bloom->enabled = App::settings().graphics.bloom();
    if (effects->_Grading) effects->_Grading->enabled = App::settings().graphics.colorGrading;
  }
}

bool IsCancelPressed(const IInputActions* input) {
  return input && input->cancel().down();
}

}  // namespace

void MainMenuCreator::OnCreate() {
  ObjectCreator::CreateMainMenu();
}

void MainMenu::OnCreate() {
  _Canvas->SetEnabled(false);
}

void MainMenu::Init() {
  if (m_initialized) return;
  MusicManager::PlayMusic(GlobalParams::sound().mainMenuMusic.get(), 1, 1, true);
  if (auto stored = App::LoadCustomData<MenuData>(kMenuDataID)) m_menuData = *stored;
  else m_menuData.changelogVersion = App::gameVersion();
  Shaders::SetShaderParams(false, false, false, false);
  SimpleLightManager().Reinit();
  ApplyEffects();
  ResetInput(false);

  InitWindows();
  _EnableGFEntourage.Invoke();
  _GameVersion->SetText("v" + App::gameVersion().shownVersion());
  InitTrophies();
  InitEvents();

  FillSlots(_Single, &MainMenu::PlaySave_Single);
  FillSlots(_Couch, &MainMenu::PlaySave_Couch);
  for (const GameSave* save : m_gameSaves.NewestFirst()) AddBackupsEntry(*save);
  if (!m_gameSaves.saves().empty()) {
    GameSlot& entry = _GameSlotTemplate->CopyTo(*_Single._GameSlots, "Delete");
    entry.Init(Localization::GetUIText("delete_game"), [this] { _DeleteGameSaveWindow->OpenWindow(); });
    entry.SetIcon(_DeleteGameIcon.get());
  }
  for (const auto& button : {_ButtonExit, _ButtonCouch}) button->object().SetActive(!App::isTouchMode());
  Show(_ButtonNews, false);
  for (const auto& unused : {_NoCoopObject, _XboxAvatarObject}) Show(unused, false);
  if (_GamepadRequiredObject) rt::Destroy(_GamepadRequiredObject.get());
  _Lobby->Init(*this);

  SetGameMode(game::GameMode::Single);
  m_initialized = true;
  BuildNavigation(*_Single._GameSlots, true);
  StoreSeenNews();
  InitNews();  // last: news that open by themselves must keep the selection
  ControlHint::UpdateAllHints(false);
  _Canvas->SetEnabled(true);
}

void MainMenu::InitWindows() {
  m_achievements = ObjectCreator::CreateAchievements<AchievementsWindow>();
  m_achievements->transform().SetParent(_AchievementsParent.get(), false);
  Localization::LocalizeUI(&object());
  if (Platform::desktop() || (Platform::console() && GameInput::isGamepadPresent())) {
    m_controlInfoPanel = ObjectCreator::CreateControlInfoPanel<ControlInfoPanel>();
    m_controlInfoPanel->transform().SetParent(&_Canvas->transform(), false);
    m_controlInfoPanel->object().SetActive(false);
  }
  for (const auto& window :
       std::initializer_list<rt::Ref<Window>>{_News, m_achievements, _Valdrin, _DifficultyWindow, _CustomisationWindow,
                                              _StartCouchWindow, _SelectHeroWindow, _CoopSelectSaveWindow,
                                              _DeleteGameSaveWindow, _SelectCopyWindow, _TakeBackWindow, _LeaveWindow})
    InitWindow(*window);
  InitWindow(*_ErrorWindow, false);
  InitWindow(*_DisconnectedWindow, false);

  m_gameSaves.Init();
  _SelectHeroWindow->Init(_GameSlotTemplate, m_gameSaves);
  _CoopSelectSaveWindow->Init(_GameSlotTemplate, m_gameSaves);
  _SelectCopyWindow->Init(_GameSlotTemplate, m_gameSaves);
  _DeleteGameSaveWindow->Init(_GameSlotTemplate, m_gameSaves);
  _DeleteGameSaveWindow->onDeleteSave = [this](int index) { DeleteSave(index); };
}

void MainMenu::InitWindow(Window& window, bool cancellable) {
  m_openWindows.AddWindow(window, m_controlInfoPanel);
  window.onClose.Add(this, [this](Window& closed) { OnCloseWindow(closed); });
  if (!cancellable) m_notCancellable.emplace_back(&window);
}

void MainMenu::OnCloseWindow(Window& window) {
  if (&window == m_options.get()) {
    SaveSettings();
    ControlHint::UpdateAllHints(false);
  } else if (&window == _StartCouchWindow.get()) {
    ResetInput(false);
  } else if (&window == _DeleteGameSaveWindow.get()) {
    BuildNavigation(*_Single._GameSlots, !UI::selectedOrDealyedGameObject());
  }
  if (Window* below = m_openWindows.top()) below->UpdateControlInfoPanel();
  onWindowClosed(window);
}

void MainMenu::FillSlots(GameMode& list, Play play) {
  // A couch game comes before the heroes of its guests, which were saved with it.
  constexpr auto HAS_SAVE_SLOT_TIME_ADDITION = std::chrono::seconds(5);
  for (const GameSave* save : m_gameSaves.NewestFirst(HAS_SAVE_SLOT_TIME_ADDITION))
    if (save->info)
      _GameSlotTemplate->CopyTo(*list._GameSlots, *save, save->saveText,
                                [this, play, index = save->index] { (this->*play)(index); });
  _GameSlotTemplate->CopyTo(*list._GameSlots, "New").Init(Localization::GetUIText("new_game"), [this, play] {
    (this->*play)(-1);
  });
}

void MainMenu::AddBackupsEntry(const GameSave& save) {
  const std::vector<App::GameSaveInfo> copies = App::GetSlotBackups(save.index);
  if (copies.empty()) return;
  auto ask = [this, &save, copies](int position) {
    const App::GameSaveInfo& copy = copies[position];
    _TakeBackWindow->SetText(
        FormatText(Localization::GetUIText("take_back_ask"), save.saveText, GameSaves::InfoText(copy)));
    _TakeBackWindow->onYes = [index = save.index, copy] {
      App::RestoreSlot(index, copy);
      App::LoadMainMenu();  // reloads the menu, which then shows the hero as he was
    };
    _TakeBackWindow->OpenWindow();
  };
  auto choose = [this, &save, copies, ask] {
    _SelectCopyWindow->ResetCopies(save, copies);
    _SelectCopyWindow->onHeroSelected = ask;
    _SelectCopyWindow->OpenWindow();
  };
  GameSlot& entry = _GameSlotTemplate->CopyTo(*_Single._GameSlots, save, Localization::GetUIText("take_back"), choose);
  entry.object().SetName("TakeBack");
  entry._GameSaveIcon->object().SetActive(false);
}

// The record is written with the next save, or when the program ends.
void MainMenu::StoreSeenNews() const {
  App::SaveCustomData(kMenuDataID, m_menuData);
}

void MainMenu::SaveSettings() {
  StoreSeenNews();
  App::UpdateSettings();
  App::SaveSettings();
}

void MainMenu::ResetInput(bool couchMode) {
  GameInput::ResetInput(std::vector<IInputActions*>(couchMode ? GameInput::kMaxPlayerInputs : 0));
  if (!couchMode) GameInput::SetInputTo(GameInput::singlePlayerInput());
}

void MainMenu::OnUpdate() {
  if (!m_initialized) return;
  const float dt = vald::GameTime::realDeltaTime();
  m_gameSaves.DrawNextIcon();
  m_autoScroll.Update(dt);
  // Selects nothing once a game has been chosen: keys pressed under the loading screen must not choose another.
  if (!App::isInMainMenu()) return UI::ClearSelection();

  const bool cancel = IsCancelPressed(GameInput::singlePlayerInput()) || IsCancelPressed(UI::input());
  if (cancel && !UserReportWindow::isOpen() && !std::ranges::count(m_notCancellable, rt::Ref(m_openWindows.top())))
    m_openWindows.CancelTop();
  m_openWindows.UpdateAll(dt);
  if (m_options && m_options->open()) ApplyEffects();
  if (auto* buttons = _BottomButtons ? _BottomButtons->object().Get<rt::Group>() : nullptr)
    buttons->_Alpha = topWindow() ? 0 : 1;  // the hints of the window's keys are in the same place
  UI::Update();
}

// --- Modes

MainMenu::GameMode* MainMenu::PanelOf(game::GameMode mode) {
  using enum game::GameMode;
  return mode == Single ? &_Single : mode == Couch ? &_Couch : mode == Coop ? &_Coop : nullptr;
}

void MainMenu::SetGameMode(game::GameMode mode) {
  if (mode == m_gameMode) return;
  rt::Graphics::Dissolve();
  if (GameMode* old = PanelOf(m_gameMode)) old->_Object->SetActive(false);
  if (GameMode* panel = PanelOf(mode)) {
    panel->_Object->SetActive(true);
    m_autoScroll.Init(panel->_GamesScrollRect, 0.2f, 0.75f, true);
  }
  for (auto [button, its] : {std::pair{_ButtonSingle, game::GameMode::Single},
                             {_ButtonCouch, game::GameMode::Couch},
                             {_ButtonCoop, game::GameMode::Coop}})
    button->object().Find("Mark")->SetActive(its == mode);
  for (Event* event : {&_GraveyardEvent, &_HalloweenEvent})  // unlike m_events, this includes a locked arena
    if (event->_Object) event->_Object->SetActive(mode != game::GameMode::Coop);
  _GameModeSwitchSound->Play();
  m_gameMode = mode;
  onGameModeChanged(mode);
}

void MainMenu::ShowSlots(game::GameMode mode) {
  if (mode == m_gameMode) return;
  SetGameMode(mode);
  BuildNavigation(*PanelOf(mode)->_GameSlots, true);
  PanelOf(mode)->_GamesScrollRect->SetVerticalPosition(1);
  // Connects offline at once, without waiting for the relay's goodbye: a slot that is pressed before that needs the
  // offline room.
  App::server().Disconnect();
  App::server().ConnectOffline();
}

// --- Buttons

void MainMenu::UI_Exit() {
  SaveSettings();
  if (MayClose()) rt::World::current().Quit();
}

bool MainMenu::MayClose() {
  if (!App::lastSaveFailed() || App::SaveToFile()) return true;
  _LeaveWindow->onYes = [] { rt::World::current().Quit(); };
  if (!_LeaveWindow->open()) _LeaveWindow->OpenWindow();
  return false;
}

void MainMenu::UI_OpenOptions() {
  if (!m_options) {
    m_options = OptionsWindow::Create(*_OptionsParent, false);
    InitWindow(*m_options);
  }
  m_options->OpenWindow();
}

void MainMenu::UI_OpenAchievements() {
  if (vald::engine::platforms::Android::googlePlayAutentificated()) GameHelpers::OpenAchievements();
  else m_achievements->OpenWindow();
}

void MainMenu::UI_OpenLeaderboard(std::string leaderboardName) {
  GameHelpers::OpenLeaderboard(leaderboardName);
}

void MainMenu::UI_ReportFromValdrin() {
  auto show = [window = _Valdrin](bool shown) { Show(window, shown); };
  UserReportWindow::ShowReportWindow(
      UI::input(), [show] { show(false); }, [show] { show(true); }, {});
}

void MainMenu::UI_OpenPage(std::string setting) {
  GameHelpers::OpenPage(setting);
}

void MainMenu::UI_MailUs() {
  vald::Url::Open(fmt::format("mailto:{}?subject={}", BuildSettings::Get("SUPPORT_EMAIL"), GlobalParams::gameName));
}

void MainMenu::UI_XboxChangeUser() {
  App::LoadChooseUser();
}

}  // namespace rpg::ui
