#pragma once

#include <map>
#include <unordered_map>

#include "runtime/net/protocol.h"
#include "runtime/net/transport.h"

namespace rt::net {

// The service that passes bytes between the players of a room. It knows rooms, players, properties and bytes, and
// nothing of the game. It believes nobody: who breaks a bound is dropped, and a request that is not its sender's to
// make is passed over.
class Relay : private Transport::Handler {
 public:
  Relay(std::unique_ptr<Transport> transport, RelaySettings settings);

  void Serve(int waitMilliseconds = 0);  // what has come, or comes within that time
  std::uint16_t port() const { return m_transport->port(); }

 private:
  // How much may happen: so much in a row, and from then on so much a second.
  struct Allowance {
    double most, perSecond;
    double left = most, since = 0;
    bool Take(double now, double cost = 1);
  };

  struct OpenRoom;
  struct Client {
    Link link;
    std::string host;
    double cameAt;
    std::optional<Hello> hello;
    Player player;
    std::optional<std::string> lobby;  // whose list it follows; none in a room
    OpenRoom* room = nullptr;
    double enteredAt = 0;
    Allowance requests{200, 20};  // all but events
    Allowance eventBytes{4.0 * Transport::kLongestMessage, 4 << 20};
    Allowance deliveries{2000, 1000};  // an event, once for each who gets it: several times what a game sends
  };
  // Whom the master has thrown out of a room, until he may come again.
  struct Outcast {
    std::string host;
    std::optional<std::string> userID;  // none: nobody from there
    double until;
  };
  struct OpenRoom {
    std::string name, clientVersion;
    RoomOptions options;
    std::vector<Client*> members;  // the first is the master
    bool closed = false;
    std::int32_t lastActorID = 0;
    int mayBeClosed = 0;  // at no cost to the master: as many as have come
    std::vector<Outcast> outcasts;

    bool full() const { return members.size() >= options.maxPlayers; }
    bool listed() const { return options.visible && !closed && !members.empty(); }
    RoomInfo info() const;
  };
  using Key = std::pair<std::string, std::string>;  // a client version, which sees only its like, and a name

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
  void Forward(const Client& sender, const Raise& event, Delivery delivery);

  static bool IsMaster(const Client& client) { return client.room && client.room->members.front() == &client; }
  static double CostOf(const Request& request, const Client& sender);
  using Trait = bool (*)(const Client& client);
  bool MakeWay(const std::string& newcomersHost, Trait holdsPlace, Trait usesIt);
  void Enter(Client& client, OpenRoom& room);
  void Leave(Client& client);
  void Banish(const Client& client);
  bool IsBanished(const Client& client, const OpenRoom& room) const;
  void Drop(Client& client, Cause cause);
  void DropWhoNeverGreeted();

  void Tell(const Client& client, const Notice& notice);
  void TellOthers(const Client& client, const Notice& notice);
  void TellList(std::span<const Link> links, const std::vector<RoomInfo>& rooms);
  void Refuse(const Client& client, Cause cause, std::string message);
  void NoteChange(const OpenRoom& room);
  void TellLobbies();

  std::unique_ptr<Transport> m_transport;
  RelaySettings m_settings;
  std::unordered_map<Link, Client> m_clients;
  std::map<Key, OpenRoom> m_rooms;

  // Changes are gathered, so that a restless room can't flood those who read the list.
  std::map<Key, std::map<std::string, RoomInfo>> m_untold;  // by lobby and room
  Allowance m_lobbyNews{100, 4};
  Allowance m_rounds{1, 1};
  Allowance m_logLines{1000, 10};
  std::vector<std::uint8_t> m_bytes;
};

}  // namespace rt::net
