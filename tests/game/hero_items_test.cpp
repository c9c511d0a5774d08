/*
 * Exercises what a hero does with items: storing them in the main backpack and the camp chest,
 * assigning them to the quick panel, wearing gear and sorting. The tests compare two views after a
 * few calls: the slots written out as text, with "-" for an empty one, and the events sent since
 * the last look. Sent() empties the event list and Give() clears it too, so the order of these
 * calls decides which events a check sees. The last test replaces chosen steps with thousands of
 * random ones and compares the hero's belongings with a ledger.
 */
#include <climits>
#include <map>
#include <random>

#include "game/events/items.h"
#include "hero_kit.h"

namespace hero_test {
namespace {

using HeroItemsTest = HeroTest;
using Sorting = Hero::BackpackSortingType;

TEST_F(HeroItemsTest, PutTakeAndSwapSendEvents) {
  // A negative slot index such as -7 leaves the choice to the backpack, which here takes slot 0.
  EXPECT_TRUE(hero->PutToBackpack(kMain, Make("item_wood"), 3, -7, true));
  EXPECT_TRUE(hero->PutToBackpack(kMain, Make("item_wood"), 5, 2));
  // A hat is a single instance, so asking for 2 stores one, and the event reports amount=1. It
  // lands in slot 1, the first free one between the two stacks of wood.
  EXPECT_TRUE(hero->PutToBackpack(kMain, Make("hat_cap"), 2));
  EXPECT_TRUE(hero->TakeFromBackpack(kMain, "item_wood", 1, 2));
  EXPECT_TRUE(hero->SwapBackpackSlots(kMain, 1, 3));
  EXPECT_EQ(Carried(), "wood*3 - wood*4 hat_cap");
  // Swapping two stacks of the same item merges them: the 3 in slot 0 join the 4 in slot 2 and
  // make 7. The event is still a swap; its slot1 is missing from the text because it is 0.
  EXPECT_TRUE(hero->SwapBackpackSlots(kMain, 0, 2));
  EXPECT_TRUE(hero->TakeFromBackpack(kMain, hero->backpack().GetSlot(3)->item()->instanceID(), 1));
  EXPECT_EQ(Carried(), "- - wood*7 -");
  EXPECT_EQ(Sent(), (Lines{"S2S_OnPutToBackpack type=Backpack itemID=item_wood amount=3 byInteraction=true",
                           "S2S_OnPutToBackpack type=Backpack itemID=item_wood amount=5",
                           "S2S_OnPutToBackpack type=Backpack gameItem=iid2 amount=1",
                           "S2S_TakenFromBackpack type=Backpack entityID=item_wood amount=1",
                           "S2S_BackpackSlotsSwapped type1=Backpack slot1=1 type2=Backpack slot2=3",
                           "S2S_BackpackSlotsSwapped type1=Backpack type2=Backpack slot2=2",
                           "S2S_TakenFromBackpack type=Backpack entityID=iid2 amount=1"}));
}

TEST_F(HeroItemsTest, RefusedActionsSendNoEvents) {
  auto wood = Give("item_wood", 3);
  Give("shield_lid");
  constexpr auto nowhere = Hero::BackpackType::None;
  // The calls run in the order written, and the slots stay at wood, shield and two empty ones
  // throughout, so a call accepted by mistake would also show in the final check of the contents.
  // The less obvious cases: wood aimed at the shield's slot 1, INT_MAX that would overflow the 3
  // already there, a swap of two empty slots, and slot 4 just past the end. Taking from slot -2 is
  // refused, although putting accepts a negative index.
  const bool answers[] = {hero->PutToBackpack(kMain, nullptr, 1),
                          hero->PutToBackpack(kMain, Make("weapon_axe"), 0),
                          hero->PutToBackpack(kMain, Make("item_quest_ring"), 1),
                          hero->PutToBackpack(nowhere, wood, 1),
                          hero->PutToBackpack(kMain, wood, 1, 1),
                          hero->PutToBackpack(kMain, wood, INT_MAX),
                          hero->TakeFromBackpack(nowhere, "item_wood", 1),
                          hero->TakeFromBackpack(kMain, "item_wood", 4),
                          hero->TakeFromBackpack(kMain, "item_wood", 1, -2),
                          hero->SwapBackpackSlots(kMain, 0, 0),
                          hero->SwapBackpackSlots(kMain, 2, 3),
                          hero->SwapBackpackSlots(kMain, 0, 4),
                          hero->SwapBackpackSlots(nowhere, 0, 1),
                          hero->SortBackpack(kMain, Sorting::None),
                          hero->SortBackpack(Hero::BackpackType(9), Sorting::IWHS),
                          hero->EquipWeapon(1),
                          hero->EquipHat(0),
                          hero->EquipShield(4),
                          hero->UnequipWeapon(),
                          hero->UnequipHat(),
                          hero->UnequipShield()};
  for (std::size_t i = 0; i < std::size(answers); ++i) EXPECT_FALSE(answers[i]) << "case " << i;
  EXPECT_EQ(Sent(), Lines());
  EXPECT_EQ(Carried(), "wood*3 shield_lid - -");
  // A first weapon is put to use at once, so this shows that the axe offered with amount 0 wasn't
  // taken that way either.
  EXPECT_FALSE(hero->weapon());
}

TEST_F(HeroItemsTest, CampChestNeverShrinks) {
  EXPECT_EQ(Contents(*hero->GetBackpack(kChest)), "torch potion_heal*2 skin - -");
  EXPECT_EQ(Sent(), Lines());
  // HasItem doesn't count what lies in the camp chest.
  EXPECT_FALSE(hero->HasItem("item_torch"));
  // Leaves a gap in slot 0, so the check after the upgrade also shows that items keep their slots
  // when the chest grows.
  ASSERT_TRUE(hero->TakeFromBackpack(kChest, "item_torch", 1));

  // Upgrade indices count from 0 in the order of the table rows: index 2 of CampChest has 9 slots,
  // index 1 of Backpack has 6.
  ASSERT_TRUE(hero->SetUpgradeIndex("CampChest", 2) && hero->SetUpgradeIndex("Backpack", 1));
  hero->UpdateAfterUpgrade();
  EXPECT_EQ(Contents(*hero->GetBackpack(kChest)), "- potion_heal*2 skin - - - - - -");
  EXPECT_EQ(hero->backpack().slotCount(), 6);
  auto describe = [](auto& good) { return std::tuple(good->itemID(), good->instanceID(), good->upgradeIndex()); };
  EXPECT_EQ(describe(hero->campChestGameItem()), std::tuple("CampChest", "iid1", 2));
  EXPECT_EQ(describe(hero->backpackGameItem()), std::tuple("Backpack", "iid1", 1));

  // The table gives 5 slots for index 0, yet the chest has to stay at 9.
  ASSERT_TRUE(hero->SetUpgradeIndex("CampChest", 0));
  hero->UpdateAfterUpgrade();
  EXPECT_EQ(hero->GetBackpack(kChest)->slotCount(), 9);
}

TEST_F(HeroItemsTest, QuickPanelUsesItemsFromBackpack) {
  for (auto* id : {"item_wood", "item_toadstool", "item_bomb", "item_potion_heal"}) Give(id);
  // Wood has no usable type, the toadstool heals by -5, and the apple would do but isn't in the
  // backpack.
  for (auto* id : {"item_wood", "item_toadstool", "item_apple"}) EXPECT_FALSE(hero->SetQuickPanelItem(0, id)) << id;
  EXPECT_FALSE(hero->SetQuickPanelItem(4, "item_bomb"));
  EXPECT_TRUE(hero->SetQuickPanelItem(1, "item_potion_heal"));
  // Assigning the same potion to another panel slot moves it, which is why slot 1 has nothing to
  // use below.
  EXPECT_TRUE(hero->SetQuickPanelItem(2, hero->quickPanel().GetItem(1)));
  EXPECT_FALSE(hero->UseQuickPanelItem(1) || hero->UseQuickPanelItem(4));
  EXPECT_FALSE(hero->UseQuickPanelItem(2)) << "nobody drinks it unhurt";
  hero->SetHealth(1);
  // Using the potion sends an event and leaves the potion in place: the next line can still take
  // the only one. The slot=3 in that event is the potion's backpack slot, not its panel slot.
  EXPECT_TRUE(hero->UseQuickPanelItem(2));
  ASSERT_TRUE(hero->TakeFromBackpack(kMain, "item_potion_heal", 1));
  EXPECT_FALSE(hero->UseQuickPanelItem(2));
  EXPECT_EQ(hero->quickPanel().GetItem(2), "item_potion_heal");  // it waits for the next one
  EXPECT_TRUE(hero->SetQuickPanelItem(2, ""));
  EXPECT_EQ(Sent(),
            (Lines{"S2S_QuickPanelItemSet slot=1 enityID=item_potion_heal",
                   "S2S_QuickPanelItemSet slot=2 enityID=item_potion_heal", "S2S_UsePotion slot=3 backpack=Backpack",
                   "S2S_TakenFromBackpack type=Backpack entityID=item_potion_heal amount=1",
                   "S2S_QuickPanelItemSet slot=2"}));
}

// Equipment

TEST_F(HeroItemsTest, HeroUsesStartingWeaponWhenNoOtherIsEquipped) {
  auto stick = Make("weapon_stick"), axe = Make("weapon_axe");  // iid2 and iid3
  // The stick becomes the starting weapon and takes up no slot, so its event is S2S_ItemEquipped
  // rather than a put. The axe comes second and goes to the backpack.
  EXPECT_TRUE(hero->PutToBackpack(kMain, stick, 1) && hero->PutToBackpack(kMain, axe, 1, 2));
  EXPECT_EQ(Carried(), "- - weapon_axe -");
  EXPECT_TRUE(hero->EquipWeapon(2));  // whatever the hero's level
  EXPECT_EQ(Carried(), "- - - -");
  // While the axe is in hand, the starting stick isn't counted as an item the hero has.
  EXPECT_EQ(std::pair(hero->GetItemAmount("iid2"), hero->GetItemAmount("iid3")), std::pair(0, 1));
  EXPECT_EQ(hero->GetItem("iid3"), axe);
  // The axe returns to the first free slot, not to slot 2 where it came from, and the stick takes
  // over with an event of its own.
  EXPECT_TRUE(hero->UnequipWeapon());
  EXPECT_EQ(Carried(), "weapon_axe - - -");
  EXPECT_EQ(hero->GetItem("iid2"), stick);
  EXPECT_TRUE(hero->EquipWeapon(0));
  // Dropping, unlike unequipping, doesn't return the axe to the backpack.
  hero->DropWeapon();
  EXPECT_EQ(hero->weapon(), stick);
  EXPECT_EQ(Carried(), "- - - -");
  EXPECT_EQ(Sent(), (Lines{"S2S_ItemEquipped iid2", "S2S_OnPutToBackpack type=Backpack gameItem=iid3 amount=1",
                           "S2S_ItemEquipped iid3", "S2S_ItemEquipped iid2", "S2S_ItemEquipped iid3",
                           "S2S_ItemEquipped iid2"}));
}

TEST_F(HeroItemsTest, GearCanBeSwappedWhileBackpackIsFull) {
  for (auto* id : {"hat_cap", "hat_pot", "shield_lid"}) Give(id);
  ASSERT_TRUE(hero->EquipHat(0) && hero->EquipShield(2));
  for (auto* id : {"item_wood", "item_stone", "item_skin"}) Give(id);
  // The old hat goes into the slot the new one leaves, so the swap needs no free slot. Taking gear
  // off does need one and fails below.
  EXPECT_TRUE(hero->EquipHat(1));
  EXPECT_FALSE(hero->UnequipHat() || hero->UnequipShield());
  EXPECT_EQ(Carried(), "wood hat_cap stone skin");
  EXPECT_EQ(Sent(), Lines{"S2S_ItemEquipped iid3"});

  ASSERT_TRUE(hero->TakeFromBackpack(kMain, "item_wood", 1) && hero->TakeFromBackpack(kMain, "item_skin", 1));
  events.clear();
  // Slot 3 is empty, so equipping from it takes the hat off and puts it there. The shield then
  // goes to slot 0, the first free one. Both events come without an id, since nothing is worn
  // afterwards.
  EXPECT_TRUE(hero->EquipHat(3) && hero->UnequipShield());
  EXPECT_EQ(Carried(), "shield_lid hat_cap stone hat_pot");
  EXPECT_FALSE(hero->hat() || hero->shield());
  EXPECT_EQ(Sent(), (Lines{"S2S_ItemEquipped", "S2S_ItemEquipped"}));
}

TEST_F(HeroItemsTest, RemoteHeroWearsEquipmentReportedByHisPlayer) {
  for (auto* id : {"weapon_axe", "hat_cap", "shield_lid", "item_wood", "hat_unheard_of", ""}) hero->EquipCoop(id);
  // Damage 10 is the hero's own 2 and the axe's 8; armour 3 is his own 1 and the cap's 2. Of the
  // six ids, the last two send no event, while item_wood is reported although it isn't gear.
  EXPECT_EQ(std::tuple(hero->fullDamage(), hero->fullArmor(), hero->fullBlock()), std::tuple(10, 3, 5));
  EXPECT_EQ(log.errors().size(), 1u);
  hero->EquipCoop("no_hat");
  EXPECT_TRUE(!hero->hat() && hero->shield());
  hero->EquipCoop("no_shield");
  EXPECT_FALSE(hero->shield());
  EXPECT_EQ(Sent(), (Lines{"S2S_ItemEquipped iid2", "S2S_ItemEquipped iid3", "S2S_ItemEquipped iid4",
                           "S2S_ItemEquipped item_wood", "S2S_ItemEquipped", "S2S_ItemEquipped"}));
}

TEST_F(HeroItemsTest, BetterGearIsFlaggedWhileInMainBackpack) {
  // The weapon round differs from the others: the first stick is in use at once and leaves the
  // backpack empty, while a first hat or shield waits in slot 0.
  for (auto [worse, better] :
       {std::pair("weapon_stick", "weapon_axe"), {"hat_cap", "hat_pot"}, {"shield_lid", "shield_door"}}) {
    SCOPED_TRACE(better);
    Restore(R"("health":1.0)");
    Give(worse);
    EXPECT_EQ(hero->betterItem, !hero->weapon());  // better than nothing; a first weapon is in use at once
    // At most one of these succeeds, as slot 0 holds a hat, a shield or, in the weapon round,
    // nothing.
    hero->EquipHat(0) || hero->EquipShield(0);
    hero->DropBetterItemFlag();

    // Neither an equal item in the main backpack nor a better one in the chest may raise the flag.
    auto asGood = Give(worse);
    ASSERT_TRUE(hero->PutToBackpack(kChest, Make(better), 1));
    EXPECT_FALSE(hero->betterItem);
    auto first = Give(better), second = Give(better);
    // Two better items were added, so the flag has to outlast the first removal and fall with the
    // second.
    EXPECT_TRUE(hero->TakeFromBackpack(kMain, first->instanceID(), 1) && hero->betterItem);
    EXPECT_TRUE(hero->TakeFromBackpack(kMain, second->instanceID(), 1) && !hero->betterItem);

    Give(better);
    hero->DropBetterItemFlag();  // seen: other items don't raise it again
    Give("item_wood");
    EXPECT_TRUE(hero->TakeFromBackpack(kMain, asGood->instanceID(), 1) && !hero->betterItem);
  }
}

// Sorting

TEST_F(HeroItemsTest, BackpackCanBeSortedItemsOrEquipmentFirst) {
  ASSERT_TRUE(hero->SetUpgradeIndex("Backpack", 2));
  hero->UpdateAfterUpgrade();
  Give("weapon_stick");
  // The stick is the starting weapon and needs no slot. Slot 0 stays empty on purpose, as do 15,
  // 16 and 18, so that packing has gaps to close.
  int slot = 1;
  for (auto* id : {"shield_lid", "item_Zinc", "item_ore2", "item_toadstool", "hat_pot", "item_snare", "item_ore_9",
                   "weapon_axe", "item_sc", "item_bomb", "item_torch", "hat_cap", "item_potion_attack", "item_apple"})
    Give(id, 1, slot++);
  Give("item_wood", 5, 17);
  Give("item_wood", 3, 19);

  // An unknown sorting value is accepted and sends its event but moves nothing.
  EXPECT_TRUE(hero->SortBackpack(kMain, Sorting(9)));
  EXPECT_TRUE(Carried().starts_with("- shield_lid Zinc"));
  // Packing closes the gaps and keeps the order; the stacks of 5 and 3 stay apart, whereas the
  // sorts below merge them into 8.
  EXPECT_TRUE(hero->SortBackpack(kMain, Sorting::Packing));
  EXPECT_TRUE(Carried().ends_with("apple wood*5 wood*3 - - - -"));

  // From ore_9 on, names decide. Case is ignored and "_" comes before digits; a plain byte
  // comparison would put Zinc ahead of the others and ore2 ahead of ore_9.
  std::string items = "apple potion_attack bomb torch sc wood*8 ore_9 ore2 snare toadstool Zinc ";
  std::string equipment = "weapon_axe hat_cap hat_pot shield_lid ";
  EXPECT_TRUE(hero->SortBackpack(kMain, Sorting::IWHS));
  EXPECT_EQ(Carried(), items + equipment + "- - - - -");
  EXPECT_TRUE(hero->SortBackpack(kMain, Sorting::WHSI));
  EXPECT_EQ(Carried(), equipment + items + "- - - - -");
  EXPECT_EQ(Sent(), Lines(4, "S2S_BackpackSlotsSorted Backpack"));

  EXPECT_TRUE(hero->SortBackpack(kChest, Sorting::IWHS));
  EXPECT_EQ(Contents(*hero->GetBackpack(kChest)), "potion_heal*2 torch skin - -");
  EXPECT_EQ(Sent(), Lines{"S2S_BackpackSlotsSorted CampChest"});
}

// A ledger of what was put and taken, beside a hero who is asked at random for the possible and the impossible.
TEST_F(HeroItemsTest, NoItemIsEverLostOrDuplicated) {
  using Ledger = std::map<std::string, std::int64_t>;
  auto owned = [&] {
    Ledger all;
    for (auto type : {kMain, kChest})
      for (const Backpack::Slot& slot : hero->GetBackpack(type)->slots())
        if (!slot.empty()) all[slot.item()->instanceID()] += slot.amount();
    // The starting and the equipped weapon are asked for separately, because the starting one is
    // still owned while another is in hand.
    for (const GameItem* worn : std::initializer_list<const GameItem*>{
             hero->defaultWeapon().get(), hero->equippedWeapon().get(), hero->hat().get(), hero->shield().get()})
      if (worn) ++all[worn->instanceID()];
    return all;
  };
  std::vector<std::shared_ptr<GameItem>> things;
  // These objects are reused in all steps, so the same instance is often offered while the hero
  // already has it. The two axes are separate instances.
  for (auto* id : {"item_wood", "item_skin", "item_torch", "item_potion_heal", "weapon_stick", "weapon_axe",
                   "weapon_axe", "hat_cap", "hat_pot", "shield_lid", "shield_door"})
    things.push_back(Make(id));
  // The fixed seed makes a failing step number repeatable.
  std::mt19937 random(5);
  auto pick = [&](const auto& list) { return std::data(list)[random() % std::size(list)]; };

  Ledger ledger = owned();
  int done[10] = {};
  for (int step = 0; step < 8000; ++step) {
    auto gi = pick(things);
    auto type = pick(std::array{kMain, kMain, kChest});
    // Here a runs from -1 to 5 and b from 0 to 4, which reaches past the 4 slots of the main
    // backpack and, with a, the 5 of the chest. INT_MAX - 1 provokes overflow within a stack; the
    // ledger counts in 64 bits because several stacks may add up to more than an int holds.
    int amount = pick(std::array{1, 1, 1, 1, 2, 0, -1, INT_MAX - 1}), a = int(random() % 7) - 1, b = int(random() % 5);
    int action = int(random() % std::size(done));
    bool accepted = false;
    switch (action) {
      case 0: accepted = hero->PutToBackpack(type, gi, amount, a); break;
      // One take in five on average names a slot; the others pass -1 for no particular one.
      case 1: accepted = hero->TakeFromBackpack(type, gi->instanceID(), amount, b == 0 ? a : -1); break;
      case 2: accepted = hero->SwapBackpackSlots(type, a, b); break;
      case 3: accepted = hero->SortBackpack(type, Sorting(b)); break;
      case 4: accepted = hero->EquipWeapon(a); break;
      case 5: accepted = hero->EquipHat(a); break;
      case 6: accepted = hero->EquipShield(a); break;
      case 7: accepted = hero->UnequipWeapon(); break;
      case 8: accepted = hero->UnequipHat(); break;
      case 9: accepted = hero->UnequipShield(); break;
    }
    done[action] += accepted;
    // An instance counts once whatever amount was asked for. Swapping, sorting and changing gear
    // are not booked, as they may only move things.
    if (accepted && action == 0) ledger[gi->instanceID()] += gi->instance() ? 1 : amount;
    // An entry that reaches 0 is erased, since owned() has no entry for things the hero lacks and
    // the maps are compared whole.
    if (accepted && action == 1 && (ledger[gi->instanceID()] -= amount) == 0) ledger.erase(gi->instanceID());
    ASSERT_EQ(owned(), ledger) << "step " << step;
    ASSERT_TRUE(!gi->instance() || !ledger.contains(gi->instanceID()) || ledger[gi->instanceID()] == 1);
    // An accepted action sends exactly one event and a refused one sends none. Sent() also empties
    // the list for the next step.
    ASSERT_EQ(Sent().size(), accepted ? 1u : 0u) << "step " << step;
  }
  // Had an action never been accepted, the steps above would have proved little about it.
  EXPECT_GT(std::ranges::min(done), 0) << testing::PrintToString(done);
}

}  // namespace
}  // namespace hero_test
