#pragma once

#include <map>
#include <unordered_map>

#include "runtime/net/protocol.h"
#include "runtime/net/transport.h"

namespace rt::net {

// The relay server: forwards events between the players of a room. It knows rooms, players, properties and bytes, and
// nothing of the game. It trusts no client: it drops one that exceeds a limit, and ignores a request that its sender
// has no right to make.
class Relay final : private Transport::Handler {
 public:
  Relay(std::unique_ptr<Transport> transport, RelaySettings settings);

  void Serve(int waitMilliseconds = 0);  // handles what has arrived, or arrives within that time
  std::uint16_t port() const { return m_transport->port(); }
  bool hasRooms() const { return !m_rooms.empty(); }

 private:
  // A rate limit (token bucket): allows `capacity` at once, and refills at `perSecond`.
  struct RateLimit {
    double capacity, perSecond;
    double left = capacity, since = 0;
    bool Take(double now, double cost = 1);
    void CapAt(double now, double rest);
    bool IsFull(double now) const { return left + (now - since) * perSecond >= capacity; }
  };

  struct OpenRoom;
  struct Client {
    Link link;
    std::string host;
    double connectedAt;
    std::optional<Hello> hello;
    Player player;
    std::optional<std::string> lobby;  // the lobby whose room list it receives; nullopt in a room
    OpenRoom* room = nullptr;
    double joinedRoomAt = 0;
    RateLimit requests{200, 20};  // all requests except events
    // Limits what the client sends while it is the master of a room. Only a master sends whole games.
    RateLimit masterBytes{4.0 * Transport::kMaxMessageSize, 4 << 20};
    // Limits what it sends otherwise; a game's guest sends some 2 KB a second. Three guests together must not fill the
    // master's connection, which may have only 1 Mbit/s: otherwise the relay would lose the master. Strangers who take
    // turns in a room could fill it, too, so Enter leaves at most kMaxNewcomerBytes.
    RateLimit guestBytes{512 << 10, 32 << 10};
    // An event counts once for each receiver. The limit is several times what a game sends.
    RateLimit deliveries{2000, 1000};
    // Replaces Address::sentBytes while that is used up: otherwise one client's flood would end its neighbours' games.
    // It starts empty, so that a client gains nothing by reconnecting.
    RateLimit reserve{12 << 20, 256 << 10, 0, connectedAt};
  };
  // All clients of an IP address share a limit for what the relay sends because of them, counted for each receiver.
  struct Address {
    RateLimit sentBytes{192 << 20, 16 << 20};
  };
  // A temporary ban: the master has kicked this player from the room.
  struct Ban {
    std::string host;
    std::optional<std::string> userID;  // nullopt: nobody from that IP address may join
    double until;
  };
  struct OpenRoom {
    std::string name, clientVersion;
    RoomOptions options;
    std::vector<Client*> members;  // the first is the master
    bool closed = false;
    bool announced = false;  // to those who read its lobby's list
    std::int32_t lastActorID = 0;
    int freeKicks = 0;  // kicks that don't count against the master's rate limit: one for each player who has joined
    std::vector<Ban> bans;

    bool full() const { return members.size() >= options.maxPlayers; }
    bool listed() const { return options.visible && !closed && !members.empty(); }
    RoomInfo info() const;
  };
  // Client version and name: clients see only rooms and lobbies of their own version.
  using Key = std::pair<std::string, std::string>;

  void OnOpened(Link link) override;
  void OnMessage(Link link, ByteView message, Delivery delivery) override;
  void OnLost(Link link, Cause cause) override;

  void Handle(Client& client, Hello& hello);
  void Handle(Client& client, SetPlayer& request);
  void Handle(Client& client, JoinLobby& request);
  void Handle(Client& client, CreateRoom& request);
  void Handle(Client& client, JoinRoom& request);
  void Handle(Client& client, LeaveRoom&);
  void Handle(Client& client, CloseRoom&);
  void Handle(Client& client, ClosePlayer& request);
  void Handle(Client& client, RoomChanges& request);
  void Forward(Client& sender, const EventRequest& event, Delivery delivery);

  static bool IsMaster(const Client& client) { return client.room && client.room->members.front() == &client; }
  static double CostOf(const Request& request, const Client& sender);
  bool TakeSentBytes(Client& client, double bytes);
  using ClientTest = bool (*)(const Client& client);
  bool DropForNewcomer(const std::string& newcomerHost, ClientTest takesSlot, ClientTest usesSlot);
  void Enter(Client& client, OpenRoom& room);
  void Leave(Client& client);
  void AddBan(const Client& client);
  bool IsBanned(const Client& client, const OpenRoom& room) const;
  void Drop(Client& client, Cause cause);
  void DropSilentClients();

  void Send(const Client& client, const Notice& notice);
  void SendToOthers(const Client& client, const Notice& notice);
  // Returns how many bytes each of the links gets.
  std::size_t SendRoomList(std::span<const Link> links, const std::vector<RoomInfo>& rooms);
  void Refuse(const Client& client, Cause cause, std::string message);
  void QueueRoomUpdate(const OpenRoom& room);
  void SendRoomUpdates();

  std::unique_ptr<Transport> m_transport;
  RelaySettings m_settings;
  std::unordered_map<Link, Client> m_clients;
  std::unordered_map<std::string, Address> m_addresses;  // by IP address; kept until its limit has refilled
  std::map<Key, OpenRoom> m_rooms;

  // Changes of rooms are collected and sent at a limited rate, so that a room that keeps changing can't flood the
  // clients that read the list.
  std::map<Key, std::map<std::string, RoomInfo>> m_roomUpdates;  // by lobby and room
  double m_nextRoomUpdates = 0;                                  // the earliest time, in seconds
  RateLimit m_cleanups{1, 1};
  RateLimit m_logLines{1000, 10};
  std::vector<std::uint8_t> m_bytes;
};

}  // namespace rt::net
