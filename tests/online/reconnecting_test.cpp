// Whose line breaks, or whose game crashes, comes back to the same hero; and nobody else does.

#include "data/game_item_manager.h"
#include "foundation/file_utils.h"
#include "foundation/record_json.h"
#include "game/location/interactable.h"
#include "net/coop_pass.h"
#include "online_test.h"
#include "shell/saves/saves.h"

namespace online_test {

class Reconnecting : public OnlineTest {
 protected:
  // As when its process is killed: the relay hears nothing of it.
  void Kill(Player& player, int lineOf) {
    line(lineOf).cut = true;
    Restart(player.machine());
  }
};

TEST_F(Reconnecting, ReturnsHeroToHisOldPlaceEveryTime) {
  Party party = PlayOnline(Yard(), 3);
  Player& bob = *party[1];
  bob.WalkTo("box", 2);
  Give(bob, "item_apple", 3);
  bob.Do(&App::SaveCoop);
  const std::string hero = bob.heroID();
  const rt::Vec3 place = bob.position();
  for (int lineOfBob = 1; lineOfBob < 6; lineOfBob = lineOfBob == 1 ? 3 : lineOfBob + 1) {
    SCOPED_TRACE(lineOfBob);
    Kill(bob, lineOfBob);
    bob.Do([&] { CoopPass{"elsewhere", hero, "secret"}.Save(); });  // he has looked in at another friend's
    Rejoin(bob);
    Until(
        "the player to return", [&] { return bob.isPlaying(); }, 8);
    EXPECT_EQ(bob.heroID(), hero);
    EXPECT_EQ(std::pair(CoopIDOf(bob), bob.Has("item_apple")), std::pair(1, 3));
    EXPECT_LT(rt::Distance(bob.position(), place), 1);
    ExpectAllAlike(party);
  }
}

TEST_F(Reconnecting, StoresRecentRejoinPassesByGameAndHero) {
  Launch().Do([] {
    vald::engine::FileUtils::WriteFile(vald::engine::FileUtils::MakeDataFolderPath("way_back"), R"({"room": "dama)");
    auto room = [](int number) { return std::string(1000, 'r') + std::to_string(number); };
    CoopPass{room(0), "hero", "of 0"}.Save();
    EXPECT_EQ(CoopPass::Find(room(0), "hero"), "of 0");
    for (int i = 1; i < 30; ++i) CoopPass{room(i), "hero", fmt::format("of {}", i)}.Save();
    CoopPass{room(29), "another hero", "another"}.Save();
    EXPECT_EQ(CoopPass::Find(room(29), "hero"), "of 29");
    EXPECT_EQ(CoopPass::Find(room(29), "another hero"), "another");
    EXPECT_EQ(CoopPass::Find(room(20), "hero"), "of 20");
    EXPECT_EQ(CoopPass::Find(room(0), "hero"), "") << "the file doesn't grow for ever";
  });
  EXPECT_EQ(TakeErrors().size(), 1u);  // the damaged line
}

TEST_F(Reconnecting, WorksWhileOthersTravel) {
  Cave();
  Party party = PlayOnline(Yard(), 3);
  Player& cy = *party[2];
  cy.Do(&App::SaveCoop);
  line(2).cut = true;
  Wait(1);
  App::LoadLevel(std::string(kCave));
  Wait(1.6f);
  Restart(cy.machine());
  Rejoin(cy);
  UntilPlaying(cy);
  UntilShown();
  cy.Run({1, 0}, 0.6f);
  ExpectAllAlike(party);

  App::LoadLevel(std::string(kPlace));
  Wait(1.6f);
  cy.Do(&App::LoadMainMenu);
  UntilShown();
  Rejoin(cy);
  UntilPlaying(cy);
  cy.Run({1, 0}, 0.6f);
  ExpectAllAlike(party);
}

// A generated dungeon is another one on the next visit, and may have no ground at his old place.
TEST_F(Reconnecting, PlacesHeroBesideHostIfPartyMovedOn) {
  Cave();
  const std::string yard = Yard();
  Party party = PlayOnline(yard, 2);
  Player &ann = *party[0], &bob = *party[1];
  bob.Do(&App::SaveCoop);
  bob.WalkTo("chest", 2);
  EXPECT_GT(rt::Distance(bob.position(), ann.position()), 5) << "or the rest proves nothing";
  bob.Do(&App::LoadMainMenu);
  Until("the guest to leave", [] { return App::coop()->playerCount() == 1; });
  for (std::string_view place : {kCave, std::string_view(yard)}) {
    App::LoadLevel(std::string(place));
    Until("the host to arrive", [&] { return ann.isPlaying() && ann.locationID() == place; });
    UntilShown();
  }
  Rejoin(bob);
  UntilPlaying(bob);
  EXPECT_LT(rt::Distance(bob.position(), ann.position()), 3);
}

// The cave has no ground at the place where he stood in the yard.
TEST_F(Reconnecting, PlacesGuestBesideHostIfGuestLeftWhileLoading) {
  Cave();
  Party party = PlayOnline(Yard(), 2);
  Player &ann = *party[0], &bob = *party[1];
  bob.Do(&App::SaveCoop);
  bob.WalkTo("box", 2);
  App::LoadLevel(std::string(kCave));
  Until("the host to load the cave", [] { return App::game()->onLocation(); });
  Wait(0.5f);
  bob.Do(&App::LoadMainMenu);
  UntilShown();
  Rejoin(bob);
  UntilPlaying(bob);
  EXPECT_LT(rt::Distance(bob.position(), ann.position()), 3);
}

// They reach the host in the same frame as the news that he has left.
TEST_F(Reconnecting, HostAppliesLastHitAndLeverOfLeavingGuest) {
  Party party = PlayOnline(Yard(), 2);
  Player &ann = *party[0], &bob = *party[1];
  bob.WalkTo("lever", 1.5f);
  const std::string wolf = Add("enemy_wolf", bob.position() + rt::Vec3{1, 0, -1});
  App::game()->DropGameItem(gameitem::GameItemManager::CreateGameItem("item_apple"), 1,
                            game::Position(bob.position() + rt::Vec3{-2, 0, 0}),
                            TQEvents::DropItemParams::DropType::Other);
  const std::string apple = App::game()->location()->GetAllLocationObjects().back()->loid();
  Frames(3);
  line(1).cut = true;
  bob.Do([&] {
    TQEvents::SendA2M_Interact(bob.heroID(), "lever");
    TQEvents::SendA2A_Hit(bob.heroID(), {.target = wolf, .damageType = game::DamageType::Hit, .damage = 1e5f});
    TQEvents::SendA2M_PickItem(bob.heroID(), apple);
  });
  Frames(12);
  bob.Do(&App::LoadMainMenu);
  Wait(1);
  line(1).cut = false;
  Until(
      "the guest to leave", [] { return App::coop()->playerCount() == 1; }, 5);
  EXPECT_TRUE(App::game()->location()->GetBehavior<location::Interactable>("lever")->interacted());
  EXPECT_FALSE(ann.Alive(wolf));
  EXPECT_TRUE(App::game()->location()->Exist(apple)) << "nobody would have it";
}

// The host still has the hero of the player who has left.
TEST_F(Reconnecting, TwoNewPlayersCanJoinRightAfterAnotherHasLeft) {
  Party party = PlayOnline(Yard(), 3);
  party[2]->Do(&App::LoadMainMenu);
  for (Player* player : {&Join(), &Join()}) UntilPlaying(*player);
  EXPECT_EQ(App::coop()->playerCount(), 4);
}

TEST_F(Reconnecting, StrangerWithoutRejoinPassCannotTakeOverHero) {
  Party party = PlayOnline(Yard(), 2);
  const std::string hero = party[1]->heroID(),
                    record = vald::ToJSON(party[1]->Do([&] { return App::game()->firstHero(); }));
  Player& thief = Launch();
  for (std::string secret : {"", "00000000000000000000000000000000"}) {
    thief.Do([&] {
      App::SaveHero(vald::FromJSON<gameitem::Hero>(record).get(), App::CreateSaveProvider(0).get(), false);
      CoopPass{"room", hero, secret}.Save();
    });
    Rejoin(thief);
    UntilPlaying(thief);
    EXPECT_NE(thief.heroID(), hero);
    EXPECT_EQ(party[1]->heroID(), hero);
    thief.Do(&App::LoadMainMenu);
    Until("the thief to leave", [] { return App::coop()->playerCount() == 2; });
  }
  EXPECT_EQ(TakeErrors().size(), 1u);  // the wrong pass
  ExpectAllAlike(party);
}

}  // namespace online_test
