#pragma once

#include "net/net_server.h"
#include "shell/game_starts.h"

namespace rt {
class Button;
class Dropdown;
class Text;
class Toggle;
}  // namespace rt

namespace rpg::ui {

class ConnectingWindow;
class CreateCoopWindow;
class EnterPasswordWindow;
class EnterTextWindow;
class MainMenu;
class NetGameSlot;

// UI/Lobby/Kit/Panel, the main menu's panel for online games: it connects, lists the open rooms, and leads into a game.
//
//   create:  save -> look -> difficulty -> room's name -+
//   join:    password -> hero -> look ------------------+-> player's name -> connecting -> App::StartCoop
class Lobby : public rt::Component {
  RT_CLASS(Lobby, rt::Component)
 public:
  enum class CoopMode { Online, Lan };
  static constexpr double MAX_GAME_AWAIT_TIME = 120;  // seconds without an open window; then the lobby disconnects
  static constexpr bool blockCrossplay = false;

  rt::Ref<NetGameSlot> _NetGameSlotTemplate;
  rt::Ref<rt::Dropdown> _DropdownCoopRegions;
  rt::Ref<rt::Button> _ButtonCreateCoopGame;
  rt::Ref<rt::SceneObject> _NoInternet, _NoRelay, _NoGames;
  rt::Ref<rt::Text> _LanHint;  // the address that friends must enter
  rt::Ref<rt::Toggle> _LanTab;
  // These are in the menu's layout, in front of all its panels.
  rt::Ref<ConnectingWindow> _ConnectingWindow;
  rt::Ref<CreateCoopWindow> _CreateCoopWindow;
  rt::Ref<EnterPasswordWindow> _EnterPasswordWindow;
  rt::Ref<EnterTextWindow> _EnterPlayerNameWindow;

  // --- the connection and the list (lobby.cpp)
  void Init(MainMenu& menu);
  void UI_OnCoop();  // enters the lobby, or reconnects
  void UI_OnCoopMode(int mode);
  void ResetConnectionTime();
  void OnUpdate() override;

  // --- starting a game (lobby_starts.cpp)
  void UI_CreateCoopGame();
  void PlaySave_Coop(int saveIndex, App::Customisation customisation, game::GameDifficulty difficulty);
  void JoinGame(std::string gameID, std::string password);
  void ShowError(NetServer::Error error, const std::string& errStr, int errorCode);

 private:
  using Action = std::function<void()>;

  bool shown() const;
  void Reconnect();
  void ConnectCoop();
  void OnConnected();
  void CancelConnecting();
  void LeaveWithMessage(std::string message);
  void ShowMessage(std::string message);
  void ShowCoopUI(bool show);
  std::string LanHint() const;
  std::string ReasonForNoConnection() const;
  void RebuildRegions();
  void RebuildCoopGameList();
  bool ShowGame(const std::shared_ptr<NetServer::IGame>& game);  // true: the list has a new entry
  void BuildNavigation(bool selectFirst);

  void AskForPassword(const NetServer::IGame& game);
  void AskPlayerNameThen(Action action);
  void Join(const std::string& gameID, const std::string& password, int saveIndex, App::Customisation look);
  void StartOver();
  void ShowErrorText(std::string text);
  // Wraps a callback for the network server, which may answer when the menu no longer exists.
  template <class Callback>
  auto WhileAlive(Callback callback) {
    return [me = rt::Ref(this), callback](auto&&... args) {
      if (me) callback(args...);
    };
  }

  rt::Ref<MainMenu> m_menu;
  CoopMode m_coopMode = CoopMode::Online;
  std::vector<rt::Ref<NetGameSlot>> m_coopGames;
  std::vector<CloudRegionCode> m_coopRegions;  // in the order of the dropdown's options
  bool m_connectionStarted = false, m_wasConnected = false, m_onUpdateRegion = false;
  std::string m_messageOnceConnected;
  double m_connectionTime = 0;
};

}  // namespace rpg::ui
