#include "ui/menus/lobby/lobby.h"

#include "data/localization.h"
#include "net/coop.h"
#include "runtime/core/clock.h"
#include "runtime/net/local_address.h"
#include "runtime/net/transport.h"
#include "runtime/scene/world.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/dropdown.h"
#include "runtime/ui/controls/toggle.h"
#include "runtime/ui/scroll_view.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "shell/build_settings.h"
#include "ui/framework/navigation_builder.h"
#include "ui/framework/text_format.h"
#include "ui/framework/ui.h"
#include "ui/framework/widgets/dialogs.h"
#include "ui/menus/lobby/lobby_windows.h"
#include "ui/menus/lobby/net_game_slot.h"
#include "ui/menus/main_menu.h"

RT_DESCRIBE(rpg::ui::Lobby) {
  RT_EDITOR(_NetGameSlotTemplate, _DropdownCoopRegions, _ButtonCreateCoopGame, _NoInternet, _NoRelay, _NoGames,
            _LanHint, _LanTab, _ConnectingWindow, _CreateCoopWindow, _EnterPasswordWindow, _EnterPlayerNameWindow);
  RT_CALL(UI_OnCoop, UI_OnCoopMode, UI_CreateCoopGame, ResetConnectionTime);
}

namespace rpg::ui {

using App::server;

static rt::PerPeer<std::optional<Lobby::CoopMode>> s_lastMode;  // static, since each game destroys this menu

static bool IsHidden(const NetServer::IGame& game) {
  return (game.socialNetwork != vald::engine::Platform::socialNetwork() && game.blockCrossplay) || game.removed();
}

void Lobby::Init(MainMenu& menu) {
  m_menu = &menu;
  menu.InitWindow(*_ConnectingWindow, false);
  menu.InitWindow(*_CreateCoopWindow);
  menu.InitWindow(*_EnterPasswordWindow);
  menu.InitWindow(*_EnterPlayerNameWindow);
  menu.onGameModeChanged.Add(this, [this](game::GameMode) { m_connectionStarted = false; });
  menu.onWindowClosed.Add(this, [this](Window&) { ResetConnectionTime(); });
  server().onGameListUpdated.Add(this, [this] { RebuildCoopGameList(); });
  _DropdownCoopRegions->onChange.Add(this, [this](int) {
    if (!m_onUpdateRegion) Reconnect();
  });
  const CoopMode first = BuildSettings::Get("server").empty() ? CoopMode::Online : CoopMode::Lan;
  if (s_lastMode->value_or(first) == CoopMode::Lan) _LanTab->SetOn(true);
}

bool Lobby::shown() const {
  return m_menu && m_menu->gameMode() == game::GameMode::Coop;
}

void Lobby::OnUpdate() {
  if (!m_connectionStarted || server().connecting() || !App::isInMainMenu()) return;
  if (App::coop() && server().connected() && !server().inGame()) {  // refused, or the host left before the game began
    m_messageOnceConnected = Localization::GetUIText("hud_host_left");
    return StartOver();
  }
  if (server().connected()) {
    // The address changes when the player plugs in a cable, or joins another Wi-Fi.
    if (_LanHint->object().activeSelf() && rt::Clock::current().frame % 60 == 0) _LanHint->SetText(LanHint());
    bool idle = rt::Clock::current().unscaledTime - m_connectionTime > MAX_GAME_AWAIT_TIME;
    if (idle && !m_menu->topWindow()) LeaveWithMessage(Localization::GetUIText("lobby_idle"));
  } else {
    if (App::coop()) App::ReinitServer();  // the player had joined a room, and was waiting for the master to start
    m_menu->CloseAllWindows();
    if (m_wasConnected) return LeaveWithMessage(Localization::GetUIText("lobby_disconnected"));
    m_connectionStarted = false;  // stays in the lobby, so that the player can try the other connection
    ShowMessage(ReasonForNoConnection());
  }
}

void Lobby::LeaveWithMessage(std::string message) {
  m_menu->UI_OnSingle();
  ShowMessage(std::move(message));
}

void Lobby::ShowMessage(std::string message) {
  m_menu->_DisconnectedWindow->SetText(std::move(message));
  m_menu->_DisconnectedWindow->OpenWindow();
}

void Lobby::ResetConnectionTime() {
  m_connectionTime = rt::Clock::current().unscaledTime;
}

// --- Connecting

void Lobby::UI_OnCoop() {
  m_menu->SetGameMode(game::GameMode::Coop);
  m_menu->_Coop._GamesScrollRect->SetVerticalPosition(1);
  Reconnect();
}

void Lobby::UI_OnCoopMode(int mode) {
  if (mode == 0 || mode == 1) *s_lastMode = m_coopMode = CoopMode(mode);
  if (shown()) Reconnect();
}

void Lobby::Reconnect() {
  m_connectionStarted = false;
  _ConnectingWindow->onCancel = [this] { CancelConnecting(); };
  _ConnectingWindow->OpenWindow();
  server().Disconnect(WhileAlive([this] { ConnectCoop(); }));
}

void Lobby::ConnectCoop() {
  if (!shown()) return;
  // The server may have connected offline since the last online game.
  if (!server().disconnected()) server().Disconnect();
  ResetConnectionTime();
  bool online = m_coopMode == CoopMode::Online;
  // Without a relay, stays in the lobby, so that LAN can be chosen.
  m_connectionStarted = !online || NetServer::hasOnlineRelay();
  m_wasConnected = false;
  ShowCoopUI(false);
  _NoInternet->SetActive(false);
  _NoRelay->SetActive(!m_connectionStarted);

  auto option = std::size_t(_DropdownCoopRegions->value());
  NetServer::ConnectionData data{
      .connectionType = online ? NetServer::ConnectionType::Cloud : NetServer::ConnectionType::Lan,
      .region = option < m_coopRegions.size() ? m_coopRegions[option] : CloudRegionCode::none,
      .onSuccess = WhileAlive([this] { OnConnected(); }),
      .onFailed = WhileAlive([this](auto&&...) {
        _ConnectingWindow->CloseWindow();
        _NoInternet->SetActive(true);
        _NoInternet->Get<rt::Text>()->SetText(ReasonForNoConnection());
      })};
  if (!m_connectionStarted || !server().Connect(std::move(data))) _ConnectingWindow->CloseWindow();
}

void Lobby::OnConnected() {
  m_wasConnected = true;
  _ConnectingWindow->CloseWindow();
  ShowCoopUI(true);
  RebuildCoopGameList();
  RebuildRegions();
  if (!m_messageOnceConnected.empty()) ShowErrorText(std::exchange(m_messageOnceConnected, {}));
}

void Lobby::CancelConnecting() {
  for (auto& entry : std::exchange(m_coopGames, {})) rt::World::current().DestroyImmediate(&entry->object());
  _ConnectingWindow->CloseWindow();
  m_menu->UI_OnSingle();  // disconnects
}

void Lobby::ShowCoopUI(bool show) {
  m_menu->_Coop._GamesScrollRect->object().SetActive(show);
  _DropdownCoopRegions->object().SetActive(show && m_coopMode == CoopMode::Online);
  _ButtonCreateCoopGame->object().SetActive(show);
  _NoGames->SetActive(show && m_coopGames.empty());
  _LanHint->object().SetActive(show && m_coopMode == CoopMode::Lan);
  if (_LanHint->object().activeSelf()) _LanHint->SetText(LanHint());
}

// A player who has entered a friend's address uses the friend's relay; all others run their own.
std::string Lobby::LanHint() const {
  std::string host = BuildSettings::Get("server"), own = rt::net::LocalAddress();
  if (!host.empty()) return FormatText(Localization::GetUIText("lan_guest"), host);
  if (own.empty()) own = "127.0.0.1";
  auto ownRelay = rt::net::Address::Parse(BuildSettings::Get("ownRelay"));
  if (ownRelay && ownRelay->port != rt::net::Address::kDefaultPort) own += fmt::format(":{}", ownRelay->port);
  return FormatText(Localization::GetUIText("lan_host"), own);
}

std::string Lobby::ReasonForNoConnection() const {
  if (server().relayHasOtherVersion()) return Localization::GetUIText("lobby_other_version");
  std::string host = BuildSettings::Get("server");
  if (m_coopMode == CoopMode::Online || host.empty()) return Localization::GetUIText("lobby_no_connection");
  return FormatText(Localization::GetUIText("lan_no_host"), host);
}

void Lobby::RebuildRegions() {
  std::vector<std::string> options{"Auto"};
  m_coopRegions = {CloudRegionCode::none};
  auto& measured = server().relay().settings().regions;
  for (CloudRegionCode code : NetServer::GetAvailableRegions()) {
    auto region = std::ranges::find(measured, int(code), &rt::net::RelayClient::Region::code);
    if (region == measured.end()) continue;  // this region has no relay
    options.push_back(fmt::format("{0} [{1}{2}]", NetServer::GetRegionName(code),
                                  region->ping ? std::to_string(*region->ping) : "---", region->ping ? "ms" : ""));
    m_coopRegions.push_back(code);
  }
  _DropdownCoopRegions->SetOptions(std::move(options));
  auto current = std::ranges::find(m_coopRegions, server().region());
  if (current == m_coopRegions.end()) return;
  m_onUpdateRegion = true;
  _DropdownCoopRegions->SetValue(int(current - m_coopRegions.begin()));
  m_onUpdateRegion = false;
}

// --- The rooms

// Known rooms keep their entries, in the same place. New ones are added on top.
void Lobby::RebuildCoopGameList() {
  if (!shown()) return;
  const auto& games = server().GetGameList();
  int added = 0;
  for (const auto& game : games)
    if (ShowGame(game)) {
      m_coopGames.back()->transform().SetSiblingIndex(added++);
      ResetConnectionTime();  // somebody has come: there is time to join
    }

  auto isSelected = [](auto& entry) { return entry->_Button.get() == UI::selected(); };
  for (std::size_t i = m_coopGames.size(); i-- > 0;) {
    rt::Ref<NetGameSlot> entry = m_coopGames[i];
    if (!IsHidden(entry->game()) && std::ranges::count(games, entry->game().gameID(), &NetServer::IGame::gameID))
      continue;
    if (auto& links = entry->_Button->_Links; isSelected(entry) && (links.up || links.down))
      UI::DoSelect(&(links.up ? links.up : links.down)->object());
    m_coopGames.erase(m_coopGames.begin() + std::ptrdiff_t(i));
    rt::World::current().DestroyImmediate(&entry->object());
  }
  _NoGames->SetActive(m_coopGames.empty());
  BuildNavigation(!UI::selectedGameObject());  // an existing selection stays
}

bool Lobby::ShowGame(const std::shared_ptr<NetServer::IGame>& game) {
  if (IsHidden(*game)) return false;
  auto known = std::ranges::find_if(m_coopGames, [&](auto& it) { return it->game().gameID() == game->gameID(); });
  if (known != m_coopGames.end()) {
    (*known)->Show(game);
    return false;
  }
  NetGameSlot& entry = *rt::World::current().Copy(*_NetGameSlotTemplate, m_menu->_Coop._GameSlots.get());
  Localization::LocalizeUI(&entry.object());
  entry.object().SetActive(true);
  entry.Init(game, [this, game] {
    if (game->needPassword()) AskForPassword(*game);
    else JoinGame(game->gameID(), {});
  });
  m_coopGames.emplace_back(&entry);
  return true;
}

void Lobby::BuildNavigation(bool selectFirst) {
  bool free = !m_menu->topWindow();
  MainMenu::BuildNavigationForGameSlots(*m_menu->_Coop._GameSlots, _ButtonCreateCoopGame, free && selectFirst);
  NavigationBuilder::SetUp(_DropdownCoopRegions, _ButtonCreateCoopGame->_Links.up);
  NavigationBuilder::SetUp(m_menu->_ButtonCoop, _ButtonCreateCoopGame);
  if (free && selectFirst && m_coopGames.empty()) UI::Select(_ButtonCreateCoopGame);
}

}  // namespace rpg::ui
