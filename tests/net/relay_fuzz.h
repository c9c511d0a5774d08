#pragma once

#include <algorithm>
#include <deque>
#include <random>

#include "net/strangers.h"
#include "runtime/net/memory_network.h"

namespace strangers {

inline void Damage(Bytes& bytes, std::mt19937& random) {
  auto at = bytes.begin() + std::ptrdiff_t(random() % (bytes.size() + 1));
  switch (at == bytes.end() ? 0 : random() % 6) {
    case 0: bytes.insert(at, random() % 5, std::uint8_t(random())); break;
    case 1: bytes.erase(at, bytes.end()); break;
    case 2: bytes.erase(at); break;
    case 3: *at = 0xFF; break;
    case 4: *at = std::uint8_t(random() % 10); break;  // a kind, a count, an actor
    default: *at = std::uint8_t(random());
  }
}

// Stands between a client and its relay, and damages every tenth message in either direction.
class BadNetwork : public Network {
 public:
  BadNetwork(std::shared_ptr<Network> network, std::mt19937& random) : m_network(network), m_random(random) {}
  std::unique_ptr<Transport> OpenClient() override { return std::make_unique<Bad>(m_network->OpenClient(), m_random); }
  std::unique_ptr<RunningRelay> StartRelay(const Address&, const RelaySettings&) override { return {}; }

 private:
  struct Bad final : Transport, Transport::Handler {
    std::unique_ptr<Transport> inner;
    std::mt19937& random;
    Transport::Handler* client = nullptr;

    Bad(std::unique_ptr<Transport> inner, std::mt19937& random) : inner(std::move(inner)), random(random) {}
    Bytes Passed(ByteView message) {
      Bytes bytes(message.begin(), message.end());
      if (random() % 10 == 0) Damage(bytes, random);
      return Bytes(bytes.begin(), bytes.end());  // without spare room behind it
    }
    Link Connect(const Address& address) override { return inner->Connect(address); }
    void Send(Link link, ByteView message, Delivery how) override { inner->Send(link, Passed(message), how); }
    void Close(Link link, Cause cause) override { inner->Close(link, cause); }
    void Poll(Transport::Handler& handler, int) override {
      client = &handler;
      inner->Poll(*this);
    }
    bool hasLinks() const override { return inner->hasLinks(); }
    std::string host(Link link) const override { return inner->host(link); }
    int ping(Link) const override { return 0; }
    int resentPacketCount() const override { return 0; }
    double now() const override { return inner->now(); }
    std::uint16_t port() const override { return 0; }
    void OnOpened(Link link) override { client->OnOpened(link); }
    void OnMessage(Link link, ByteView message, Delivery how) override {
      client->OnMessage(link, Passed(message), how);
    }
    void OnLost(Link link, Cause cause) override { client->OnLost(link, cause); }
  };

  std::shared_ptr<Network> m_network;
  std::mt19937& m_random;
};

// Six clients do whatever a client can, through damage. True when two in a room of their own have noticed nothing.
inline bool FuzzRelay(unsigned seed, int steps) {
  constexpr std::uint16_t kPort = 1;
  std::mt19937 random(seed);
  MemoryNetwork network;
  auto relay = network.AddMachine()->StartRelay({"", kPort}, {});
  Guest calm(network.AddMachine(), kPort), friendly(network.AddMachine(), kPort);
  for (Guest* guest : {&calm, &friendly}) {
    for (int answers = 0; answers < 2; ++answers) guest->client.Service();
    if (guest == &calm) guest->client.CreateRoom("calm", {.maxPlayers = 2});
    else guest->client.JoinRoom("calm");
    guest->client.Service();
  }

  std::deque<Guest> wild;
  while (wild.size() < 6) wild.emplace_back(std::make_shared<BadNetwork>(network.AddMachine(), random), kPort);
  for (int step = 0; step < steps; ++step) {
    RelayClient& client = wild[random() % wild.size()].client;
    std::string name(1, char('a' + random() % 2));
    Properties properties{{name, name}, {"n", int(random())}, {"b", true}, {"x", {}}};
    int actors[] = {int(random() % 8), int(random() % 8)};
    switch (random() % 16) {
      case 0: client.JoinLobby(""); break;
      case 1: client.CreateRoom(name, {.properties = properties, .lobbyKeys = {"n", name}}); break;
      case 2: client.JoinRoom(name); break;
      case 3: client.JoinRandomRoom(); break;
      case 4: client.LeaveRoom(); break;
      case 5: client.SetRoomProperties(properties); break;
      case 6: client.SetPlayerProperties(properties); break;
      case 7: client.CloseConnection(actors[0]); break;
      case 8: random() % 4 == 0 && client.CloseRoom(); break;
      case 9: client.RaiseEvent(1, Bytes(random() % 9), Group(random() % 3), {actors, random() % 3}); break;
      default: client.Connect(client.settings());
    }
    client.Service();
    network.Advance(0.01);
    calm.client.RaiseEvent(1, {}, Group::Others);
  }
  friendly.client.Service();
  return !friendly.end && std::ssize(friendly.events) == steps;
}

}  // namespace strangers
