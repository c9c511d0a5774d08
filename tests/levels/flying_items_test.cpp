#include "data/game_item_manager.h"
#include "game/events/fights.h"
#include "game/events/items.h"
#include "game/location/markers.h"
#include "level_kit.h"
#include "world/drops/drop_object.h"
#include "world/effects/loosed_item.h"

namespace level_test {

using gameobject::DropObject;
using DropType = game::Game::DropType;

class DropTest : public LevelTest {
 protected:
  struct Flight {
    float start = -1, end = -1, top = 0;  // seconds from the drop; the greatest height
    Vec3 down;
  };

  // Gives its loid.
  static std::string Drop(Vec3 at, DropType type, int index = 0, Vec3 direction = {}, Vec3 down = {},
                          std::string_view itemID = "item_apple") {
    App::game()->DropGameItem(gameitem::GameItemManager::CreateGameItem(itemID), 1, game::Position(at), type, true,
                              index, {}, game::Position(down), game::Position(direction));
    return location().GetAllLocationObjects().back()->loid();
  }

  Flight Watch(const std::string& loid) {
    Flight flight;
    for (float time = 0; flight.end < 0 && time < 5; time += kFrame) {
      Frames();
      auto& drop = *rt::Ref(GameItemObject::GetByLOID<DropObject>(loid));
      if (!drop.object().activeSelf()) continue;
      if (flight.start < 0) flight.start = time;
      flight.down = drop.transform().position();
      flight.top = std::max(flight.top, flight.down.y);
      if (drop.pickable()) flight.end = time;
    }
    return flight;
  }

