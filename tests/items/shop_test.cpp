/*
 * Drives the shop window as a player would and compares its rows, prices and messages with what
 * the hero then holds. Most checks come in pairs: an action in the window, then the backpack, the
 * coins or the list it must have changed. One group runs the same trade with each input device;
 * the others deal with presses that come too soon, selling and upgrading to the limit, and wares
 * that can't be offered. Timing matters throughout, so the waits between presses are part of what
 * is tested.
 */
#include "game/shop.h"
#include "items/items_test.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/toggle.h"
#include "runtime/ui/focus.h"
#include "stage/shop_params.h"
#include "ui/hud/shop/shop_slot.h"
#include "ui/hud/shop/shop_window.h"

namespace items_test {

using enum ControlType;

namespace {

// Of the list that shows.
std::string Rows() {
  // Names are joined by single spaces in the order of the rows, and a list without rows gives an
  // empty text.
  std::string all;
  for (auto* row : UiDriver::Find("_ShopWindow/Goods")->GetAllInChildren<ui::ShopSlot>(false))
    all += (all.empty() ? "" : " ") + row->name();
  return all;
}

// Also false when nothing is found at the path, so a false result doesn't prove that the button is
// there.
bool Usable(std::string_view path) {
  return UiDriver::Find(path) && UiDriver::Find(path)->Get<rt::Button>()->canBeUsed();
}

}  // namespace

class ShopByDevice : public WithEachDevice {
 protected:
  // The mouse goes straight to the named tab, while a key only steps to a neighbour. So the caller
  // has to pass the key that leads to this tab from the one now open: TabLeft goes from buying to
  // upgrades, and from there to selling.
  void TurnTo(Player& player, std::string_view tab, ControlType key) {
    if (GetParam() == Hands::Mouse) player.Press(tab);
    else player.Tap(key);
    Frames(3);
  }
};
INSTANTIATE_TEST_SUITE_P(, ShopByDevice, kEachDevice, kit::NameOfHands);

TEST_P(ShopByDevice, ItemsCanBeBoughtUpgradedAndSold) {
  Player& player = PlayWith({{"item_sc", 300}, {"item_wood", 10}, {"item_stone", 4}}, GetParam());
  Open(player, "smith");
  EXPECT_EQ(Rows(), "weapon_club hat_hood shield_01 item_metal") << "the shovel is here to stay";
  EXPECT_FALSE(Usable("hat_hood/Buy")) << "it takes a skin";

  Press(player, {"weapon_club/Buy", "item_metal/Buy"});
  // The amount starts at 1, so two steps make 3, at 25 coins each. With 45 for the club, 300 - 45
  // - 75 leaves 180.
  for (int i = 0; i < 2; ++i) player.Tap(Right), Frames();
  EXPECT_EQ(player.Read("ShopAmount/_Amount") + " for " + player.Read("ShopAmount/_Cost"), "3 for 75");
  Press(player, {"Confirm"});
  EXPECT_EQ(Held(player.hero()), "sc*180 wood*6 stone*4 weapon_club metal*3");
  // The panel is read only after the icons have landed, whereas the backpack is compared without
  // waiting for them.
  player.Until(
      "the flying icons to arrive", [] { return Flying() == 0; }, 4);
  Frames(2);
  EXPECT_EQ(player.Read("_CurrencyPanel"), "180 0 6 4");

  TurnTo(player, "_UpgradeToggle", TabLeft);
  EXPECT_EQ(Rows(), "weapon_shovel weapon_club");
  Press(player, {"weapon_club/Upgrade"});
  // The upgrade has taken 70 coins, 6 wood and 4 stone. The emptied slots stay as gaps, and the
  // club keeps its place.
  EXPECT_EQ(Held(player.hero()), "sc*110 - - weapon_club metal*3");
  EXPECT_EQ(player.Read("weapon_club/_Prices"), "130 8 2 1");
  // The next upgrade of the club asks for 130 coins, and only 110 are left.
  EXPECT_FALSE(Usable("weapon_club/Upgrade") || Usable("weapon_shovel/Upgrade"));

  TurnTo(player, "_SellToggle", TabLeft);
  EXPECT_EQ(Rows(), "weapon_club item_metal") << "wood and stone have gone into the club";
  // Read from the row before the sale, so that the check below follows whatever price the shop
  // offers.
  int offered = std::stoi(player.Read("weapon_club/_Prices"));
  Press(player, {"weapon_club/Sell"});
  EXPECT_EQ(player.Has("item_sc"), 110 + offered);
  Press(player, {"item_metal/Sell", "Confirm"});
  EXPECT_EQ(player.Read("item_metal/_ItemAmount"), "2");
  if (GetParam() == Hands::Gamepad) player.Tap(SellAll);
  else Press(player, {"item_metal/SellAll"});
  Frames();
  EXPECT_TRUE(Rows().empty() && player.Sees("_NoRows"));
  EXPECT_EQ(player.Has("item_metal"), 0);
  TurnTo(player, "_UpgradeToggle", TabRight);
  EXPECT_EQ(Rows(), "weapon_shovel");
  player.Tap(Cancel);
  EXPECT_TRUE(!paused() && Flying() == 0);
}

using Shops = ItemsTest;

TEST_F(Shops, SecondOfTwoQuickPressesBuysNothing) {
  Player& player = PlayWith({{"item_sc", 45}}, Hands::Keyboard);
  Open(player, "huckster");
  Wait(1);
  player.Select("item_apple/Buy");
  // The first press opens the choice of an amount; the second comes too soon to confirm it, so all
  // 45 coins are still there. The later press confirms one apple for 6.
  for (int presses = 0; presses < 2; ++presses) player.Tap(Submit), Wait(0.1f);
  Wait(1);
  machine().Picture("how_many");
  EXPECT_TRUE(player.Sees("ShopAmount/_Amount"));
  EXPECT_EQ(player.Has("item_sc"), 45);
  player.Tap(Submit);
  Frames(6);
  EXPECT_EQ(player.Has("item_sc"), 39);

  Give(player, "item_sc", 100);
  // With the 39 coins left this would pay for two clubs at 45 coins and 4 wood each, so only the
  // guard against quick presses can keep the count at one.
  Give(player, "item_wood", 8);
  player.Tap(Cancel);
  Open(player, "smith");
  Wait(1);
  for (int presses = 0; presses < 2; ++presses) player.Tap(Submit), Wait(0.1f);
  EXPECT_EQ(player.Has("weapon_club"), 1);
}

TEST_F(Shops, DoublePressTradesOnlyOnce) {
  Player& player = PlayWith({}, Hands::Keyboard);
  while (player.hero().level() < 9) player.hero().AddExperience(player.hero().GetNextLevelExperience());
  const Amounts things{{"item_sc", 900},  {"hat_hood", 1},    {"weapon_club", 1},      {"item_metal", 20},
                       {"item_wood", 90}, {"item_stone", 90}, {"item_crystal_blue", 5}};
  // Packs the same goods for each run, so that the returned texts can be compared. The pause also
  // follows the last press, before Cancel.
  auto heldAfter = [&](std::string_view tab, std::string_view button, int presses, float pause) {
    Pack(player, things);
    Open(player, "smith");
    UiDriver::Find(tab)->Get<rt::Toggle>()->SetOn(true);
    Frames(3);
    rt::Focus::Select(UiDriver::Find(button));
    // A press soon after the shop opens is not taken for a purchase, as the end of this test
    // shows; without this wait the first press might not count.
    Wait(1);
    for (int i = 0; i < presses; ++i) player.Tap(Submit), Wait(pause);
    player.Tap(Cancel);
    Frames(3);
    EXPECT_EQ(top(), "") << "a press that cancels always counts";
    return Held(player.hero());
  };
  // Each row holds a pause after which a second press must be ignored and a longer one after which
  // it must count. Buying needs longer pauses than selling and upgrading.
  for (auto [tab, button, accidental, meant] : {std::tuple{"_BuyToggle", "weapon_club/Buy", 0.6f, 0.9f},
                                                {"_SellToggle", "weapon_club/Sell", 0.15f, 0.25f},
                                                {"_UpgradeToggle", "weapon_club/Upgrade", 0.15f, 0.25f}}) {
    const std::string once = heldAfter(tab, button, 1, accidental);
    // Shows that a single press trades at all; otherwise the comparison of one press with two
    // would pass with nothing sold.
    EXPECT_NE(once, heldAfter(tab, button, 0, accidental)) << button;
    EXPECT_EQ(once, heldAfter(tab, button, 2, accidental)) << button;
    EXPECT_NE(once, heldAfter(tab, button, 2, meant)) << button << ": the second press was meant";
  }

  Pack(player, things);
  player.Approach("smith");
  player.Tap(Action);
  Wait(0.6f);
  player.Tap(Submit);
  Wait(0.5f);
  EXPECT_EQ(player.Has("item_sc"), 900) << "the second press was for the stall";
  EXPECT_EQ(top(), "_ShopWindow");
}

TEST_F(Shops, BuyingQuicklyLosesNoPress) {
  Player& player = PlayWith({{"item_sc", 100}}, Hands::Keyboard);
  Open(player, "huckster");
  player.Select("item_apple/Buy");
  Wait(1);
  for (int apples = 0; apples < 5; ++apples) {
    // Each apple takes two presses, one to open the amount and one to confirm it, so ten presses
    // must give exactly five apples.
    player.Tap(Submit), Wait(0.5f);  // the amount has to be seen
    player.Tap(Submit), Wait(0.25f);
  }
  EXPECT_EQ(player.Has("item_apple"), 5);
}

TEST_F(Shops, KeyBuysNothingWhenHeroArrivesByClick) {
  Player& player = PlayWith({{"item_sc", 300}, {"item_wood", 10}, {"item_stone", 4}}, Hands::Mouse);
  player.Click(player.PlaceOf("smith") + rt::kUp * 0.5f);
  player.Until("the shop", [] { return App::onUI() == OnUIType::OnShop; });
  // Space is tapped every second frame for 0.4 seconds of game time, from the moment the shop
  // opens. None of these taps may buy, but one after a further pause must.
  for (float seconds = 0; seconds < 0.4f; seconds += 2 * kFrame)
    machine().keyboard().Tap(SDL_SCANCODE_SPACE), Frames(2);
  EXPECT_EQ(player.Has("item_sc"), 300);
  Wait(0.8f);
  machine().keyboard().Tap(SDL_SCANCODE_SPACE);
  Frames(3);
  EXPECT_LT(player.Has("item_sc"), 300);
}

TEST_F(Shops, SellAllSellsEveryStackOfItem) {
  Player& player = PlayWith({{"item_stone", 1}, {"item_gold", 2}, {"item_wood", 1}, {"item_gold", 3}}, Hands::Gamepad);
  Open(player, "huckster");
  player.Tap(TabRight);
  EXPECT_EQ(Rows(), "item_stone item_gold item_wood item_gold");
  // A row with a single stone has no button to sell all, and this shop has no tab for upgrades, so
  // one step of TabRight was enough to reach selling.
  EXPECT_FALSE(player.Sees("item_stone/SellAll") || player.Sees("_UpgradeToggle"));
  Frames(3);
  player.Tap(Right);  // to a button that this row lacks
  player.Tap(Down);
  player.Tap(SellAll);
  EXPECT_EQ(Rows(), "item_stone item_wood");
  EXPECT_EQ(rt::Focus::selected(), UiDriver::Find("item_stone/Sell"));

  std::set<int> counted;
  // The comma records the coins shown at each look and then tests whether the icons have landed.
  // The set is sorted, so its ends are the smallest and the largest number seen.
  player.Until(
      "the coins to arrive", [&] { return counted.insert(std::stoi(player.Read("Coins"))), Flying() == 0; }, 4);
  Frames(2);
  // Both stacks are gone with one press: 2 + 3 gold at 32 each make 160.
  EXPECT_EQ(player.Has("item_sc"), 160);
  EXPECT_EQ(player.Read("Coins"), "160");
  EXPECT_TRUE(*counted.begin() == 0 && counted.size() > 3 && *counted.rbegin() <= 160);
}

TEST_F(Shops, BackpackUpgradesStopAtLargestSize) {
  Player& player = PlayWith({{"item_sc", 9000},
                             {"item_skin", 3},
                             {"item_cloth", 4},
                             {"item_leather", 18},
                             {"item_silver", 2},
                             {"item_gold", 2}});
  Open(player, "worker");
  Press(player, {"_UpgradeToggle"});
  EXPECT_EQ(Rows(), "CampChest Backpack");
  // Four upgrades take the backpack from level 1 to 5, after which the row offers no price.
  for (int i = 0; i < 4; ++i) Press(player, {"Goods/Backpack/Upgrade"});
  EXPECT_EQ(player.hero().backpack().slotCount(), 30);
  EXPECT_EQ(player.Read("Goods/Backpack"), "5 Backpack As good as it gets Upgrade");
  EXPECT_FALSE(Usable("Goods/Backpack/Upgrade"));

  player.Tap(Cancel);
  // The last shop was closed on its upgrades, a tab that this one lacks, so the list must not open
  // there.
  Open(player, "huckster");
  EXPECT_TRUE(Rows().starts_with("item_apple")) << "who upgrades nothing shows the goods";
}

TEST_F(Shops, UnknownItemsAreNotOfferedInShop) {
  Player& player = PlayWith({{"item_sc", 500}, {"item_wood", 20}});
  auto offer = [&](Lines goods) {
    hud().CloseCurrentWindow();
    hud()._ShopWindow->Reset(game().firstHero(), std::move(goods), {});
    hud().OpenWindow(hud()._ShopWindow, player.heroID());
    return Rows();
  };
  Hero& hero = player.hero();
  while (hero.level() < 2) hero.AddExperience(hero.GetNextLevelExperience());
  // At level 2 the sword is left out without an error, while the unknown item and the coins are
  // each reported. One level later the sword is offered too.
  EXPECT_EQ(offer({"weapon_sword", "item_nonsense", "item_sc", "item_apple"}), "item_apple");
  Lines errors = TakeErrors();
  ASSERT_EQ(errors.size(), 2u);
  EXPECT_TRUE(errors[0].ends_with("no such game item item_nonsense") && errors[1].ends_with("item item_sc"));
  hero.AddExperience(hero.GetNextLevelExperience());
  EXPECT_EQ(offer({"weapon_sword", "weapon_club", "item_apple"}), "weapon_sword weapon_club item_apple");

  Press(player, {"item_apple/Buy"});
  player.Hold(Right), Wait(4), player.Release(Right);
  // At 6 coins an apple, 83 cost 498 and 84 would cost 504, more than the 500 held.
  EXPECT_EQ(player.Read("ShopAmount/_Amount"), "83") << "as many as it can pay for";
  player.Tap(Cancel);
  EXPECT_TRUE(top() == "_ShopWindow" && player.Has("item_apple") == 0);

  Give(player, "item_stone", 1);
  while (hero.backpack().HasEmptySlot()) Give(player, "hat_hood", 1);
  // Coins and wood suffice for the club, and paying would empty no slot, so only the lack of room
  // can refuse it. Nothing may be charged then.
  Press(player, {"weapon_club/Buy"});
  EXPECT_TRUE(player.Has("item_sc") == 500 && Flying() == 0);
  Wait(0.5f);
  EXPECT_EQ(player.Read("_Notification"), "Your backpack is full. Tace may have a larger one.");
  machine().Picture("full");
}

}  // namespace items_test
