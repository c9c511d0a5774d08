#include "ui/menus/lobby/lobby.h"

#include "data/localization.h"
#include "runtime/core/clock.h"
#include "runtime/scene/world.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/dropdown.h"
#include "runtime/ui/scroll_view.h"
#include "shell/app.h"
#include "ui/framework/navigation_builder.h"
#include "ui/framework/ui.h"
#include "ui/framework/widgets/dialogs.h"
#include "ui/menus/lobby/lobby_windows.h"
#include "ui/menus/lobby/net_game_slot.h"
#include "ui/menus/main_menu.h"

RT_DESCRIBE(rpg::ui::Lobby) {
  type.editor("_NetGameSlotTemplate", &Lobby::_NetGameSlotTemplate)
      .editor("_DropdownCoopRegions", &Lobby::_DropdownCoopRegions)
      .editor("_ButtonCreateCoopGame", &Lobby::_ButtonCreateCoopGame)
      .editor("_NoInternet", &Lobby::_NoInternet)
      .editor("_NoRelay", &Lobby::_NoRelay)
      .editor("_NoGames", &Lobby::_NoGames)
      .editor("_ConnectingWindow", &Lobby::_ConnectingWindow)
      .editor("_CreateCoopWindow", &Lobby::_CreateCoopWindow)
      .editor("_EnterPasswordWindow", &Lobby::_EnterPasswordWindow)
      .editor("_EnterPlayerNameWindow", &Lobby::_EnterPlayerNameWindow)
      .call("UI_OnCoop", &Lobby::UI_OnCoop)
      .call("UI_OnCoopMode", &Lobby::UI_OnCoopMode)
      .call("UI_CreateCoopGame", &Lobby::UI_CreateCoopGame)
      .call("ResetConnectionTime", &Lobby::ResetConnectionTime);
}

namespace rpg::ui {

using App::server;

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
}

bool Lobby::shown() const {
  return m_menu && m_menu->gameMode() == game::GameMode::Coop;
}

void Lobby::OnUpdate() {
  if (!m_connectionStarted || server().connecting() || !App::isInMainMenu()) return;
  if (server().connected()) {
    bool idle = rt::Clock::current().unscaledTime - m_connectionTime > MAX_GAME_AWAIT_TIME;
    if (idle && !m_menu->topWindow()) m_menu->UI_OnSingle();
  } else if (!m_menu->_DisconnectedWindow->open()) {
    if (App::coop()) App::ReinitServer();  // it had joined, and was waiting for the master's game
    m_menu->CloseAllWindows();
    m_menu->UI_OnSingle();
    m_menu->_DisconnectedWindow->SetText(Localization::GetUIText("lobby_disconnected"));
    m_menu->_DisconnectedWindow->OpenWindow();
  }
}

void Lobby::ResetConnectionTime() {
  m_connectionTime = rt::Clock::current().unscaledTime;
}

// --- Connecting

void Lobby::UI_OnCoop() {
  // After a failure it first shows its choices: trying at once would lead straight out again, for ever.
  bool failed = !shown() && _NoInternet->activeSelf();
  m_menu->SetGameMode(game::GameMode::Coop);
  m_menu->_Coop._GamesScrollRect->SetVerticalPosition(1);
  if (!failed) Reconnect();
}

void Lobby::UI_OnCoopMode(int mode) {
  if (mode == 0 || mode == 1) m_coopMode = CoopMode(mode);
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
  if (!server().disconnected()) server().Disconnect();  // leaving a game has meanwhile connected it offline
  ResetConnectionTime();
  bool online = m_coopMode == CoopMode::Online;
  m_connectionStarted = !online || NetServer::hasOnlineRelay();  // else it stays, so that LAN can be chosen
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
      })};
  if (!m_connectionStarted || !server().Connect(std::move(data))) _ConnectingWindow->CloseWindow();
}

void Lobby::OnConnected() {
  _ConnectingWindow->CloseWindow();
  ShowCoopUI(true);
  RebuildCoopGameList();
  RebuildRegions();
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
}

void Lobby::RebuildRegions() {
  std::vector<std::string> options{"Auto"};
  m_coopRegions = {CloudRegionCode::none};
  auto& measured = server().relay().settings().regions;
  for (CloudRegionCode code : NetServer::GetAvailableRegions()) {
    auto region = std::ranges::find(measured, int(code), &rt::net::RelayClient::Region::code);
    bool known = region != measured.end() && region->ping;
    options.push_back(fmt::format("{0} [{1}{2}]", NetServer::GetRegionName(code),
                                  known ? std::to_string(*region->ping) : "---", known ? "ms" : ""));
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

// An entry that stays keeps its place and its texts; new ones come on top.
void Lobby::RebuildCoopGameList() {
  if (!shown()) return;
  const auto& games = server().GetGameList();
  int added = 0;
  for (const auto& game : games)
    if (AddEntry(game)) m_coopGames.back()->transform().SetSiblingIndex(added++);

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
  BuildNavigation(std::ranges::none_of(m_coopGames, isSelected));
}

bool Lobby::AddEntry(const std::shared_ptr<NetServer::IGame>& game) {
  auto showsIt = [&](auto& entry) { return entry->game().gameID() == game->gameID(); };
  if (IsHidden(*game) || std::ranges::any_of(m_coopGames, showsIt)) return false;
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
  if (free && m_coopGames.empty()) UI::Select(_ButtonCreateCoopGame);
}

}  // namespace rpg::ui
