// Carrying, using and spawning.

#include "game/events/fights.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/hero/promised_item.h"
#include "game/location/explosives.h"
#include "game/location/markers.h"
#include "model_kit.h"

namespace model_test {
namespace {

// --- Carrying

TEST_F(CouchTest, ObjectCanBeCarriedByOnlyOneHero) {
  // Of these six requests only ann's for the box has an effect. The tree is refused and leaves her
  // hands free, bob can take neither the box nor its carrier, and neither his drop nor her placing
  // with empty parameters puts the box down.
  TQEvents::SendA2M_TakeToHand("ann", "tree");
  TQEvents::SendA2M_TakeToHand("ann", "box");
  TQEvents::SendA2M_TakeToHand("bob", "box");
  TQEvents::SendA2M_TakeToHand("bob", "ann");
  TQEvents::SendA2M_DropFromHand("bob", "box");
  TQEvents::SendA2M_PlaceFromHand("ann", {});
  EXPECT_EQ(Sent({"M2"}), Lines{"M2A_TakenToHand ann box"});
  EXPECT_EQ(takenToHand, Lines{"ann box"});
  // InHand looks both ways: given a hero it names what he holds, given an object it names the
  // holder. Both entries have to be made and cleared together.
  EXPECT_EQ(game().InHand("ann") + " " + game().InHand("box"), "box ann");
  EXPECT_FALSE(game().CanInteract("ann", "torch") || game().CanInteract("bob", "box"));
  EXPECT_TRUE(game().CanInteract("bob", "torch"));

  game().RemoveFromLocation("box");  // as into a stove, where her second press reached it a moment later
  EXPECT_EQ(Sent({"M2A_Dropped"}), Lines{"M2A_DroppedFromHand ann box"});
  EXPECT_FALSE(game().IsInHand("ann") || game().IsInHand("box"));
}

TEST_F(CouchTest, CarrierIsFreedWhenCarriedHeroLeavesGame) {
  TQEvents::SendA2M_TakeToHand("ann", "bob");
  TQEvents::SendA2M_DropFromHand("bob", "ann");
  EXPECT_EQ(Sent({"M2"}), (Lines{"M2A_TakenToHand ann bob", "M2P_InHand bob ann"}));
  // Removal has to clear her hand as well as his side of the link, or she would go on holding a
  // hero who is no longer in the game.
  game().RemoveHero(game().GetHero("bob"));
  EXPECT_EQ(Sent({"M2A_Dropped", "M2P"}), (Lines{"M2A_DroppedFromHand ann bob", "M2P_Freed bob ann"}));
  EXPECT_FALSE(game().IsInHand("ann"));
}

TEST_F(CoopTest, GuestCanLightOnlyOneBombAtOnce) {
  On(1);
  Give("item_bomb", 3);
  rpg::gameitem::PromisedItem::Offer("bob", "item_bomb", 1);
  // One bomb is offered but asked for twice before the events settle. The second request must not
  // cost another bomb: 3 - 1 leaves 2.
  for (int twice = 0; twice < 2; ++twice) TQEvents::SendA2M_TakeToHandFromBackpack("bob", {kMain, "item_bomb"});
  Settle();
  EXPECT_EQ(Carried("bob"), "bomb*2");
  On(0);
  std::string bomb = game().InHand("bob");
  EXPECT_EQ(takenToHand, Lines{"bob " + bomb});
  OnEach([&] { ASSERT_TRUE(location().Exist(bomb)); });
  EXPECT_EQ(location().GetBehavior<rpg::location::Interactable_Bomb>(bomb)->dropperID, "bob");

  // Both get the same event, yet the wolf has to outlast it. The bomb's end also empties bob's
  // hand, although he dropped nothing.
  for (auto loid : {bomb.c_str(), "wolf"}) TQEvents::SendM2A_Exploded(loid);
  Settle();
  EXPECT_FALSE(game().IsInHand("bob"));
  OnEach([&] { EXPECT_TRUE(!location().Exist(bomb) && location().Exist("wolf")); });
}

TEST_F(CoopTest, TrapIsPlacedOrReturnsToBackpack) {
  auto takeOut = [&](std::string_view heroID) {
    rpg::gameitem::PromisedItem::Offer(heroID, "item_snare", 1);
    TQEvents::SendA2M_TakeToHandFromBackpack(heroID, {kMain, "item_snare"});
    Settle();
  };
  On(1);
  Give("item_snare", 2);
  takeOut("bob");
  TQEvents::SendA2M_DropFromHand("bob", "hp_snare");  // there is no room for it here
  Settle();
  EXPECT_EQ(Carried("bob"), "snare*2");
  takeOut("bob");
  TQEvents::SendA2M_PlaceFromHand("bob", {{5, 0, 0}, Rotation::ZERO});
  On(0);
  EXPECT_EQ(Sent({"M2A_Taken", "M2A_Dropped"}),
            (Lines{"M2A_TakenToHand bob hp_snare", "M2A_DroppedFromHand bob hp_snare", "M2A_TakenToHand bob hp_snare",
                   "M2A_DroppedFromHand bob hp_snare"}));
  EXPECT_EQ(takenToHand, Lines{});
  OnEach([&] {
    // Takes the last object in the list for the newest, so nothing else may be added between the
    // placing and this check.
    auto* placed = location().GetAllLocationObjects().back();
    EXPECT_TRUE(placed->gameItem()->itemID() == "hp_snare" && placed->transform().position.x == 5);
  });

  On(1);
  // Bob's last snare is in his hands while the party travels, and has to be in his backpack
  // afterwards. Ann leaves the game instead; the pointer to her is kept so that her backpack can
  // still be read.
  takeOut("bob");
  EXPECT_EQ(Carried("bob"), "");
  On(0);
  Travel("level_woods");
  Give("item_snare");
  takeOut("ann");
  auto ann = game().firstHero();
  game().RemoveHero(ann);
  EXPECT_EQ(ann->GetItemAmount("item_snare"), 1);
  On(1);
  EXPECT_EQ(Carried("bob"), "snare");
}

TEST_F(CoopTest, GuestsWallsDisappearFiveMinutesAfterHeLeaves) {
  auto build = [&](std::string_view heroID) {
    rpg::gameitem::PromisedItem::Offer(heroID, "item_defense_fence", 1);
    TQEvents::SendA2M_TakeToHandFromBackpack(heroID, {kMain, "item_defense_fence"});
    Settle();
    TQEvents::SendA2M_PlaceFromHand(heroID, {{5, 0, 0}, Rotation::ZERO});
    Settle();
  };
  for (int player : {0, 1}) {
    On(player);
    Give("item_defense_fence");
    build(player == 0 ? "ann" : "bob");
  }
  On(0);
  auto fences = [&] {
    return std::ranges::count_if(location().GetAllLocationObjects(),
                                 [](auto* object) { return object->gameItem()->itemID() == "hp_defense_fence"; });
  };
  auto bob = game().GetHero("bob");
  game().RemoveHero(bob);
  // The five minutes start anew each time he leaves. Away for 290 s, back for 20 and away for 290
  // again, he still has his fence. Another 20 make 310 s in one stretch, more than 300, and it
  // goes.
  Wait(290);
  game().AddHero(bob, false);
  Wait(20);
  game().RemoveHero(bob);
  Wait(290);
  EXPECT_EQ(fences(), 2);
  Wait(20);
  EXPECT_EQ(fences(), 1) << "the host's own";
}

TEST_F(ModelTest, ItemStaysInBackpackWhileHandsAreFull) {
  Give("item_bomb", 1, 0);
  Give("item_snare", 1, 1);
  auto toChest = [&] {
    // Swaps slots of equal number. In the first round the bomb cannot leave, so the torch stays in
    // the chest, while the snare trades places with the potions. In the second, slot 0 is empty
    // and receives the torch, and slot 1 trades back.
    for (int slot : {0, 1}) TQEvents::SendS2S_SwapBackpackSlots("ann", {kMain, slot, kChest, slot});
    Settle();
    return Carried() + " | " + Carried("ann", kChest);
  };
  for (int slot : {0, 0, 1}) hero().UseBackpackItem(kMain, slot);
  EXPECT_EQ(toChest(), "potion_heal*2 | torch snare skin") << "the bomb is on its way into the hands";
  EXPECT_EQ(toChest(), "torch snare | potion_heal*2 skin") << "the snare was refused";
}

TEST_F(ModelTest, HeldTrapGoesToChestOnTravelIfBackpackIsFull) {
  Give("item_snare");
  hero().UseBackpackItem(kMain, 0);
  Settle();
  // With the snare in hand these four fill the backpack, so there is no slot left to return it to,
  // and it lands at the end of the chest.
  for (auto itemID : {"item_apple", "item_bomb", "item_sc", "item_skin"}) Give(itemID);
  Travel("level_woods");
  EXPECT_EQ(Carried() + " | " + Carried("ann", kChest), "apple bomb sc skin | torch potion_heal*2 skin snare");
}

// Whoever falls has no time to put anything down, and a trap may find no free place.
TEST_F(CoopTest, HeroRespawnsWithEmptyHands) {
  auto die = [&](DamageType cause) {
    // He is alive again by the time the events have settled, so the checks see him after his
    // respawn. CanInteract would fail if his hands or the box were still marked as taken.
    TQEvents::SendA2A_Die("bob", cause);
    Settle();
    OnEach([&] { EXPECT_TRUE(hero("bob").alive() && game().CanInteract("bob", "box")); });
  };
  On(1);
  TQEvents::SendA2M_TakeToHand("bob", "box");
  die(DamageType::Fall);

  Give("item_snare");
  rpg::gameitem::PromisedItem::Offer("bob", "item_snare", 1);
  TQEvents::SendA2M_TakeToHandFromBackpack("bob", {kMain, "item_snare"});
  Settle();
  die(DamageType::Hit);
  EXPECT_EQ(Carried("bob"), "snare");
}

// --- Using

TEST_F(CoopTest, ChestCanBeEmptiedOnlyOnce) {
  TQEvents::SendA2M_Interact("ann", "chest");
  Wait(1);
  // Drops the events of ann's opening, so that the list below holds only what bob's late attempt
  // has caused.
  Sent();
  On(1);
  TQEvents::SendA2M_Interact("bob", "chest");  // the news hasn't reached him yet
  Wait(1);
  On(0);
  EXPECT_EQ(Sent({"M2"}), Lines{"M2A_InteractionFailed bob chest"});
  EXPECT_EQ(Ground(), "sc sc");
}

TEST_F(CoopTest, ObjectGivesRewardOnlyForRequiredItem) {
  On(1);
  Give("item_wood", 2);
  rpg::gameitem::PromisedItem::Offer("bob", "item_wood", 1);
  TQEvents::SendA2M_Interact("bob", "altar");
  Wait(1);
  EXPECT_EQ(Carried("bob"), "wood skin");

  TQEvents::SendA2M_Interact("bob", "altar");
  Settle();
  // The work has begun but is not done when the wood leaves the slot, and without it there is no
  // second skin.
  TQEvents::SendS2S_DropFromBackpack("bob", {.type = kMain, .slot = 0});  // while at work
  Wait(1);
  EXPECT_EQ(Carried("bob"), "skin");

  OnEach([&] { game().AddQuestItem("item_quest_ring"); });
  TQEvents::SendA2M_Interact("bob", "door");
  Settle();
  OnEach([&] { EXPECT_FALSE(game().HasQuestItem("item_quest_ring")); });
}

TEST_F(CouchTest, QuestInteractionIsAttributedToTalkingHero) {
  TQEvents::SendM2A_Activate("ann", false);
  TQEvents::SendM2A_Activate("well", false);
  TQEvents::SendA2M_Interact("ann", "torch");
  TQEvents::SendA2M_Interact("bob", "well");
  EXPECT_EQ(Sent({"M2A_OnInteraction"}), Lines{});
  // No hero is named, so the credit goes to ann while nobody talks, and to bob once his dialogue
  // has begun.
  TQEvents::SendM2M_InteractQuest("", "torch");
  TQEvents::SendM2M_StartDialog({.heroID = "bob"});
  TQEvents::SendM2M_InteractQuest("", "torch");
  EXPECT_EQ(Sent({"M2A_Interacted"}), (Lines{"M2A_Interacted torch ann", "M2A_Interacted torch bob"}));
}

// --- Spawning

TEST_F(CoopTest, SpawnedCreatureIsIdenticalOnEveryPeer) {
  for (auto [level, itemID] : {std::pair("level_woods", "enemy_wolf"), {"level_dungeon", "enemy_ghoul"}}) {
    OnEach([&] { Travel(level); });
    // Taken from the current peer only. Its spawnedLOID is then looked up on both, which works
    // only if the copies share one loid.
    auto* den = location().GetBehavior<rpg::location::Spawn>("den");
    den->DoSpawn(1);
    Settle();
    OnEach([&] {
      ASSERT_TRUE(location().Exist(den->spawnedLOID));
      EXPECT_EQ(location().GetObject(den->spawnedLOID)->gameItem()->itemID(), itemID);
      EXPECT_EQ(PlaceOf(den->spawnedLOID).x, 16);
    });
  }
}

TEST_F(CoopTest, SpawnerCannotOverfillLocation) {
  const std::string box = game().AddToLocation(Make("inter_box"), {}, {})->loid();  // the oldest one, which bob carries
  On(1);
  TQEvents::SendA2M_TakeToHand("bob", box);
  On(0);
  Settle();
  // At most 21 of these fifty can leave a box, since the 22 include bob's. His must not be given
  // up for a new one, though it is the oldest.
  for (int i = 0; i < 50; ++i) TQEvents::SendM2M_Spawn("den", {.spawnID = "spawn_box"});
  Settle();
  OnEach([&] {
    EXPECT_EQ(std::ranges::count_if(location().GetAllLocationObjects(),
                                    [](auto* object) { return object->gameItem()->itemID() == "inter_box"; }),
              22);  // also the location's own
    EXPECT_TRUE(location().Exist(box));
  });
}

}  // namespace
}  // namespace model_test
