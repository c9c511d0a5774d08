#pragma once

#include "runtime/net/protocol.h"
#include "runtime/net/transport.h"

namespace rt::net {

// A peer's end of a relay.
//
//   disconnected -> connecting -> connected, perhaps reading a lobby's list <-> in a room
//
// A request that can't be made returns false, and nothing is told of it. The listener is told inside Service, and all
// that can be asked here is as of what it has been told. Only the offline mode, LeaveRoom and Disconnect tell inside
// the call: they wait for nobody.
class RelayClient : private Transport::Handler {
 public:
  enum class State { Disconnected, Connecting, Connected };
  enum class Mode { Offline, SelfHosted, Cloud };

  struct Region {
    int code = 0;
    Address address;
    std::optional<int> ping;  // measured at every connect to the cloud
  };
  struct Settings {
    Mode mode = Mode::Offline;
    std::string applicationID, clientVersion, userID;
    // SelfHosted: the server; without one the relay on this machine, which is started here unless it runs.
    std::optional<Address> server;
    Address ownRelay;
    // Cloud: the region that is asked for; without one the first that answers.
    std::vector<Region> regions;
    std::optional<int> region;
  };

  class Listener {
   public:
    virtual void OnConnected() {}
    virtual void OnFailedToConnect(Cause) {}
    virtual void OnConnectionLost(Cause) {}
    virtual void OnDisconnected() {}  // as asked for

    virtual void OnLobbyStatistics(std::span<const LobbyInfo>) {}
    virtual void OnRoomListUpdate() {}

    virtual void OnCreatedRoom() {}  // and then OnJoinedRoom
    virtual void OnCreateRoomFailed(const Failure&) {}
    virtual void OnJoinedRoom() {}
    virtual void OnJoinRoomFailed(const Failure&) {}
    virtual void OnRandomJoinFailed(const Failure&) {}
    virtual void OnLeftRoom() {}  // also before the end of the connection is told

    virtual void OnPlayerJoined(const Player&) {}  // of those who come after this peer
    virtual void OnPlayerLeft(int /*actorID*/) {}
    virtual void OnMasterSwitched() {}  // before the old one's OnPlayerLeft
    virtual void OnRoomPropertiesChanged(const Properties& /*changes*/) {}
    virtual void OnEvent(std::uint8_t /*code*/, ByteView /*content*/, int /*senderID*/) {}

   protected:
    ~Listener() = default;
  };

  explicit RelayClient(Listener& listener);
  void UseNetwork(std::shared_ptr<Network> network);  // in place of the sockets; ends the connection

  // --- The connection

  bool Connect(Settings settings);
  void Disconnect();  // what has been sent still goes out
  void Service();
  void Flush();  // else what is sent leaves with the next Service

  State state() const { return m_state; }
  bool offlineMode() const { return m_state == State::Connected && m_settings.mode == Mode::Offline; }
  const Settings& settings() const { return m_settings; }  // with the regions' pings, and the region in use
  int ping() const { return m_link ? m_transport->ping(m_link) : 0; }
  int resent() const { return m_transport ? m_transport->resent() : 0; }

  // --- This peer's player; it keeps name and properties from one connection to the next

  const Player& player() const { return m_player; }
  bool SetPlayerName(std::string name);
  bool SetPlayerProperties(const Properties& changes);

  // --- Rooms

  bool JoinLobby(std::string lobby);
  // An entry follows its room for as long as the lobby is read; at last it is marked as removed, and leaves the list.
  const std::vector<std::shared_ptr<RoomInfo>>& roomList() const { return m_roomList; }

  bool CreateRoom(std::string name, RoomOptions options = {});
  bool JoinRoom(std::string name);
  bool JoinRandomRoom();
  void LeaveRoom();

  const Room* room() const { return m_room ? &*m_room : nullptr; }
  const Player* FindPlayer(int actorID) const;
  int masterID() const { return m_room ? m_room->players.front().actorID : 0; }
  bool isMaster() const { return m_room && masterID() == m_player.actorID; }
  int otherPlayerCount() const { return m_room ? int(m_room->players.size()) - 1 : 0; }

  // The master's; but everybody may close its own connection, which it then hears of as lost.
  bool SetRoomProperties(const Properties& changes);
  bool CloseRoom();
  bool CloseConnection(int actorID);

  // To the target actors where there are any, else to the group. Offline it reaches nobody.
  bool RaiseEvent(std::uint8_t code, ByteView content, Group group, std::span<const int> targetActors = {},
                  Delivery delivery = Delivery::Reliable);

 private:
  enum class Entering { No, ByCreating, ByName, ByChance };

  bool ConnectSelfHosted();
  bool ConnectCloud();
  void ChooseRegion();
  void Greet();
  void End(std::optional<Cause> cause);  // none: as asked for
  bool Send(const Request& request, Delivery delivery = Delivery::Reliable);
  bool SetPlayer(net::SetPlayer player);
  bool AskToEnter(Entering how, const Request& request);
  void Enter(Room room);

  void OnOpened(Link link) override;
  void OnMessage(Link link, ByteView message, Delivery delivery) override;
  void OnLost(Link link, Cause cause) override;

  // False: no relay that keeps the rules would say this.
  bool Handle(Welcome&);
  bool Handle(LobbyStatistics& notice);
  bool Handle(RoomList& notice);
  bool Handle(Entered& notice);
  bool Handle(Refused& notice);
  bool Handle(PlayerState& notice);
  bool Handle(PlayerLeft& notice);
  bool Handle(RoomChanges& notice);
  bool Handle(Raised& notice);

  Listener& m_listener;
  std::shared_ptr<Network> m_network;
  std::unique_ptr<RunningRelay> m_ownRelay;  // stays when this peer leaves: others may be playing on it
  std::unique_ptr<Transport> m_transport;

  Settings m_settings;
  State m_state = State::Disconnected;
  Link m_link = 0;
  OrderedMap<Link, std::size_t> m_probes;  // to the regions, by their place in the settings
  double m_probedAt = 0;
  Cause m_lastProbeLoss = Cause::Timeout;
  std::optional<Cause> m_end;  // to be told by the next Service

  Player m_player;
  bool m_inLobby = false;
  std::vector<std::shared_ptr<RoomInfo>> m_roomList;
  Entering m_entering = Entering::No;
  std::optional<Room> m_room;
  std::vector<std::uint8_t> m_bytes;
};

}  // namespace rt::net
