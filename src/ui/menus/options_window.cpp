#include "ui/menus/options_window.h"

#include <filesystem>

#include "data/localization.h"
#include "engine/platform.h"
#include "engine/sound/sound.h"
#include "foundation/game_time.h"
#include "foundation/url.h"
#include "input/game_input.h"
#include "input/input_actions.h"
#include "net/net_server.h"
#include "runtime/audio/audio_source.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/controls/text_field.h"
#include "runtime/ui/controls/toggle.h"
#include "runtime/ui/focus.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/scroll_view.h"
#include "shell/app.h"
#include "stage/object_creator.h"
#include "ui/framework/game_helpers.h"
#include "ui/framework/hints/control_slot.h"
#include "ui/framework/navigation_builder.h"
#include "ui/framework/ui.h"
#include "ui/framework/widgets/dialogs.h"
#include "ui/framework/widgets/list_control.h"

RT_DESCRIBE(rpg::ui::OptionsWindow) {
  RT_EDITOR(_ToggleControls, _ToggleGraphics, _ToggleAudio, _ToggleGame, _ToggleLanguage, _LanguageNote);
  RT_EDITOR(_ControlsObject, _ControlsObjectConsole, _ControlsParent, _GamepadMap1Point, _Controls, _GamepadHeading,
            _ControlsScrollRect, _ControllerDeadZone, _ButtonSound, _BlockPanel);
  RT_EDITOR(_LightWay, _Bloom, _ColorGrading, _Fullscreen, _60FPS, _VSync, _Antialiasing, _Resolution,
            _ResolutionObject, _ApplyGraphicsChangesObject, _ConfirmGraphicsChangesWindow);
  RT_EDITOR(_SoundVolume, _MusicVolume, _PlayerName, _AutoAttack, _CoopIndicator, _FriendlyKick, _ShowMoveStick,
            _DisableTouches, _AllowCrossplay, _Languages, _LanguagesScrollRect);
  RT_CALL(UI_SelectTab, UI_ApplyGraphicsChanges, UI_SetControlsToDefault, UI_SetLanguage);
}

RT_DESCRIBE_NESTED(rpg::ui::OptionsWindow, Language) {
  RT_EDITOR(_LanguageCode, _Toggle);
}

