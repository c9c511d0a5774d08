#include "ui/worldmap/hud_map.h"

#include "data/localization.h"
#include "engine/platform.h"
#include "engine/showing.h"
#include "foundation/game_time.h"
#include "game/game.h"
#include "game/hero/hero.h"
#include "input/game_input.h"
#include "input/input_actions.h"
#include "net/coop.h"
#include "net/net_server.h"
#include "runtime/core/clock.h"
#include "runtime/input/devices.h"
#include "runtime/scene/world.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/group.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "shell/saves/saves.h"
#include "stage/object_creator.h"
#include "ui/framework/game_helpers.h"
#include "ui/framework/text_format.h"
#include "ui/framework/widgets/dialogs.h"
#include "ui/hud/pause_window.h"
#include "ui/hud/players/party.h"
#include "ui/menus/hero_customisation_textures.h"

RT_DESCRIBE_NESTED(rpg::ui::HUDMap, Player) {
  RT_EDITOR(_Object, _Icon, _CoopIndicator, _Name, _Health, _HeroLevel, _HealthBar);
}

RT_DESCRIBE(rpg::ui::HUDMap) {
  RT_EDITOR(_Canvas, _CanvasGroup, _ButtonPause, _PauseWindow, _DisconnectedWindow, _Help, _CoopObject, _CoopPlayers,
            _CoopIndicators);
  RT_CALL(UI_RateUs, UI_Exit);
}

