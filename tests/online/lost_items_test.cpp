// A hero who dies on a road drops some of his items. When the party leaves the road, it can't return there. So the game
// gives him back the items that nobody has picked up.

#include "online_test.h"

namespace online_test {

class LostItems : public OnlineTest {
 protected:
  static constexpr std::string_view kRoad = "level_road_trial";
  static constexpr int kFound = 3;

  Party PlayOnRoad(int players) {
    Cave();
    return PlayOnline(Place(R"("rows": ["#######", "#.....#", "#..@..#", "#.....#", "#######"])", {}, kRoad), players);
  }
  void Fall(Player& player) {
    Give(player, "item_apple", kFound);
    player.Do([&] {
      TQEvents::SendA2A_Hit("", {.target = player.heroID(), .damageType = game::DamageType::Poison, .damage = 1e5f});
    });
    Until("the items to lie there", [&] { return Drops() > 0; });
  }
  void Travel(std::string_view place = kCave) {
    if (place == game::GameLevels::mapLocationID) App::LoadMap();
    else App::LoadLevel(std::string(place));
    Wait(0.5f);
    UntilShown();
  }
  static int Owned(Player& player) {
    return player.Do([&] {
      int count = 0;
      for (auto type : {gameitem::Hero::BackpackType::Backpack, gameitem::Hero::BackpackType::CampChest})
        count += player.hero().GetBackpack(type)->GetAmount("item_apple");
      return count;
    });
  }
};

TEST_F(LostItems, ReturnToTheirOwnersWhenPartyLeavesRoad) {
  Party party = PlayOnRoad(3);
  MakeLinesBad(party.size());
  for (int fallen : {0, 1, 1}) Fall(*party[fallen]), Wait(2);
  Travel();
  Wait(1);
  EXPECT_EQ(Owned(*party[0]), kFound);
  EXPECT_EQ(Owned(*party[1]), 2 * kFound);
  EXPECT_EQ(Owned(*party[2]), 0);
}

TEST_F(LostItems, ReturnToTheirOwnerThoughHostQuitsAndContinues) {
  Party party = PlayOnRoad(2);
  Fall(*party[1]);
  Wait(2);
  App::SaveGame();
  for (Player* player : party) player->Do(&App::LoadMainMenu);
  UntilShown();
  for (Player* player : party) Rejoin(*player), UntilPlaying(*player);
  ASSERT_EQ(party[0]->locationID(), kRoad);
  Travel();
  Wait(1);
  EXPECT_EQ(Owned(*party[0]), 0);
  EXPECT_EQ(Owned(*party[1]), kFound);
}

// In each case, the guest dies and drops items. Then he or the party leaves in another way.
TEST_F(LostItems, AreNeitherLostNorDoubledWhoeverLeaves) {
  enum class Owner { Host, Guest };
  struct Case {
    const char* name;
    Owner owner;
    std::function<void(Player& ann, Player& bob)> happens;
  };
  int lineOfBob = 1;
  auto quit = [&](Player& bob) {
    bob.Do(&App::LoadMainMenu);
    Until("the guest to leave", [] { return App::coop()->playerCount() == 1; });
    UntilShown();
  };
  auto rejoin = [&](Player& bob) {
    Rejoin(bob);
    ++lineOfBob;
    UntilPlaying(bob);
  };
  const Case cases[] = {
      {"he quits before", Owner::Host, [&](Player&, Player& bob) { quit(bob), Travel(), rejoin(bob); }},
      {"he comes back in time", Owner::Guest, [&](Player&, Player& bob) { quit(bob), rejoin(bob), Travel(); }},
      {"he quits while he loads", Owner::Guest,
       [&](Player&, Player& bob) {
         App::LoadLevel(std::string(kCave));
         Wait(0.5f);
         quit(bob), rejoin(bob);
       }},
      {"the party goes on", Owner::Guest,
       [&](Player&, Player&) {
         Travel(game::GameLevels::mapLocationID);
         Travel();
       }},
      {"his connection breaks before", Owner::Host,
       [&](Player&, Player& bob) {
         line(lineOfBob).cut = true;
         Wait(1);
         Travel();
         Until("the guest to be missed", [] { return App::coop()->playerCount() == 1; });
         UntilShown();
         bob.Do(&App::LoadMainMenu);
         UntilShown();
         rejoin(bob);
       }},
  };
  Party party = PlayOnRoad(2);
  Player &ann = *party[0], &bob = *party[1];
  int anns = 0, bobs = 0;
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    Travel(kRoad);
    Fall(bob);
    Wait(2);
    c.happens(ann, bob);
    Wait(1);
    (c.owner == Owner::Host ? anns : bobs) += kFound;
    EXPECT_EQ(Owned(ann), anns);
    EXPECT_EQ(Owned(bob), bobs);
  }
}

}  // namespace online_test
