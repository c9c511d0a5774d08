#pragma once

#include <deque>

#include "data/kinds.h"
#include "engine/platform.h"
#include "game/events/byte_stream_buffer.h"
#include "net/gate.h"
#include "net/net_event.h"
#include "net/regions.h"
#include "runtime/core/signal.h"
#include "runtime/net/relay_client.h"
#include "runtime/scene/component.h"

namespace rt::net {
class Views;
}
namespace vald {
class Logger;
}

namespace rpg {

// The game's only access to the network. Every event passes through it, also when there is no network.
//
//   send -> queue -> ProcessEvents -+-> for this peer: offline the bus; online the received events, for the co-op layer
//                                   +-> for others: SendEvents packs them into arrays -> relay -> their received events
class NetServer : public rt::Component, private rt::net::RelayClient::Listener {
  RT_CLASS(NetServer, rt::Component)
 public:
  // The codes of events at the relay, which also begin each item of an array.
  enum class Events : std::uint8_t {
    CustomEvent,
    EventArray,
    EventArray_Compressed,
    GameEvent = 250,          // the data are one tagged value
    GameEvent_Complex = 251,  // the data are a record
    FirstReserved = GameEvent,
  };
  RT_NESTED_ENUM(Events, CustomEvent, EventArray, EventArray_Compressed, GameEvent, GameEvent_Complex)

  enum class ReceiverGroup : std::uint8_t { Others, All, MasterClient, Self };

  using Event = NetEvent;

  enum class ConnectionType { Offline, Lan, Cloud };
  enum class Error { None, GameFull, GameClosed, ServerFull, MaxCcuReached, InvalidRegion, Unknown };
  RT_NESTED_ENUM(Error, None, GameFull, GameClosed, ServerFull, MaxCcuReached, InvalidRegion, Unknown)

  // If a request is refused at once, it returns false and calls neither. A later failure calls onFailed from the main
  // thread's queue.
  using OnSuccessHandler = std::function<void()>;
  using OnFailedHandler = std::function<void(Error error, const std::string& message, int code)>;
  struct ActionParams {
    OnSuccessHandler onSuccess;
    OnFailedHandler onFailed;
    void CallOnFailed(const std::optional<rt::net::Failure>& codeAndMsg) const;
  };
  struct ConnectionData {
    ConnectionType connectionType = ConnectionType::Offline;
    CloudRegionCode region = CloudRegionCode::none;  // none: the nearest
    std::string token;
    OnSuccessHandler onSuccess;
    OnFailedHandler onFailed;
  };

  class Game;  // a listed room: net/listed_game.h
  using IGame = Game;
  struct GameData {
    std::string gameID, region, gameVersion;
  };

  static constexpr std::string_view LOBBY = "shared";
  static constexpr double ROOM_PROPERTIES_UPDATE_INTERVAL = 60;  // seconds of real time
  // Bytes. An array is sent before it exceeds kMaxArraySize; only a single event that is longer makes a longer array.
  static constexpr std::size_t kMaxArraySize = 1 << 20, kMaxEventSize = 16 << 20;

  // These find the player who gets an M2P event. The application sets them, from the game model and the co-op layer.
  std::function<bool(std::string_view heroID)> isLocalHero;
  std::function<std::optional<int>(std::string_view heroID)> actorOfHero;

  std::function<void(int playerCount)> reportJoinedGame;  // for analytics
  rt::Ref<rt::net::Views> views;
  Gate gate{m_relay};

  rt::Signal<> onConnected, onDisconnected, onJoinedRoom, onLeftRoom, onMasterDisconnected, onGameListUpdated;
  rt::Signal<int> onPlayerConnected, onPlayerDisconnected;  // with the actor id

  // --- The connection

  void OnCreate() override;
  void Init(std::string gameVersion);
  void SetPlayerID(std::string id) { m_playerID = std::move(id); }
  void SetPlayerName(std::string name);

  bool Connect(ConnectionData data);             // only when disconnected
  bool ConnectOffline() { return Connect({}); }  // this peer is connected when the call returns
  // `whenDisconnected` is called later, from the main thread's queue; the next Connect needn't wait for it.
  void Disconnect(std::function<void()> whenDisconnected = {});
  // Closes this peer's own connection; the master can also kick another player.
  void CloseConnection(int actorID) { m_relay.CloseConnection(actorID); }
  void Clear();
  void Service();       // receives from the relay; called by itself at the start of every frame
  void ManualUpdate();  // at the end of every frame
  static void CallCallback(std::function<void()> action);
  rt::net::RelayClient& relay() { return m_relay; }  // for the network views, and for tests

  bool connecting() const { return m_relay.state() == State::Connecting; }
  bool connected() const { return m_relay.state() == State::Connected; }
  bool disconnected() const { return m_relay.state() == State::Disconnected; }
  bool relayHasOtherVersion() const { return m_relayHasOtherVersion; }  // so the last Connect has failed
  bool offlineMode() const { return m_relay.offlineMode(); }
  bool lanMode() const { return m_connectionType == ConnectionType::Lan; }
  bool onlineMode() const { return m_connectionType == ConnectionType::Cloud; }
  bool needFriendList() const { return false; }
  bool isCoop() const { return m_isCoop; }
  bool isMaster() const { return m_isMaster; }
  bool inGame() const { return m_relay.room() && !m_masterDisconnected; }
  int ping() const { return m_relay.ping(); }  // round trip in milliseconds
  bool badConnection() const { return ping() > 200; }

