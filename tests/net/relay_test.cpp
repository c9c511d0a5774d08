// The relay and its transports, without a game.

#include "runtime/net/relay.h"

#include <ctime>
#include <iostream>
#include <numeric>
#include <thread>

#include "kit/hex.h"
#include "kit/kit.h"
#include "kit/median.h"
#include "net/bytes_in_use.h"
#include "net/relay_fuzz.h"
#include "runtime/net/answer_address.h"
#include "runtime/net/datagram_filter.h"
#include "runtime/net/sockets.h"

namespace {

using namespace strangers;

Bytes Numbered(int number, std::size_t size = 2) {
  Bytes bytes(size);
  std::ranges::generate(bytes, std::minstd_rand(unsigned(number) + 1));
  bytes[0] = std::uint8_t(number >> 8);
  bytes[1] = std::uint8_t(number);
  return bytes;
}

std::vector<int> Numbers(const Guest& guest) {
  std::vector<int> numbers;
  for (const Guest::Event& e : guest.events) numbers.push_back(e.content.at(0) << 8 | e.content.at(1));
  return numbers;
}

TEST(RelayProtocol, WireFormatNeverChanges) {
  Properties properties{{"a", std::uint8_t(1)}, {"b", 1}, {"c", true}, {"d", std::string("x")}, {"e", {}}};
  Bytes bytes = Forger::Encoded(RoomChanges{properties}), content{0xAB};
  EXPECT_EQ(kit::Hex(bytes),
            "08 05 01 00 61 02 01 01 00 62 03 01 00 00 00 01 00 63 01 01 01 00 64 04 01 00 78 01 00 65 00");
  Request read = *DecodeRequest(bytes);
  for (auto& [key, value] : properties) EXPECT_EQ(std::get<RoomChanges>(read).properties[key], value);
  for (std::size_t size = 0; size < bytes.size(); ++size) EXPECT_FALSE(DecodeRequest({bytes.data(), size})) << size;
  EXPECT_EQ(kit::Hex(Forger::Encoded(EventRequest{7, Group::All, {258}, content})), "09 07 01 01 02 01 00 00 AB");

  for (const char* wrong : {"", ":1", "host:", "host:65536", "host:1x"}) EXPECT_FALSE(Address::Parse(wrong)) << wrong;
  EXPECT_EQ(Address::Parse("host:80")->port, 80);
}

// --- In memory -------------------------------------------------------------------------------------------------------

class RelayTest : public kit::PeerTest {
 protected:
  RelayTest() {
    Pass(0.1);
    master.client.CreateRoom("room", {.properties = {{"key", 1}}});
    Pass(0.1);
    guest.client.JoinRoom("room");
    Pass(0.1);
  }
  void Pass(double seconds) {
    for (; seconds > 0.001; seconds -= 0.02) {
      network.Advance(0.02);
      master.client.Service();
      guest.client.Service();
    }
  }

