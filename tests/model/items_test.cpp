/*
 * Tests of how items move through the game model: from drop tables to the ground, into backpacks
 * and the chest, onto the hero, through trade, and between peers. A test fills backpacks directly
 * through Give or PutToBackpack, sends the TQEvents that a player's action would cause, then lets
 * the queues settle and compares short texts of the state from Carried and Ground, or the events
 * from Sent. In the co-op tests On chooses the peer whose game and hero the next lines use, so the
 * same call means something else after it. Prices, slot counts and drops in the expected texts
 * come from the tables that the fixture sets up.
 */
#include <climits>

#include "data/plain_items.h"
#include "foundation/record_json.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/location/object_makers.h"
#include "model_kit.h"

namespace model_test {
namespace {

// --- The ground

TEST_F(ModelTest, LootDropsPieceByPiece) {
  // Sent settles the queues and uses up the events, so each call returns only the drops of its own
  // throw. The text before the brace is cut off because it names the receiver, which is the id of
  // the new drop.
  auto thrown = [&](std::string_view source, std::string dropID) {
    TQEvents::SendM2M_Drop(source, {.dropID = dropID});
    Lines lines = Sent({"S2S_ItemDropped"});
    for (std::string& line : lines) line.erase(0, line.find('{'));
    return lines;
  };
  // Each piece is a drop of its own: two woods and one club from drop_wolf make three events. The
  // first has sequence index 0, which isn't printed.
  EXPECT_EQ(thrown("wolf", "drop_wolf"), (Lines{"{playSound=true dropType=Other sendOther=true}",
                                                "{dropSequenceIndex=1 playSound=true dropType=Other sendOther=true}",
                                                "{dropSequenceIndex=2 playSound=true dropType=Other sendOther=true}"}));
  EXPECT_EQ(thrown("chest", "drop_chest"),
            (Lines{"{dropType=Chest sendOther=true}", "{dropSequenceIndex=1 dropType=Chest sendOther=true}"}));

  // Drops of the earlier throws still lie there. Their text is measured first so that the check
  // below sees only what the hoard adds, which relies on new drops being listed after old ones.
  const std::string before = Ground();
  Lines hoard = thrown("chest", "drop_hoard");
  // The nine characters cover the skin and the first pile of coins. The table lists the coins
  // before the skin, so this order isn't that of the rows, and the space after "sc" shows that the
  // first pile holds a single coin.
  EXPECT_EQ(Ground().substr(before.size(), 9), " skin sc ") << "the best comes first";
  EXPECT_EQ(hoard.back(), "{dropSequenceIndex=14 playSound=true dropType=Chest sendOther=true}") << "1.4 s later";

  // The drop_items table gives item_apple a next_drop of 5. The second throw in the same level
  // therefore yields nothing, while the throw after the journey yields an apple again.
  EXPECT_EQ(thrown("", "drop_rare").size(), 1u);
  EXPECT_EQ(thrown("", "drop_rare").size(), 0u) << "it has just dropped";
  Travel("level_survival_halloween");
  EXPECT_EQ(thrown("", "drop_rare").size(), 1u);
}

TEST_F(CoopTest, DropGoesToHeroWhoPicksItUpFirst) {
  On(1);
  auto club = Give("weapon_club");
  TQEvents::SendS2S_DropFromBackpack("bob", {.type = kMain, .slot = 0});
  Settle();
  std::string loid = DropLoids().at(0);
  On(0);
  // Nothing settles between the two requests, so bob's is sent before his peer can learn that the
  // club is gone. The peer of ann, which is the master, has to choose one winner and answer the
  // other with a failure.
  TQEvents::SendA2M_PickItem("ann", loid);
  On(1);
  TQEvents::SendA2M_PickItem("bob", loid);
  On(0);
  EXPECT_EQ(Sent({"M2"}), (Lines{"M2P_ItemPicked ann {gameItem=weapon_club amount=1}", "M2A_ItemPicked ann " + loid,
                                 "M2A_GameItemDeleted " + loid, "M2P_PickItemFailed bob " + loid}));
  EXPECT_EQ(Carried("ann"), "weapon_club");
  EXPECT_FALSE(hero().HasItem(club->instanceID())) << "its first owner has chosen that id";
  On(1);
  EXPECT_EQ(Carried("bob") + Ground(), "");
}

TEST_F(CoopTest, QuestItemIsCollectedOnceForParty) {
  // Two equal rings are dropped and bob asks for both. The party's list gets one entry, the second
  // ring stays on the ground on both peers, and no backpack receives any.
  for (int i = 0; i < 2; ++i) game().DropGameItem(Make("item_quest_ring"), 1, {}, Game::DropType::Other);
  Settle();
  On(1);
  for (const std::string& loid : DropLoids()) TQEvents::SendA2M_PickItem("bob", loid);
  Settle();
  OnEach([&] {
    EXPECT_EQ(game().questGameItems(), Lines{"item_quest_ring"});
    EXPECT_EQ(Ground(), "quest_ring");
    EXPECT_EQ(Carried("bob"), "");
  });
}

TEST_F(ModelTest, ShieldFoundInTutorialIsEquippedAutomatically) {
  Travel("level_tutorial_v2");
  // The last argument fixes the id of the drop, so the pick below can name it without looking it
  // up.
  game().DropGameItem(Make("shield_lid"), 1, {}, Game::DropType::Other, false, 0, "shield");
  TQEvents::SendA2M_PickItem("ann", "shield");
  Settle();
  EXPECT_TRUE(hero().shield());
  EXPECT_FALSE(hero().betterItem);
}

// --- The backpacks

TEST_F(ModelTest, ItemsDropOnGroundWhenBackpackIsFull) {
  // The second bomb joins the first, so three calls fill two of the four slots and the quick panel
  // shows the bomb once.
  for (auto itemID : {"item_apple", "item_bomb", "item_bomb"})
    EXPECT_TRUE(game().PutToBackpack("ann", Make(itemID), 1));
  EXPECT_EQ(Lines(hero().quickPanel().slots().begin(), hero().quickPanel().slots().end()),
            (Lines{"item_apple", "item_bomb", "", ""}));
  // An amount of zero and a quest item are both refused, and neither is left on the ground: the
  // check of Ground below finds the wood alone.
  EXPECT_FALSE(game().PutToBackpack("ann", Make("item_wood"), 0) ||
               game().PutToBackpack("ann", Make("item_quest_ring"), 1));
  // Coins and skin take the last two of the four slots, so wood, which has no stack to join, finds
  // no room.
  Give("item_sc");
  Give("item_skin");
  EXPECT_FALSE(game().PutToBackpack("ann", Make("item_wood"), 5));
  EXPECT_EQ(Ground(), "wood*5");

  // A full backpack still takes what fits an existing stack: 1 + 2 = 3 coins. The hero leaves the
  // level without settling first, and the coins must still reach him.
  TQEvents::SendM2P_ItemPicked("ann", {.itemID = "item_sc", .amount = 2});
  game().EnterLocation("level_map");
  Settle();
  EXPECT_EQ(Carried(), "apple bomb*2 sc*3 skin");
}

TEST_F(ModelTest, PotionsDrunkAgainstBossReturnAfterDeath) {
  // One fight and its outcome: two potions are recorded as drunk, the hero dies or just leaves,
  // and the result shows the backpack and then the chest. The potions are only recorded, never
  // taken from the backpack, so whatever turns up afterwards was given back.
  auto fall = [&](bool boss, const char* wakeAt, bool dies = true, bool continues = false) {
    auto meet = [&] { location().GetGameItem<rpg::gameitem::Enemy>("wolf")->SetIsBoss(boss); };
    meet();
    for (int sip = 0; sip < 2; ++sip) game().RecordPotionUsedAtBoss("ann", "item_potion_heal");
    // The restart loads the location into a new Game, so the wolf is a new object and is marked
    // again. The record of the potions has to come through the save.
    if (continues) SaveAndRestart(), meet();
    if (dies) hero().SetHealth(0);
    Travel(wakeAt);
    return Carried() + " | " + Carried("ann", kChest);
  };
  // The chest holds a torch, two potions and a skin from the start. Without a boss, or without a
  // death, nothing is added to it or to the backpack.
  EXPECT_EQ(fall(false, "level_camp"), " | torch potion_heal*2 skin");
  EXPECT_EQ(fall(true, "level_woods", false), " | torch potion_heal*2 skin") << "he has given up";
  EXPECT_EQ(fall(true, "level_camp"), "potion_heal*2 | torch potion_heal*2 skin");
  // With the returned potions removed and four other items in the four slots, the potions go to
  // the chest instead: 2 + 2 = 4, and 4 + 2 = 6 after the fight that is interrupted by a restart.
  hero().TakeFromBackpack(kMain, "item_potion_heal", 2);
  for (auto itemID : {"item_apple", "item_bomb", "item_sc", "item_skin"}) Give(itemID);
  EXPECT_EQ(fall(true, "level_camp"), "apple bomb sc skin | torch potion_heal*4 skin");
  EXPECT_EQ(fall(true, "level_camp", true, true), "apple bomb sc skin | torch potion_heal*6 skin");
}

TEST_F(ModelTest, SlotsOfTwoBackpacksSwapOrMerge) {
  auto swap = [&](int slot, int chestSlot) {
    TQEvents::SendS2S_SwapBackpackSlots("ann", {kMain, slot, kChest, chestSlot});
    Settle();
    return Carried() + " | " + Carried("ann", kChest);
  };
  Give("item_skin", 3);
  Give("item_wood", 2);
  // Equal items merge: 3 skins join the 1 in the chest, and slot 0 of the backpack is left empty.
  EXPECT_EQ(swap(0, 2), "wood*2 | torch potion_heal*2 skin*4");
  // Different items change places, so the torch comes to slot 1 and the wood to the chest's first
  // slot.
  EXPECT_EQ(swap(1, 0), "torch | wood*2 potion_heal*2 skin*4");
  // Slot 3 is empty, so this swap is a plain move of the potions into the backpack.
  EXPECT_EQ(swap(3, 1), "torch potion_heal*2 | wood*2 skin*4");

  // More skins than can be counted: the backpack refuses them, and the torch comes back.
  Give("item_skin", INT_MAX, 0);
  // The 4 skins from the chest would have to join the stack in slot 0, and INT_MAX + 4 doesn't fit
  // an int. Both sides must end as they were, with nothing lost or doubled.
  EXPECT_EQ(swap(1, 2), "skin*2147483647 torch potion_heal*2 | wood*2 skin*4");
}

TEST_F(ModelTest, BackpackWindowRequestsReachHero) {
  Give("item_apple", 2, 3);
  Give("item_wood", 3, 2);
  Give("item_sc", 1, 1);
  hero().SetHealth(50);
  hero().AddHeroPoints(1);
  // The requests go out without settling in between, so they must take effect in the order sent.
  // The swap puts the apples in slot 1 and sorting packs them into slot 0, which is the slot used
  // below.
  TQEvents::SendS2S_SwapBackpackSlots("ann", {kMain, 3, kMain, 1});
  TQEvents::SendS2S_SortBackpackSlots("ann", {kMain, Hero::BackpackSortingType::Packing});
  TQEvents::SendS2S_SetQuickPanelItem("ann", {2, "item_apple"});
  TQEvents::SendS2S_UseItem("ann", {.slot = 2, .quickPanel = true});
  TQEvents::SendS2S_UseItem("ann", {.slot = 0, .backpack = kMain});
  // Both requests can be met only once: the upgrade costs 2 wood and 1 coin out of 3 and 1, and
  // there is a single hero point. The second round must neither send an event nor take anything.
  for (int twice = 0; twice < 2; ++twice) {
    TQEvents::SendS2S_UpgradeHeroSkill("ann", Hero::SkillType::RoundAttack);
    TQEvents::SendS2S_UseHeroPoint("ann", Hero::PointType::Armor);
  }
  TQEvents::SendS2S_SetQuickPanelSkill("ann", {2, Hero::SkillType::RoundAttack});
  EXPECT_EQ(Sent({"S2S_Hero"}), (Lines{"S2S_HeroSkillUpgraded ann RoundAttack", "S2S_HeroPointUsed ann Armor"}));
  // Two apples heal 7 each: 50 + 7 + 7 = 64.
  EXPECT_EQ(hero().health(), 64);
  EXPECT_EQ(Carried(), "wood");
  EXPECT_EQ(hero().GetQuickSkill(2), Hero::SkillType::RoundAttack);
}

// --- Equipment

TEST_F(CoopTest, OthersSeeEquippedGear) {
  // Describes bob's gear as each peer sees it, requires the views to agree and returns that of
  // peer 1.
  auto worn = [&] {
    Settle();
    Lines seen;
    OnEach([&] {
      Hero& bob = hero("bob");
      seen.push_back(bob.weapon()->itemID() + (bob.hat() ? " " + bob.hat()->itemID() : "") +
                     (bob.shield() ? " lid" : ""));
    });
    EXPECT_EQ(seen[0], seen[1]);
    return seen[1];
  };
  On(1);
  Lines ids;
  for (auto itemID : {"weapon_club", "hat_cap", "shield_lid", "hat_pot"}) ids.push_back(Give(itemID)->instanceID());
  // Only the first three are put on. The second hat stays in slot 3, where the next request takes
  // it from, and the cap that it replaces goes back there.
  for (int i = 0; i < 3; ++i) TQEvents::SendS2S_EquipItem("bob", ids[i]);
  EXPECT_EQ(worn(), "weapon_club hat_cap lid");
  TQEvents::SendS2S_EquipFromBackpack("bob", {.slot = 3, .equipped = ids[1]});
  TQEvents::SendS2S_UnequipItem("bob", ids[2]);
  EXPECT_EQ(worn(), "weapon_club hat_pot");
  // After the club is dropped bob holds his stick again. The request to drop the stick has no
  // effect: it is still worn and isn't among the things on the ground.
  for (std::string id : {ids[0], ids[3], std::string("bob.stick")}) TQEvents::SendS2S_DropEquipped("bob", id);
  EXPECT_EQ(worn(), "weapon_stick");
  EXPECT_EQ(Carried("bob"), "shield_lid hat_cap");
  OnEach([&] { EXPECT_EQ(Ground(), "weapon_club hat_pot"); });
}

// --- Trade

TEST_F(CoopTest, BoughtPotionGoesToQuickSlot) {
  On(1);
  Give("item_sc", 900);
  TQEvents::SendS2S_BuyItem("bob", {"item_potion_heal", 1});
  Settle();
  EXPECT_EQ(hero("bob").quickPanel().GetItem(0), "item_potion_heal");
}

TEST_F(CoopTest, OtherPeersSeeBackpackSizeButNotItsItems) {
  On(1);
  Give("item_sc", 100);
  // Of 100 coins the club takes 50 and two woods take 20. The 30 left don't pay for four more
  // woods at 10 each.
  TQEvents::SendS2S_BuyItem("bob", {"weapon_club", 1});
  TQEvents::SendS2S_BuyItem("bob", {"item_wood", 2});
  TQEvents::SendS2S_BuyItem("bob", {"item_wood", 4});  // too dear
  EXPECT_EQ(Sent({"S2S_ItemBought"}), (Lines{"S2S_ItemBought bob {gameItem=weapon_club amount=1}",
                                             "S2S_ItemBought bob {entityID=item_wood amount=2}"}));
  EXPECT_EQ(game().GetCurrentLocationLoot("bob").size(), 1u) << "the coins alone";
  // The skin fills the fourth slot. The cap costs 10 and bob has 30, so only the lack of room
  // stops the purchase.
  Give("item_skin");
  TQEvents::SendS2S_BuyItem("bob", {"hat_cap", 1});
  TQEvents::SendS2S_SellItem("bob", {"item_wood", "market", 2});
  EXPECT_EQ(Sent({"S2S_BackpackFull", "S2S_ItemSold"}),
            (Lines{"S2S_BackpackFull bob", "S2S_ItemSold bob {entityID=item_wood amount=2}"}));

  // Slot 0 holds the coins, so the club that was bought first is in slot 1.
  auto club = hero("bob").GetFromBackpack<rpg::gameitem::Weapon>(1);
  TQEvents::SendS2S_UpgradeItem("bob", {club->instanceID(), "weaponUpgrade"});
  TQEvents::SendS2S_UpgradeItem("bob", {"bob", "Backpack"});
  Settle();
  EXPECT_EQ(club->upgradeIndex(), 1);
  // The coins add up: 30 left, plus 6 for two woods sold, minus 20 for the club's second level,
  // minus 10 for the larger backpack, makes 6.
  EXPECT_EQ(Carried("bob"), "sc*6 weapon_club skin");
  OnEach([&] { EXPECT_EQ(hero("bob").backpack().slotCount(), 6); });
  On(0);
  EXPECT_EQ(Carried("bob"), "");
}

// --- Events that don't fit

TEST_F(CoopTest, InvalidEventsFromGuestAreRefusedAndLogged) {
  namespace T = TQEvents;
  // This gives ann a bomb, a box in hand and a running dialog, so that requests made in her name
  // would have something to act on. The tree has 30 health, and the hit fells it.
  Give("item_bomb");
  Give("item_wood");
  game().DropGameItem(Make("item_skin"), 1, {}, Game::DropType::Other);
  Hit("ann", "tree", 30);
  T::SendA2M_TakeToHand("ann", "box");
  T::SendM2M_StartDialog({.heroID = "ann", .npcID = "smith"});
  On(1);
  Give("item_sc", 100);
  Give("item_wood", 2);
  std::string drop = DropLoids().at(0);

  // All are sent by bob's peer.
  const std::function<void()> cases[] = {
      // in the name of another player's hero
      [&] { T::SendA2M_PickItem("ann", drop); },
      [] { T::SendA2M_Interact("ann", "torch"); },
      [] { T::SendA2M_StopInteraction("ann", "torch"); },
      [] { T::SendA2M_NextDialog("node", "ann"); },
      [] { T::SendA2M_TakeToHand("ann", "bob"); },
      [] {
        T::SendA2M_TakeToHandFromBackpack("ann", {kMain, "item_bomb"});
      },
      [] { T::SendA2M_DropFromHand("ann", "box"); },
      [] { T::SendA2O_ItemEquipped("ann", "hat_cap"); },
      [] {
        T::SendA2A_ItemUpgraded("ann", {"ann", "Backpack"});
      },
      [] { T::SendA2A_Heal("ann", {.value = -5}); },
      [] { T::SendA2A_Die("ann", DamageType::Hit); },
      [] {
        T::SendS2S_BuyItem("ann", {"item_wood", 1});
      },
      // with what it hasn't got
      [] {
        // The bomb is in ann's backpack, not in bob's.
        T::SendA2M_TakeToHandFromBackpack("bob", {kMain, "item_bomb"});
      },
      [] {
        T::SendA2M_TakeToHandFromBackpack("bob", {kMain, "item_wood"});
      },
      [] { T::SendA2M_Interact("bob", "door"); },
      [] {
        T::SendS2S_UpgradeItem("bob", {"ann.stick", "weaponUpgrade"});
      },
      [] { T::SendS2S_EquipItem("bob", "ann.stick"); },
      [] { T::SendS2S_DropEquipped("bob", "ann.stick"); },
      // amounts, slots and ids
      [] {
        T::SendS2S_BuyItem("bob", {"item_wood", -1});
      },
      [] {
        // Two clubs cost exactly the 100 coins that bob has, so the price can't be the reason for
        // the refusal.
        T::SendS2S_BuyItem("bob", {"weapon_club", 2});
      },
      [] {
        T::SendS2S_BuyItem("bob", {"item_unicorn", 1});
      },
      [] {
        T::SendS2S_SellItem("bob", {"item_wood", "market", 3});
      },
      [] {
        T::SendS2S_SellItem("bob", {"item_wood", "market", 0});
      },
      [] {
        // Slot 1 holds two woods, one fewer than asked for.
        T::SendS2S_DropFromBackpack("bob", {kMain, 1, 3});
      },
      [] {
        T::SendS2S_DropFromBackpack("bob", {kMain, 9, 1});
      },
      [] {
        T::SendS2S_SwapBackpackSlots("bob", {kMain, 0, kMain, -1});
      },
      [] {
        // The skills data of these tests has RoundAttack alone.
        T::SendS2S_SetQuickPanelSkill("bob", {0, Hero::SkillType::Ghosts});
      },
      [] { T::SendA2M_TakeToHand("bob", "bob"); },
      [&] { T::SendA2O_ItemDropped(drop, {.itemID = "item_sc", .amount = 99}); },
      [] { T::SendA2O_ItemDropped("tree", {.itemID = "item_sc", .amount = 1}); },  // it would stand again after a load
      [] { T::SendA2A_Heal("train", {.value = -100}); },
      [] { T::SendA2O_ItemDropped("new", {.itemID = "item_unicorn", .amount = 1}); },
  };
  // What the two peers hold to be true of their own heroes, and the master of the rest.
  auto truth = [&] {
    std::string text = vald::ToJSON(hero("bob"));
    On(0);
    text += vald::ToJSON(hero()) + vald::ToJSON(game().GetCurrentLocationState()) + game().InHand("ann");
    // The master's events belong to the comparison too, so an event that gets past the checks
    // shows up even if it changes no state.
    for (const std::string& line : Sent()) text += line;
    On(1);
    return text;
  };
  // The first call uses up the events of the setup. Without it they would be part of the text to
  // compare with, and every case would differ from it.
  truth();
  std::string before = truth();
  for (auto& send : cases) {
    send();
    // Reads the event from the sender's own record, so a failure names its case. It also settles
    // the queues, so that the refusal is in the log before it is counted.
    SCOPED_TRACE(Sent().at(0));
    EXPECT_EQ(TakeLog().size(), 1u);
    EXPECT_EQ(truth(), before);
  }

  // One wood costs 10 of bob's 100 coins, so the same purchase would be possible if he were alive.
  hero("bob").SetHealth(0);
  T::SendS2S_BuyItem("bob", {"item_wood", 1});
  EXPECT_EQ(TakeLog(),
            Lines{"Game: refused S2S_BuyItem bob {entityID=item_wood amount=1} of player 0: the hero is dead"});
  EXPECT_EQ(Carried("bob"), "sc*100 wood*2");
}

TEST_F(CoopTest, FloodOfInvalidEventsLogsFewLines) {
  On(1);
  // A thousand refused events, two in each round, may leave twelve lines at most.
  for (int i = 0; i < 500; ++i) {
    TQEvents::SendA2M_TakeToHand("bob", "bob");
    TQEvents::SendA2O_ItemDropped(rpg::location::NewLoidMadeBy("bob"), {.itemID = "item_unicorn", .amount = 1});
  }
  EXPECT_LE(TakeLog().size(), 12u);
}

}  // namespace
}  // namespace model_test