  // --- Players

  const std::string& playerID() const { return m_playerID; }
  const std::string& playerName() const { return netPlayer().name; }
  const rt::net::Player& netPlayer() const { return m_relay.player(); }
  int netPlayerID() const { return netPlayer().actorID; }
  int masterID() const { return m_relay.masterID(); }
  // The result is valid in this frame only.
  const rt::net::Player* FindPlayer(int actorID) const { return m_relay.FindPlayer(actorID); }
  void OnOwnershipRequest(int viewID, int actorID);  // called by the views
  static std::string GetPlayerPlatformName(const rt::net::Player* player);
  static vald::SocialNetworkType GetPlayerSocialNetwork(const rt::net::Player* player);

  // --- Regions

  // Whether the settings list a relay for Cloud. Where they don't, the lobby shows the text "no_online_relay".
  static bool hasOnlineRelay();
  CloudRegionCode region() const;
  std::string_view GetCurrentRegionName() const { return GetRegionName(region()); }
  static std::string_view GetRegionName(CloudRegionCode code);
  static CloudRegionCode GetRegion(std::string_view name);
  static std::span<const CloudRegionCode> GetAvailableRegions();

  // --- Rooms

  bool CreateGame(std::string_view gameName, std::string_view password, game::GameDifficulty difficulty,
                  bool blockCrossplay, int heroLevel, bool friendlyKick, OnSuccessHandler onSuccess,
                  OnFailedHandler onFailed);
  bool CreateGameOffline();  // this peer is in the room when the call returns
  bool JoinGame(std::string_view gameID, std::string_view password, OnSuccessHandler onSuccess,
                OnFailedHandler onFailed);
  bool JoinGameFromInvite(std::string_view gameID, OnSuccessHandler onSuccess, OnFailedHandler onFailed);
  bool CheckPassword(std::string_view gameID, std::string_view password) const;
  static std::string ComputeHash(std::string_view value, std::string_view salt);

  bool hasCurrentGames() const { return m_hasCurrentGames; }
  const std::vector<std::shared_ptr<IGame>>& GetGameList() const { return m_games; }
  void UpdateCurrentGames(std::span<const std::string>) {}  // unused: the list already has friends' games

  game::GameDifficulty gameDifficulty() const { return m_gameDifficulty; }
  const std::vector<int>& heroLevels() const { return m_heroLevels; }
  bool friendlyKick() const { return m_friendlyKick; }
  // The lobby shows the new values after its next refresh.
  void UpdateCurrentGameParams(game::GameDifficulty difficulty, std::vector<int> heroLevels);
  void ForceUpdateRoomParams() { m_lastRoomPingTime = 0; }
  void SetFriendlyKick(bool value);
  void SetRoomCustomData(std::string text);
  void SetCustomRoomProperty(std::string_view name, rt::net::Property value);
  std::string GetCustomData() const;
  std::optional<GameData> GetCurrentRoomGameData() const;

  // --- Sending: these only queue

  // Send co-op events, which never return to their sender. An empty list of receivers means nobody.
  void SendEvent(CoopEvents code, ReceiverGroup group) { SendEvent(code, nullptr, group); }
  void SendEvent(CoopEvents code, rt::Value value, ReceiverGroup group);
  void SendEvent(CoopEvents code, rt::Value value, std::vector<int> receivers);

  // Sends an event to the receivers that its type names (Route); drops it if this peer may not send it.
  // TQEvents::sendEvent is bound to this overload.
  void SendGameEvent(std::string_view receiver, game::TQEventType type, rt::Value&& data);
  void SendGameEvent(ReceiverGroup group, std::string_view receiver, game::TQEventType type, rt::Value&& data);
  void SendGameEvent(std::string_view receiver, game::TQEventType type, rt::Value&& data, int playerID);  // master only

  bool idle() const { return m_toSendEvents.empty(); }
  void ProcessEvents();  // after each step of the game model
  void SendEvents();     // once a frame: one array for each run of events with the same receivers

  // --- Receiving

  // An event has come from the relay. Refuses and logs what its sender may not send.
  void OnEvent(std::uint8_t code, vald::ByteView content, int senderID) override;
  Event* PeekEvent();  // the oldest event; valid until it is popped
  std::optional<Event> PopEvent();
  // Rate limit: postpones the events of a player who has sent too many to a later frame.
  std::optional<Event> PopDueEvent();
  void Postpone(Event e) { m_postponedEvents.push_back(std::move(e)); }
  // NetEvent::number, as counted here, of the speaker's last event before the newcomer joined. The newcomer has missed
  // the events up to there, and counts from the next one.
  int LastEventNumberBeforeJoin(int newcomerID, int speakerID) const;