  MemoryNetwork network;
  std::shared_ptr<MemoryNetwork::Line> line = std::make_shared<MemoryNetwork::Line>();  // the guest's
  std::unique_ptr<RunningRelay> relay = network.AddMachine()->StartRelay({"", 1}, {});
  Guest master{network.AddMachine(), 1}, guest{network.AddMachine(line), 1};
};

TEST_F(RelayTest, GuestCannotManageRoomOrImpersonateOthers) {
  Forger forger(*network.AddMachine(), 1);
  Bytes content = Numbered(5);
  for (Request request :
       {Request(Hello()), Request(EventRequest{.content = content}), Request(JoinRoom{"room"}), Request(ClosePlayer{2}),
        Request(CloseRoom()), Request(RoomChanges{{{"key", 2}}}), Request(SetPlayer{"Mallory"}),
        Request(EventRequest{.targetActors = {2, 2, 9}, .content = content})})
    forger.Ask(request);
  Pass(0.1);
  EXPECT_FALSE(guest.end);
  EXPECT_EQ(Read<int>(guest.client.room()->properties, "key"), 1);
  EXPECT_EQ(guest.client.FindPlayer(3)->name, "Mallory");
  ASSERT_EQ(guest.events.size(), 1u);
  EXPECT_EQ(guest.events[0].sender, 3);
  EXPECT_TRUE(master.events.empty());

  auto canJoin = [&] {
    Guest late(network.AddMachine(), 1);
    for (int i = 0; i < 4; ++i) {
      late.client.Service();
      late.client.JoinRoom("room");
    }
    return late.client.room() != nullptr;
  };
  EXPECT_TRUE(canJoin());
  master.client.LeaveRoom();
  Pass(0.1);
  EXPECT_FALSE(canJoin());  // friends would take whoever is first now for the master
}

TEST_F(RelayTest, OnlyClientThatBreaksLimitIsDropped) {
  auto many = [](char first) {
    Properties properties;
    for (char key = first; key < first + 3; ++key) properties[std::string(1, key)] = std::string(kMaxTextSize, 'x');
    return properties;
  };
  auto flood = [](std::size_t count, Request request) {
    std::vector<Request> requests(count, request);
    requests[0] = Hello();
    return requests;
  };
  Properties tooMany = many('a');
  tooMany["z"] = std::string(kMaxTextSize, 'x');
  const std::pair<const char*, std::vector<Request>> cases[] = {
      {"no greeting", {JoinLobby()}},
      {"two greetings", {Hello(), Hello()}},
      {"a long name", {Hello(), SetPlayer{std::string(kMaxTextSize + 1, 'x')}}},
      {"large properties", {Hello(), SetPlayer{"", tooMany}}},
      {"properties that add up", {Hello(), CreateRoom{"own", {.properties = many('a')}}, RoomChanges{many('k')}}},
      {"a large room", {Hello(), CreateRoom{"own", {.maxPlayers = 17}}}},
      {"two rooms", {Hello(), CreateRoom{"own\nrelay: forged"}, JoinRoom{"room"}}},
      {"a flood of requests", flood(300, LeaveRoom())},
      {"a flood of lists", flood(20, JoinLobby())}};
  for (auto& [what, requests] : cases) {
    Forger forger(*network.AddMachine(), 1);
    for (const Request& request : requests) forger.Ask(request);
    forger.Poll();
    EXPECT_EQ(forger.end, Cause::BrokenRule) << what;
  }
  EXPECT_TRUE(log.Has("relay: room 'own?relay: forged' closes; 1 in all"));

  Forger mute(*network.AddMachine(), 1);
  Pass(32);
  mute.Poll();
  EXPECT_EQ(mute.end, Cause::Timeout);
  EXPECT_FALSE(master.end || guest.end);
  // A client that keeps the rules refuses at once what the relay would drop it for.
  EXPECT_FALSE(master.client.SetRoomProperties(tooMany) || guest.client.SetPlayerProperties(tooMany));
}

TEST_F(RelayTest, FloodingClientIsDroppedButBusyPlayerIsNot) {
  auto raise = [&](Guest& sender, std::size_t size, double pause) {
    for (int i = 0; i < 80; ++i) {
      sender.client.RaiseEvent(1, Bytes(size), Group::Others, std::array{9});
      Pass(pause);
    }
  };
  raise(guest, 10 << 10, 0.5);
  raise(master, 1 << 20, 0.5);
  EXPECT_FALSE(guest.end || master.end);
  raise(guest, 10 << 10, 0.1);  // three such guests fill a master's line of 1 Mbit/s
  EXPECT_EQ(guest.end, Cause::BrokenRule);
  EXPECT_FALSE(master.end);
  raise(master, 1 << 20, 0.02);
  EXPECT_EQ(master.end, Cause::BrokenRule);
}

// The relay would drop the master as too slow.
TEST_F(RelayTest, ManyBriefVisitorsCannotFloodHost) {
  std::deque<Forger> strangers;
  for (int i = 0; i < 40; ++i) strangers.emplace_back(*network.AddMachine(), 1).Ask(Hello());
  Pass(10);
  const Bytes piece(1 << 10), hero(7 << 10);
  for (Forger& stranger : strangers) {
    stranger.Ask(JoinRoom{"room"});
    for (int i = 0; i < 500; ++i) stranger.Ask(EventRequest{.group = Group::MasterClient, .content = piece});
    stranger.Ask(LeaveRoom());
    Pass(0.02);
  }
  EXPECT_LT(master.events.size() * piece.size(), 2u << 20);
  guest.client.LeaveRoom();
  guest.client.JoinRoom("room");
  Pass(0.1);
  guest.client.RaiseEvent(1, hero, Group::MasterClient);
  Pass(0.1);
  EXPECT_EQ(master.events.back().content.size(), hero.size());
  EXPECT_FALSE(master.end || guest.end);
}

// The master is told of each newcomer, and of each change of a player's name or properties.
TEST_F(RelayTest, RepeatedJoinsAndChangesLeaveHostEnoughBandwidth) {
  constexpr int kSeconds = 60;
  const std::string text(kMaxTextSize, 'x');
  const SetPlayer heavy{"", {{"a", text}, {"b", text}, {"c", text}}};
  struct Flood {
    const char* what;
    std::size_t strangers;
    std::vector<Request> atFirst, always;
  };
  const Flood floods[] = {{"changing", 3, {JoinRoom{"hall"}}, {heavy, heavy}},
                          {"coming and going", 60, {heavy}, {JoinRoom{"hall"}, LeaveRoom()}}};
  for (const auto& [what, count, atFirst, always] : floods) {
    Forger host(*network.AddMachine(), 1);
    host.Ask(Hello());
    host.Ask(CreateRoom{"hall"});
    std::shared_ptr<Network> household = network.AddMachine();
    std::vector<std::optional<Forger>> strangers(count);
    std::size_t heard = 0;  // bytes
    for (int round = 0; round < 10 * kSeconds; ++round) {
      for (std::optional<Forger>& stranger : strangers) {
        if (!stranger || stranger->end) {
          stranger.emplace(*household, 1).Ask(Hello());
          for (const Request& request : atFirst) stranger->Ask(request);
        }
        for (const Request& request : always) stranger->Ask(request);
        stranger->Poll();
        stranger->heard.clear();
      }
      Pass(0.1);
      host.Poll();
      for (const Bytes& message : std::exchange(host.heard, {})) heard += message.size();
    }
    EXPECT_FALSE(host.end) << what;
    EXPECT_LT(heard / kSeconds, 125'000u) << what;  // a line of 1 Mbit/s
    if (count == 3) continue;                       // they fill the room
    guest.client.LeaveRoom();
    guest.client.JoinRoom("hall");
    Pass(0.1);
    EXPECT_TRUE(guest.client.room());
  }
}

TEST_F(RelayTest, KickedStrangerStaysOutButAdmittedPlayerMayReturn) {
  auto strangers = network.AddMachine();
  auto enters = [&](std::shared_ptr<Network> machine) {
    Guest visitor(std::move(machine), 1);
    for (int answers = 0; answers < 4; ++answers) {
      visitor.client.Service();
      visitor.client.JoinRoom("room");
      Pass(0.04);
    }
    bool entered = visitor.client.room() != nullptr;
    if (entered) master.client.CloseConnection(visitor.client.player().actorID);
    Pass(0.1);
    return entered;
  };
  EXPECT_TRUE(enters(strangers));
  EXPECT_FALSE(enters(strangers));
  EXPECT_TRUE(enters(network.AddMachine()));
  Pass(61);
  EXPECT_TRUE(enters(strangers));

  master.client.CloseConnection(guest.client.player().actorID);
  Pass(0.1);
  ASSERT_EQ(guest.end, Cause::ClosedByMaster);
  guest.client.Connect(guest.client.settings());
  Pass(0.1);
  guest.client.JoinRoom("room");
  Pass(0.1);
  EXPECT_TRUE(guest.client.room());
}

TEST_F(RelayTest, FullRelayClosesRoomOfAddressWithMostRooms) {
  auto relay = network.AddMachine()->StartRelay({"", 2}, {.maxPlayers = 7, .maxRooms = 4});
  std::deque<Forger> forgers;
  auto come = [&](Network& machine, std::vector<Request> requests) -> Forger& {
    Forger& forger = forgers.emplace_back(machine, 2);
    forger.Ask(Hello());
    for (const Request& request : requests) forger.Ask(request);
    Pass(0.1);
    forger.Poll();
    return forger;
  };
  auto isIn = [](const Forger& forger) {
    return std::ranges::any_of(
        forger.heard, [](const Bytes& bytes) { return std::holds_alternative<RoomEntered>(*DecodeNotice(bytes)); });
  };
  auto greedy = network.AddMachine(), modest = network.AddMachine();
  for (const char* name : {"a", "b", "c", "d"}) come(*greedy, {CreateRoom{name}});
  Forger& visitor = come(*modest, {JoinRoom{"d"}});
  EXPECT_TRUE(isIn(visitor));
  EXPECT_TRUE(isIn(come(*modest, {CreateRoom{"e"}})));
  EXPECT_FALSE(isIn(come(*greedy, {CreateRoom{"f"}})));
  come(*greedy, {});
  EXPECT_TRUE(isIn(come(*network.AddMachine(), {JoinRoom{"d"}})));
  visitor.Poll();
  EXPECT_FALSE(visitor.end);
}

TEST_F(RelayTest, ConnectionsPerAddressAreLimited) {
  auto relay = network.AddMachine()->StartRelay({"", 2}, {.maxPlayersPerAddress = 2});
  auto household = network.AddMachine();
  std::deque<Forger> forgers;
  auto isLetIn = [&](Network& machine) {
    forgers.emplace_back(machine, 2).Ask(Hello());
    Pass(0.1);
    forgers.back().Poll();
    return !forgers.back().end;
  };
  EXPECT_TRUE(isLetIn(*household) && isLetIn(*household));
  EXPECT_FALSE(isLetIn(*household));
  EXPECT_TRUE(isLetIn(*network.AddMachine()));
  forgers.pop_front();
  EXPECT_TRUE(isLetIn(*household));
}

TEST_F(RelayTest, RoomsHoardedByFewAddressesBlockNobody) {
  auto relay = network.AddMachine()->StartRelay({"", 2}, {.maxRooms = 60});
  std::vector<std::shared_ptr<Network>> few{network.AddMachine(), network.AddMachine()};
  std::deque<Forger> forgers;
  for (std::size_t i = 0; i < 120; ++i) {
    forgers.emplace_back(*few[i / 2 % 2], 2).Ask(Hello());
    const std::string room = std::to_string(i / 2);
    forgers.back().Ask(i % 2 ? Request(JoinRoom{room}) : Request(CreateRoom{room}));
  }
  Guest newcomer(network.AddMachine(), 2);
  for (int answers = 0; answers < 4; ++answers) {
    newcomer.client.Service();
    newcomer.client.CreateRoom("own");
    Pass(0.04);
  }
  EXPECT_TRUE(newcomer.client.room());
}

TEST_F(RelayTest, LargeRoomListIsCompleteDespiteFrequentChanges) {
  std::deque<Forger> hosts;
  while (hosts.size() < 280) {
    hosts.emplace_back(*network.AddMachine(), 1).Ask(Hello());
    hosts.back().Ask(CreateRoom{std::to_string(hosts.size())});
  }
  Forger reader(*network.AddMachine(), 1);
  reader.Ask(Hello());
  reader.Ask(JoinLobby());
  guest.client.LeaveRoom();
  guest.client.JoinLobby("");
  Pass(0.1);
  EXPECT_EQ(guest.client.roomList().size(), 281u);

  for (int i = 0; i < 1000; ++i) {
    hosts[std::size_t(i) % 100].Ask(RoomChanges{{{"key", i}}});
    reader.Poll();
  }
  hosts.pop_back();
  EXPECT_LT(reader.heard.size(), 120u);
  Pass(0.5);
  EXPECT_EQ(guest.client.roomList().size(), 280u);
}

// The relay sends each change of a room to all clients that read the lobby's list. All games share its bandwidth.
TEST_F(RelayTest, FrequentRoomChangesUseLittleBandwidth) {
  const std::string text(kMaxTextSize, 'x');
  for (std::size_t count : {1, 50}) {
    auto wire = std::make_shared<MemoryNetwork::Line>();
    auto relay = network.AddMachine(wire)->StartRelay({"", 2}, {});
    std::shared_ptr<Network> his = network.AddMachine();
    std::deque<Forger> hosts, readers;
    while (hosts.size() < 60) {
      hosts.emplace_back(*his, 2).Ask(Hello());
      hosts.back().Ask(
          CreateRoom{std::to_string(hosts.size()),
                     {.properties = {{"a", text}, {"b", text}, {"c", text}}, .lobbyKeys = {"a", "b", "c"}}});
    }
    while (readers.size() < count) {
      readers.emplace_back(*network.AddMachine(), 2).Ask(Hello());
      readers.back().Ask(JoinLobby());
    }
    Pass(1);
    const std::size_t before = wire->sent;
    for (int i = 0; i < 40; ++i) {
      for (Forger& host : hosts) host.Ask(RoomChanges{{{"key", i}}});
      Pass(0.5);
    }
    const std::size_t sent = (wire->sent - before) / 20;  // bytes a second
    EXPECT_LT(sent, 6u << 20);
    EXPECT_LT(sent / count, 100u << 10);  // a reader's line may take only 1 Mbit/s
  }
}

// Forty readers would be told of each of the stranger's rooms.
TEST_F(RelayTest, RapidlyReopenedRoomsHideNoOthersFromList) {
  std::shared_ptr<Network> his = network.AddMachine();
  std::array<std::optional<Forger>, 40> hosts;
  std::deque<Forger> readers;
  while (readers.size() < 40) {
    readers.emplace_back(*network.AddMachine(), 1).Ask(Hello());
    readers.back().Ask(JoinLobby());
  }
  guest.client.LeaveRoom();
  guest.client.JoinLobby("");
  const std::string text(1000, 'x');
  int rooms = 0;
  auto churn = [&](int seconds) {
    for (int round = 0; round < 10 * seconds; ++round) {
      for (std::optional<Forger>& host : hosts) {
        if (!host || host->end) host.emplace(*his, 1).Ask(Hello());
        host->Ask(LeaveRoom());
        host->Ask(CreateRoom{text + std::to_string(++rooms),
                             {.properties = {{"a", text}, {"b", text}}, .lobbyKeys = {"a", "b"}}});
        host->Poll();
        host->heard.clear();
      }
      Pass(0.1);
      for (Forger& reader : readers) reader.Poll(), reader.heard.clear();
    }
  };
  churn(40);
  master.client.LeaveRoom();
  Pass(0.1);
  master.client.CreateRoom("friends");
  churn(5);
  EXPECT_TRUE(std::ranges::count(guest.client.roomList(), "friends", &RoomInfo::name));
}

// Four rooms of four, who all change to another location at once, again and again.
TEST_F(RelayTest, SixteenPlayersBehindOneAddressHitNoLimit) {
  std::shared_ptr<Network> household = network.AddMachine();
  std::deque<Guest> players;
  auto pass = [&](double seconds) {
    for (; seconds > 0.001; seconds -= 0.1) {
      Pass(0.1);
      for (Guest& player : players) player.client.Service(), player.events.clear();
    }
  };
  for (int i = 0; i < 16; ++i) {
    players.emplace_back(household, 1);
    pass(0.2);
    if (i % 4 == 0) players[i].client.CreateRoom(std::to_string(i / 4));
    else players[i].client.JoinRoom(std::to_string(i / 4));
  }
  for (int location = 0; location < 3; ++location) {
    for (int i = 0; i < 16; i += 4) players[i].client.RaiseEvent(1, Bytes(4 << 20), Group::Others);
    for (int i = 0; i < 100; ++i) {
      for (Guest& player : players) player.client.RaiseEvent(1, Bytes(2000), Group::Others);
      pass(0.1);
    }
  }
  for (Guest& player : players) {
    EXPECT_FALSE(player.end);
    EXPECT_EQ(player.client.otherPlayerCount(), 3);
  }
}

// Strangers who reconnect whenever they are dropped, and two friends who play behind the same address.
TEST_F(RelayTest, TrafficPerAddressIsLimitedButHonestPlayersStay) {
  const std::string text(kMaxTextSize, 'x');
  const Properties heavy{{"a", text}, {"b", text}, {"c", text}};
  const Bytes content(60'000);
  const std::vector<std::int32_t> everybody{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16};
  const std::tuple<const char*, int, std::vector<Request>> floods[] = {
      {"long events", 6, {EventRequest{.content = content}}},
      {"long events to each by name", 6, {EventRequest{.targetActors = everybody, .content = content}}},
      {"short events", 100, {EventRequest{.content = {content.data(), 100}}}},
      {"coming and going", 2, {LeaveRoom(), JoinRoom()}},
  };
  for (auto& [what, times, requests] : floods) {
    auto wire = std::make_shared<MemoryNetwork::Line>();
    auto relay = network.AddMachine(wire)->StartRelay({"", 2}, {});
    std::shared_ptr<Network> household = network.AddMachine();
    std::deque<Guest> players;  // two friends, and the masters of the strangers' rooms
    std::array<std::optional<Forger>, 45> strangers;
    auto play = [&](double seconds) {
      for (; seconds > 0.001; seconds -= 0.1) {
        for (int i = 0; i < 2; ++i) players[i].client.RaiseEvent(1, Bytes(2000), Group::Others);
        Pass(0.1);
        for (Guest& player : players) player.client.Service(), player.events.clear();
      }
    };
    auto attack = [&] {
      const std::size_t before = wire->sent;
      for (int round = 0; round < 30; ++round) {
        for (std::size_t i = 0; i < strangers.size(); ++i) {
          std::optional<Forger>& stranger = strangers[i];
          const std::string room = std::to_string(2 + i / 15);
          if (!stranger || stranger->end) {
            stranger.emplace(*household, 2).Ask(Hello());
            stranger->Ask(SetPlayer{"", heavy});
            stranger->Ask(JoinRoom{room});
          }
          for (int time = 0; time < times; ++time)
            for (const Request& request : requests)
              stranger->Ask(std::holds_alternative<JoinRoom>(request) ? Request(JoinRoom{room}) : request);
          stranger->Poll();
          stranger->heard.clear();
        }
        play(0.1);
      }
      return (wire->sent - before) / 3 >> 20;
    };
    while (players.size() < 5) players.emplace_back(household, 2);
    play(0.2);
    for (int i = 0; i < 5; ++i)
      if (i != 1) players[i].client.CreateRoom(std::to_string(i), {.maxPlayers = 16});
    play(0.2);
    players[1].client.JoinRoom("0");
    play(20);
    const std::size_t first = attack(), later = attack();
    std::cout << fmt::format("{}: {} MB a second, later {}\n", what, first, later);
    EXPECT_LT(later, 32u) << what;
    EXPECT_EQ(players[0].client.otherPlayerCount(), 1) << what;
  }
}

TEST_F(RelayTest, ReliableEventsArriveInOrderDespiteBadConnection) {
  *line = {.delay = 0.15, .jitter = 0.05, .loss = 0.2};
  for (int i = 0; i < 300; ++i) {
    master.client.RaiseEvent(1, Numbered(i), Group::Others);
    guest.client.RaiseEvent(1, Numbered(i), Group::Others, {}, Delivery::Unreliable);
    Pass(0.02);
    ASSERT_TRUE(i >= 7 || (guest.events.empty() && master.events.empty()));
  }
  Pass(5);
  std::vector<int> reliable = Numbers(guest), unreliable = Numbers(master);
  EXPECT_EQ(reliable.size(), 300u);
  EXPECT_TRUE(std::ranges::is_sorted(reliable) && std::ranges::is_sorted(unreliable));
  EXPECT_NEAR(double(unreliable.size()), 200, 40);

  line->cut = true;
  master.client.RaiseEvent(1, Numbered(300), Group::Others);
  Pass(5);
  EXPECT_EQ(guest.events.size(), 300u);
  *line = {};
  Pass(2);
  EXPECT_EQ(guest.events.size(), 301u);

  line->cut = true;
  Pass(std::max(Transport::kClientTimeout, Transport::kRelayTimeout) + 0.5);
  EXPECT_EQ(std::tuple(guest.end, master.client.otherPlayerCount()), std::tuple(Cause::Timeout, 0));
}

TEST(OwnRelay, EndsOnceItsPlayerHasLeftAndRoomIsEmpty) {
  MemoryNetwork network;
  struct : RelayClient::Listener {
  } silent;
  RelayClient owner(silent);
  owner.UseNetwork(network.AddMachine());
  const RelayClient::Settings lan{.mode = RelayClient::Mode::SelfHosted, .ownRelay = {"127.0.0.1", 1}};
  owner.Connect(lan);
  Guest guest(network.AddMachine(), 1);
  auto runs = [&] {
    for (int step = 0; step < 5; ++step) {
      network.Advance(0.02);
      owner.Service();
      guest.client.Service();
    }
    return !network.AddMachine()->StartRelay({"", 1}, {});  // the port is taken
  };
  EXPECT_TRUE(runs());
  guest.client.CreateRoom("room");
  owner.Disconnect();
  EXPECT_TRUE(runs());
  owner.Connect({});  // offline
  EXPECT_TRUE(runs());
  guest.client.LeaveRoom();
  EXPECT_FALSE(runs());

  owner.Disconnect();
  owner.Connect(lan);
  EXPECT_TRUE(runs());
}

TEST(RelayFuzz, DamagedMessagesAffectOnlyTheirOwnConnection) {
  kit::CapturedLog log;
  EXPECT_TRUE(FuzzRelay(1, 20'000));
  EXPECT_TRUE(log.Has("is dropped: BrokenRule") && log.Has("room 'a' opens"));
  EXPECT_EQ(log.errors(), std::vector<std::string>{});
}

// --- Over sockets ----------------------------------------------------------------------------------------------------

// Forwards datagrams between one client and a relay, with a delay and packet loss. Like a router, it lets in answers
// only from the address that was asked.
class Proxy {
 public:
  Proxy(std::uint16_t relayPort, double loss, enet_uint32 delay, const char* relay = "127.0.0.1")
      : m_loses(loss), m_delay(delay) {
    enet_address_set_host_ip(&m_relay, relay);
    m_relay.port = relayPort;
    ChangeRelaysAddress();
    ChangeClientsAddress();
  }
  ~Proxy() {
    enet_socket_destroy(m_inside);
    enet_socket_destroy(m_outside);
  }
  std::uint16_t port() const {
    ENetAddress own{};
    enet_socket_get_address(m_inside, &own);
    return own.port;
  }
  const ENetAddress& client() const { return m_client; }
  const ENetAddress& relay() const { return m_relay; }

  // The relay sees the client elsewhere, as when a router has given him another port.
  void ChangeClientsAddress(const char* host = "127.0.0.1") {
    Reopen(m_outside, host);
    enet_socket_connect(m_outside, &m_relay);
  }
  // The client sees the relay elsewhere, and nobody answers at the old address.
  void ChangeRelaysAddress() { Reopen(m_inside, "127.0.0.1"); }

  bool cut = false;
  std::function<void(Bytes&)> tamper = [](Bytes&) {};  // with what goes to the relay
  std::size_t toClient = 0;                            // bytes
  int longest = 0;                                     // datagram, in bytes

  // Like a stranger who writes the one's address on a datagram for the other.
  void Forge(Bytes datagram) {
    ENetBuffer buffer{datagram.data(), datagram.size()};
    enet_socket_send(m_outside, &m_relay, &buffer, 1);
    enet_socket_send(m_inside, &m_client, &buffer, 1);
  }

  void Serve() {
    for (ENetAddress from;;) {
      Bytes bytes(4096);
      ENetBuffer buffer{bytes.data(), bytes.size()};
      int size = enet_socket_receive(m_inside, &from, &buffer, 1);
      const bool fromClient = size > 0;
      if (!fromClient) size = enet_socket_receive(m_outside, &from, &buffer, 1);
      if (size <= 0) break;
      bytes.resize(std::size_t(size));
      if (fromClient) m_client = from, tamper(bytes);
      else toClient += bytes.size();
      longest = std::max(longest, size);
      if (!cut && !m_loses(m_random)) m_underway.push_back({enet_time_get() + m_delay, fromClient, std::move(bytes)});
    }
    for (; !m_underway.empty() && m_underway.front().due <= enet_time_get(); m_underway.pop_front()) {
      Datagram& next = m_underway.front();
      ENetBuffer buffer{next.bytes.data(), next.bytes.size()};
      enet_socket_send(next.toRelay ? m_outside : m_inside, next.toRelay ? &m_relay : &m_client, &buffer, 1);
    }
  }

 private:
  static void Reopen(ENetSocket& socket, const char* host) {
    const ENetSocket next = enet_socket_create(ENET_SOCKET_TYPE_DATAGRAM);
    ENetAddress address{};
    enet_address_set_host_ip(&address, host);
    enet_socket_bind(next, &address);
    enet_socket_set_option(next, ENET_SOCKOPT_NONBLOCK, 1);
    if (socket != ENET_SOCKET_NULL) enet_socket_destroy(socket);  // not earlier: it would get the same port again
    socket = next;
  }

  ENetSocket m_inside = ENET_SOCKET_NULL, m_outside = ENET_SOCKET_NULL;
  ENetAddress m_relay{}, m_client{};
  struct Datagram {
    enet_uint32 due;
    bool toRelay;
    Bytes bytes;
  };
  std::deque<Datagram> m_underway;
  std::bernoulli_distribution m_loses;
  std::mt19937 m_random;
  enet_uint32 m_delay;  // milliseconds
};

// A relay, and two players in a room of it, each behind a proxy.
struct Pair {
  explicit Pair(double loss = 0, enet_uint32 delay = 0)
      : mastersProxy(relay.port(), loss, delay), guestsProxy(relay.port(), loss, delay) {
    Until([&] { return master.client.CreateRoom("room"); });
    Until([&] { return master.client.room() && guest.client.JoinRoom("room"); });
    if (!Until([&] { return guest.client.room() && master.client.otherPlayerCount(); }))
      throw std::runtime_error("they have not met");
  }
  void Step() {
    if (masterRuns) master.client.Service();
    if (guestRuns) guest.client.Service();
    mastersProxy.Serve();
    if (relayRuns) relay.Serve();
    guestsProxy.Serve();
  }
  // By ENet's clock, which is put forward in place of waiting: on this machine a datagram is there when it is sent.
  bool Until(auto done, enet_uint32 seconds = 30) {
    for (enet_uint32 start = enet_time_get(); enet_time_get() - start < seconds * 1000; Step()) {
      if (done()) return true;
      enet_time_set(enet_time_get() + 1);
    }
    return false;
  }

  bool relayRuns = true, masterRuns = true, guestRuns = true;
  Relay relay{Sockets::Listen({"127.0.0.1", 0}, {}), {}};
  Proxy mastersProxy, guestsProxy;
  Guest master{std::make_shared<Sockets>(), mastersProxy.port()},
      guest{std::make_shared<Sockets>(), guestsProxy.port()};
};

using SocketTest = kit::PeerTest;

// A joiner gets the whole game in hundreds of fragments, while the others play on.
TEST_F(SocketTest, AllEventsArriveInOrderOverBadConnection) {
  constexpr int kMoves = 1500;
  Pair pair(0.02, 150);  // packet loss and milliseconds, in each direction
  pair.master.client.RaiseEvent(1, Numbered(0, 500'000), Group::Others);
  for (int move = 1; move <= kMoves; ++move) {
    pair.master.client.RaiseEvent(1, Numbered(move, 30), Group::Others);
    pair.guest.client.RaiseEvent(1, Numbered(move), Group::Others);
    const enet_uint32 start = enet_time_get();
    pair.Until([&] { return enet_time_get() - start >= 10; });
  }
  ASSERT_TRUE(
      pair.Until([&] { return pair.guest.events.size() == kMoves + 1 && pair.master.events.size() == kMoves; }, 10));
  EXPECT_TRUE(std::ranges::is_sorted(Numbers(pair.guest)) && std::ranges::is_sorted(Numbers(pair.master)));
}

TEST_F(SocketTest, FourMegabytesArriveDespiteTwentyPercentLoss) {
  Pair pair(0.2);
  const Bytes sent[] = {Numbered(0), Numbered(1, 4 << 20), Numbered(2)};
  for (const Bytes& bytes : sent) pair.master.client.RaiseEvent(1, bytes, Group::Others);
  ASSERT_TRUE(pair.Until([&] { return pair.guest.events.size() == 3; }, 60));
  for (std::size_t i = 0; i < 3; ++i) EXPECT_TRUE(pair.guest.events[i].content == sent[i]) << i;
  EXPECT_GT(pair.master.client.resentPacketCount(), 300);
}

TEST_F(SocketTest, EventsSentJustBeforeDisconnectArrive) {
  Pair pair;
  pair.master.client.RaiseEvent(1, Numbered(0, 3000), Group::Others, {}, Delivery::Unreliable);
  EXPECT_TRUE(pair.Until([&] { return !pair.guest.events.empty(); }));
  pair.master.client.RaiseEvent(1, Numbered(1, 1'000'000), Group::Others);
  pair.Step();
  for (int word = 2; word < 100; ++word) pair.master.client.RaiseEvent(1, Numbered(word), Group::Others);
  pair.master.client.Disconnect();
  EXPECT_TRUE(pair.Until([&] { return pair.guest.client.isMaster(); }, 5));
  std::vector<int> all(100);
  std::iota(all.begin(), all.end(), 0);
  EXPECT_EQ(Numbers(pair.guest), all);
}

TEST_F(SocketTest, KilledRelayIsNoticedButStalledPlayerStays) {
  Pair killed, stalled;
  stalled.guest.client.RaiseEvent(1, Numbered(0), Group::Others);
  stalled.guest.client.Flush();  // and it stops before the answer
  stalled.guestRuns = false;
  stalled.master.client.RaiseEvent(1, Numbered(1), Group::Others);
  stalled.Until([] { return false; }, 5);
  stalled.guestRuns = true;
  stalled.master.client.RaiseEvent(1, Numbered(2), Group::Others);
  EXPECT_TRUE(stalled.Until([&] { return stalled.guest.events.size() == 2; }, 5));
  EXPECT_FALSE(stalled.guest.end);

  killed.relayRuns = false;
  EXPECT_TRUE(killed.Until([&] { return killed.master.end && killed.guest.end; }, 10));
  EXPECT_EQ(killed.guest.end, Cause::Timeout);
}

TEST_F(SocketTest, EventsSentDuringOutageArriveLater) {
  for (int evening = 0; evening < 5; ++evening) {
    Pair pair(0.2, 150);
    int moves = 0;
    auto play = [&](enet_uint32 seconds) {  // by ENet's clock: each step adds the time that this machine needs for it
      for (const enet_uint32 start = enet_time_get(); enet_time_get() - start < seconds * 1000; ++moves) {
        pair.master.client.RaiseEvent(1, Numbered(moves, 30), Group::Others);
        enet_time_set(enet_time_get() + 12);
        pair.Step();
      }
    };
    play(1);
    pair.guestsProxy.cut = true;
    play(5);
    pair.guestsProxy.cut = false;
    play(10);
    ASSERT_TRUE(pair.Until([&] { return std::ssize(pair.guest.events) == moves; }, 10)) << evening;
  }
}

// Some tunnels and mobile networks drop longer ones, and tell nobody.
TEST_F(SocketTest, DatagramsHaveAtMost1200Bytes) {
  Pair pair;
  pair.master.client.RaiseEvent(1, Bytes(100'000), Group::Others);
  for (std::size_t size = 30; size < 60; ++size) {
    for (int event = 0; event < 30; ++event)
      pair.master.client.RaiseEvent(1, Bytes(size), Group::Others, {}, Delivery::Unreliable);
    for (int step = 0; step < 10; ++step) pair.Step();
  }
  ASSERT_FALSE(pair.guest.events.empty());
  for (const Proxy* proxy : {&pair.mastersProxy, &pair.guestsProxy})
    EXPECT_TRUE(proxy->longest > 1150 && proxy->longest <= 1200) << proxy->longest;
}

// A machine with a cable and Wi-Fi has two addresses. Routers let in answers only from the one that was asked.
TEST_F(SocketTest, RelayAnswersFromAddressThatWasAsked) {
  Relay relay(Sockets::Listen({"0.0.0.0", 0}, {}), {});
  Proxy proxy(relay.port(), 0, 0, "127.0.0.2");
  Guest guest(std::make_shared<Sockets>(), proxy.port());
  for (int step = 0; step < 1000 && guest.client.state() != RelayClient::State::Connected; ++step) {
    guest.client.Service();
    proxy.Serve();
    relay.Serve(1);
  }
  EXPECT_EQ(guest.client.state(), RelayClient::State::Connected);
}

// A router gives the guest another port, or the host's Wi-Fi ends after he has plugged in a cable.
TEST_F(SocketTest, GameContinuesWhenAddressesChange) {
  Pair pair(0.02, 150);
  for (int change = 1; change <= 4; ++change) {
    if (change % 2) pair.guestsProxy.ChangeClientsAddress();
    else pair.guestsProxy.ChangeRelaysAddress();
    pair.master.client.RaiseEvent(1, Numbered(change, 30'000), Group::Others);
    pair.guest.client.RaiseEvent(1, Numbered(change), Group::Others);
    auto heard = [&](const Guest& player) { return std::ssize(player.events) == change; };
    EXPECT_TRUE(pair.Until([&] { return heard(pair.guest) && heard(pair.master); }, 5)) << change;
  }
}

TEST_F(SocketTest, PlayerConnectsWhenAddressChangesMeanwhile) {
  for (enet_uint32 moment = 0; moment < 1000; moment += 100) {  // milliseconds
    Pair pair(0, 150);
    Proxy proxy(pair.relay.port(), 0, 150);
    Guest guest(std::make_shared<Sockets>(), proxy.port());
    const enet_uint32 start = enet_time_get();
    bool changed = false;
    EXPECT_TRUE(pair.Until(
        [&] {
          if (!changed && enet_time_get() - start >= moment) proxy.ChangeClientsAddress(), changed = true;
          proxy.Serve();
          guest.client.Service();
          guest.client.JoinRoom("room");
          return changed && guest.client.room();
        },
        5))
        << moment;
  }
}

// A socket of somebody who isn't the client.
struct Elsewhere {
  explicit Elsewhere(const char* host = "0.0.0.0") {
    ENetAddress address{};
    enet_address_set_host_ip(&address, host);
    enet_socket_bind(socket, &address);
    enet_socket_set_option(socket, ENET_SOCKOPT_NONBLOCK, 1);
  }
  ~Elsewhere() { enet_socket_destroy(socket); }
  void Send(const ENetAddress& to, Bytes datagram) const {
    ENetBuffer buffer{datagram.data(), datagram.size()};
    enet_socket_send(socket, &to, &buffer, 1);
  }
  std::vector<int> AnswerSizes() const {
    std::vector<int> sizes;
    Bytes bytes(4096);
    ENetBuffer buffer{bytes.data(), bytes.size()};
    while (int size = enet_socket_receive(socket, nullptr, &buffer, 1)) sizes.push_back(size);
    return sizes;
  }
  ENetSocket socket = enet_socket_create(ENET_SOCKET_TYPE_DATAGRAM);
};

// The card with the asked address may have lost its connection. Other sockets of the thread aren't affected at all.
TEST_F(SocketTest, SystemChoosesAddressForSilentClient) {
  const Elsewhere relay, client("127.0.0.1"), other("127.0.0.3");
  AnswerFromAskedAddress(relay.socket);
  ENetAddress asked{}, clientAddress{};
  enet_socket_get_address(relay.socket, &asked);
  enet_address_set_host_ip(&asked, "127.0.0.2");
  enet_socket_get_address(client.socket, &clientAddress);
  client.Send(asked, {1});
  relay.AnswerSizes();

  auto senderSeenByClient = [&](const Elsewhere& sender) {
    sender.Send(clientAddress, {1});
    std::uint8_t byte;
    ENetBuffer buffer{&byte, 1};
    ENetAddress from{};
    enet_socket_receive(client.socket, &from, &buffer, 1);
    return ENET_NET_TO_HOST_32(from.host) & 0xFF;
  };
  EXPECT_EQ(senderSeenByClient(relay), 2u);
  EXPECT_EQ(senderSeenByClient(other), 3u);
  enet_time_set(enet_time_get() + 1100);
  EXPECT_EQ(senderSeenByClient(relay), 1u);
}

// A stranger can write somebody else's address on his datagrams. The relay must not flood that address. If it is
// another relay's, neither may answer an answer, or they would never stop.
TEST_F(SocketTest, ConnectionMovesOnlyToAddressThatAnswers) {
  constexpr int kAnswerSize = 10;  // bytes
  Pair pair;
  Elsewhere elsewhere;
  std::size_t questions = 0;
  pair.guestsProxy.tamper = [&](Bytes& datagram) {
    elsewhere.Send(pair.guestsProxy.relay(), datagram);
    questions += datagram.size() != kAnswerSize;
    datagram.clear();
  };
  pair.master.client.RaiseEvent(1, Numbered(0, 300'000), Group::Others);
  pair.Until([] { return false; }, 3);
  const std::vector<int> answers = elsewhere.AnswerSizes();
  EXPECT_TRUE(!answers.empty() && answers.size() <= questions) << answers.size() << ' ' << questions;
  EXPECT_EQ(std::ranges::count(answers, kAnswerSize), std::ssize(answers));
}

// A stranger may guess the connection's id. He must neither learn that he was right, nor end the game.
TEST_F(SocketTest, ConnectionStaysWhilePlayerIsThere) {
  Pair pair;
  Elsewhere elsewhere;
  Bytes id;
  pair.guestsProxy.tamper = [&](Bytes& datagram) {
    const std::size_t position = datagram.size() == 10 || !(datagram[0] & 0x80) ? 2 : 4;
    id.assign(&datagram[position], &datagram[position + 4]);
  };
  for (int second = 0; second < 5; ++second) {
    ASSERT_TRUE(pair.Until([&] { return !id.empty(); }, 1));
    for (std::uint8_t session = 0; session < 4; ++session)
      for (std::uint8_t place = 0; place < 4; ++place) {
        Bytes datagram{std::uint8_t(session << 4), place};
        datagram.insert(datagram.end(), id.begin(), id.end());
        datagram.insert(datagram.end(), {ENET_PROTOCOL_COMMAND_DISCONNECT, 0xFF, 0, 1, 0, 0, 0, 0});
        elsewhere.Send(pair.guestsProxy.relay(), datagram);
        elsewhere.Send(pair.guestsProxy.client(), datagram);
      }
    pair.Until([] { return false; }, 1);
  }
  EXPECT_FALSE(pair.guest.end);
  EXPECT_EQ(pair.master.client.otherPlayerCount(), 1);
  EXPECT_TRUE(elsewhere.AnswerSizes().empty());
}

TEST_F(SocketTest, OverlongDatagramsOfStrangersInterruptNobody) {
  Pair pair;
  Elsewhere elsewhere;
  for (int event = 0; event < 100; ++event) {
    for (const ENetAddress& player : {pair.mastersProxy.client(), pair.guestsProxy.client()})
      for (int i = 0; i < 5; ++i) elsewhere.Send(player, Bytes(5000));
    pair.master.client.RaiseEvent(1, Numbered(event), Group::Others);
    pair.Step();
  }
  EXPECT_GT(pair.guest.events.size(), 50u);
}

// ENet measures time by the clock that the system's user can set.
TEST_F(SocketTest, GameContinuesWhenSystemClockChanges) {
  constexpr int kHour = 3'600'000, kDay = 24 * kHour;  // milliseconds
  Pair pair;
  for (int jump : {2 * kHour, -2 * kHour, 3 * kDay, -3 * kDay, 20 * kDay, -20 * kDay}) {
    pair.Until([] { return false; }, 1);
    pair.master.events.clear();
    pair.guest.events.clear();
    pair.master.client.RaiseEvent(1, Numbered(0, 30'000), Group::Others);
    pair.guest.client.RaiseEvent(1, Numbered(0, 1000), Group::Others);
    pair.Step();
    enet_time_set(enet_time_get() + enet_uint32(jump));
    EXPECT_TRUE(pair.Until([&] { return !pair.guest.events.empty() && !pair.master.events.empty(); }, 5)) << jump;
  }
  EXPECT_FALSE(pair.master.end || pair.guest.end);
}

// After 65,535 unreliable messages, ENet sends one reliably and begins to count anew.
TEST_F(SocketTest, ConnectionSurvives70000UnreliableMessages) {
  struct : Transport::Handler {
    Link link = 0;
    int heard = 0;
    void OnOpened(Link opened) override { link = opened; }
    void OnMessage(Link, ByteView, Delivery) override { ++heard; }
    void OnLost(Link, Cause) override { link = 0; }
  } relay;
  const std::unique_ptr<Transport> transport = Sockets::Listen({"127.0.0.1", 0}, {});
  Sockets sockets;
  Forger player(sockets, transport->port());
  auto step = [&] {
    player.Poll();
    transport->Poll(relay, 0);
  };
  for (int i = 0; i < 1000 && !relay.link; ++i) step();
  const Bytes pose(40);
  for (int i = 0; i < 70'000; ++i) {
    player.transport->Send(player.link, pose, Delivery::Unreliable);
    if (i % 8 == 0) step();
  }
  relay.heard = 0;
  for (int i = 0; i < 100; ++i) {
    player.transport->Send(player.link, pose, Delivery::Unreliable);
    step();
    step();
  }
  EXPECT_GT(relay.heard, 90);
}

// The relay repeats its kick until the guest acknowledges it.
TEST_F(SocketTest, KickedGuestWhoReconnectsIsNotKickedAgain) {
  Pair pair;
  pair.guestsProxy.tamper = [](Bytes& datagram) { datagram.clear(); };  // the relay hears nothing from the guest
  pair.master.client.CloseConnection(2);
  ASSERT_TRUE(pair.Until([&] { return pair.guest.end == Cause::ClosedByMaster; }, 5));
  pair.guest.end.reset();
  pair.guest.client.Connect(pair.guest.client.settings());
  pair.Until([] { return false; }, 2);
  pair.guestsProxy.tamper = [](Bytes&) {};
  EXPECT_TRUE(pair.Until([&] { return pair.guest.client.state() == RelayClient::State::Connected; }, 5));
  EXPECT_FALSE(pair.guest.end);
}

TEST_F(SocketTest, RelaySendsLittleToClientThatDoesNotAnswer) {
  Pair pair;
  pair.guestRuns = false;
  pair.master.client.RaiseEvent(1, Bytes(100'000), Group::Others);
  pair.Until([] { return false; }, 2);
  const std::size_t before = pair.guestsProxy.toClient;
  pair.Until([] { return false; }, 4);
  EXPECT_LT(pair.guestsProxy.toClient - before, 20'000u);
}

// Besides the addresses, a datagram names a place and a session. There are few of both.
TEST_F(SocketTest, ForgedDisconnectEndsNoGame) {
  Pair pair;
  for (int place = 0; place < 4; ++place)
    for (int session = 0; session < 4; ++session)
      pair.guestsProxy.Forge({std::uint8_t(session << 4), std::uint8_t(place), 0, 0, 0, 0,  // and no connection's id
                              ENET_PROTOCOL_COMMAND_DISCONNECT, 0xFF, 0, 1, 0, 0, 0, 0});
  pair.Until([] { return false; }, 1);
  EXPECT_FALSE(pair.guest.end);
  EXPECT_EQ(pair.master.client.otherPlayerCount(), 1);
}

TEST_F(SocketTest, RelayDropsPlayerWhoReadsNothing) {
  Pair pair;
  pair.guestRuns = false;
  for (int i = 0; i < 3; ++i) {
    pair.master.client.RaiseEvent(1, Bytes(12 << 20), Group::Others);
    pair.master.client.RaiseEvent(1, Numbered(i), Group::MasterClient);
    ASSERT_TRUE(pair.Until([&] { return std::ssize(pair.master.events) > i; }));
  }
  EXPECT_TRUE(pair.Until([&] { return pair.master.client.otherPlayerCount() == 0; }, 1));
  EXPECT_FALSE(pair.master.end);
}

// The relay would drop the master as too slow.
TEST_F(SocketTest, ThousandsOfShortEventsArriveInOrder) {
  constexpr int kEvents = 1900;  // of each guest: nearly as many as the relay takes at once
  Pair pair(0, 50);
  std::deque<Guest> strangers;
  while (strangers.size() < 2) {
    Guest& stranger = strangers.emplace_back(std::make_shared<Sockets>(), pair.relay.port());
    ASSERT_TRUE(pair.Until([&] {
      stranger.client.Service();
      stranger.client.JoinRoom("room");
      return stranger.client.room();
    }));
  }
  std::this_thread::sleep_for(std::chrono::milliseconds(500));  // newcomers may send little at first
  for (Guest* guest : {&pair.guest, &strangers[0], &strangers[1]}) {
    for (int i = 0; i < kEvents; ++i) guest->client.RaiseEvent(1, Numbered(i), Group::MasterClient);
    guest->client.Flush();
  }
  ASSERT_TRUE(pair.Until(
      [&] {
        for (Guest& stranger : strangers) stranger.client.Service();
        return pair.master.end || pair.master.events.size() == 3 * kEvents;
      },
      10));
  EXPECT_FALSE(pair.master.end);
  std::ranges::stable_sort(pair.master.events, {}, &Guest::Event::sender);
  for (int i = 0; i < 3 * kEvents; ++i)
    ASSERT_EQ(pair.master.events[std::size_t(i)].content, Numbered(i % kEvents)) << i;
}

// Sixteen in one room.
std::deque<Guest> Crowd(Relay& relay) {
  std::deque<Guest> guests;
  while (guests.size() < 16) {
    Guest& guest = guests.emplace_back(std::make_shared<Sockets>(), relay.port());
    for (int step = 0; step < 1000 && !guest.client.room(); ++step) {
      guest.client.Service();
      if (guests.size() == 1) guest.client.CreateRoom("crowd", {.maxPlayers = 16});
      else guest.client.JoinRoom("crowd");
      relay.Serve(1);
    }
    if (!guest.client.room()) throw std::runtime_error("the crowd has found no room");
  }
  return guests;
}

TEST_F(SocketTest, RelayInsideGameUsesLittleMemory) {
  const RelaySettings settings = RelaySettings::ForGame("");
  Relay relay(Sockets::Listen({"127.0.0.1", 0}, settings), settings);
  std::deque<Guest> guests = Crowd(relay);
  Guest& speaker = guests[0];
  std::size_t before = BytesInUse(), most = 0;
  for (int event = 0; event < 100; ++event) {
    speaker.client.RaiseEvent(1, Bytes(100'000, 1), Group::Others);
    for (int step = 0; step < 5; ++step) {
      speaker.client.Service();
      relay.Serve();
    }
    most = std::max(most, BytesInUse());
  }
  EXPECT_LT(most, before + (64 << 20));
  EXPECT_FALSE(speaker.end);
}

// Strangers in a room of their own who say nothing, as fast as they can.
TEST_F(SocketTest, FloodOfEmptyEventsDelaysNoOtherRoom) {
  Pair pair;
  std::deque<Guest> strangers = Crowd(pair.relay);
  std::vector<double> floods, waits;  // seconds of the processor: sending one flood, and the wait behind it
  for (int sent = 0; sent < 20; ++sent) {
    const std::clock_t start = std::clock();
    for (Guest& stranger : strangers) {
      for (int i = 0; i < 500; ++i) stranger.client.RaiseEvent(1, {}, Group::Others);
      stranger.client.Service();
    }
    const std::clock_t sentAt = std::clock();
    floods.push_back(double(sentAt - start) / CLOCKS_PER_SEC);
    pair.master.client.RaiseEvent(1, Numbered(sent), Group::Others);
    ASSERT_TRUE(pair.Until([&] { return std::ssize(pair.guest.events) > sent; }, 5));
    waits.push_back(double(std::clock() - sentAt) / CLOCKS_PER_SEC);
  }
  const double flood = kit::Median(floods), wait = kit::Median(waits);
  std::cout << fmt::format("sending a flood took {:.4f} s, the wait {:.4f} s\n", flood, wait);
  EXPECT_LT(wait, 10 * flood);
}

// A connection that can send any ENet datagram.
class RawLine {
 public:
  RawLine(std::uint16_t port, std::function<void()> serve, enet_uint32 number = 0, const char* from = "127.0.0.1")
      : m_serve(std::move(serve)) {
    ENetAddress address{};
    enet_address_set_host_ip(&address, from);
    enet_socket_bind(m_host->socket, &address);
    address.port = port;
    enet_address_set_host_ip(&address, "127.0.0.1");
    m_host->randomSeed = std::random_device()();  // for the connection's id
    m_peer = enet_host_connect(m_host.get(), &address, 2, number);
  }
  explicit RawLine(Relay& relay, const char* from = "127.0.0.1")
      : RawLine(
            relay.port(), [&] { relay.Serve(1); }, 0, from) {
    for (int step = 0; step < 1000 && !connected(); ++step) Step();
    Step();  // acknowledges it
  }

  void Step() {
    ENetEvent event;
    if (enet_host_service(m_host.get(), &event, 0) > 0 && event.packet) enet_packet_destroy(event.packet);
    m_serve();
  }
  // From now on it acknowledges all that it is sent, as somebody can who only guesses what that is.
  void StopReading() { m_host->intercept = nullptr; }
  std::size_t heard() const { return m_host->totalReceivedData; }  // bytes
  bool connected() const { return m_peer->state == ENET_PEER_STATE_CONNECTED; }
  // The one in its last CONNECT, as enet_host_connect takes it.
  enet_uint32 number() const {
    const auto* connect = static_cast<ENetOutgoingCommand*>(enet_list_front(&m_peer->sentReliableCommands));
    return ENET_NET_TO_HOST_32(connect->command.connect.data);
  }

  // Greets a relay as if it had been accepted at that place, without listening. Returns how many bytes came back for
  // each that was sent.
  double IntrudeUnheard(enet_uint16 place) {
    enet_host_flush(m_host.get());
    m_serve();
    m_peer->state = ENET_PEER_STATE_CONNECTED;
    m_peer->outgoingPeerID = place;
    m_peer->outgoingSessionID = 0;
    const ENetProtocol answer{.header = {ENET_PROTOCOL_COMMAND_VERIFY_CONNECT, 0xFF, 1}};
    enet_peer_queue_acknowledgement(m_peer, &answer, enet_uint16(enet_time_get()));
    Ask(Hello());
    m_serve();
    std::uint8_t bytes[ENET_PROTOCOL_MAXIMUM_MTU];
    ENetBuffer buffer{bytes, sizeof bytes};
    int heard = 0;
    for (int size; (size = enet_socket_receive(m_host->socket, nullptr, &buffer, 1)) > 0;) heard += size;
    return double(heard) / m_host->totalSentData;
  }

  void Ask(const Request& request) const {  // ignores the relay's answers
    const Bytes bytes = Forger::Encoded(request);
    enet_peer_send(m_peer, 0, enet_packet_create(bytes.data(), bytes.size(), ENET_PACKET_FLAG_RELIABLE));
    enet_host_flush(m_host.get());
  }

  void Send(const std::vector<ENetProtocol>& commands) const {
    const int to = m_peer->outgoingPeerID | m_peer->outgoingSessionID << ENET_PROTOCOL_HEADER_SESSION_SHIFT |
                   ENET_PROTOCOL_HEADER_FLAG_SENT_TIME;
    Bytes datagram{std::uint8_t(to >> 8), std::uint8_t(to), 0, 0};
    auto add = [&](const void* data, std::size_t size) {
      auto* bytes = static_cast<const std::uint8_t*>(data);
      datagram.insert(datagram.end(), bytes, bytes + size);
    };
    add(&m_peer->connectID, sizeof m_peer->connectID);
    for (const ENetProtocol& command : commands) add(&command, enet_protocol_command_size(command.header.command));
    ENetBuffer buffer{datagram.data(), datagram.size()};
    enet_socket_send(m_host->socket, &m_peer->address, &buffer, 1);
  }

  // Whether the relay has acknowledged something since the last call.
  bool IsAnswered() const {
    bool answered = false;
    std::uint8_t datagram[ENET_PROTOCOL_MAXIMUM_MTU];
    ENetBuffer buffer{datagram, sizeof datagram};
    while (enet_socket_receive(m_host->socket, nullptr, &buffer, 1) > 0) {
      const bool hasTime = datagram[0] & 0x80;
      const std::uint8_t command = datagram[(hasTime ? 4 : 2) + sizeof m_peer->connectID];
      answered |= (command & ENET_PROTOCOL_COMMAND_MASK) == ENET_PROTOCOL_COMMAND_ACKNOWLEDGE;
    }
    return answered;
  }

  static ENetProtocol Command(int kind, int number) {
    return {.header = {std::uint8_t(kind | ENET_PROTOCOL_COMMAND_FLAG_ACKNOWLEDGE), 0,
                       ENET_HOST_TO_NET_16(std::uint16_t(number))}};
  }

 private:
  std::unique_ptr<ENetHost, void (*)(ENetHost*)> m_host{enet_host_create(nullptr, 1, 2, 0, 0), enet_host_destroy};
  DatagramFilter m_filter{*m_host, false};
  ENetPeer* m_peer;
  std::function<void()> m_serve;  // the other end
};

// A stranger connects, gives up his address, and goes on to write it on forged acknowledgements: the relay would flood
// whoever has that address next.
TEST_F(SocketTest, ClientThatAcknowledgesUnreadDataIsDropped) {
  Pair pair;
  RawLine stranger(pair.relay);
  stranger.Ask(Hello());
  stranger.Ask(JoinRoom{"room"});
  ASSERT_TRUE(pair.Until([&] { return pair.master.client.otherPlayerCount() == 2; }));
  stranger.StopReading();
  std::size_t heard[10] = {};  // KB, by second
  for (std::size_t& kilobytes : heard) {
    const std::size_t before = stranger.heard();
    pair.Until(
        [&] {
          pair.master.client.RaiseEvent(1, Bytes(20'000), Group::Others, std::array{3});
          stranger.Step();
          enet_time_set(enet_time_get() + 9);
          return false;
        },
        1);
    kilobytes = (stranger.heard() - before) >> 10;
  }
  std::cout << fmt::format("KB in each second: {}\n", fmt::join(heard, " "));
  EXPECT_GT(heard[0], 500u);
  for (int second = 5; second < 10; ++second) EXPECT_LT(heard[second], 20u) << second;
  EXPECT_EQ(pair.master.client.otherPlayerCount(), 1);
  EXPECT_FALSE(pair.master.end || pair.guest.end);
}

// Relays with few places.
class CrowdedRelay : public SocketTest {
 protected:
  void Start(const RelaySettings& settings) { relay.emplace(Sockets::Listen({"127.0.0.1", 0}, settings), settings); }
  bool HasPlaceForAFriend() {
    Guest guest(std::make_shared<Sockets>(), relay->port());
    return HasPlaceFor(guest);
  }
  bool HasPlaceFor(Guest& guest) {
    for (int step = 0; step < 300 && !guest.client.room(); ++step) {
      guest.client.Service();
      guest.client.CreateRoom("room");
      relay->Serve(1);
    }
    return guest.client.room();
  }

  std::optional<Relay> relay;
  std::function<void()> serve = [this] { relay->Serve(1); };
};

// A stranger who writes a false address on his datagrams hears no answer, but can guess all of ENet's numbers.
TEST_F(CrowdedRelay, ClientsWithForgedAddressCannotFillRelay) {
  Start({.maxPlayers = 8});
  RawLine first(relay->port(), serve);
  for (int step = 0; step < 2; ++step) first.Step();
  ASSERT_NE(first.number(), 0u);
  std::deque<RawLine> ghosts;
  for (enet_uint16 place = 1; place < 9; ++place) {
    ghosts.emplace_back(relay->port(), serve, first.number());
    EXPECT_LT(ghosts.back().IntrudeUnheard(place), 0.5);
  }
  EXPECT_TRUE(HasPlaceForAFriend());
}

// Otherwise whoever has given up his address could go on opening connections in its name.
TEST_F(CrowdedRelay, ClientCannotConnectWithExpiredHandshake) {
  Start({});
  bool relayRuns = true;
  RawLine stranger(relay->port(), [&] { relayRuns ? relay->Serve(1) : void(); });
  stranger.Step();
  relayRuns = false;
  stranger.Step();  // sends the number that the relay has sent
  stranger.StopReading();
  enet_time_set(enet_time_get() + 5000);
  relayRuns = true;
  for (int step = 0; step < 100; ++step) {
    enet_time_set(enet_time_get() + 50);
    stranger.Step();
  }
  EXPECT_FALSE(stranger.connected());
}

// Otherwise somebody who gets a new address every minute could fill the relay from one machine.
TEST_F(CrowdedRelay, PlayerCountsForCurrentAddress) {
  Start({.maxPlayersPerAddress = 1});
  Proxy proxy(relay->port(), 0, 0);
  Guest mover(std::make_shared<Sockets>(), proxy.port());
  serve = [&] {
    mover.client.Service();
    proxy.Serve();
    relay->Serve(1);
    enet_time_set(enet_time_get() + 10);
  };
  for (int step = 0; step < 100; ++step) serve();
  EXPECT_FALSE(HasPlaceForAFriend());
  proxy.ChangeClientsAddress("127.0.0.2");
  for (int step = 0; step < 1200; ++step) serve();
  EXPECT_TRUE(HasPlaceForAFriend());
  EXPECT_FALSE(mover.end);
}

TEST_F(CrowdedRelay, ClientsThatNeverAcknowledgeBlockNobody) {
  for (auto [places, placesOfAnAddress] : {std::pair<std::size_t, std::size_t>{8, 64}, {100, 8}}) {
    Start({.maxPlayers = places, .maxPlayersPerAddress = placesOfAnAddress});
    for (int i = 0; i < 60; ++i) {
      RawLine knocks(relay->port(), serve);
      for (int step = 0; step < 2; ++step) knocks.Step();
    }
    ASSERT_TRUE(HasPlaceForAFriend()) << places;
    for (int i = 0; i < 60; ++i) {
      RawLine thrownOut(*relay);
      ASSERT_TRUE(thrownOut.connected()) << places << " places, newcomer " << i;
      thrownOut.Ask(JoinRoom());  // without a greeting
      serve();
    }
  }
}

// Otherwise a stranger with a few Mbit/s could keep a full relay busy.
TEST_F(CrowdedRelay, ConnectCostsHardlyMoreWhenRelayIsFull) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "the sanitizers slow down the search for a place, but not the rest, which is ENet's";
#endif
  constexpr int kStrangers = 1700;  // more than the relay has places
  Start({});
  Relay emptyRelay(Sockets::Listen({"127.0.0.1", 0}, {}), {});
  auto costOfConnect = [](Relay& relay, int i) {
    std::clock_t cost = 0;
    auto serve = [&] {
      const std::clock_t start = std::clock();
      relay.Serve();
      cost = std::clock() - start;
    };
    RawLine knocks(relay.port(), serve, 0, fmt::format("127.1.{}.{}", i / 250, i % 250 + 1).c_str());
    for (int step = 0; step < 2; ++step) knocks.Step();
    return double(cost) / CLOCKS_PER_SEC;
  };
  for (int i = 0; i < kStrangers; ++i) costOfConnect(*relay, i);
  // In turns, and the least of each: other programs on this machine make both slower, and never faster.
  double full = 1, empty = 1;  // seconds of the processor
  for (int i = 0; i < 300; ++i) {
    full = std::min(full, costOfConnect(*relay, kStrangers + i));
    empty = std::min(empty, costOfConnect(emptyRelay, i));
  }
  std::cout << fmt::format("a newcomer cost an empty relay {:.6f} s, a full one {:.6f} s\n", empty, full);
  EXPECT_LT(full, 3 * empty);
}

TEST_F(CrowdedRelay, RepeatedConnectsInterruptNobodyWhoIsConnecting) {
  Start({.maxPlayers = 8});
  Guest guest(std::make_shared<Sockets>(), relay->port());
  for (int step = 0; step < 2; ++step) {
    guest.client.Service();
    serve();
  }
  for (int i = 0; i < 200; ++i) {
    RawLine knocks(relay->port(), serve, 0, i % 2 ? "127.0.0.2" : "127.0.0.3");
    for (int step = 0; step < 2; ++step) knocks.Step();
  }
  EXPECT_TRUE(HasPlaceFor(guest));
}

// When its memory is full, the relay drops who holds the most.
TEST_F(CrowdedRelay, HostStaysConnectedWhenStrangersFillRelaysMemory) {
  Start({.memory = 8 << 20});
  Guest master(std::make_shared<Sockets>(), relay->port());
  ASSERT_TRUE(HasPlaceFor(master));
  std::deque<RawLine> strangers;
  ENetProtocol fragment = RawLine::Command(ENET_PROTOCOL_COMMAND_SEND_FRAGMENT, 11);  // the first of 300
  fragment.sendFragment.startSequenceNumber = fragment.header.reliableSequenceNumber;
  fragment.sendFragment.fragmentCount = ENET_HOST_TO_NET_32(300);
  fragment.sendFragment.totalLength = ENET_HOST_TO_NET_32(300'000);
  const ENetProtocol content = RawLine::Command(ENET_PROTOCOL_COMMAND_PING, 0);
  fragment.sendFragment.dataLength = ENET_HOST_TO_NET_16(sizeof content.ping);
  while (strangers.size() < 25) strangers.emplace_back(*relay, "127.0.0.2").Send({fragment, content});
  master.client.RaiseEvent(1, Bytes(1 << 20), Group::All);
  for (int step = 0; step < 1000 && master.events.empty() && !master.end; ++step) {
    master.client.Service();
    serve();
  }
  EXPECT_FALSE(master.end);
  EXPECT_EQ(master.events.size(), 1u);
}

// A dishonest relay, such as somebody in the local network can run. It sends the list of its rooms 20,000 times. When a
// player joins a room, it tells him that he is the only one there.
struct FalseRelay final : Transport::Handler {
  struct Visitor final : RelayClient::Listener {
    RelayClient client{*this};
    int lists = 0;
    std::optional<Cause> end;
    void OnConnected() override { client.JoinLobby(""); }
    void OnRoomListUpdate() override { ++lists; }
    void OnFailedToConnect(Cause cause) override { end = cause; }
    void OnConnectionLost(Cause cause) override { end = cause; }
  } visitor;
  enum { Understands, Drops, AnswersWithUnknownMessage } hello = Understands;
  std::unique_ptr<Transport> transport = Sockets::Listen({"127.0.0.1", 0}, {});

  FalseRelay() {
    visitor.client.Connect({.mode = RelayClient::Mode::SelfHosted, .server = Address{"127.0.0.1", transport->port()}});
  }
  void Frame() {
    for (int i = 0; i < 5; ++i) transport->Poll(*this, 1);
    visitor.client.Service();
  }
  void Say(Link link, const Notice& notice) {
    Bytes bytes;
    Encode(notice, bytes);
    transport->Send(link, bytes, Delivery::Reliable);
  }
  void OnOpened(Link) override {}
  void OnMessage(Link link, ByteView message, Delivery) override {
    if (hello == Drops) return transport->Close(link, Cause::BrokenRule);
    if (hello == AnswersWithUnknownMessage) return transport->Send(link, Bytes{99}, Delivery::Reliable);
    const Request request = *DecodeRequest(message);
    if (std::holds_alternative<Hello>(request)) Say(link, Welcome());
    if (std::holds_alternative<JoinRoom>(request)) Say(link, RoomEntered{{"room", {}, {{1}}}});
    if (!std::holds_alternative<JoinLobby>(request)) return;
    Say(link, LobbyStatistics());
    for (int i = 0; i < 20'000; ++i) Say(link, RoomList());
  }
  void OnLost(Link, Cause) override {}
};

TEST_F(SocketTest, GameRecognisesRelayOfOtherVersion) {
  for (auto hello : {FalseRelay::Drops, FalseRelay::AnswersWithUnknownMessage}) {
    FalseRelay relay;
    relay.hello = hello;
    for (int i = 0; i < 1000 && !relay.visitor.end; ++i) relay.Frame();
    EXPECT_EQ(relay.visitor.end, Cause::InvalidAuthentication);
  }
}

TEST_F(SocketTest, GameHandlesAtMostOneRoomListPerFrame) {
  FalseRelay relay;
  int services = 0;
  for (; services < 1000 && !relay.visitor.end; ++services) relay.Frame();
  EXPECT_GT(relay.visitor.lists, 0);
  EXPECT_LE(relay.visitor.lists, services);
}

TEST_F(SocketTest, HostileRelayCannotMakeGuestHost) {
  FalseRelay relay;
  for (int i = 0; i < 1000 && !relay.visitor.lists; ++i) relay.Frame();
  ASSERT_TRUE(relay.visitor.client.JoinRoom("room"));
  for (int i = 0; i < 1000 && !relay.visitor.end && !relay.visitor.client.room(); ++i) relay.Frame();
  EXPECT_EQ(relay.visitor.end, Cause::BrokenRule);
}

TEST_F(SocketTest, GameAcceptsNoIncomingConnections) {
  Pair pair;
  ENetAddress game = pair.guestsProxy.client();
  RawLine stranger(game.port, [&] { pair.Step(); });
  for (int step = 0; step < 100; ++step) stranger.Step();
  EXPECT_FALSE(stranger.connected());

  pair.relayRuns = false;  // it doesn't acknowledge the end
  pair.guest.client.Disconnect();
  auto isFree = [&] {
    const ENetSocket socket = enet_socket_create(ENET_SOCKET_TYPE_DATAGRAM);
    const bool bound = enet_socket_bind(socket, &game) == 0;
    enet_socket_destroy(socket);
    return bound;
  };
  EXPECT_FALSE(isFree());
  EXPECT_TRUE(pair.Until(isFree, 10));
}

// ENet keeps packets that arrive too early, and those that it has sent, in lists that it searches one by one.
TEST_F(SocketTest, FloodOfOutOfOrderPacketsDoesNotStallRelay) {
  constexpr int kPieces = 28'000;
  struct Flood {
    const char* what;
    std::size_t commandsInADatagram;
    std::function<ENetProtocol(int)> command;
  };
  const Flood floods[] = {
      {"pings", 1, [](int i) { return RawLine::Command(ENET_PROTOCOL_COMMAND_PING, i); }},
      {"the last first", 32, [](int i) { return RawLine::Command(ENET_PROTOCOL_COMMAND_SEND_RELIABLE, kPieces - i); }},
      {"in order, and then the first again and again", 1,
       [](int i) { return RawLine::Command(ENET_PROTOCOL_COMMAND_SEND_RELIABLE, i < kPieces / 2 ? 10 + i : 10); }},
      {"the last first, unreliably", 32,
       [](int i) {
         ENetProtocol message = RawLine::Command(ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE, 5000);
         message.sendUnreliable.unreliableSequenceNumber = ENET_HOST_TO_NET_16(std::uint16_t(kPieces - i));
         return message;
       }},
      {"receipts for what was never sent", 32,
       [](int i) {
         ENetProtocol receipt = RawLine::Command(ENET_PROTOCOL_COMMAND_ACKNOWLEDGE, i);
         receipt.acknowledge.receivedReliableSequenceNumber = ENET_HOST_TO_NET_16(std::uint16_t(50'000 + i % 10'000));
         return receipt;
       }},
  };
  double pings = 0;  // what as many datagrams cost on this machine when nothing is held back
  for (auto& [what, commandsInADatagram, command] : floods) {
    Pair pair;
    const RawLine stranger(pair.relay);
    stranger.Ask(Hello());
    stranger.Ask(JoinRoom{"room"});
    ASSERT_TRUE(pair.Until([&] { return pair.master.client.otherPlayerCount() == 2; }));
    for (Guest* friends : {&pair.master, &pair.guest})
      for (int i = 0; i < 1900; ++i) friends->client.RaiseEvent(1, {}, Group::Others, std::array{3});
    pair.Until([] { return false; }, 1);
    std::vector<double> turns;  // seconds of the processor
    for (int i = 0; i < kPieces - 32;) {
      for (int datagram = 0; datagram < 100 && i < kPieces - 32; ++datagram) {
        std::vector<ENetProtocol> commands;
        while (commands.size() < commandsInADatagram) commands.push_back(command(i++));
        stranger.Send(commands);
      }
      const std::clock_t start = std::clock();
      pair.relay.Serve();
      turns.push_back(double(std::clock() - start) / CLOCKS_PER_SEC);
    }
    const double busy = kit::Median(turns) * double(turns.size());
    std::cout << fmt::format("{}: the relay was busy for {:.3f} s\n", what, busy);
    if (pings == 0) pings = busy;
    EXPECT_LT(busy, 5 * pings) << what;
  }
}

TEST_F(SocketTest, SixtyClientsSendingOutOfOrderDoNotStallRelay) {
  Relay relay(Sockets::Listen({"127.0.0.1", 0}, {}), {});
  std::deque<RawLine> strangers;
  while (strangers.size() < 60) strangers.emplace_back(relay);
  auto secondsFor = [&](int kind, int number, int step) {  // of the processor, for a datagram of each
    std::vector<ENetProtocol> commands;
    while (commands.size() < 32) commands.push_back(RawLine::Command(kind, number + step * int(commands.size())));
    for (const RawLine& stranger : strangers) stranger.Send(commands);
    const std::clock_t start = std::clock();
    relay.Serve();
    return double(std::clock() - start) / CLOCKS_PER_SEC;
  };
  for (int piece = 11; piece < 10'000; piece += 32) secondsFor(ENET_PROTOCOL_COMMAND_SEND_RELIABLE, piece, 1);
  std::vector<double> pings, repeats, pauses;
  while (pings.size() < 9) {
    pings.push_back(secondsFor(ENET_PROTOCOL_COMMAND_PING, 11, 0));
    repeats.push_back(secondsFor(ENET_PROTOCOL_COMMAND_SEND_RELIABLE, 11, 0));
    enet_time_set(enet_time_get() + 100);  // the relay adds up what all hold
    const std::clock_t start = std::clock();
    relay.Serve();
    pauses.push_back(double(std::clock() - start) / CLOCKS_PER_SEC);
  }
  const double ping = kit::Median(pings), repeat = kit::Median(repeats), pause = kit::Median(pauses);
  std::cout << fmt::format("pings took {:.5f} s, repeats {:.5f} s, a pause {:.5f} s\n", ping, repeat, pause);
  EXPECT_LT(repeat, 20 * ping);
  EXPECT_LT(pause, 5 * ping);
}

// While the relay drops datagrams of strangers, it must still accept those of honest players.
TEST_F(SocketTest, ManyOutOfOrderSendersDisconnectNoHonestPlayer) {
  Pair pair(0.04, 50);
  std::deque<RawLine> strangers;
  while (strangers.size() < 40) strangers.emplace_back(pair.relay);
  auto sendPieces = [&](auto numberOf) {
    for (RawLine& stranger : strangers) {
      std::vector<ENetProtocol> commands;
      for (int i = 0; i < 32; ++i)
        commands.push_back(RawLine::Command(ENET_PROTOCOL_COMMAND_SEND_RELIABLE, numberOf(i)));
      stranger.Send(commands);
    }
    pair.relay.Serve();
  };
  for (int piece = 11; piece < 3000; piece += 32) sendPieces([&](int i) { return piece + i; });
  int step = 0;
  pair.Until(
      [&] {
        if (++step % 10 == 0)
          for (int i = 0; i < 5; ++i) pair.master.client.RaiseEvent(1, Bytes(1), Group::Others);
        sendPieces([](int) { return 11; });
        if (step % 500 == 0)
          for (RawLine& stranger : strangers) stranger.Step();  // acknowledges what has come
        return pair.master.end || pair.guest.end;
      },
      10);
  EXPECT_FALSE(pair.master.end);
  EXPECT_FALSE(pair.guest.end);
}

TEST_F(SocketTest, ForgedFragmentCountDoesNotExhaustMemory) {
  Pair pair;
  int forged = 0;
  pair.guestsProxy.tamper = [&](Bytes& datagram) {
    auto count = std::ranges::search(datagram, Bytes{0, 0, 0, 2, 0, 0, 0});  // and then the piece's number
    if (count.empty()) return;
    count[1] = 0x0F;
    ++forged;
  };
  std::size_t before = BytesInUse();
  for (int i = 0; i < 200; ++i) {
    pair.guest.client.RaiseEvent(1, Bytes(2000, 1), Group::Others);
    pair.Step();
  }
  EXPECT_GT(forged, 50);
  EXPECT_LT(BytesInUse(), before + (1 << 20));
}

TEST_F(SocketTest, DamagedDatagramsAffectOnlyTheirOwnConnection) {
  Pair pair;
  std::mt19937 random(1);
  pair.guestsProxy.tamper = [&](Bytes& datagram) {
    datagram.resize(std::min<std::size_t>(datagram.size(), 60));  // so that the damage hits the heads
    Damage(datagram, random);
  };
  for (int i = 0; i < 1000; ++i) {
    pair.guest.client.RaiseEvent(1, Numbered(i, i % 2 ? 10 : 2000), Group::Others, std::array{9}, Delivery::Unreliable);
    pair.Step();
  }
  pair.master.client.RaiseEvent(1, Numbered(7777), Group::MasterClient);
  EXPECT_TRUE(pair.Until([&] { return !pair.master.events.empty() && pair.master.events.back().sender == 1; }, 5));
}

}  // namespace