namespace rpg::ui {

// Pauses the game, but not online: there the other players go on.
static void PauseUnlessOnline(bool hold) {
  if (!App::isCoop()) rt::Clock::current().timeScale = hold ? 0 : 1;
}

// OnStart, not OnCreate: the windows below this object have been created by now.
void HUDMap::OnStart() {
  Localization::LocalizeUI(&object());
  if (vald::engine::Platform::console() && GameInput::isGamepadPresent())
    m_controlInfoPanel = ObjectCreator::CreateControlInfoPanel<ControlInfoPanel>();
  if (m_controlInfoPanel) m_controlInfoPanel->transform().SetParent(&_Canvas->transform(), false);
  for (Window* window : std::initializer_list<Window*>{_PauseWindow.get(), _DisconnectedWindow.get()}) {
    window->SetControlInfoPanel(m_controlInfoPanel);
    window->onOpen.Add(this, [this](Window&) { _CanvasGroup->SetInteractable(true); });
  }
  _PauseWindow->onOpen.Add(this, [](Window&) { PauseUnlessOnline(true); });
  _PauseWindow->onClose.Add(this, [this](Window&) {
    PauseUnlessOnline(false);
    _CanvasGroup->SetInteractable(false);
    UpdateMapControlInfoPanel();
  });
  UpdateMapControlInfoPanel();
  _CanvasGroup->SetInteractable(false);
  if (const Coop::IPlayer* master = App::isMaster() ? nullptr : App::coop()->GetMasterPlayer())
    _Help->GetInChildren<rt::Text>()->SetText(FormatText(Localization::GetUIText("map_leads"), master->name));
  else if (App::game() && App::game()->previousLocationID() != game::GameLevels::tutorialLocationID)
    // Hides the help: a player who has been here before knows how to travel, and the map's title may be in the same
    // place.
    Show(_Help, false);
  Show(_CoopObject, App::isCoop());
}

bool HUDMap::paused() const {
  return _PauseWindow->open() || _DisconnectedWindow->open();
}

void HUDMap::UpdateMapControlInfoPanel() {
  using enum ControlInfo::ControlType;
  if (m_controlInfoPanel) m_controlInfoPanel->UpdateInfos({SelectLocation, ScrollMap, Apply, Pause});
}

void HUDMap::UI_RateUs() {
  GameHelpers::OpenRateUs("map_in_development");
}

void HUDMap::UI_Exit() {
  auto leave = [] {
    App::Save();
    App::LoadMainMenu();
  };
  auto* pause = dynamic_cast<PauseWindow*>(_PauseWindow.get());
  const std::string cost = PauseWindow::LeaveWarningText({});
  if (cost.empty() || !pause || !pause->open()) leave();
  else pause->Ask(cost, leave);
}

bool HUDMap::MayClose() {
  const std::string cost = PauseWindow::LeaveWarningText(App::Save() ? "" : Localization::GetUIText("leave_unsaved"));
  if (cost.empty()) return true;
  if (!_PauseWindow->open()) _PauseWindow->OpenWindow();
  _PauseWindow->Ask(cost, [] { rt::World::current().Quit(); });
  return false;
}

void HUDMap::OnUpdate() {
  UI::Update();
  using GamepadLostWindow = ControllerDisconnectedWindow;
  if (!GamepadLostWindow::isActive() && GamepadLostWindow::IsAnyControllerDisconnected()) {
    rt::Clock::current().timeScale = 0;
    GamepadLostWindow::CreateWindow(&_Canvas->transform(), [] { rt::Clock::current().timeScale = 1; });
  }
  if (GamepadLostWindow::isActive() || _DisconnectedWindow->open() || App::state() != App::State::Map) return;
  if (!App::server().inGame()) {
    _DisconnectedWindow->OpenWindow();
    return _DisconnectedWindow->ShowReason(App::Save());
  }

  if (!_PauseWindow->open() && PauseButtonTouched()) _PauseWindow->OpenWindow();
  else ProcessInput();
  if (_PauseWindow->open()) _PauseWindow->ManualUpdate(vald::GameTime::realDeltaTime());
  if (App::isCoop()) UpdateCoop();
}

void HUDMap::OnApplicationPause(bool left) {
  if (left && !App::isCoop() && App::state() == App::State::Map && !paused()) _PauseWindow->OpenWindow();
}

bool HUDMap::PauseButtonTouched() const {
  return std::ranges::any_of(rt::Devices::current().pointerInputs(), [&](const rt::PointerInput& e) {
    return e.kind == rt::PointerInput::Kind::Press &&
           std::ranges::count(_Canvas->ElementsAt(e.position), &_ButtonPause->object());
  });
}

// Pause and cancel may be the same key, so one press must not open the window and close it again.
void HUDMap::ProcessInput() {
  const IInputActions* input = UI::input();
  if (!input) return;
  if (!_PauseWindow->open()) {
    if (input->pause().down()) _PauseWindow->OpenWindow();
  } else if ((input->cancel().down() || input->pause().down()) && !_PauseWindow->OnCancel()) {
    _PauseWindow->CloseWindow();
  }
}

void HUDMap::UpdateCoop() {
  const auto party = PartyInOrder();
  for (std::size_t i = 0; i < _CoopPlayers.size(); ++i) {
    Show(_CoopPlayers[i]._Object, i < party.size());
    if (i < party.size()) SetupPlayer(_CoopPlayers[i], *party[i], App::coop()->GetPlayer(party[i]->instanceID()));
  }
}

void HUDMap::SetupPlayer(const Player& panel, const gameitem::Hero& hero, const CoopPlayer* player) const {
  panel._Icon->_Sprite = HeroCustomisationTextures::GetFullSprite(hero.instanceID());
  Show(panel._Name, player != nullptr);
  Show(panel._CoopIndicator, player != nullptr);
  if (player) {
    panel._Name->SetText(player->name);
    panel._CoopIndicator->_Texture = _CoopIndicators.at(std::size_t(player->coopID));
  }
  const int health = player ? player->health() : hero.uiHealth();
  panel._Health->SetText(std::to_string(health));
  panel._HeroLevel->SetText(std::to_string(hero.level()));
  panel._HealthBar->SetRange(0, float(player ? player->maxHealth() : hero.maxHealth()));
  panel._HealthBar->SetValue(float(health));
}

}  // namespace rpg::ui
