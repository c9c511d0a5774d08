/*
 * Checks the shop's item catalogue and the arithmetic of Money. The first test takes the catalogue
 * before Shop::Init and goes on using the same object, so it holds only if Init fills that object
 * in place. The second works on one purse, whose last change is meant to leave an error in the
 * log.
 */
#include "data/game_item_manager.h"
#include "kit/game_data.h"
#include "services/money.h"
#include "services/shop.h"
#include "services_kit.h"

namespace services_test {
namespace {

using rpg::Money;
using rpg::Shop;
using EconomyTest = kit::PeerTest;

TEST_F(EconomyTest, CatalogueListsEachItemOnce) {
  kit::StartGameData();
  auto catalogue = Shop::storeItems();
  EXPECT_TRUE(catalogue->goods().empty());
  EXPECT_FALSE(Shop::GetStoreGameItem("item_sc"));

  Shop::Init();
  for (std::string_view id : {Shop::CURRENCY_COIN_ID,
                              Shop::CURRENCY_CRYSTAL_ID,
                              Shop::CURRENCY_WOOD_ID,
                              Shop::CURRENCY_STONE_ID,
                              {"weapon_axe"},
                              {"hat_hood"},
                              {"shield_01"},
                              {"hero_incognito"}}) {
    auto gi = Shop::GetStoreGameItem(id);
    ASSERT_TRUE(gi) << id;
    EXPECT_EQ(std::ranges::count(catalogue->goods(), gi), 1) << id;
    // Either the item has an instance and an empty instanceID, or it has none and answers with the
    // id it was found by.
    EXPECT_EQ(gi->instanceID(), gi->instance() ? "" : id);
  }
  for (const char* id : {"enemy_wolf", "locobj_drop", "item_unknown", ""})
    EXPECT_FALSE(Shop::GetStoreGameItem(id)) << id;

  EXPECT_TRUE(Shop::IsUsableItem(Shop::GetStoreGameItem("item_apple").get()));
  for (const char* id : {"item_wood", "weapon_axe", ""})
    EXPECT_FALSE(Shop::IsUsableItem(Shop::GetStoreGameItem(id).get())) << id;
}

TEST_F(EconomyTest, SubtractingMoneyStopsAtZeroPerCurrency) {
  Money purse(10, -3, 2);
  // The -3 counts as nothing in the sum, so the middle amount becomes 0 + 1 = 1.
  EXPECT_EQ(purse + Money(1, 1, 1), Money(11, 1, 3));
  EXPECT_EQ(purse - Money(4, 1, 5), Money(6, 0, 0));
  EXPECT_EQ(purse * 3, Money(30, 0, 6));
  EXPECT_EQ(purse * -1, Money::ZERO);
  EXPECT_TRUE(purse.Enough(Money(10, 0, 1)));
  EXPECT_TRUE(purse.Insufficient(Money(Money::Type::HC, 1)));

  // Add, unlike the minus operator, doesn't stop at zero: 2 - 5 stays -3.
  purse.Add(Money::Type::Stone, -5);
  EXPECT_EQ(purse.stone(), -3);
  EXPECT_TRUE(log.Has("negative resource amount detected"));
}

}  // namespace
}  // namespace services_test
