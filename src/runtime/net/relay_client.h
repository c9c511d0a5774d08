#pragma once

#include <map>

#include "runtime/net/protocol.h"
#include "runtime/net/transport.h"

namespace rt::net {

// A peer's connection to a relay.
//
//   disconnected -> connecting -> connected, perhaps reading a lobby's list <-> in a room
//
// A request that can't be made returns false, without a callback. The listener is called inside Service, and the
// getters here match what it has been told so far. Only in offline mode, and in LeaveRoom and Disconnect, is it called
// before the function returns.
class RelayClient final : private Transport::Handler {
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
    // SelfHosted: the server. Unset: the relay on this machine, at `ownRelay`, which is started unless one is running.
    std::optional<Address> server;
    Address ownRelay;
    // Cloud: `region` is the one to use. Unset: the first that answers.
    std::vector<Region> regions;
    std::optional<int> region;

    bool needsOwnRelay() const { return mode == Mode::SelfHosted && !server; }
  };

  class Listener {
   public:
    virtual void OnConnected() {}
    virtual void OnFailedToConnect(Cause) {}
    virtual void OnConnectionLost(Cause) {}
    virtual void OnDisconnected() {}  // after Disconnect

    virtual void OnLobbyStatistics(std::span<const LobbyInfo>) {}
    virtual void OnRoomListUpdate() {}

    virtual void OnCreatedRoom() {}  // OnJoinedRoom follows
    virtual void OnCreateRoomFailed(const Failure&) {}
    virtual void OnJoinedRoom() {}
    virtual void OnJoinRoomFailed(const Failure&) {}
    virtual void OnRandomJoinFailed(const Failure&) {}
    virtual void OnLeftRoom() {}  // also when the connection ends: before OnDisconnected or OnConnectionLost

    virtual void OnPlayerJoined(const Player&) {}  // only for players who join after this peer
    virtual void OnPlayerLeft(int /*actorID*/) {}
    virtual void OnMasterSwitched() {}  // before OnPlayerLeft of the old master
    virtual void OnRoomPropertiesChanged(const Properties& /*changes*/) {}
    virtual void OnEvent(std::uint8_t /*code*/, ByteView /*content*/, int /*senderID*/) {}

   protected:
    ~Listener() = default;
  };

  explicit RelayClient(Listener& listener);
  void UseNetwork(std::shared_ptr<Network> network);  // replaces the sockets, e.g. in tests; disconnects

  // --- The connection

  bool Connect(Settings settings);
  void Disconnect();  // queued messages are still sent, unless this peer connects again at once
  void Service();
  void Flush();  // sends queued messages now, instead of with the next Service

  State state() const { return m_state; }
  bool offlineMode() const { return m_state == State::Connected && m_settings.mode == Mode::Offline; }
  const Settings& settings() const { return m_settings; }  // including the regions' pings, and the region in use
  int ping() const { return m_link ? m_transport->ping(m_link) : 0; }
  int resentPacketCount() const { return m_transport ? m_transport->resentPacketCount() : 0; }

  // --- This peer's player; it keeps name and properties from one connection to the next

  const Player& player() const { return m_player; }
  bool SetPlayerName(std::string name);
  bool SetPlayerProperties(const Properties& changes);

  // --- Rooms

  bool JoinLobby(std::string lobby);
  // While this peer is in the lobby, entries are updated in place. When a room ends or closes, its entry is marked as
  // removed and leaves the list.
  const std::vector<std::shared_ptr<RoomInfo>>& roomList() const { return m_roomList; }

  bool CreateRoom(std::string name, RoomOptions options = {});
  bool JoinRoom(std::string name, std::string password = {});
  bool JoinRandomRoom();
  void LeaveRoom();

  const Room* room() const { return m_room ? &*m_room : nullptr; }
  const Player* FindPlayer(int actorID) const;
  int masterID() const { return m_room ? m_room->players.front().actorID : 0; }
  bool isMaster() const { return m_room && masterID() == m_player.actorID; }
  int otherPlayerCount() const { return m_room ? int(m_room->players.size()) - 1 : 0; }

  // For the master only; but every peer may close its own connection, and then gets OnConnectionLost.
  bool SetRoomProperties(const Properties& changes);
  bool CloseRoom();
  bool CloseConnection(int actorID);

  // Sends to the target actors if there are any, else to the group. Offline it reaches nobody.
  bool RaiseEvent(std::uint8_t code, ByteView content, Group group, std::span<const int> targetActors = {},
                  Delivery delivery = Delivery::Reliable);

 private:
  enum class Entering { No, ByCreating, ByName, ByChance };

  void ConnectToFoundHosts();
  Link ConnectSelfHosted(Address address);
  void ChooseRegion();
  void SendHello();
  void End(std::optional<Cause> cause);  // nullopt: by Disconnect
  bool Send(const Request& request, Delivery delivery = Delivery::Reliable);
  bool SetPlayer(net::SetPlayer player);
  bool RequestRoom(Entering how, const Request& request);
  void Enter(Room room);

  void OnOpened(Link link) override;
  void OnMessage(Link link, ByteView message, Delivery delivery) override;
  void OnLost(Link link, Cause cause) override;

  // Return false if the message breaks the protocol: then the connection is closed.
  bool Handle(Welcome&);
  bool Handle(LobbyStatistics& notice);
  bool Handle(RoomList& notice);
  bool Handle(RoomEntered& notice);
  bool Handle(RoomRefused& notice);
  bool Handle(PlayerState& notice);
  bool Handle(PlayerLeft& notice);
  bool Handle(RoomChanges& notice);
  bool Handle(EventNotice& notice);

  Listener& m_listener;
  std::shared_ptr<Network> m_network;
  // Runs until this peer connects elsewhere, or offline, and nobody plays on it any more.
  std::unique_ptr<RunningRelay> m_ownRelay;
  // Each connection has a transport of its own, so that no earlier relay can reach this client. It ends when it has
  // sent the last messages, or with the next connection.
  std::shared_ptr<Transport> m_transport;

  Settings m_settings;
  State m_state = State::Disconnected;
  Link m_link = 0;
  // Relays whose IP address isn't known yet, by their region's index in the settings; self-hosted: 0.
  std::map<std::size_t, std::future<std::optional<Address>>> m_lookups;
  // The links that measure the regions' pings, with each region's index in the settings.
  OrderedMap<Link, std::size_t> m_probes;
  Cause m_lastProbeLoss = Cause::Timeout;
  std::optional<Cause> m_pendingEnd;  // the next Service ends the connection for this cause

  Player m_player;
  bool m_inLobby = false;
  bool m_roomsChanged = false;  // whether Service has yet to call OnRoomListUpdate
  std::vector<std::shared_ptr<RoomInfo>> m_roomList;
  Entering m_entering = Entering::No;
  std::optional<Room> m_room;
  std::vector<std::uint8_t> m_bytes;
};

}  // namespace rt::net
