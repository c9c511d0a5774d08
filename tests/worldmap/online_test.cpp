#include "map_test.h"
#include "net/coop.h"
#include "net/net_server.h"
#include "runtime/core/clock.h"
#include "runtime/ui/controls/button.h"

using kit::Hands;
using kit::Player;

TEST_F(MapTest, GuestSeesHostTravelAndEntersSameLocation) {
  Yard(kWoods), Yard(kWolves);
  auto players = PlayOnline(kWoods, 2, Hands::Gamepad);
  Player &master = *players[0], &guest = *players[1];
  Chances(1, 1);
  OpenMap({kCamp, kWoods, kGate});
  ASSERT_TRUE(guest.onMap());
  EXPECT_LT(Distance(guest.Do(figure), At(kWoods)), 1);
  EXPECT_TRUE(guest.Sees("Player2") && !guest.Sees("Player3"));

  guest.Tap(rpg::ControlType::Submit);
  guest.Do([] { Marker(kGate)._Button->Click(); });
  Wait(1);
  EXPECT_TRUE(guest.onMap() && StandsAt(At(kWoods)) && !guest.Do([] { return map().isTravelling(); }));

  RoadPoint("Ruts")._PointType = rpg::MapRoadPoint::PointType::Treasure;
  EXPECT_FALSE(master.TravelUntilStopped(kGate));
  Wait(2);
  EXPECT_LT(Distance(guest.Do(figure), kRuts), 1);
  EXPECT_EQ(guest.Read("Find/_Button"), "Lost Cart");
  guest.machine().Picture("guest");

  RoadPoint("Thicket")._Force = true;
  RoadPoint("Thicket")._Scenes = {kWolves};
  EXPECT_FALSE(master.TravelUntilStopped(kCamp));
  Wait(1);
  EXPECT_TRUE(guest.Sees("_EncounterUI"));
  EXPECT_TRUE(guest.Do([] { return rt::Focus::selected() == Marker(kCamp).mapObject(); }));
  Until("both players in the encounter", [&] { return master.isPlaying() && guest.isPlaying(); });
  EXPECT_EQ(guest.locationID(), kWolves);

  OpenMap();
  Wait(1);
  EXPECT_LT(Distance(guest.Do(figure), kThicket), 1);
  EXPECT_EQ(guest.Read("Find/_Button"), "Lost Cart") << "the treasure still waits";
}

TEST_F(MapTest, GuestCanJoinOnMapAndIsToldWhenHostLeaves) {
  Player& master = *PlayOnline(kPlace, 1)[0];
  OpenMap({kCamp, kWoods});
  master.TravelUntilStopped(kWoods);
  Player& guest = Join();
  Until("the guest on the map", [&] { return guest.onMap(); });
  Wait(1);
  EXPECT_LT(Distance(guest.Do(figure), At(kWoods)), 1);

  App::LoadMainMenu();
  guest.Until("the news", [&] { return guest.Sees("_DisconnectedWindow/Ok"); });
  guest.Press("_DisconnectedWindow/Ok");
  guest.Until("the main menu", [] { return App::state() == App::State::MainMenu; });
}

TEST_F(MapTest, GuestWhoIsLoadingFollowsHostIntoEncounter) {
  Yard(kWolves);
  PlayOnline(kPlace, 1);
  OpenMap({kCamp, kWoods});
  Player& guest = Join();
  Until("the guest to load the map", [&] { return guest.Do([] { return App::state() == App::State::Map; }); });
  ASSERT_EQ(guest.Do([] { return rt::Clock::current().timeScale; }), 0);
  App::coop()->SendMap_LoadEncounter(kWolves);
  App::LoadLevel(kWolves);
  guest.Until(
      "the guest in the encounter", [&] { return guest.isPlaying(); }, 20);
  EXPECT_EQ(guest.locationID(), kWolves);
}

TEST_F(MapTest, HostWithGuestsIsAskedBeforeClosingGame) {
  auto players = PlayOnline(kPlace, 2);
  Player &host = *players[0], &guest = *players[1];
  OpenMap({kCamp, kWoods});
  Wait(1);
  EXPECT_TRUE(guest.Do([] { return The<rpg::ui::HUDMap>().MayClose(); }));
  EXPECT_FALSE(The<rpg::ui::HUDMap>().MayClose());
  Frames(3);
  EXPECT_TRUE(host.Sees("_LeaveWindow/Yes"));
  host.Press("_LeaveWindow/No");
  Wait(1);
  EXPECT_TRUE(host.onMap() && guest.onMap());
}

TEST_F(MapTest, InvalidMapEventsChangeNothing) {
  auto players = PlayOnline(kPlace, 2);
  Player& guest = *players[1];
  OpenMap({kCamp, kWoods});
  Wait(1);
  auto forge = [](rpg::CoopEvents code, rt::Value value) {
    App::server().SendEvent(code, std::move(value), rpg::NetServer::ReceiverGroup::Others);
  };
  guest.Do([&] {
    forge(rpg::CoopEvents::Map_LoadEncounter, kWolves);
    forge(rpg::CoopEvents::Map_SetHeroPos, rt::Vec3{5, 5, 0});
  });
  forge(rpg::CoopEvents::Map_SetHeroPos, "here");
  forge(rpg::CoopEvents::Map_OpenTreasure, 7);
  App::coop()->SendMap_LoadEncounter(kCart);
  App::coop()->SendMap_LoadEncounter("level_road_encounter_missing");
  App::coop()->SendMap_OpenTreasure(kCart, "no_such_marker");
  App::coop()->SendMap_SetFocusedLevel("no_such_marker");
  Wait(1);
  for (Player* player : players) {
    EXPECT_FALSE(player->Sees("_EncounterUI") || player->Sees("Find/_Button"));
    EXPECT_LT(Distance(player->Do(figure), At(kCamp)), 1);
  }
  EXPECT_EQ(TakeErrors().size(), 4) << "one for each that the master got wrong";
}
