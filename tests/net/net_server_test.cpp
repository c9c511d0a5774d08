#include "net/net_server.h"
#include "game/events/fights.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"

#include <cstring>

#include "data/game_param_manager.h"
#include "foundation/zip.h"
#include "game/hero/hero.h"
#include "kit/event_samples.h"
#include "kit/kit.h"
#include "net/bytes_in_use.h"
#include "net/players.h"

namespace players {

using namespace rpg::game;

// Stands for the application, the co-op layer and the game model of a peer: three steps a frame, and a master that
// grants every interaction.
class Shell : public rt::Component {
  RT_CLASS(Shell, rt::Component)
 public:
  rt::Ref<rpg::NetServer> server;
  std::vector<std::string> seen;  // "frame.step type receiver data"

  void OnCreate() override {
    GameEvents::SubscribeForEvent({TQEventType::A2M_Interact, TQEventType::M2A_Interacted}, this,
                                  [](Shell& me, const IEvent& e) { me.OnGameEvent(e); });
  }

  void OnUpdate() override {
    for (m_step = 1; m_step <= 3; ++m_step) {
      GameEvents::SendAllEvents();
      ProcessMultiplayerEvents();
    }
    ProcessMultiplayerEvents();
    server->SendEvents();
  }

 private:
  void OnGameEvent(const IEvent& e) {
    seen.push_back(
        fmt::format("{}.{} {} {} {}", rt::Clock::current().frame, m_step, e.eventType(), e.receiver(), e.asString()));
    if (e.eventType() == TQEventType::A2M_Interact) TQEvents::SendM2A_Interacted(e.asString(), e.receiver());
  }

  void ProcessMultiplayerEvents() {
    while (auto e = server->PopEvent()) GameEvents::SendEvent(std::move(e->gameEvent));
    server->ProcessEvents();
  }

  int m_step = 0;
};

}  // namespace players

RT_DESCRIBE(players::Shell) {}

namespace {

using namespace players;
using kit::Hex, rpg::CoopEvents, rpg::NetServer;
using Group = NetServer::ReceiverGroup;
using Texts = std::vector<std::string>;

Shell& AddShell(Player& player) {
  rt::Peer::Scope scope(player.peer);
  Shell& shell = rt::World::current().Create("@main").Add<Shell>();
  shell.server = player.server;
  return shell;
}

// Sends as a player, and lets its server do the rest of a frame.
void Send(Player& player, auto sends) {
  rt::Peer::Scope scope(player.peer);
  sends();
  player.server->ProcessEvents();
  player.server->SendEvents();
}

// Sits in the room and notes what reaches it.
struct Spy : rt::net::RelayClient::Listener {
  struct Array {
    int code;
    vald::Bytes bytes;
  };
  explicit Spy(kit::MemoryRoom& room) { room.Join(client); }
  std::vector<Array> Take() {
    client.Service();
    return std::exchange(arrays, {});
  }
  void OnEvent(std::uint8_t code, vald::ByteView content, int) override {
    arrays.push_back({code, {content.begin(), content.end()}});
  }

  rt::net::RelayClient client{*this};
  std::vector<Array> arrays;
};

vald::Bytes Noise(std::size_t size) {
  vald::Bytes bytes(size);
  std::ranges::generate(bytes, std::mt19937(1));
  return bytes;
}

class NetServerTest : public kit::PeerTest {
 protected:
  NetServerTest() {
    Listen();
    log.Clear();
  }
  void Listen() {
    for (Player* player : {&master, &joiner, &third}) player->Listen();
  }

  void LetTimePass(int seconds) {
    for (int frame = 0; frame < seconds * 50; ++frame) master.Listen();
  }

  // Which of the three find an event in their queues: "M-T".
  std::string WhoReceived() {
    Listen();
    std::string who;
    for (auto [player, letter] : {std::pair(&master, 'M'), {&joiner, 'J'}, {&third, 'T'}}) {
      std::size_t count = player->TakeReceived().size();
      who += count ? std::string(count, letter) : "-";
    }
    return who;
  }

