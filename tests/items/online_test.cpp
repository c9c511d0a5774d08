/*
 * Plays the item windows with two machines on one line, where what a hero holds has to agree on
 * both. PlayOnline starts the players, and what is done or read inside Do concerns that player's
 * own machine. The tests of ItemsOfPeer run once for the host and once for the guest, with a delay
 * on the line.
 */
#include "items/items_test.h"

namespace items_test {

using enum ControlType;
using ItemsOnline = ItemsTest;

TEST_F(ItemsOnline, GuestTradesAndEquipsWithoutPause) {
  auto players = PlayOnline(Market(), 2, Hands::Gamepad);
  Player& guest = *players[1];
  guest.Do([&] {
    Pack(guest, {{"item_sc", 200}, {"item_wood", 10}, {"item_stone", 4}});
    Open(guest, "smith");
    EXPECT_FALSE(paused());
    Press(guest, {"weapon_club/Buy"});
    guest.Tap(TabLeft);
    Press(guest, {"weapon_club/Upgrade"});
    guest.Until(
        "the next upgrade's price", [&] { return guest.Read("weapon_club/_Prices") == "130 8 2 1"; }, 2);
    guest.Tap(Cancel);
    guest.Tap(Inventory);
    Press(guest, {"Carried/Slot3", "Equip"});
    // The club costs 45 of the 200 coins and its upgrade 70, which leaves 85; the wood (4 + 6) and
    // the stone (4) are used up.
    EXPECT_EQ(Carried(guest) + ", " + Wearing(guest), "sc*85, - shield_01 weapon_club");
  });
  Wait(0.5f);
  EXPECT_EQ(game().GetHero(guest.heroID())->weapon()->itemID(), "weapon_club");
  EXPECT_TRUE(top().empty() && Flying() == 0);
}

// By the master and by a guest, on a slow line.
class ItemsOfPeer : public ItemsTest, public testing::WithParamInterface<int> {
 protected:
  ItemsOfPeer() : players(PlayOnline(Market(), 2, Hands::Mouse)), player(*players[GetParam()]) { line(1).delay = 0.1; }
  // Must stay declared before player: members are initialized in this order, and player is bound
  // to an element of this vector.
  std::vector<Player*> players;
  Player& player;
};
INSTANTIATE_TEST_SUITE_P(, ItemsOfPeer, testing::Values(0, 1),
                         [](const auto& row) { return row.param ? "Guest" : "Host"; });

TEST_P(ItemsOfPeer, StoredSoldAndDroppedItemsAreNotDuplicated) {
  player.Do([&] {
    Pack(player, {{"item_wood", 9}, {"weapon_club", 1}, {"hat_hood", 1}, {"item_gold", 2}});
    Open(player, "storage");
    Drag("Carried/Slot0", "Stored/Slot1", GetParam());
    EXPECT_EQ(Stored(player) + ", " + Carried(player), "- wood*9, - weapon_club hat_hood gold*2");
    player.Tap(Cancel);

    Open(player, "huckster");
    // The gold sells for 32 apiece, and the 64 coins take Slot0, which the wood has left. So the
    // club is still in Slot1 and the hood in Slot2 below.
    Press(player, {"_SellToggle", "item_gold/SellAll"});
    player.Tap(Cancel);

    player.Tap(Inventory);
    Drag("Carried/Slot2", "_HatSlot", GetParam());
    Press(player, {"Carried/Slot1", "Drop"});
    EXPECT_EQ(Carried(player) + ", " + Wearing(player), "sc*64, hat_hood shield_01 weapon_shovel");
  });
  Wait(1);
  for (Player* each : players) {
    EXPECT_EQ(each->Do(OnTheGround), "weapon_club*1 ");
    EXPECT_EQ(each->Do([&] { return Worn(*game().GetHero(player.heroID())); }), "hat_hood shield_01 weapon_shovel");
  }
}

TEST_P(ItemsOfPeer, NewItemsShowInOpenBackpack) {
  player.Do([&] {
    Pack(player, {{"item_wood", 9}});
    player.Tap(Inventory);
    Give(player, "item_wood", 2);
    Give(player, "hat_hood", 1);
    Frames(2);
    EXPECT_EQ(Carried(player), "wood*11 hat_hood");
  });
}

TEST_P(ItemsOfPeer, ChestOpenedUnderAnotherWindowCanBeUsedAgain) {
  player.Do([&] {
    player.Approach("storage");
    player.Tap(Action);
    // Tapped without waiting for the chest, so that the map is the window on top two seconds
    // later.
    player.Tap(Map);
    Wait(2);
    EXPECT_EQ(top(), "_Map");
    player.Tap(Cancel);
    Wait(1);
    Open(player, "storage");
    EXPECT_EQ(top(), "_ChestWindow");
  });
}

}  // namespace items_test
