// Whose line breaks, or whose game crashes, comes back to the same hero; and nobody else does.

#include "data/game_item_manager.h"
#include "foundation/file_utils.h"
#include "foundation/record_json.h"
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
    bob.Do([&] { CoopPass{"elsewhere", hero, "secret"}.Keep(); });  // he has looked in at another friend's
    Rejoin(bob);
    Until(
        "its return", [&] { return bob.playing(); }, 8);
    EXPECT_EQ(bob.heroID(), hero);
    EXPECT_EQ(std::pair(CoopIDOf(bob), bob.Has("item_apple")), std::pair(1, 3));
    EXPECT_LT(rt::Distance(bob.position(), place), 1);
    ExpectAllAlike(party);
  }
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
  Until("his leaving", [] { return App::coop()->playerCount() == 1; });
  for (std::string_view place : {kCave, std::string_view(yard)}) {
    App::LoadLevel(std::string(place));
    Until("arrival", [&] { return ann.playing() && ann.locationID() == place; });
    UntilShown();
  }
  Rejoin(bob);
  UntilPlaying(bob);
  EXPECT_LT(rt::Distance(bob.position(), ann.position()), 3);
}

// The cave has no ground at the place where he stood in the yard.
TEST_F(Reconnecting, PlacesHeroBesideHostIfHeLeftWhileLoading) {
  Cave();
  Party party = PlayOnline(Yard(), 2);
  Player &ann = *party[0], &bob = *party[1];
  bob.Do(&App::SaveCoop);
  bob.WalkTo("box", 2);
  App::LoadLevel(std::string(kCave));
  Until("the cave", [] { return App::game()->onLocation(); });
  Wait(0.5f);
  bob.Do(&App::LoadMainMenu);
  UntilShown();
  Rejoin(bob);
  UntilPlaying(bob);
  EXPECT_LT(rt::Distance(bob.position(), ann.position()), 3);
}

// The drop and the news that he has left reach the host in the same frame.
TEST_F(Reconnecting, ForWhatHeHasLaidDownLast) {
  Party party = PlayOnline(Yard(), 2);
  Player& bob = *party[1];
  Give(bob, "weapon_axe", 1);
  const int before = Drops();
  line(1).delay = 1.5;
  bob.Do([&] {
    for (int slot = 0; slot < bob.hero().backpack().slotCount(); ++slot)
      if (!bob.hero().backpack().GetSlot(slot)->empty())
        TQEvents::SendS2S_DropFromBackpack(bob.heroID(),
                                           {.type = gameitem::Hero::BackpackType::Backpack, .slot = slot});
  });
  Frames(12);
  line(1).delay = 0;
  bob.Do(&App::LoadMainMenu);
  Wait(3);
  EXPECT_GT(Drops(), before);
}

TEST_F(Reconnecting, NeedsPassFromHost) {
  Party party = PlayOnline(Yard(), 2);
  const std::string hero = party[1]->heroID(),
                    record = vald::ToJSON(party[1]->Do([&] { return App::game()->firstHero(); }));
  Player& thief = Launch();
  for (std::string secret : {"", "00000000000000000000000000000000"}) {
    thief.Do([&] {
      App::SaveHero(vald::FromJSON<gameitem::Hero>(record).get(), App::CreateSaveProvider(0).get(), false);
      CoopPass{"room", hero, secret}.Keep();
    });
    Rejoin(thief);
    UntilPlaying(thief);
    EXPECT_NE(thief.heroID(), hero);
    EXPECT_EQ(party[1]->heroID(), hero);
    thief.Do(&App::LoadMainMenu);
    Until("its leaving", [] { return App::coop()->playerCount() == 2; });
  }
  EXPECT_EQ(TakeErrors().size(), 1u);  // the wrong pass
  ExpectAllAlike(party);
}

}  // namespace online_test