  void Inject(Player& to, int sender, int code, vald::ByteView bytes) {
    rt::Peer::Scope scope(to.peer);
    rt::Clock::current().Advance(10);  // each long after the last: the rate limits are full again
    to.server->Service();
    to.server->OnEvent(std::uint8_t(code), bytes, sender);
  }

  kit::MemoryRoom room;
  Player master{&room}, joiner{&room}, third{&room};  // actors 1, 2 and 3
};

TEST_F(NetServerTest, OfflineRequestIsAnsweredInSameFrame) {
  Player alone;
  Shell& shell = AddShell(alone);
  rt::Peer::Scope scope(alone.peer);
  TQEvents::SendA2M_Interact("hero", "door");
  Step(2);
  EXPECT_EQ(shell.seen, (Texts{"1.2 A2M_Interact hero door", "1.3 M2A_Interacted door hero"}));
}

TEST_F(NetServerTest, HostDecidesGuestsRequestAndBothSeeResult) {
  Shell &mastersShell = AddShell(master), &joinersShell = AddShell(joiner);
  {
    rt::Peer::Scope scope(joiner.peer);
    TQEvents::SendA2M_Interact("hero", "door");
  }
  for (int frame = 2; frame <= 5; ++frame) Listen();  // in each the master runs first
  // Online an event passes the received queue too, which costs the master's own answer a step: into the next frame.
  EXPECT_EQ(mastersShell.seen, (Texts{"3.2 A2M_Interact hero door", "4.1 M2A_Interacted door hero"}));
  EXPECT_EQ(joinersShell.seen, Texts{"3.2 M2A_Interacted door hero"});
  EXPECT_EQ(log.lines(), Texts{});
}

TEST_F(NetServerTest, EachEventTypeReachesItsReceivers) {
  struct Range {
    int last;
    std::string fromMaster, fromJoiner;
    bool offline;
  };
  const Range ranges[] = {{0, "---", "---", false},  {10, "MJT", "MJT", true},  {18, "M--", "M--", true},
                          {20, "-JT", "M-T", false}, {64, "MJT", "---", true},  {77, "M--", "---", true},
                          {83, "--T", "---", true},  {85, "-JT", "---", false}, {86, "---", "---", false},
                          {87, "MJT", "---", true},  {88, "MJT", "MJT", true},  {89, "---", "---", false},
                          {131, "M--", "-J-", true}, {255, "---", "---", false}};
  master.server->actorOfHero = [](std::string_view) { return 3; };
  Player alone;
  alone.server->isLocalHero = [](std::string_view) { return true; };
  struct Counter : rt::Object {
    int count = 0;
  } counter;
  Send(alone, [&] { GameEvents::SubscribeForReceiver("hero", &counter, [](Counter& me, auto&) { ++me.count; }); });

  int number = 0;
  for (const Range& range : ranges) {
    for (; number <= range.last; ++number) {
      SCOPED_TRACE(number);
      auto send = [&] { TQEvents::sendEvent("hero", TQEventType(number), kit::SampleData(TQEventType(number))); };
      Send(master, send);
      EXPECT_EQ(WhoReceived(), range.fromMaster);
      Send(joiner, send);
      EXPECT_EQ(WhoReceived(), range.fromJoiner);
      Send(alone, send);
      Send(alone, GameEvents::SendAllEvents);
      EXPECT_EQ(std::exchange(counter.count, 0), range.offline);
    }
  }
  EXPECT_EQ(log.lines(), Texts{});
}

TEST_F(NetServerTest, PeerCanSendOnlyWhatItsRoleAllows) {
  auto between = [](int number, int first, int last) { return number >= first && number <= last; };
  for (int number = 0; number < 256; ++number) {
    SCOPED_TRACE(number);
    rpg::ByteStreamBuffer item(1000);
    NetServer::SerializeGameEvent({"hero", TQEventType(number), kit::SampleData(TQEventType(number))}, item);
    bool anybodys = between(number, 1, 10) || between(number, 19, 20) || number == 88;
    bool mastersOwn = between(number, 21, 64) || between(number, 78, 85) || number == 87;
    for (auto [to, sender, taken] : {std::tuple(&master, 2, anybodys || between(number, 11, 18)),
                                     {&joiner, 1, anybodys || mastersOwn},
                                     {&joiner, 3, anybodys}}) {
      log.Clear();
      Inject(*to, sender, 1, item.data());
      EXPECT_EQ(to->TakeReceived().size(), taken) << "from " << sender;
      EXPECT_EQ(log.errors().size(), !taken);
    }
  }
}

TEST_F(NetServerTest, EventForHeroReachesOnlyThatHerosPlayer) {
  master.server->isLocalHero = [](std::string_view heroID) { return heroID == "own"; };
  master.server->actorOfHero = [](std::string_view heroID) {
    return heroID == "guest" ? std::optional(2) : std::nullopt;
  };
  for (auto [hero, who] : {std::pair("own", "M--"), {"guest", "-J-"}, {"stranger", "---"}}) {
    Send(master, [&] { TQEvents::SendM2P_InHand(hero, "torch"); });
    EXPECT_EQ(WhoReceived(), who);
  }
  Player alone;
  Send(alone, [] { TQEvents::SendM2P_InHand("stranger", "torch"); });
  EXPECT_EQ(log.errors(),
            Texts{"<0> NetServer.SendGameEvent: player with id 'stranger' not found. eventType=M2P_InHand"});

  Send(joiner, [&] { joiner.server->SendGameEvent("", TQEventType::A2O_ItemEquipped, "hat", 3); });
  EXPECT_EQ(WhoReceived(), "---");
}

TEST_F(NetServerTest, CoopEventsNeverReturnToSender) {
  for (auto [group, who] : {std::pair(Group::Others, "M-T"),
                            {Group::All, "M-T"},
                            {Group::MasterClient, "M--"},
                            {Group::Self, "---"},
                            {Group(4), "---"}}) {
    Send(joiner, [&] { joiner.server->SendEvent(CoopEvents::Restart, group); });
    EXPECT_EQ(WhoReceived(), who);
  }
  EXPECT_EQ(log.errors(), Texts{"<0> NetServer.ProcessEvents: invalid receiver group '4'"});

  Send(master, [&] {
    master.server->SendEvent(CoopEvents::LoadGame, rt::Value::Box(vald::Bytes{7}), {3});
    master.server->SendEvent(CoopEvents::ReadyToPlay, 1, {3});
  });
  third.Listen();
  NetServer::Event* first = third.server->PeekEvent();
  ASSERT_TRUE(first && first->bytes());
  EXPECT_EQ(std::tie(first->eventCode, first->senderID, *first->bytes()),
            std::tuple(CoopEvents::LoadGame, 1, vald::Bytes{7}));
  third.server->PopEvent();
  EXPECT_EQ(*third.server->PeekEvent()->As<int>(), 1);
  EXPECT_FALSE(third.server->PeekEvent()->bytes());
  EXPECT_EQ(WhoReceived(), "--T");
}

TEST_F(NetServerTest, EventsForSameReceiversAreBatched) {
  Spy spy(room);  // actor 4
  Listen();
  Send(master, [&] {
    TQEvents::SendA2A_Freeze("h", {.target = "o", .duration = 2.5f});
    TQEvents::SendM2M_QuestEvent("stays here");
    TQEvents::SendA2O_ItemEquipped("h", "i");
    master.server->SendEvent(CoopEvents::OnUI, 2, Group::All);
    master.server->SendEvent(CoopEvents::Restart, nullptr, {4});
    master.server->SendGameEvent("", TQEventType::M2A_OnSecretFound, nullptr, 4);
    master.server->SendEvent(CoopEvents::Restart, nullptr, {4, 2});
    TQEvents::SendA2A_Die("o", DamageType::Fall);
  });
  Texts arrays;
  for (auto& [code, bytes] : spy.Take()) arrays.push_back(fmt::format("{}: {}", code, Hex(bytes)));
  EXPECT_EQ(arrays, (Texts{"1: 07 FB 07 05 02 01 68 07 0E 0B 40 20 00 00 02 01 6F "
                           "07 FA 07 13 02 01 68 02 01 69 "
                           "07 13 09 00 00 00 02",
                           "1: 07 15 01 07 FA 07 29 01 01",  //
                           "1: 07 15 01",                    //
                           "1: 07 FA 07 04 02 01 6F 09 00 00 00 05"}));

  Send(master, [] {});
  EXPECT_TRUE(spy.Take().empty());
  third.Listen();
  auto received = third.TakeReceived();
  ASSERT_EQ(received.size(), 4u);
  EXPECT_EQ(received[0].gameEvent.As<TQEvents::FreezeParams>()->target, "o");
  EXPECT_EQ(received[3].gameEvent.As<DamageType>(), DamageType::Fall);
}

TEST_F(NetServerTest, BatchesAreCompressedFrom150Bytes) {
  Spy spy(room);
  Listen();
  for (auto [payload, code] : {std::pair(vald::Bytes(142), 1), {vald::Bytes(143), 2}, {Noise(500), 1}}) {
    Send(master, [&] { master.server->SendEvent(CoopEvents::LoadGame, rt::Value::Box(payload), Group::Others); });
    EXPECT_EQ(spy.Take().at(0).code, code) << payload.size() + 7;
    joiner.Listen();
    EXPECT_EQ(*joiner.TakeReceived().at(0).bytes(), payload);
  }
}

TEST_F(NetServerTest, LargeBatchIsSplitWithoutLoss) {
  const std::size_t sizes[] = {600'000, 600'000, 3'000'000, 10, NetServer::kMaxEventSize, 20};
  Spy spy(room);
  Listen();
  Send(master, [&] {
    for (std::size_t size : sizes)
      master.server->SendEvent(CoopEvents::LoadLevel, rt::Value::Box(vald::Bytes(size, 1)), {2, 4});
  });
  EXPECT_EQ(spy.Take().size(), 4u);
  joiner.Listen();
  std::vector<std::size_t> received;
  for (auto& e : joiner.TakeReceived()) received.push_back(e.bytes()->size());
  EXPECT_EQ(received, (std::vector<std::size_t>{600'000, 600'000, 3'000'000, 10, 20}));
  EXPECT_EQ(log.errors().size(), 1u);  // but for the one that no peer would take
  EXPECT_TRUE(log.Has("NetServer.RaiseToMergeGameEvents: eventType=CustomEvent content type=ByteArray"));
}

TEST_F(NetServerTest, InvalidEventIsSkippedAndOthersArrive) {
  Send(joiner, [&] {
    TQEvents::SendA2A_Heal("h", {.value = 1});
    joiner.server->SendGameEvent("h", TQEventType::A2A_Heal,
                                 PackedRecord::Pack(TQEvents::HealParam{NAN, "written before the value"}));
    joiner.server->SendEvent(CoopEvents::OnUI, 1.5, Group::Others);
    joiner.server->SendEvent(CoopEvents(251), Group::Others);
    joiner.server->SendEvent(CoopEvents::OnUI, 1, std::vector<int>());  // to nobody
    TQEvents::SendA2A_Heal("h", {.value = 2});
  });
  master.Listen();
  auto received = master.TakeReceived();
  ASSERT_EQ(received.size(), 2u);
  EXPECT_EQ(received[1].gameEvent.As<TQEvents::HealParam>()->value, 2);
  EXPECT_EQ(log.errors().size(), 3u);
  EXPECT_TRUE(log.Has("eventType=GameEvent content type=rpg.game.GameEvents+Event"));
}

TEST_F(NetServerTest, HostSendsEventsOnlyToAdmittedPlayers) {
  Spy spy(room);
  master.Listen();
  master.server->Clear();  // forgets who is there
  Send(master, [&] { master.server->SendEvent(CoopEvents::Restart, nullptr, {4}); });
  EXPECT_TRUE(spy.Take().empty());
}

TEST_F(NetServerTest, LastEventsOfLeavingHostArrive) {
  Send(master, [] { TQEvents::SendM2A_OnSecretFound(); });
  Send(master, [&] {
    master.server->Disconnect();
    master.server->ConnectOffline();
  });
  EXPECT_EQ(WhoReceived(), "-JT");
  EXPECT_FALSE(joiner.server->isMaster());
  EXPECT_TRUE(joiner.server->isCoop());
  EXPECT_FALSE(master.server->isCoop());
}

vald::Bytes Packed(vald::ByteView bytes) {
  vald::Bytes packed;
  vald::Zip::Compress(bytes, packed);
  return packed;
}

vald::Bytes Repeated(const std::string& head, const std::string& piece, std::size_t count) {
  vald::Bytes bytes = kit::FromHex(head), more = kit::FromHex(piece);
  std::size_t at = bytes.size();
  bytes.resize(at + count * more.size());
  for (std::uint8_t* to = &bytes[at]; count-- > 0; to += more.size()) std::memcpy(to, more.data(), more.size());
  return bytes;
}

// A dropped item with this text as its JSON.
vald::Bytes Dropped(std::string_view json) {
  rpg::ByteStreamBuffer whole(1000), text(1 << 20);
  rt::Value data = PackedRecord::Pack(TQEvents::ItemDroppedParams{.itemID = "Z", .amount = 1});
  NetServer::SerializeGameEvent({"drop", TQEventType::A2O_ItemDropped, std::move(data)}, whole);
  text.WriteString(json);
  std::string hex = Hex(whole.data());
  return kit::FromHex(hex.replace(hex.find("01 02 01 5A"), 2, Hex(text.data())));  // none, in front of the "Z"
}

TEST_F(NetServerTest, HostileEventsCostLittleMemoryAndLogPerFrame) {
  Send(master, rpg::GameParamManager::Init);
  std::string hero = fmt::format(R"({{"$type":"{}, thornquill"}})", rpg::gameitem::Hero::StaticType().name);
  const struct {
    const char* what;
    vald::Bytes array;
    const char* refusal;
  } cases[] = {
      {"tiny events", Repeated("", "07 0D 01", 300'000), "too many events are waiting"},
      {"a list of empty texts", Repeated("07 0D 05 00 20 00 00", "01", 0x200000), "too much at once"},
      {"texts that double", Repeated("07 0D 03 00 30 00 00", "FF", 0x300000), "too much to unpack at once"},
      {"more than the buffer", vald::Bytes(NetServer::kMaxEventSize + 1), "the buffer is too small"},
      {"a hero as an item", Dropped(hero), "a hero is no item"},
      {"a hero in an item", Dropped(R"({"deep":[)" + hero + "]}"), "a hero is no item"},
      {"a long item", Dropped(std::string(5000, ' ')), "the item is too long"},
      {"items that are logged", Repeated("", Hex(Dropped("{")), 100), "FromJSON"},
  };
  for (auto& [what, array, refusal] : cases) {
    SCOPED_TRACE(what);
    vald::Bytes packed = Packed(array);
    LetTimePass(10);
    log.Clear();
    std::size_t before = BytesInUse();
    Send(joiner, [&] {
      for (int i = 0; i < 10; ++i) joiner.server->relay().RaiseEvent(2, packed, rt::net::Group::MasterClient);
    });
    Send(third, [&] { third.server->SendEvent(CoopEvents::Restart, Group::MasterClient); });
    master.Listen();
    EXPECT_LT(BytesInUse(), before + (64 << 20));
    EXPECT_LE(log.lines().size(), 4u);
    EXPECT_TRUE(log.Has(refusal)) << testing::PrintToString(log.lines());
    EXPECT_EQ(master.TakeReceived().back().senderID, 3);  // the others are still heard
  }
  Send(joiner, [&] { joiner.server->SendEvent(CoopEvents::Restart, Group::MasterClient); });
  EXPECT_EQ(WhoReceived(), "M--");  // and it is too, in the next frame
}

// Unpacking a batch of events takes time even if the events are then refused, so the unpacked size has a rate limit.
TEST_F(NetServerTest, LargeBatchIsAllowedOnceButNotEveryFrame) {
  const vald::Bytes packed = Packed(Repeated("", "07 03 03 00 10 00 00" + Hex(vald::Bytes(1 << 20, 'x')), 3));
  auto taken = [&](int frames) {
    std::size_t events = 0;
    for (int frame = 0; frame < frames; ++frame) {
      Send(joiner, [&] { joiner.server->relay().RaiseEvent(2, packed, rt::net::Group::MasterClient); });
      master.Listen();
      events += master.TakeReceived().size();
    }
    return events;
  };
  EXPECT_EQ(taken(50), 3u);
  LetTimePass(10);  // his connection has stalled, and now all that he has done arrives at once
  EXPECT_EQ(taken(1), 3u);
}

TEST_F(NetServerTest, RejoiningClientCannotPileUpEventsDuringLoading) {
  const vald::Bytes packed = Packed(Repeated("", "07 03 03 00 10 00 00" + Hex(vald::Bytes(1 << 20, 'x')), 3));
  rt::net::RelayClient& hopper = third.server->relay();
  const std::string name = hopper.room()->name;
  std::size_t before = BytesInUse();
  for (int frame = 0; frame < 12; ++frame) {  // in which the master takes nothing
    for (int visit = 0; visit < 4; ++visit) {
      room.network.Advance(0.2);
      Send(third, [&] {
        ASSERT_TRUE(hopper.RaiseEvent(2, packed, rt::net::Group::MasterClient));
        hopper.LeaveRoom();
        hopper.JoinRoom(name);
      });
      third.Listen();
    }
    master.Listen();
  }
  EXPECT_LT(BytesInUse(), before + (64 << 20));
  EXPECT_GT(master.TakeReceived().size(), 2u);
}

TEST_F(NetServerTest, EveryJoinerBeginsWithMemoryLimit) {
  rpg::Gate gate(master.server->relay());
  for (int joiner = 2; joiner < 7; ++joiner) {
    gate.OnPlayerJoined(joiner);
    EXPECT_EQ(gate.AllowanceOf(joiner).memory, rpg::Gate::Allowance().memory);
  }
}

TEST_F(NetServerTest, SampleMessagesGiveExpectedEventsOrErrors) {
  std::vector<Sample> corpus = ReadCorpus();
  ASSERT_FALSE(corpus.empty());
  for (const Sample& sample : corpus) {
    SCOPED_TRACE(sample.line);
    Player& to = sample.toMaster ? master : joiner;
    int sender = sample.toMaster ? 2 : 1;
    log.Clear();
    Inject(to, sender, sample.code, sample.bytes);
    EXPECT_EQ(to.TakeReceived().size(), sample.taken);
    EXPECT_TRUE(sample.error.empty() ? log.errors().empty() : log.Has(sample.error))
        << testing::PrintToString(log.errors());

    for (auto cut = sample.bytes.begin(); cut != sample.bytes.end(); ++cut) {
      Inject(to, sender, sample.code, vald::Bytes(sample.bytes.begin(), cut));
      EXPECT_LT(to.TakeReceived().size(), sample.taken + !sample.error.empty());
    }
  }
}

// A game that doesn't know a message would wait for an answer to its own in vain. The relay keeps such games apart, and
// their menus show different versions.
TEST_F(NetServerTest, NewCoopMessageNeedsNewProtocolVersion) {
  EXPECT_EQ(std::pair(rt::TypeOf<rpg::CoopEvents>().enumerators.size(), rt::net::kProtocolVersion), std::pair(32ul, 5));
}

}  // namespace