  Player& PlayInTheOpen() { return Play(Meadow({",,,,,,,", ",,,,,,,", ",,@,,,,", ",,,,,,,", ",,,,,,,"})); }
};

TEST_F(DropTest, EachDropTypeHasItsDelayAndFlight) {
  const Vec3 from = PlayInTheOpen().position() + Vec3{2, 0, 0};
  const struct {
    DropType type;
    int index;
    float delay, reach;
  } cases[] = {{DropType::Other, 0, 0, 1},
               {DropType::Other, 4, 0.4f, 1},
               {DropType::HeroDrop, 0, 0, 1.5f},
               {DropType::Chest, 2, 0.7f, 1.7f}};
  for (auto [type, index, delay, reach] : cases) {
    SCOPED_TRACE(delay + reach);
    const std::string loid = Drop(from, type, index, {0, 0, 1});
    const Flight flight = Watch(loid);
    EXPECT_NEAR(flight.start, delay + 2 * kFrame, 1.1f * kFrame);
    EXPECT_NEAR(flight.end - flight.start, 0.8f, 2.1f * kFrame);
    EXPECT_NEAR(flight.top, 2, 0.05f);
    const Vec3 way = flight.down - from;
    EXPECT_TRUE(way.Length() > reach - 0.15f && way.Length() < 1.5f * reach + 0.15f) << way.Length();
    EXPECT_GT(way.Normalized().z, 0.9f);
    EXPECT_LT(rt::Distance(location().GetObject(loid)->transform().position.asVector(), flight.down), 0.01f);
  }
}

TEST_F(DropTest, ItemLandsWhereHeroCanReachIt) {
  Player& player = Play(Meadow({",,,,,", ",,@,,", "#####", ",,,,,"}));
  const Vec3 hero = player.position();
  for (int round = 0; round < 4; ++round) {
    Flight atTheHero = Watch(Drop(hero + Vec3{1.2f, 0, 0}, DropType::Other, 0, {-1, 0, 0}));
    EXPECT_GT(atTheHero.end, 0);
    Flight atTheWall = Watch(Drop(hero + Vec3{-2, 0, -0.4f}, DropType::Chest, 0, {0, 0, -1}));
    EXPECT_GT(atTheWall.down.z, hero.z - 1);
  }
  EXPECT_EQ(player.Has("item_apple"), 0);

  const Vec3 nowhere{100, 0, 100}, given = hero + Vec3{3, 0, 1};
  EXPECT_LT(rt::Distance(Watch(Drop(nowhere, DropType::Other)).down, nowhere), 0.15f);
  EXPECT_EQ(Watch(Drop(hero + rt::kUp * 3, DropType::Other, 0, {}, given)).down, given);
}

TEST_F(DropTest, HeroTakesAllLootOfOneFoeWithOneStep) {
  constexpr int kPieces = 8, kFights = 6;
  Player& player = PlayInTheOpen();
  const Vec3 start = player.position();
  for (int fight = 1; fight <= kFights; ++fight) {
    player.WalkTo(start);
    const Vec3 toFoe = {fight % 2 ? 1.3f : -1.3f, 0, 0};
    for (int piece = 0; piece < kPieces; ++piece) Drop(start + toFoe, DropType::Other, piece);
    Wait(2.5f);
    EXPECT_EQ(player.Has("item_apple"), kPieces * (fight - 1)) << "he has to see it first";
    player.WalkTo(start + toFoe * 1.3f);
    EXPECT_EQ(player.Has("item_apple"), kPieces * fight);
  }
}

TEST_F(DropTest, PickingUpNearbyLootLeavesAnotherPlayersItem) {
  auto players = PlayOnline(Meadow({",,,,,,,,,", ",,,,,,,,,", "@,,,,,,,,", ",,,,,,,,,", ",,,,,,,,,"}), 2);
  const Vec3 foe = players[0]->position() + Vec3{7, 0, 0};
  for (std::size_t index : {0, 1}) {
    SCOPED_TRACE(index);
    Player &hero = *players[index], &owner = *players[1 - index];
    owner.WalkTo(foe + Vec3{5, 0, 0});
    const std::string club = owner.Do([&] {
      const std::string loid = Drop(foe, DropType::Other, 0, {}, foe, "weapon_club");
      location().GetBehavior<location::Drop>(loid)->meantFor = owner.heroID();
      return loid;
    });
    for (int piece = 0; piece < 4; ++piece) Drop(foe, DropType::Other, piece);
    Wait(2);
    hero.WalkTo(foe);
    Wait(0.5f);
    EXPECT_EQ(hero.Has("item_apple"), 4);
    EXPECT_TRUE(hero.Alive(club) && owner.Alive(club));
    owner.PickUp(club);
    EXPECT_EQ(owner.Has("weapon_club"), 1);
  }
}

TEST_F(DropTest, QuestItemFliesToHero) {
  Player& player = PlayInTheOpen();
  const char* hammer = "item_quest_smithhammer";
  const std::string loid = Drop(player.position() + Vec3{6, 0, 0}, DropType::Other, 0, {1, 0, 0}, {}, hammer);
  Frames();
  player.Until(
      "the hammer", [&] { return player.Has(hammer) == 1; }, 2);
}

TEST_F(DropTest, DropsFreezeWhilePaused) {
  const Vec3 from = PlayInTheOpen().position() + Vec3{3, 0, 0};
  const std::string kept = Drop(from, DropType::Other), early = Drop(from, DropType::Other);
  const std::string late = Drop(from, DropType::Other);
  Frames();
  App::game()->RemoveFromLocation(early);
  Frames(8);
  App::game()->RemoveFromLocation(late);
  gameplay().Pause(true);
  const Vec3 inTheAir = ObjectOf(kept).transform().position();
  Frames(30);
  EXPECT_TRUE(inTheAir.y > 1 && ObjectOf(kept).transform().position() == inTheAir);
  gameplay().Pause(false);
  EXPECT_GT(Watch(kept).end, 0);
}

TEST_F(DropTest, DropInFlightWhenPartyLeftCanBePickedUpLater) {
  Player& player = PlayInTheOpen();
  const std::string waiting = Drop(player.position() + Vec3{3, 0, 0}, DropType::Chest, 5);
  const std::string flying = Drop(player.position() + Vec3{3, 0, 2}, DropType::Other);
  Frames(10);
  LeaveAndReturn();
  for (const std::string& loid : {waiting, flying}) player.PickUp(loid);
  EXPECT_EQ(player.Has("item_apple"), 2);
}

TEST_F(DropTest, AllPeersSeeDropLandInSamePlace) {
  auto players = PlayOnline(Meadow({",,,,,,", "@,,,,,", ",,,,,,"}), 2);
  for (Player* dropper : players) {
    const std::string loid = dropper->Do([] { return Drop({9, 0, 5}, DropType::Other); });
    Wait(2);
    auto where = [&] { return ObjectOf(loid).transform().position(); };
    EXPECT_GT(rt::Distance(where(), {9, 0, 5}), 0.8f);
    EXPECT_LT(rt::Distance(players[1]->Do(where), where()), 0.02f);
  }
}

TEST_F(DropTest, GuestFindsKeyInChestFarFromDeadHost) {
  auto players = PlayOnline(Meadow({",,,,,,,,,,,,,,,", "@,,,,,,,,,,,k,,", ",,,,,,,,,,,,,,,"},
                                   R"("k": {"id": "k", "item": "inter_chest", "drop": "drop_archive_key"})"),
                            2);
  Player &host = *players[0], &guest = *players[1];
  guest.WalkTo("k", 2);
  TQEvents::SendA2A_Die(host.heroID(), game::DamageType::Hit);  // he gets up again soon
  guest.Use("k");
  guest.Until(
      "the key", [&] { return guest.Has("item_quest_archive_key"); }, 3);
  EXPECT_FALSE(host.hero().alive());
}

TEST_F(DropTest, LostItemsFloatAway) {
  Player& player = PlayInTheOpen();
  TQEvents::SendA2A_ItemLoosed(player.heroID(), {.itemID = "item_apple", .amount = 2});
  TQEvents::SendA2A_ItemLoosed(player.heroID(), {.itemID = "item_wood", .amount = 1, .sequenceIndex = 3});
  TQEvents::SendA2A_ItemLoosed("a stranger", {.itemID = "item_wood", .amount = 1});
  auto shown = [] { return world().All<gameobject::LoosedItem>(); };
  Frames(7);
  ASSERT_EQ(shown().size(), 1u);
  EXPECT_NEAR(shown()[0]->transform().position().y, 1.62f, 0.1f);
  Frames(6);
  EXPECT_EQ(shown().size(), 2u);
  Frames(15);
  EXPECT_TRUE(world().All<gameobject::LoosedItem>(true).empty());
}

}  // namespace level_test
