// How the lobby creates and joins games. The windows' callbacks capture what has been chosen so far.

#include "data/localization.h"
#include "game/verify_string.h"
#include "shell/app.h"
#include "shell/saves/saves.h"
#include "shell/settings.h"
#include "ui/framework/widgets/dialogs.h"
#include "ui/menus/lobby/lobby.h"
#include "ui/menus/lobby/lobby_windows.h"
#include "ui/menus/lobby/net_game_slot.h"
#include "ui/menus/main_menu.h"
#include "ui/menus/slots/slot_windows.h"

namespace rpg::ui {

using App::Customisation, App::server;
using game::GameDifficulty;

// --- Creating

void Lobby::UI_CreateCoopGame() {
  SelectHeroWindow& saves = *m_menu->_CoopSelectSaveWindow;
  saves.onHeroSelected = [this](int saveIndex) {
    auto withLook = [this, saveIndex](Customisation look) {
      if (saveIndex != -1) return PlaySave_Coop(saveIndex, look, GameDifficulty::None);
      m_menu->ShowDifficultyWindow([this, look](GameDifficulty chosen) { PlaySave_Coop(-1, look, chosen); });
    };
    m_menu->CustomiseIfNeeded(saveIndex, [this](bool) { m_menu->_CoopSelectSaveWindow->CloseWindow(); }, withLook, {});
  };
  saves.ResetGameSaves();
  saves.OpenWindow();
}

void Lobby::PlaySave_Coop(int saveIndex, Customisation look, GameDifficulty difficulty) {
  MainMenu::ResetInput(false);
  m_menu->SaveSettings();
  auto onCreated = WhileAlive([=, this] {
    if (App::StartCoop(saveIndex, look, difficulty)) server().ForceUpdateRoomParams();
    else StartOver();
  });
  auto onFailed = WhileAlive([this](NetServer::Error error, const std::string& text, int code) {
    _ConnectingWindow->CloseWindow();
    _CreateCoopWindow->CloseWindow();
    ShowError(error, text, code);
  });

  _CreateCoopWindow->createGame = [=, this](std::string gameName, std::string password) {
    _ConnectingWindow->onCancel = [this] { StartOver(); };
    if (server().playerName().empty()) _CreateCoopWindow->CloseWindow();
    AskPlayerNameThen([=, this] {
      std::optional<App::GameSaveInfo> info = App::GetSaveInfo(saveIndex);
      if (server().CreateGame(gameName, password, difficulty, blockCrossplay, info ? info->heroLevel : 1,
                              App::settings().game.friendlyKick(), onCreated, onFailed))
        _ConnectingWindow->OpenWindow();
    });
  };
  _CreateCoopWindow->OpenWindow();
}

// --- Joining

void Lobby::AskForPassword(const NetServer::IGame& game) {
  _EnterPasswordWindow->onSumbit = [this, gameID = game.gameID()](std::string password) {
    _EnterPasswordWindow->CloseWindow();
    if (server().CheckPassword(gameID, password)) return JoinGame(gameID, password);
    const bool isOpen = std::ranges::count(server().GetGameList(), gameID, &NetServer::IGame::gameID) > 0;
    ShowErrorText(Localization::GetUIText(isOpen ? "invalid_password" : "hud_host_left"));
  };
  _EnterPasswordWindow->SetGameName(game.verifiedGameName);
  _EnterPasswordWindow->OpenWindow();
}

void Lobby::JoinGame(std::string gameID, std::string password) {
  SelectHeroWindow& heroes = *m_menu->_SelectHeroWindow;
  heroes.onHeroSelected = [=, this](int saveIndex) {
    auto withLook = [=, this](Customisation look) {
      _ConnectingWindow->onCancel = [this] { StartOver(); };
      AskPlayerNameThen([=, this] { Join(gameID, password, saveIndex, look); });
    };
    m_menu->CustomiseIfNeeded(saveIndex, [this](bool) { m_menu->_SelectHeroWindow->CloseWindow(); }, withLook, {});
  };
  heroes.ResetHeroList({});
  heroes.OpenWindow();
}

void Lobby::Join(const std::string& gameID, const std::string& password, int saveIndex, Customisation look) {
  auto onJoined = WhileAlive([=, this] {
    if (!App::StartCoop(saveIndex, look)) StartOver();
  });
  auto onFailed = WhileAlive([this](NetServer::Error error, const std::string& text, int code) {
    _ConnectingWindow->CloseWindow();
    ShowError(error, text, code);
  });
  if (server().JoinGame(gameID, password, onJoined, onFailed)) _ConnectingWindow->OpenWindow();
  else ShowErrorText(Localization::GetUIText("hud_host_left"));  // the room has gone since the player chose it
}

// --- Both

void Lobby::AskPlayerNameThen(Action action) {
  if (!server().playerName().empty()) return action();
  _EnterPlayerNameWindow->SetText({});
  _EnterPlayerNameWindow->onSumbit = [this, action](std::string name) {
    App::settings().SetPlayerName(name);
    server().SetPlayerName(name);
    m_menu->SaveSettings();
    _EnterPlayerNameWindow->CloseWindow();
    action();
  };
  _EnterPlayerNameWindow->OpenWindow();
}

void Lobby::StartOver() {
  App::ReinitServer();
  _ConnectingWindow->CloseWindow();
  _CreateCoopWindow->CloseWindow();
  UI_OnCoop();
}

void Lobby::ShowError(NetServer::Error error, const std::string& errStr, int errorCode) {
  if (error == NetServer::Error::None) return;
  if (error == NetServer::Error::GameFull) return ShowErrorText(Localization::GetUIText("session_full"));
  ShowErrorText(
      fmt::format("{0}: {1}[{2}]", Localization::GetUIText("error"), GameHelpers::SanitizeLine(errStr, 60), errorCode));
}

void Lobby::ShowErrorText(std::string text) {
  m_menu->_ErrorWindow->SetText(std::move(text));
  m_menu->_ErrorWindow->OpenWindow();
}

}  // namespace rpg::ui
