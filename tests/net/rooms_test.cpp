// The network server's connection, lobby and rooms. What does not need a clock of its own also runs over real sockets.

#include <thread>

#include "foundation/game_time.h"
#include "foundation/thread_helper.h"
#include "game/events/story.h"
#include "game/events/tq_event_names.h"
#include "kit/kit.h"
#include "net/listed_game.h"
#include "net/net_server_view.h"
#include "net/players.h"
#include "runtime/net/sockets.h"
#include "runtime/net/views.h"

namespace {

using namespace rt::net;
using rpg::BuildSettings, rpg::CloudRegionCode, rpg::NetServer, rpg::game::GameDifficulty;
using Mode = NetServer::ConnectionType;
using Texts = std::vector<std::string>;

// A player in front of the lobby, who notes all that the server tells.
struct Visitor : players::Player {
  Texts told;
  std::shared_ptr<MemoryNetwork::Line> line = std::make_shared<MemoryNetwork::Line>();

  explicit Visitor(std::string name) {
    rt::Peer::Scope scope(peer);
    server->Init("1.0.16");
    server->SetPlayerID(name + "-id");
    server->SetPlayerName(name);
    for (auto [signal, word] : {std::pair(&server->onDisconnected, "disconnected"),
                                {&server->onJoinedRoom, "joined"},
                                {&server->onLeftRoom, "left"},
                                {&server->onMasterDisconnected, "master gone"}})
      signal->Add(server.get(), Note(word));
    server->onPlayerConnected.Add(server.get(), [this](int id) { told.push_back(fmt::format("+{}", id)); });
    server->onPlayerDisconnected.Add(server.get(), [this](int id) { told.push_back(fmt::format("-{}", id)); });
  }

  // Runs the call that follows as this peer.
  struct Running {
    rt::Peer::Scope scope;
    NetServer* server;
    NetServer* operator->() const { return server; }
  };
  Running operator->() { return {rt::Peer::Scope(peer), server.get()}; }

  void Set(std::string_view setting, std::string value) {
    rt::Peer::Scope scope(peer);
    BuildSettings::Set(setting, std::move(value));
  }
  std::function<void()> Note(std::string word) {
    return [this, word] { told.push_back(word); };
  }
  NetServer::OnFailedHandler Failed() {
    return [this](NetServer::Error error, const std::string& message, int code) {
      told.push_back(fmt::format("{} {} {}", error, code, message));
    };
  }
  bool Connect(Mode mode = Mode::Lan, CloudRegionCode region = CloudRegionCode::none) {
    return (*this)->Connect({mode, region, "", {}, Failed()});
  }
  bool Create(std::string_view password = "") {
    return (*this)->CreateGame("Cellar", password, GameDifficulty::Hard, false, 7, true, Note("created"), Failed());
  }
  bool Join(std::string_view id, std::string_view password = "") {
    return (*this)->JoinGame(id, password, Note("success"), Failed());
  }
  void Frame(float seconds) {
    rt::Peer::Scope scope(peer);
    rt::World::current().Frame(seconds);
    vald::GameTime::Update(false);
    vald::engine::ThreadHelper::Run();
    server->ManualUpdate();
  }
};

class Rooms : public kit::PeerTest {
 protected:
  void Start(bool sockets, RelaySettings settings = {}) {
    real = sockets;
    settings.applicationID = BuildSettings::Get("relayApplicationID");
    relay = Machine(relayLine)->StartRelay({"127.0.0.1", 0}, settings);
    for (Visitor* visitor : all) {
      (*visitor)->relay().UseNetwork(Machine(visitor->line));
      visitor->Set("server", fmt::format("127.0.0.1:{}", relay->port()));
    }
  }
  std::shared_ptr<Network> Machine(std::shared_ptr<MemoryNetwork::Line> line) {
    return real ? std::make_shared<Sockets>() : network.AddMachine(line);
  }

  // False after 10 seconds.
  bool Until(auto done) {
    for (int frame = 0; frame < 1000 && !done(); ++frame) {
      if (real) std::this_thread::sleep_for(std::chrono::milliseconds(10));
      network.Advance(0.01);
      for (Visitor* visitor : all) visitor->Frame(0.01f);
    }
    return done();
  }
  void Pass(double seconds) {
    for (; seconds > 0; seconds -= 0.25) {
      network.Advance(0.25);
      for (Visitor* visitor : all) visitor->Frame(0.25f);
    }
  }
  testing::AssertionResult Hears(Visitor& visitor, const Texts& expected) {
    Until([&] { return visitor.told.size() >= expected.size(); });
    Texts told = std::exchange(visitor.told, {});
    return told == expected ? testing::AssertionSuccess() : testing::AssertionFailure() << testing::PrintToString(told);
  }

