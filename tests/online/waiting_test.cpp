// Who comes, who has left, and for whom everybody waits.

#include "app/scene_flow.h"
#include "data/game_item_manager.h"
#include "game/events/fights.h"
#include "game/events/items.h"
#include "game/location/markers.h"
#include "online_test.h"
#include "shell/app_data.h"

namespace online_test {

using game::DamageType;

class Waiting : public OnlineTest {
 protected:
  static constexpr const char* kNews = "_Notification/Banner/Label";
  static constexpr const char* kLine = "PartyLine/_Banner/Label";

  void UntilRead(Player& player, std::string_view path, std::string_view text) {
    SCOPED_TRACE(text);
    Until(
        text, [&] { return player.Read(path).find(text) != std::string::npos; }, 15);
  }
};

TEST_F(Waiting, PlayerAtExitSeesWhoIsMissing) {
  const std::string place = Place(R"("rows": ["#######", "#.....#", "#..@..#", "#..e..#", "#######"],
                                     "legend": {"e": {"id": "exit", "item": "inter_exit", "rotation": [0, 180, 0]}})");
  Party party = PlayOnline(place, 2);
  Player &ann = *party[0], &bob = *party[1];
  Player& cy = *party.emplace_back(&Join());
  UntilRead(ann, kNews, "Cy is coming.");
  UntilPlaying(cy);
  EXPECT_FALSE(ann.Sees(kLine));

  bob.Use("exit");
  bob.Press("_ButtonExit");
  UntilRead(ann, kLine, "Waiting at the exit: Bob");
  UntilRead(cy, kLine, "Waiting at the exit: Bob");
  UntilRead(bob, kLine, "Waiting for Ann, Cy");

  Close(cy.machine());
  UntilRead(ann, kNews, "Cy has left.");
  UntilRead(bob, kLine, "Waiting for Ann");
  EXPECT_EQ(bob.Read(kLine).find("Cy"), std::string::npos);
  Player& dee = *party.emplace_back(&Join());
  UntilPlaying(dee);
  UntilRead(dee, kLine, "Waiting at the exit: Bob");

  Close(dee.machine());
  ann.GoThrough("exit");
  bob.Until("the map", [&] { return bob.onMap(); });
  UntilShown();
  EXPECT_NE(bob.Read("_Help").find("Ann leads the way."), std::string::npos);
  EXPECT_EQ(ann.Read("_Help").find("leads the way."), std::string::npos);
}

// First a guest does nothing, then the host. The party leaves by the exit where the others wait, though the idle player
// has opened another exit's window before.
TEST_F(Waiting, IdlePlayerFollowsPartyAfterOneMinute) {
  const std::string place = Place(R"("rows": ["#######", "#..m..#", "#..@..#", "#..e..#", "#######"],
                                     "legend": {"m": {"id": "to_map", "item": "inter_exit"},
                                                "e": {"id": "exit", "item": "inter_exit", "rotation": [0, 180, 0],
                                                      "location": "level_cave"}})");
  Cave();
  Party party = PlayOnline(place, 3);
  for (Player* idle : {party[1], party[0]}) {
    for (Player* player : party)
      if (player != idle) player->Use("exit"), player->Press("_ButtonExit");
    UntilRead(*idle, kLine, "Whoever does nothing for a minute comes along.");
    Wait(50);
    idle->Use("to_map");
    idle->Press("_ButtonClose");
    idle->Steer({1, 0});
    Wait(70);  // holding a key counts as doing something
    idle->Rest();
    Wait(50);
    for (Player* player : party) EXPECT_EQ(player->locationID(), place);
    for (Player* player : party)
      player->Until("the cave", [&] { return player->isPlaying() && player->locationID() == kCave; });
    if (idle == party[0]) break;
    App::LoadLevel(place);
    for (Player* player : party)
      player->Until("the exit", [&] { return player->isPlaying() && player->locationID() == place; });
    UntilShown();
  }
}

TEST_F(Waiting, FriendNearLostItemSeesNameOfItsOwner) {
  Party party = PlayOnline(Yard(), 3);
  const rt::Vec3 middle = party[0]->position();
  auto lose = [&](Player& owner) {
    owner.WalkTo(middle);
    owner.Do([&] {
      auto* drop = App::game()->DropGameItem(gameitem::GameItemManager::CreateGameItem("weapon_axe"), 1,
                                             game::Position(owner.position() + rt::Vec3{0, 0, -3}),
                                             TQEvents::DropItemParams::DropType::Other);
      drop->meantFor = owner.heroID();
    });
    Wait(2);
    rt::Vec3 place;
    for (const auto* object : App::game()->location()->GetAllLocationObjects())
      if (object->behaviorAs<location::Drop>()) place = ShownAt(*party[0], object->loid());
    return place;
  };
  for (std::size_t owner : {0, 1}) {
    const rt::Vec3 place = lose(*party[owner]);
    const std::string notice = fmt::format("This belongs to {}.", owner == 0 ? "Ann" : "Bob");
    for (std::size_t friendOfHis : {1 - owner, std::size_t{2}}) {
      party[friendOfHis]->WalkTo(place);
      UntilRead(*party[friendOfHis], kNews, notice);
      EXPECT_EQ(party[friendOfHis]->Do(&Drops), 1);
      party[friendOfHis]->WalkTo(place + rt::Vec3{3, 0, 0});
    }
    party[owner]->WalkTo(place);
    Until("the owner to pick up his axe", [] { return Drops() == 0; });
  }

  const rt::Vec3 place = lose(*party[1]);
  Close(party[1]->machine());
  party[2]->WalkTo(place);
  UntilRead(*party[2], kNews, "This belongs to a hero who has left");
  EXPECT_EQ(party[2]->Do(&Drops), 1);
  party[0]->WalkTo(place);
  Until("the host to keep the item for its owner", [] { return Drops() == 0; });
}

TEST_F(Waiting, GuestWaitingForStuckHostCanLeave) {
  Cave();
  Party party = PlayOnline(Yard(), 2);
  Player& bob = *party[1];
  auto holdHost = [] {
    using Params = App::LoadCleanUpSceneParams;
    if (auto* loading = App::data().stateMachine.GetCurrentStateParam<Params>(App::State::LoadCleanUpScene))
      loading->param.startLoadingTime = vald::GameTime::realTime() + 1;
  };
  for (std::string_view place : {game::GameLevels::mapLocationID, kCave}) {
    afterFrame = holdHost;
    App::LoadLevel(std::string(place), {}, place == kCave ? App::State::Game : App::State::Map);
    const double start = vald::GameTime::realTime();
    UntilRead(bob, "Loading/Word", "Waiting for Ann");
    bob.machine().Picture("waits");
    bob.Until(
        "the location to load", [] { return !App::isLoadingShown(); }, 90);
    EXPECT_NEAR(vald::GameTime::realTime() - start, App::SceneParams::MAX_WAIT_FOR_MASTER, 5);
    if (place == kCave) break;
    afterFrame = {};
    UntilShown();
  }
  UntilRead(bob, kLine, "Waiting for Ann");
  bob.Tap(ControlType::Pause);
  bob.Press("_PauseWindow/Exit");
  bob.Until("the main menu", &App::isInMainMenu);
}

TEST_F(Waiting, DisconnectedPlayerStopsRepairingTrain) {
  Party party = PlayOnline(EngineYard(), 2);
  Player& bob = *party[1];
  auto health = [] { return App::game()->location()->GetBehavior<location::ITarget>("train")->health(); };
  TQEvents::SendA2A_Hit("wolf", {.target = "train", .damageType = DamageType::Hit, .damage = 1000});
  Wait(1);
  const float broken = health();
  bob.Approach("train");
  bob.Tap(ControlType::Action);
  Until(
      "the train to be repaired", [&] { return health() > broken; }, 5);
  line(1).cut = true;
  Until(
      "the disconnected player to be dropped", [&] { return App::coop()->playerCount() == 1; }, 15);
  Frames(5);
  const float left = health();
  Wait(2);
  EXPECT_EQ(health(), left);
}

}  // namespace online_test