namespace rpg::ui {

using vald::GameTime;
using vald::engine::Platform;

static App::IGraphics& Graphics() {
  return App::settings().graphics;
}

OptionsWindow* OptionsWindow::Create(rt::Transform& parent, bool gameMode) {
  rt::Ref window = ObjectCreator::CreateOptions<OptionsWindow>();
  Localization::LocalizeUI(&window->object());
  window->transform().SetParent(&parent, false);
  window->Init(gameMode);
  return window.get();
}

void OptionsWindow::Init(bool gameMode) {
  InitControls();
  InitGraphics();
  UpdateSounds();
  _SoundVolume->onChange.Add(this, &Sound::SetSoundVolume);
  _MusicVolume->onChange.Add(this, &Sound::SetMusicVolume);
  InitGame();
  InitLanguages();
  InitTabs(gameMode);
}

void OptionsWindow::UpdateSounds() {
  _SoundVolume->SetValue(Sound::soundVolume());
  _MusicVolume->SetValue(Sound::musicVolume());
}

rt::Routine OptionsWindow::OpenInFileBrowser(std::string filePath) {
  co_await rt::RealSeconds(5);
  std::string address = "file://";
  for (const auto& name : std::filesystem::absolute(filePath).parent_path().relative_path())
    address += "/" + vald::Url::EscapeURL(name.string());
  vald::Url::Open(address + "/");
}

void OptionsWindow::OnOpenWindow() {
  _ToggleAudio->SetOn(true);
  UI::Select(&_MusicVolume->object());
  _FriendlyKick->SetInteractable(App::isMaster());
}

void OptionsWindow::OnCloseWindow() {
  _PlayerName->EndEdit();
  _ConfirmGraphicsChangesWindow->CloseWindow();
}

bool OptionsWindow::OnCancel() {
  if (!_ConfirmGraphicsChangesWindow->open()) return GameInput::IsListeningForBindings();
  _ConfirmGraphicsChangesWindow->CloseWindow();
  return true;
}

void OptionsWindow::ManualUpdate(float dt) {
  Window::ManualUpdate(dt);
  if (m_unconfirmedResolution) {
    const double left = m_unconfirmedResolution->end - GameTime::realTime();
    _ConfirmGraphicsChangesWindow->SetText(fmt::format("{}({:.0f})", m_initialConfirmGraphicsChangesWindowText, left));
    if (left <= 0) _ConfirmGraphicsChangesWindow->CloseWindow();
  } else if (UI::input() && !GameInput::IsListeningForBindings() && !rt::Focus::isTyping()) {
    if (UI::input()->tabLeft().down()) TurnTab(-1);
    if (UI::input()->tabRight().down()) TurnTab(1);
  }
  if (!_ToggleControls->on()) return;
  m_controlsAutoScroll.Update(dt);
  const int gamepad = UI::input() ? UI::input()->lastUsedGamepad() : -1;
  if (std::exchange(m_shownGamepad, gamepad) != gamepad) UpdateControlSlots();
}

// --- Tabs

void OptionsWindow::InitTabs(bool gameMode) {
  auto add = [&](const rt::Ref<rt::Toggle>& tab, rt::Ref<rt::Component> first) {
    m_toggles.push_back(tab);
    tab->onChange.Add(this, [first](bool on) {
      if (on) UI::Select(first);
    });
  };
  if (Platform::desktop() || GameInput::isGamepadPresent()) m_toggles.push_back(_ToggleControls);
  else _ToggleControls->object().SetActive(false);
  _ToggleControls->onChange.Add(this, [this](bool on) {
    UpdateControlSlots();
    rt::Control* first = Platform::desktop() ? m_controlSlots.front()->selectable() : nullptr;
    if (on) UI::Select(first ? first : _ControllerDeadZone.get());
  });
  add(_ToggleGraphics, _Bloom);
  add(_ToggleAudio, _MusicVolume);
  add(_ToggleGame, _AutoAttack);
  _ToggleGame->onChange.Add(this, [this](bool on) { UI_SelectTab(on ? "game" : ""); });
  _LanguageNote->SetActive(gameMode);
  if (gameMode) _ToggleLanguage->SetInteractable(false);
  else add(_ToggleLanguage, _Languages.front()._Toggle);
}

void OptionsWindow::TurnTab(int by) {
  const auto current = std::ranges::find_if(m_toggles, [](auto& tab) { return tab->on(); }) - m_toggles.begin();
  m_toggles[(current + by + std::ssize(m_toggles)) % std::ssize(m_toggles)]->SetOn(true);
}

void OptionsWindow::AutoOnToggle(const rt::Toggle* selected, rt::Toggle& toggle) {
  if (&toggle == selected && !toggle.on()) toggle.SetOn(true);
}

void OptionsWindow::UI_SelectTab(std::string tabName) {
  if (tabName == "game") UpdateGame();
}

// --- Controls

void OptionsWindow::InitControls() {
  _ControlsObject->SetActive(Platform::desktop());
  _ControlsObjectConsole->SetActive(!Platform::desktop());
  for (ControlType control : _Controls) {
    rt::Ref row = ObjectCreator::CreateControlSlot<ControlSlot>();
    row->object().SetName(rt::EnumName(control));
    row->Init(control);
    row->onListening = [this](bool listening, rt::Rect* prompt) { OnListening(listening, prompt); };
    row->playButtonSound = [this] { _ButtonSound->Play(); };
    if (m_controlSlots.empty()) {
      row->SetUpNeighbours(_ToggleControls, _ToggleControls, _ToggleControls);
    } else {
      ControlSlot& above = *m_controlSlots.back();
      row->SetUpNeighbours(above.control1(), above.control2(), above.control3());
      above.SetDownNeighbours(row->control1(), row->control2(), row->control3());
    }
    row->transform().SetParent(_ControlsParent.get(), false);
    m_controlSlots.push_back(row);
  }
  m_controlSlots.back()->SetDownNeighbours(_ControllerDeadZone, _ControllerDeadZone, _ControllerDeadZone);
  m_controlsAutoScroll.Init(_ControlsScrollRect, 0.2f, 0.8f, true);

  _ControllerDeadZone->SetRange(GameInput::MIN_DEAD_ZONE, GameInput::MAX_DEAD_ZONE);
  UpdateControls();
  _ControllerDeadZone->onChange.Add(this, &GameInput::SetLowerDeadZone);

  if (Platform::desktop() || !GameInput::isGamepadPresent()) return;
  const auto pad = UI::input() ? UI::input()->GetFirstJoystic() : nullptr;
  if (rt::SceneObject* map = ObjectCreator::CreateGamepadMap(GameHelpers::GetGamepadMapName(pad ? pad->name() : ""))) {
    Localization::LocalizeUI(map);
    map->transform().SetParent(_GamepadMap1Point.get(), false);
  }
}

void OptionsWindow::UpdateControls() {
  _ControllerDeadZone->SetValue(GameInput::GetLowerDeadZone());
}

// Each row shows buttons only for the devices of the player who has opened the window.
void OptionsWindow::UpdateControlSlots() {
  for (const auto& row : m_controlSlots) row->UpdateSlot();
  NavigationBuilder::SetUp(_ControllerDeadZone, m_controlSlots.back()->selectable());
  NavigationBuilder::SetDown(_ToggleControls, m_controlSlots.front()->selectable());
  _GamepadHeading->SetActive(m_controlSlots.front()->control3()->object().activeSelf());
}

void OptionsWindow::OnListening(bool listening, rt::Rect* prompt) {
  _BlockPanel->object().SetActive(listening);
  if (listening) m_listenObjParent = prompt->transform().parent();
  prompt->transform().SetParent(listening ? &_BlockPanel->transform() : m_listenObjParent.get(), false);
  if (!listening) UpdateControlSlots();
}

void OptionsWindow::UI_SetControlsToDefault() {
  GameInput::ResetToDefaults();
  UpdateControls();
  UpdateControlSlots();
}

// --- Graphics

auto OptionsWindow::graphicsToggles() const {
  using G = App::IGraphics;
  return std::array{std::pair{_Bloom, &G::effects},         std::pair{_ColorGrading, &G::colorGrading},
                    std::pair{_Fullscreen, &G::fullscreen}, std::pair{_60FPS, &G::_60fps},
                    std::pair{_VSync, &G::vsynk},           std::pair{_LightWay, &G::lowQuality}};
}

void OptionsWindow::UpdateGraphics() {
  for (auto [toggle, setting] : graphicsToggles()) toggle->SetOn(Graphics().*setting);
  _Antialiasing->SetSelectedIndex(int(App::IGraphics::ClampMaxAntialiazing(Graphics().antiAliasingMode)));
  _Antialiasing->SetInteractable(!Graphics().lowQuality);
  _Resolution->SetSelectedIndex(Graphics().resolutionIndex);
}

void OptionsWindow::InitGraphics() {
  _Fullscreen->object().SetActive(Graphics().resolutionChangesSupported());
  _VSync->object().SetActive(Graphics().vSyncSupported());
  _Antialiasing->SetValues(
      {Localization::GetUIText("off"), Localization::GetUIText("_2x"), Localization::GetUIText("_4x")});
  std::vector<std::string> sizes;
  for (App::Resolution size : Graphics().availableResolutions)
    sizes.push_back(fmt::format("{}x{}", size.width, size.height));
  _ResolutionObject->SetActive(Graphics().resolutionChangesSupported());
  _Resolution->SetValues(std::move(sizes));
  UpdateGraphics();

  for (auto [toggle, setting] : graphicsToggles())
    toggle->onChange.Add(this, [this, setting = setting](bool on) {
      if (setting == &App::IGraphics::lowQuality) Graphics().SetLowQuality(on);
      else Graphics().*setting = on;
      App::ApplyGraphicsSettings();
      _Antialiasing->SetInteractable(!Graphics().lowQuality);
    });
  _Antialiasing->onSelectedIndexChanged.Add(this, [](int index) {
    Graphics().antiAliasingMode = App::AntiAlliazingMode(index);
    App::ApplyGraphicsSettings();
  });
  _Resolution->onSelectedIndexChanged.Add(
      this, [this](int index) { _ApplyGraphicsChangesObject->SetActive(index != Graphics().resolutionIndex); });
  _ApplyGraphicsChangesObject->SetActive(false);

  m_initialConfirmGraphicsChangesWindowText = _ConfirmGraphicsChangesWindow->text();
  _ConfirmGraphicsChangesWindow->onYes = [this] { m_unconfirmedResolution.reset(); };
  _ConfirmGraphicsChangesWindow->onClose.Add(this, [this](Window&) { RevertResolution(); });
}

void OptionsWindow::UI_ApplyGraphicsChanges() {
  constexpr double kConfirmSeconds = 10;  // seconds
  Graphics().StoreWindowPlace();
  m_unconfirmedResolution = UnconfirmedResolution{Graphics(), GameTime::realTime() + kConfirmSeconds};
  App::SetResolution(_Resolution->selectedIndex());
  App::ApplyGraphicsSettings();
  _ConfirmGraphicsChangesWindow->OpenWindow();
}

// Runs whenever the question closes. Restores the old resolution unless the player has answered yes.
void OptionsWindow::RevertResolution() {
  if (auto trial = std::exchange(m_unconfirmedResolution, {})) {
    Graphics() = std::move(trial->before);
    Graphics().needsResize = true;
    App::ApplyGraphicsSettings();
  }
  _Resolution->SetSelectedIndex(Graphics().resolutionIndex);
  _ApplyGraphicsChangesObject->SetActive(false);
  UI::Select(&_Resolution->selectable()->object());
}

// --- Game

auto OptionsWindow::gameToggles() const {
  using G = App::IGame;
  return std::array{std::tuple{_AutoAttack, &G::autoAttack, &G::SetAutoAttack},
                    std::tuple{_CoopIndicator, &G::showCoopIndicator, &G::SetShowCoopIndicator},
                    std::tuple{_FriendlyKick, &G::friendlyKick, &G::SetFriendlyKick},
                    std::tuple{_ShowMoveStick, &G::showMoveStick, &G::SetShowMoveStick},
                    std::tuple{_DisableTouches, &G::disableGameTouches, &G::SetDisableGameTouches},
                    std::tuple{_AllowCrossplay, &G::allowCrossplay, &G::SetAllowCrossplay}};
}

void OptionsWindow::InitGame() {
  UpdateGame();
  for (auto [toggle, isOn, set] : gameToggles())
    toggle->onChange.Add(this, [this, set = set](bool on) {
      (App::settings().game.*set)(on);
      UpdateGame();  // one setting may have changed another
    });
  _FriendlyKick->onChange.Add(this, [](bool on) { App::server().SetFriendlyKick(on); });
  _PlayerName->onEndEdit.Add(this, [](const std::string& name) {
    App::settings().SetPlayerName(name);
    App::server().SetPlayerName(name);
  });
  _ShowMoveStick->object().SetActive(App::isTouchMode());
  _DisableTouches->object().SetActive(App::isTouchMode());
  _AllowCrossplay->object().SetActive(false);  // not needed: all our platforms can play together
}

void OptionsWindow::UpdateGame() {
  _PlayerName->SetText(App::server().playerName());
  for (auto [toggle, isOn, set] : gameToggles()) toggle->SetOn((App::settings().game.*isOn)());
}

// --- Languages

void OptionsWindow::UpdateLanguages() {
  // Finds the language by its beginning: "de-AT" uses the German texts, and a language without texts the English ones.
  auto current = std::ranges::find_if(_Languages, [](const Language& language) {
    return language._LanguageCode.starts_with(Localization::currentLanguageShort());
  });
  (current == _Languages.end() ? _Languages.front() : *current)._Toggle->SetOn(true);
  if (_LanguagesScrollRect) _LanguagesScrollRect->SetVerticalPosition(1);
}

void OptionsWindow::InitLanguages() {
  UpdateLanguages();
  for (const Language& language : _Languages)
    language._Toggle->onChange.Add(this, [this, code = language._LanguageCode](bool on) {
      if (on) UI_SetLanguage(code);
    });
}

void OptionsWindow::UI_SetLanguage(std::string languageCode) {
  if (languageCode == Localization::currentLanguage()) return;
  App::SetLanguage(std::move(languageCode));
  CloseWindow();  // the owner saves the settings when the window closes
  App::LoadMainMenu();
}

}  // namespace rpg::ui
