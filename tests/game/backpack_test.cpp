/*
 * Fills, empties, merges and loads small backpacks and compares each result as one line of text.
 * Contents lists the slots in order, with "-" for an empty one, the amount after "*" and no amount
 * for a single item. Put and Take choose the slots themselves unless a third argument names one,
 * and they answer false when they refuse. The quick panel is tested apart from the backpack, with
 * plain ids.
 */
#include <climits>

#include "foundation/record_json.h"
#include "hero_kit.h"

namespace hero_test {
namespace {

struct BackpackTest : HeroTest {
  Backpack bag{4};
  std::shared_ptr<GameItem> wood = Make("item_wood"), stone = Make("item_stone"), axe = Make("weapon_axe");
};

TEST_F(BackpackTest, LoadedBackpackHasAtMostThousandSlots) {
  std::string slots;
  // The empty slots go in front of the wood, which makes it number 5001. The limit of 1000 has to
  // drop empty slots and keep the item.
  for (int i = 0; i < 5000; ++i) slots += "{},";
  Backpack last{1};
  last.Put(wood, 3);
  std::string text = vald::ToJSON(last);
  auto read = vald::FromJSON<Backpack>(text.insert(text.find('[') + 1, slots));
  EXPECT_EQ(std::pair(read->slotCount(), read->GetAmount("item_wood")), std::pair(1000, 3));
  EXPECT_EQ(log.errors().size(), 1u);
}

TEST_F(BackpackTest, MaterialsStackButEachWeaponTakesOneSlot) {
  EXPECT_TRUE(bag.Put(wood, 3) && bag.Put(axe, 1) && bag.Put(wood, 4));
  // This very axe is already in the bag, so it is refused even for an empty slot. Another axe is a
  // different instance and fits. Its amount of 5 still gives one axe in one slot.
  EXPECT_FALSE(bag.Put(axe, 1));
  EXPECT_FALSE(bag.Put(axe, 1, 3));
  EXPECT_TRUE(bag.Put(Make("weapon_axe"), 5));
  EXPECT_EQ(Contents(bag), "wood*7 weapon_axe weapon_axe -");
  EXPECT_EQ(std::pair(bag.GetEmptySlotCount(), bag.GetEmptySlotIndex()), std::pair(1, 3));
  EXPECT_EQ(bag.GetSlot(axe), bag.GetSlot(1));
  EXPECT_FALSE(bag.HasItem("weapon_axe"));  // an instance goes by its own id
  EXPECT_TRUE(bag.CanPutByItemID("weapon_axe", 1));

  ASSERT_TRUE(bag.Put(stone, 1));
  EXPECT_EQ(bag.GetEmptySlotIndex(), -1);
  // The bag is full now, but wood can still join its stack. Anything that needs a slot of its own
  // is refused, another axe included.
  EXPECT_TRUE(bag.CanPut(wood, 1) && bag.CanPutByItemID("item_wood", 5));
  EXPECT_FALSE(bag.CanPut(Make("hat_cap"), 1) || bag.CanPut(Make("item_skin"), 1));
  EXPECT_FALSE(bag.CanPutByItemID("weapon_axe", 1) || bag.CanPutByItemID(axe->instanceID(), 1));
}

TEST_F(BackpackTest, TakingItemsEmptiesFirstStackFirst) {
  // Slot 1 gets 3 and slot 3 gets 2 and then 1. The last Put names no slot and joins the first
  // stack, which makes 4.
  EXPECT_TRUE(bag.Put(wood, 3, 1) && bag.Put(wood, 2, 3) && bag.Put(wood, 1, 3) && bag.Put(wood, 1));
  EXPECT_EQ(Contents(bag), "- wood*4 - wood*3");
  EXPECT_EQ(bag.GetAmount(wood), 7);
  EXPECT_TRUE(bag.Take(wood, 1, 3));
  // After one was taken from slot 3 the stacks hold 4 and 2. Taking 5 empties slot 1 and takes one
  // more from slot 3.
  EXPECT_TRUE(bag.Take("item_wood", 5));
  EXPECT_EQ(Contents(bag), "- - - wood");
  EXPECT_TRUE(bag.Take("item_wood", 1, 3));
  EXPECT_EQ(bag.GetEmptySlotCount(), 4);
}

TEST_F(BackpackTest, RefusedRequestChangesNothing) {
  ASSERT_TRUE(bag.Put(wood, 3) && bag.Put(axe, 1) && bag.Put(wood, 2, 3));
  std::shared_ptr<GameItem> none;
  // The elements are evaluated in order on the same bag, so a request that wrongly changed
  // something shows up in the final contents. Taking 6 fails because there are only 5, and taking
  // 4 from slot 0 fails because that slot has 3, whatever the others hold.
  const bool answers[] = {bag.Put(none, 1),         bag.Put(wood, 0),
                          bag.Put(wood, -1, 0),     bag.Put(wood, 1, 4),
                          bag.Put(wood, 1, -1),     bag.Put(stone, 1, 0),
                          bag.Put(wood, 1, 1),      bag.Take(none, 1),
                          bag.Take("", 1),          bag.Take(wood, 0),
                          bag.Take(wood, -1, 0),    bag.Take(wood, 6),
                          bag.Take(wood, 4, 0),     bag.Take(wood, 1, 1),
                          bag.Take(wood, 1, 2),     bag.Take(wood, 1, 4),
                          bag.SwapSlots(0, 4),      bag.SwapSlots(-1, 0),
                          bag.MergeSlots(0, 0),     bag.MergeSlots(0, 1),
                          bag.MergeSlots(2, 0),     bag.ClearSlot(2),
                          bag.ClearSlot(4),         bag.CanPutByItemID("", 1),
                          bag.HasItem(none),        bag.CanPutByItemID("item_wood", 0),
                          bag.GetSlot(4) != nullptr};
  for (std::size_t i = 0; i < std::size(answers); ++i) EXPECT_FALSE(answers[i]) << "case " << i;
  EXPECT_EQ(Contents(bag), "wood*3 weapon_axe - wood*2");
}

TEST_F(BackpackTest, AmountNeverOverflows) {
  ASSERT_TRUE(bag.Put(wood, INT_MAX - 2) && bag.Put(wood, 1, 2));
  // The limit holds for the sum over all slots, not for one stack. There are INT_MAX - 1 pieces,
  // so one more fits and two do not, even where the stack itself has room.
  EXPECT_FALSE(bag.Put(wood, 2) || bag.Put(wood, 2, 2) || bag.Put(wood, INT_MAX, 3));
  EXPECT_TRUE(bag.Put(wood, 1) && bag.MergeSlots(0, 2));
  EXPECT_EQ(Contents(bag), "- - wood*2147483647 -");

  std::string full = R"({"item":{"$type":"rpg.gameitem.Item","ii":"item_wood"},"amount":2147483647})";
  // Loaded data can exceed that limit. GetAmount then stops at INT_MAX, and merging the two full
  // stacks is refused.
  bag = *vald::FromJSON<Backpack>(fmt::format(R"({{"m_slots":[{0},{0}]}})", full));
  EXPECT_EQ(bag.GetAmount(wood), INT_MAX);
  EXPECT_FALSE(bag.MergeSlots(0, 1));
  EXPECT_TRUE(bag.Take(bag.GetSlot(0)->item(), 2, 0));
  // Slot 0 has INT_MAX - 2 left after the line above. It is emptied, and the missing 2 come from
  // slot 1, which leaves 2147483645.
  EXPECT_TRUE(bag.Take(bag.GetSlot(0)->item(), INT_MAX));  // named by a definition that goes on the way
  EXPECT_EQ(Contents(bag), "- wood*2147483645");
}

TEST_F(BackpackTest, SlotPointerStaysValidWhenBackpackGrows) {
  Backpack loaded = *vald::FromJSON<Backpack>(vald::ToJSON(bag));
  const Backpack::Slot* first = loaded.GetSlot(0);
  loaded.IncreaseSlotCount(200);
  EXPECT_EQ(loaded.GetSlot(0), first);
}

TEST_F(BackpackTest, PackingRemovesGapsBetweenItems) {
  ASSERT_TRUE(bag.Put(wood, 2) && bag.Put(axe, 1, 3));
  bag.IncreaseSlotCount(3);
  // The argument is the wanted total, not an addition: 3 is below the present four slots and
  // changes nothing, 5 adds one.
  bag.IncreaseSlotCount(5);
  ASSERT_TRUE(bag.Put(stone, 1, 4));
  EXPECT_TRUE(bag.SwapSlots(0, 1) && bag.SwapSlots(3, 3));
  // An empty sort order leaves everything in place, gaps included. Pack then closes the gaps,
  // keeps the order and keeps all five slots.
  bag.Sort({});
  EXPECT_EQ(Contents(bag), "- wood*2 - weapon_axe stone");
  bag.Pack();
  EXPECT_EQ(Contents(bag), "wood*2 weapon_axe stone - -");
}

TEST(QuickPanelTest, ItemCanBeInOnlyOneQuickSlot) {
  rpg::game::QuickPanel panel(4);
  // Putting "a" into slot 2 takes it out of slot 0.
  EXPECT_TRUE(panel.SetSlot(0, "a") && panel.SetSlot(1, "b") && panel.SetSlot(3, "c") && panel.SetSlot(2, "a"));
  EXPECT_FALSE(panel.SetSlot(4, "a") || panel.SetSlot(-1, "a"));
  EXPECT_TRUE(panel.SetSlot(1, ""));
  EXPECT_EQ(vald::ToJSON(panel), R"({"m_slots":[null,null,"a","c"]})");
  panel.ClearSlot(2);
  // A slot that does not exist is ignored here, and GetItem answers it with an empty id.
  panel.ClearSlot(9);
  EXPECT_EQ(Lines(panel.slots().begin(), panel.slots().end()), (Lines{"", "", "", "c"}));
  EXPECT_EQ(std::tuple(panel.GetItem(3), panel.GetItem(4), panel.GetItem(-1)), std::tuple("c", "", ""));
}

}  // namespace
}  // namespace hero_test