  std::shared_ptr<NetServer::Game> Browse(Visitor& visitor) {
    visitor.Connect();
    if (!Until([&] { return !visitor->GetGameList().empty(); })) throw std::runtime_error("no game is listed");
    return visitor->GetGameList().back();
  }
  void Host(Visitor& visitor, std::string_view password = "") {
    visitor.Connect();
    Until([&] { return visitor->connected(); });
    visitor.Create(password);
    ASSERT_TRUE(Hears(visitor, {"created", "joined"}));
  }
  void Enter(Visitor& visitor, std::string_view password = "") {
    visitor.Join(Browse(visitor)->gameID(), password);
    ASSERT_TRUE(Hears(visitor, {"success", "joined"}));
  }

  bool real = false;
  MemoryNetwork network;
  std::shared_ptr<MemoryNetwork::Line> relayLine = std::make_shared<MemoryNetwork::Line>();
  std::unique_ptr<RunningRelay> relay;
  Visitor ann{"Ann"}, bob{"Bob"}, cid{"Cid"}, dot{"Dot"}, eve{"Eve"};
  std::vector<Visitor*> all{&ann, &bob, &cid, &dot, &eve};
};

class RoomsOnEachNetwork : public Rooms, public testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(, RoomsOnEachNetwork, testing::Bool(),
                         [](auto info) { return info.param ? "Sockets" : "Memory"; });

TEST_P(RoomsOnEachNetwork, RoomAdmitsFourPlayersAndClosesWithHost) {
  Start(GetParam());
  Host(ann);
  auto game = Browse(eve);
  std::string id = game->gameID();
  EXPECT_TRUE(id.starts_with("Ann-id|") && id.size() == 19) << id;
  EXPECT_EQ(
      std::tie(game->verifiedGameName, game->verifiedOwnerName, game->ownerID, game->difficulty, game->heroLevels),
      std::tuple("Cellar", "Ann", "Ann-id", GameDifficulty::Hard, std::vector{7}));
  EXPECT_TRUE(game->canJoin() && !game->needPassword() && eve->CheckPassword(id, "anything"));

  for (Visitor* guest : {&bob, &cid, &dot}) Enter(*guest);
  EXPECT_TRUE(Hears(ann, {"+2", "+3", "+4"}));
  EXPECT_TRUE(Hears(bob, {"+3", "+4"}));
  EXPECT_TRUE(ann->isMaster() && !bob->isMaster() && bob->isCoop() && bob->inGame() && bob->friendlyKick());
  EXPECT_EQ(dot->FindPlayer(dot->masterID())->name, "Ann");
  EXPECT_EQ(NetServer::GetPlayerPlatformName(ann->FindPlayer(4)), "desktop");

  EXPECT_TRUE(Until([&] { return game->full() && !game->canJoin(); }));
  EXPECT_TRUE(eve.Join(id));
  EXPECT_FALSE(eve.Join(id));  // one is pending
  EXPECT_TRUE(Hears(eve, {"GameFull 32765 Game full"}));
  EXPECT_TRUE(log.Has("Net error: code=32765 msg=Game full") && log.Has("NetServer: OnNetJoinRoomFailed"));

  dot->Disconnect(dot.Note("done"));
  EXPECT_TRUE(Hears(dot, {"left", "disconnected", "done"}));
  EXPECT_TRUE(Hears(ann, {"-4"}));
  EXPECT_TRUE(Hears(bob, {"-4"}));

  ann->Disconnect();
  EXPECT_TRUE(Hears(bob, {"master gone", "-1"}));
  EXPECT_TRUE(!bob->inGame() && bob->connected() && !bob->isMaster());
  EXPECT_TRUE(Until([&] { return game->removed() && eve->GetGameList().empty(); }));
  eve->JoinGameFromInvite(id, {}, eve.Failed());
  EXPECT_TRUE(Hears(eve, {"GameClosed 32764 Game closed"}));

  relay.reset();
  EXPECT_TRUE(Hears(bob, {"left", "disconnected"}));
  EXPECT_TRUE(Hears(eve, {"disconnected"}));
  EXPECT_TRUE(log.Has("NetServer[OnConnectionFail]:cause=ClosedByRelay"));
}

TEST_P(RoomsOnEachNetwork, PasswordIsCheckedByGuestAndRelay) {
  Start(GetParam());
  Host(ann, "mellön");
  auto game = Browse(bob);
  const std::string id = game->gameID();
  EXPECT_TRUE(game->needPassword() && game->salt1.size() == 16 && game->salt1 != game->salt2);
  EXPECT_EQ(NetServer::ComputeHash("pass", "word"), "sIHb6F4ew//D1OfQInQAzQ==");
  EXPECT_FALSE(bob.Join(id, "mellon"));
  EXPECT_FALSE(bob.Join("unknown", "mellön"));
  Enter(bob, "mellön");
  EXPECT_TRUE(Hears(ann, {"+2"}));

  // What the lobby shows is no proof.
  Browse(eve);
  eve->relay().JoinRoom(id, game->pw);
  EXPECT_TRUE(Until([&] { return log.Has("Wrong password"); }));
  eve->JoinGameFromInvite(id, {}, eve.Failed());
  EXPECT_TRUE(Hears(eve, {"Unknown 7 Wrong password"}));
  EXPECT_TRUE(ann.told.empty());

  // Ann's old password holds nowhere else.
  bob->Disconnect();
  ann->Disconnect();
  Host(cid);
  EXPECT_TRUE(Until([&] { return log.Has("closes"); }));
  ann.told.clear();
  Enter(ann);
  Enter(dot);
  EXPECT_TRUE(Hears(ann, {"+3"}));
}

// A stranger could come back with the proof, so nobody may see it: neither who is in the room, nor the host of a copy
// of the room that a friend takes for the real one.
TEST_F(Rooms, PasswordHashIsNeverVisibleToPlayers) {
  Start(false);
  Host(ann, "mellön");
  Enter(bob, "mellön");
  auto game = Browse(eve);
  RoomOptions copy{.properties = eve->relay().roomList().front()->properties};
  for (const auto& property : copy.properties) copy.lobbyKeys.push_back(property.first);
  eve->relay().CreateRoom("copy", copy);
  Browse(cid);
  ASSERT_TRUE(Until([&] { return cid->GetGameList().size() == 2; }));
  EXPECT_TRUE(cid.Join("copy", "mellön"));
  EXPECT_TRUE(Hears(cid, {"Unknown 7 Wrong password"}));
  EXPECT_TRUE(cid.Join(game->gameID(), "mellön"));
  ASSERT_TRUE(Hears(cid, {"success", "joined"}));

  const std::string proof = NetServer::ComputeHash("mellön", game->salt2);
  auto isProof = [&](const auto& property) { return property.second == Property(proof); };
  for (Visitor* visitor : {&ann, &bob, &cid, &eve}) {
    const Room& room = *(*visitor)->relay().room();
    EXPECT_TRUE(std::ranges::none_of(room.properties, isProof));
    for (const Player& player : room.players) EXPECT_TRUE(std::ranges::none_of(player.properties, isProof));
  }
}

TEST_F(Rooms, ObjectsPositionAndRotationAreSentUnchanged) {
  auto& from = rt::World::current().Create("from").Add<rpg::NetServerView>();
  auto& to = rt::World::current().Create("to").Add<rpg::NetServerView>();
  from.transform().SetPlace({1, 2, 3}, rt::Quat::Euler(10, 20, 30));
  rpg::ByteStreamBuffer written(100);
  from.OnSerializeView(written, true);

  rpg::ByteStreamBuffer cut(written.data().first(written.data().size() - 1)), whole(written.data());
  EXPECT_ANY_THROW(to.OnSerializeView(cut, false));
  EXPECT_EQ(to.transform().position(), rt::Vec3());
  to.OnSerializeView(whole, false);
  EXPECT_EQ(to.transform().position(), from.transform().position());
  EXPECT_EQ(to.transform().rotation(), from.transform().rotation());
}

TEST_P(RoomsOnEachNetwork, FirstLanGameOnMachineStartsRelay) {
  Start(GetParam());
  std::uint16_t port = relay->port();
  relay.reset();
  for (Visitor* visitor : {&ann, &bob}) {
    visitor->Set("server", "");
    visitor->Set("ownRelay", fmt::format("127.0.0.1:{}", port));
  }
  Host(ann);
  Enter(bob);  // on the same machine
  Enter(cid);  // with --server
  EXPECT_TRUE(Hears(ann, {"+2", "+3"}));
}

TEST_P(RoomsOnEachNetwork, RelayRefusesForeignGamesAndExcessRooms) {
  Start(GetParam(), {.maxPlayers = 2, .maxRooms = 1});
  eve.Set("relayApplicationID", "another");
  eve.Connect();
  EXPECT_TRUE(Hears(eve, {"disconnected", "Unknown 0 unknown"}));
  EXPECT_TRUE(log.Has("NetServer[OnCustomAuthenticationFailed]:message=") && !eve->isCoop());

  Host(ann);
  Browse(bob);
  EXPECT_FALSE(bob.Connect());
  bob.Create();
  EXPECT_TRUE(Hears(bob, {"ServerFull 32762 Server full"}));
  cid.Connect();
  EXPECT_TRUE(Hears(cid, {"disconnected", "Unknown 0 unknown"}));
  EXPECT_TRUE(log.Has("NetServer[OnNetMaxCccuReached]:"));
}

TEST_F(Rooms, OfflineGameStartsInAnyConnectionState) {
  Start(false);
  Host(ann);
  Enter(bob);
  Browse(cid);
  dot.Connect();  // still connecting; Eve has never been connected
  for (Visitor* visitor : {&bob, &cid, &dot, &eve}) {
    Visitor& it = *visitor;
    it->Disconnect(it.Note("done"));
    EXPECT_EQ(std::ranges::count(it.told, "done"), 0);
    EXPECT_TRUE(it->ConnectOffline() && it->CreateGameOffline());
    EXPECT_TRUE(it->inGame() && it->isMaster() && it->offlineMode() && !it->isCoop() && !it->hasCurrentGames());

    it->SendGameEvent("", rpg::game::TQEventType::M2A_OnSecretFound, nullptr);
    it.Frame(0.01f);  // the end of the old connection must not sweep the new game's events away
    it->ProcessEvents();
    rt::Peer::Scope scope(it.peer);
    EXPECT_FALSE(rpg::game::GameEvents::idle());
    EXPECT_EQ(it.told.back(), "done");
    EXPECT_EQ(it->GetCurrentRoomGameData()->gameID, "offline");
  }
}

TEST_F(Rooms, GuestDoesNotBecomeHostWhenConnectionIsLost) {
  Start(false);
  Host(ann);
  Enter(bob);
  Browse(cid);
  ann->Disconnect();
  EXPECT_TRUE(Hears(bob, {"master gone", "-1"}));
  relayLine->cut = true;
  cid.Create();
  EXPECT_TRUE(Hears(bob, {"left", "disconnected"}));
  EXPECT_TRUE(Hears(cid, {"disconnected"}));
  EXPECT_TRUE(log.Has("cause=Timeout"));
  EXPECT_FALSE(bob->isMaster());
  bob->Disconnect(bob.Note("done"));
  EXPECT_TRUE(Hears(bob, {"done"}));
  EXPECT_TRUE(bob->isMaster() && !bob->isCoop());

  relayLine->cut = false;
  Host(cid);  // no creation is pending any more
  Enter(bob);
  EXPECT_TRUE(bob->inGame());
  bob->CloseConnection(bob->netPlayerID());
  EXPECT_TRUE(Hears(bob, {"left", "disconnected"}));
  EXPECT_TRUE(Hears(cid, {"+2", "-2"}));
}

TEST_F(Rooms, NearestRegionIsChosenUnlessOneIsRequested) {
  Start(false);
  EXPECT_FALSE(NetServer::hasOnlineRelay());
  EXPECT_FALSE(ann.Connect(Mode::Cloud));
  EXPECT_FALSE(ann->isCoop());

  relayLine->delay = 0.1;
  auto near = network.AddMachine(std::make_shared<MemoryNetwork::Line>(MemoryNetwork::Line{.delay = 0.02}))
                  ->StartRelay({"", 70}, {BuildSettings::Get("relayApplicationID")});
  for (Visitor* visitor : all) {
    visitor->Set("relay us", fmt::format("127.0.0.1:{}", relay->port()));
    visitor->Set("relay jp", "127.0.0.1:70");
    visitor->Set("relay tr", "127.0.0.1:71");  // nobody answers there
  }
  ann.Connect(Mode::Cloud);
  bob.Connect(Mode::Cloud, CloudRegionCode::us);
  cid.Connect(Mode::Cloud, CloudRegionCode::kr);
  dot.Connect(Mode::Cloud, CloudRegionCode::tr);
  EXPECT_TRUE(Hears(cid, {"disconnected", "Unknown 0 unknown"}));
  EXPECT_TRUE(log.Has("NetServer[OnFailedToConnectToNet]:cause=InvalidRegion"));
  EXPECT_TRUE(Hears(dot, {"disconnected", "Unknown 0 unknown"}));
  EXPECT_EQ(std::tuple(ann->GetCurrentRegionName(), ann->ping()), std::tuple("Japan", 40));
  EXPECT_EQ(ann->relay().settings().regions.front().ping, 200);
  EXPECT_EQ(std::tuple(bob->region(), bob->ping(), bob->badConnection()), std::tuple(CloudRegionCode::us, 200, false));
  relayLine->jitter = 0.001;
  EXPECT_TRUE(bob->badConnection());

  // The online lobby and that of the LAN mode are apart, also on one relay.
  bob.Create();
  eve.Connect(Mode::Lan);
  cid.Connect(Mode::Cloud, CloudRegionCode::us);
  Pass(3);
  EXPECT_TRUE(eve->hasCurrentGames() && eve->GetGameList().empty());
  auto game = cid->GetGameList().at(0);
  EXPECT_EQ(std::tuple(game->region(), game->ping()), std::tuple("US", 402));

  for (CloudRegionCode code : NetServer::GetAvailableRegions())
    EXPECT_EQ(NetServer::GetRegion(NetServer::GetRegionName(code)), code);
  for (auto [code, name] : {std::pair(4, "-"), {14, "unknown"}, {-1, "unknown"}})
    EXPECT_EQ(NetServer::GetRegionName(CloudRegionCode(code)), name);
}

TEST_F(Rooms, HostKeepsRoomPropertiesUpToDate) {
  Start(false);
  Host(ann);
  Enter(bob);
  Browse(eve);
  bob->SetFriendlyKick(false);
  EXPECT_TRUE(bob->friendlyKick());
  ann->SetFriendlyKick(false);
  ann->SetRoomCustomData("wine");
  ann->UpdateCurrentGameParams(GameDifficulty::Easy, {3, 0, 5});
  Pass(59);
  EXPECT_EQ(std::tuple(bob->friendlyKick(), bob->GetCustomData()), std::tuple(false, "wine"));
  EXPECT_EQ(eve->GetGameList().at(0)->heroLevels, std::vector{7});
  Pass(2);
  auto game = eve->GetGameList().at(0);
  EXPECT_EQ(std::tie(game->heroLevels, game->difficulty), std::tuple(std::vector{3, 5}, GameDifficulty::Easy));
  EXPECT_EQ(Read<int>(bob->relay().room()->properties, "hl"), 0x050003);
  EXPECT_EQ(game->customData(), "");  // it is not listed
}

TEST_F(Rooms, InvalidRoomsAreListedWithDefaultsOrSkipped) {
  Start(false);
  for (Visitor* visitor : all) visitor->Connect();
  Pass(1);
  Texts keys{"gn", "gd", "pi", "gv"};
  ann->relay().CreateRoom("a", {.properties = {{"gn", 5}}, .lobbyKeys = keys});
  bob->relay().CreateRoom("b", {.properties = {{"gn", "old\n\n\u202E" + std::string(900, '!')},
                                               {"gd", 3},
                                               {"pi", INT32_MAX},
                                               {"gv", std::string("1.0.9")}},
                                .lobbyKeys = keys});
  Pass(1);
  ASSERT_EQ(eve->GetGameList().size(), 1u);
  NetServer::Game& game = *eve->GetGameList()[0];
  EXPECT_EQ(std::tuple(game.difficulty, game.region(), game.verifiedOwnerName, game.heroLevels.size(), game.ping()),
            std::tuple(GameDifficulty::Normal, "-", "", 0u, 60'000));
  EXPECT_EQ(game.verifiedGameName, "old" + std::string(21, '!'));
  EXPECT_FALSE(game.netCompatible() || game.canJoin());
  eve->JoinGameFromInvite("c", {}, eve.Failed());
  EXPECT_TRUE(Hears(eve, {"Unknown 32758 Game does not exist"}));
}

TEST_F(Rooms, OnlyKnownPlayersCanOwnNetworkObjects) {
  struct Noting : rt::Object, Views {
    Texts told;
    void OnEvent(std::uint8_t code, ByteView, int sender) override {
      told.push_back(fmt::format("{} {}", code, sender));
    }
    bool Has(int viewID) const override { return viewID == 57; }
    void TransferOwnership(int viewID, int actor) override { told.push_back(fmt::format("{} to {}", viewID, actor)); }
  } views;
  Start(false);
  Host(ann);
  Enter(bob);
  ann.server->views = &views;
  bob->relay().RaiseEvent(200, {}, Group::Others, {}, Delivery::Unreliable);
  Pass(1);
  for (auto [view, actor] : {std::pair(57, 2), {58, 2}, {57, 3}}) ann->OnOwnershipRequest(view, actor);
  EXPECT_EQ(views.told, (Texts{"200 2", "57 to 2"}));
}

}  // namespace