  // Write and read an item of an array. Writing includes its code, reading begins after that.
  static void SerializeGameEvent(const game::IEvent& e, ByteStreamBuffer& buffer);
  static game::IEvent DeserializeGameEvent(ByteStreamBuffer& buffer, bool complex);

 private:
  using State = rt::net::RelayClient::State;
  using Failure = rt::net::Failure;
  struct Options {
    ReceiverGroup group = ReceiverGroup::Others;
    std::vector<int> targetActors;
    bool operator==(const Options&) const = default;
  };
  struct ServerEvent {
    CoopEvents code;
    Options options;
    game::IEvent content;  // a co-op event has only data

    ServerEvent(CoopEvents code, Options options, std::string_view receiver, game::TQEventType type, rt::Value&& data)
        : code(code), options(std::move(options)), content(receiver, type, std::move(data)) {}
    bool isGameEvent() const { return code == CoopEvents::GameEvent; }
    Events eventType() const { return isGameEvent() ? Events::GameEvent : Events::CustomEvent; }
  };

  void OnConnected() override;
  void OnFailedToConnect(rt::net::Cause cause) override;
  void OnConnectionLost(rt::net::Cause cause) override;
  void OnDisconnected() override;
  void OnLobbyStatistics(std::span<const rt::net::LobbyInfo> lobbies) override;
  void OnRoomListUpdate() override;
  void OnCreatedRoom() override { OnSuccess(m_createGameParams); }
  void OnCreateRoomFailed(const Failure& failure) override;
  void OnJoinedRoom() override;
  void OnJoinRoomFailed(const Failure& failure) override;
  void OnRandomJoinFailed(const Failure& failure) override { LogError("OnNetRandomJoinFailed", failure); }
  void OnLeftRoom() override;
  void OnPlayerJoined(const rt::net::Player& player) override;
  void OnPlayerLeft(int actorID) override;
  void OnMasterSwitched() override;
  void OnRoomPropertiesChanged(const rt::net::Properties& changes) override;

  void EndConnection();
  std::string lobby() const { return std::string(lanMode() ? "" : LOBBY); }
  const Game* FindGame(std::string_view gameID) const;
  bool Join(std::string_view gameID, std::string proof, ActionParams params);
  static void OnSuccess(std::optional<ActionParams>& pending);
  static void OnFailed(std::optional<ActionParams>& pending, const std::optional<Failure>& codeAndMsg);
  static void LogError(std::string_view text, const Failure& codeAndMsg);
  void LogConnectionParamsAndStat() const;

  void QueueCoopEvent(CoopEvents code, rt::Value value, Options options);
  void SendToPlayerOfHero(std::string_view heroID, game::TQEventType type, rt::Value&& data);
  void ProcessOffline(ServerEvent& e);
  void ProcessOnline(ServerEvent& e);
  void SendGroupedByReceivers(std::optional<int> player);
  bool WriteItem(const ServerEvent& e);
  void SendEventArray(const Options& options);
  vald::ByteBuffer zipBuffer();
  void PushReceivedEvent(Events eventType, vald::ByteView content, int senderID, Gate::Allowance& allowance);
  void ParseEventArray(vald::ByteView array, int senderID, Gate::Allowance& allowance);
  bool MayReceive(const Event& e);

  static const vald::Logger m_logger;
  rt::net::RelayClient m_relay{*this};
  int m_connectionSerial = 0;  // serial number, by which a late callback recognises that its connection has ended
  // callbacks of the pending requests
  std::optional<ActionParams> m_connectParams, m_createGameParams, m_joinGameParams;
  std::string m_gameVersion, m_playerID;
  ConnectionType m_connectionType = ConnectionType::Offline;
  bool m_relayHasOtherVersion = false;
  bool m_isCoop = false;
  bool m_isMaster = true;
  bool m_hadRoom = false, m_masterDisconnected = false;
  std::vector<int> m_otherPlayers;              // the players who have joined after this peer
  rt::OrderedMap<int, int> m_lastEventNumbers;  // NetEvent::number of each player's last event
  // m_lastEventNumbers, as it was when each player joined
  rt::OrderedMap<int, rt::OrderedMap<int, int>> m_eventNumbersAtJoin;

  bool m_hasCurrentGames = false;
  std::vector<std::shared_ptr<Game>> m_games;
  game::GameDifficulty m_gameDifficulty = game::GameDifficulty::None;
  std::vector<int> m_heroLevels;
  bool m_friendlyKick = false;
  double m_lastRoomPingTime = 0;

  std::vector<ServerEvent> m_toSendEvents;
  std::vector<ServerEvent> m_gameEventsToMerge;  // collected in this frame, for other peers
  std::deque<Event> m_receivedEvents;
  std::vector<Event> m_postponedEvents;

  ByteStreamBuffer m_streamBuffer{kMaxEventSize};  // the item that is being written
  vald::Bytes m_outgoingEvents;                    // the items that go out together
  std::unique_ptr<std::uint8_t[]> m_buffer;        // for packing and unpacking
};

}  // namespace rpg
