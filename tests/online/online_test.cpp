#include "online_test.h"

#include "data/game_item_manager.h"
#include "game/location/markers.h"
#include "game/location/object_makers.h"

namespace online_test {

void Stranger::Enter() const {
  player.Do([] { App::server().relay().JoinRoom(std::string(kRoom)); });
}

void Stranger::Leave() const {
  player.Do([] { App::server().relay().LeaveRoom(); });
}

int Stranger::ActorID() const {
  return player.Do([] { return App::server().relay().room() ? App::server().relay().player().actorID : 0; });
}

void Stranger::Say(CoopEvents code, const rt::Value& value) const {
  ByteStreamBuffer array(NetServer::kMaxEventSize);
  array.WriteByte(std::uint8_t(code));
  array.WriteObject(value);
  player.Do([&] { App::server().relay().RaiseEvent(1, array.data(), rt::net::Group::MasterClient); });
}

std::vector<CoopEvents> Stranger::Heard() const {
  std::vector<CoopEvents> codes;
  player.Do([&] {
    while (auto e = App::server().PopEvent()) codes.push_back(e->eventCode);
  });
  return codes;
}

OnlineTest::OnlineTest() {
  AddFile("Effects/Hero/still.object.json", R"({"rpg.gameobject.NetObject": {}})");
}

std::string OnlineTest::Yard(std::string_view script) {
  return Place(R"("rows": ["#############",
                           "#.c..l..s...#",
                           "#...........#",
                           "#...........#",
                           "#....@...b..#",
                           "#...........#",
                           "#...........#",
                           "#...........#",
                           "#############"],
                  "legend": {"c": {"id": "chest", "item": "inter_chest"}, "l": {"id": "lever", "item": "inter_lever"},
                             "s": {"id": "npc_smith", "item": "inter_villager"}, "b": {"id": "box", "item": "inter_box"}})",
               script);
}

std::string OnlineTest::Cave() {
  return Place(R"("rows": ["#######", "#.....#", "#..@..#", "#.....#", "#######"])", {}, kCave);
}

std::string OnlineTest::EngineYard() {
  return Place(
      R"("rows": ["###########", "#.........#", "#..@......#", "#.........#", "#.t=......#", "#.........#", "###########"],
      "legend": {"t": {"id": "train", "item": "inter_train", "rpg.gameobject.Train": {"_RailsCurve": "*/line"}},
                 "=": {"name": "line", "position": [-2, 0, 0], "SplineCursor": {},
                       "Spline": {"_Points": [{"position": [0, 0, 0]}, {"position": [8, 0, 0]}]}}})");
}

void OnlineTest::UntilPlaying(Player& player) {
  Until("the player to join", [&] { return player.isPlaying(); });
}

Stranger OnlineTest::Come() {
  Player& player = Launch();
  Plug(player.machine());
  player.Do([] { App::server().Connect({NetServer::ConnectionType::Lan}); });
  Wait(0.5f);
  const Stranger stranger{player};
  stranger.Enter();
  Wait(0.5f);
  return stranger;
}

void OnlineTest::MakeLinesBad(std::size_t players) {
  for (std::size_t i = 0; i < players; ++i) line(int(i)) = {.delay = 0.075, .jitter = 0.02, .loss = 0.025};
}

void OnlineTest::EnterLobby(Player& player) {
  player.Press("_ButtonCoop");
  player.Press("Service/Lan");
  player.Until("the list of rooms", [&] { return player.Sees("_ButtonCreateCoopGame"); });
}

void OnlineTest::Type(Player& player, std::string_view path, std::string_view text) {
  player.Wait(0.3f);
  EXPECT_TRUE(player.Do([&] { return player.machine().ui().Type(path, text); }));
}

void OnlineTest::ExpectAllAlike(const Party& party) {
  Wait(1.5f);
  for (Player* player : party) {
    SCOPED_TRACE(fmt::format("player {}", CoopIDOf(*player)));
    EXPECT_EQ(player->Do(&SharedState), SharedState());
    for (Player* other : party)
      EXPECT_LT(rt::Distance(ShownAt(*player, other->heroID()), ShownAt(*other, other->heroID())), 0.05f);
  }
}

rt::net::View* OnlineTest::ViewOf(std::string_view loid) {
  return Object(loid) ? Object(loid)->Get<rt::net::View>() : nullptr;
}

rt::Vec3 OnlineTest::ShownAt(Player& viewer, const std::string& loid) {
  GameItemObject* object = viewer.Do([&] { return Object(loid); });
  if (!object) viewer.GiveUp("a sight of " + loid);
  return object->transform().position();
}

std::string OnlineTest::Add(std::string_view itemID, rt::Vec3 place) {
  auto item = gameitem::GameItemManager::CreateGameItem(itemID);
  return App::game()->AddToLocation(item, game::Position(place), game::Rotation::ZERO)->loid();
}

void OnlineTest::Give(Player& player, std::string_view itemID, int amount, int slot) {
  player.Do([&] {
    auto item = gameitem::GameItemManager::CreateGameItem(itemID);
    EXPECT_TRUE(player.hero().PutToBackpack(gameitem::Hero::BackpackType::Backpack, item, amount, slot));
  });
}

int OnlineTest::Drops() {
  return int(std::ranges::count_if(App::game()->location()->GetAllLocationObjects(), [](const auto* object) {
    return object->template behaviorAs<location::Drop>() != nullptr;
  }));
}

std::string OnlineTest::NewDropOf(Player& player) {
  return location::NewLoidMadeBy(player.heroID());
}

int OnlineTest::ActorOf(Player& player) {
  return player.Do([] { return App::coop()->player().playerID; });
}

int OnlineTest::CoopIDOf(Player& player) {
  return player.Do([] { return App::coop()->player().coopID; });
}

}  // namespace online_test
