#include <climits>

#include "data/localization.h"
#include "foundation/record_json.h"
#include "game/events/items.h"
#include "game/shop.h"
#include "game/store_storage.h"
#include "hero_kit.h"
#include "kit/game_data.h"
#include "shell/services/asset_data_reader.h"

namespace hero_test {
namespace {

using rpg::game::Game;
using rpg::game::Shop;
using vald::store::Store;

// As the game sets it up for each hero.
Store StoreOf(std::shared_ptr<Hero> hero) {
  auto goods = rpg::gameitem::GameItemManager::GetAllGameItems();
  vald::store::helpers::StoreItems catalogue;
  catalogue.SetGoods({goods.begin(), goods.end()});
  Store store;
  store.Init(catalogue, std::make_shared<Game::StoreStorage>(hero),
             [](std::string_view id) { return std::dynamic_pointer_cast<vald::store::IInstance>(Make(id)); });
  return store;
}

struct TradeTest : HeroTest {
  TradeTest() {
    Shop::SetShopItems("market", {"item_sc"});
    Shop::SetShopItems("market", {"item_skin", "item_wood", "item_stone", "item_torch", "weapon_axe"});
    Shop::SetShopItems("witch", {});
  }
  static int Coins(const std::shared_ptr<GameItem>& gi, std::string_view shopName) {
    auto price = Shop::CreateSellPrice(gi, shopName);
    if (!price) return -1;
    EXPECT_TRUE(price->priceCount() == 1 && price->GetPrice(0).itemID() == "item_sc");
    return price->GetPrice(0).notScaledAmount();
  }
  Store store = StoreOf(hero);
};

TEST_F(TradeTest, ShopPaysMoreForItemsItSells) {
  auto upgraded = Make("weapon_axe");
  ASSERT_TRUE(upgraded->asUpgradable()->SetUpgradeIndex("weaponUpgrade", 2));
  const std::tuple<std::shared_ptr<GameItem>, int, int> cases[] = {
      {Make("item_skin"), -1, -1},  // worth 1
      {Make("item_wood"), 2, 1},    // 5
      {Make("item_stone"), 5, 3},   // 10, and 5 for its wood, however much
      {Make("item_torch"), 11, 7},  // 20 + 5 + 10: the wood in its stone counts nothing
      {Make("weapon_axe"), 30, 20},
      {upgraded, 59, 39},  // 100 + 50 + 40, and 5 for the wood of both upgrades
      {Make("item_sc"), -1, -1},
      {Make("weapon_stick"), -1, -1},
      {hero, -1, -1},
      {nullptr, -1, -1},
  };
  for (auto& [gi, listed, elsewhere] : cases) {
    SCOPED_TRACE(gi ? gi->itemID() : "none");
    EXPECT_EQ(std::pair(Coins(gi, "market"), Coins(gi, "witch")), std::pair(listed, elsewhere));
    EXPECT_EQ(std::pair(Coins(gi, "nobody"), Coins(gi, "")), std::pair(-1, -1));
  }
  rpg::Price::SetPriceMultiplier(2);
  EXPECT_EQ(Coins(Make("weapon_axe"), "market"), 60);
}

TEST_F(TradeTest, StoreTradesThroughMainBackpack) {
  Give("weapon_stick");
  Give("item_sc", 200);
  std::string axe;
  EXPECT_TRUE(store.BuyItem("weapon_axe", axe) && store.BuyItem("item_wood", 4));
  EXPECT_EQ(Carried(), "sc*80 weapon_axe wood*4 -");
  EXPECT_EQ(Sent(), (Lines{"S2S_OnPutToBackpack type=Backpack gameItem=iid3 amount=1",
                           "S2S_TakenFromBackpack type=Backpack entityID=item_sc amount=100",
                           "S2S_OnPutToBackpack type=Backpack itemID=item_wood amount=4",
                           "S2S_TakenFromBackpack type=Backpack entityID=item_sc amount=20"}));

  ASSERT_TRUE(hero->EquipWeapon(1));
  EXPECT_TRUE(store.UpgradeInstance(axe, "weaponUpgrade") && store.UpgradeInstance("iid1", "Backpack"));
  EXPECT_FALSE(store.UpgradeInstance("iid1", "heroLevel"));
  hero->UpdateAfterUpgrade();
  EXPECT_EQ(hero->weapon()->damage(), 12);
  EXPECT_EQ(Carried(), "sc*20 - wood - - -");

  auto price = Shop::CreateSellPrice(hero->weapon(), "market");
  EXPECT_EQ(store.GetGoodAmount(axe), 1);
  EXPECT_FALSE(store.SellItemInstance(axe, price.get()));  // not out of the hero's hand
  ASSERT_TRUE(hero->UnequipWeapon());
  EXPECT_TRUE(store.SellItemInstance(axe, price.get()));
  EXPECT_TRUE(store.SellItem("item_wood", 1, Shop::CreateSellPrice(Make("item_wood"), "market").get()));
  EXPECT_EQ(Carried(), "sc*69 - - - - -");
  EXPECT_FALSE(store.GetGoodInstance(axe) || store.GetGoodInstance("item_sc") || store.TakeGood("item_torch", 1));
  EXPECT_EQ(log.errors(), Lines());
}

TEST_F(TradeTest, FailedTradeTakesNeitherMoneyNorItems) {
  Give("item_sc", INT_MAX - 1);
  auto cap = Give("hat_cap");
  auto wood = Give("item_wood", 9);
  Give("item_skin");
  std::string bought;
  EXPECT_FALSE(store.BuyItem("hat_pot", bought) || store.BuyItem("item_stone", 1));
  EXPECT_FALSE(store.SellItem("item_wood", 9, Shop::CreateSellPrice(wood, "market").get()));
  EXPECT_FALSE(store.SellItemInstance(cap->instanceID(), Shop::CreateSellPrice(cap, "market").get()));
  EXPECT_EQ(Carried(), "sc*2147483646 hat_cap wood*9 skin");
}

TEST(HeroDataTest, DamageIsSummedPerTarget) {
  Game::HeroData data;
  for (auto* loid : {"wolf", "bear", "wolf"}) data.AddDamage(loid, 2.5f);
  EXPECT_EQ(std::tuple(data.GetDamage("wolf"), data.GetDamage("bear"), data.GetDamage("owl")), std::tuple(5, 2.5, 0));
}

// With the game's own tables, skills and texts

using ShippedHeroTest = kit::PeerTest;

TEST_F(ShippedHeroTest, RichHeroCanBuyAndLearnEverything) {
  kit::StartGameData();
  auto skills = vald::FromJSON<Hero::SkillsData>(rpg::AssetDataReader().LoadString("Core/HeroSkills"));
  auto hero = std::dynamic_pointer_cast<Hero>(Make("hero_incognito"));
  ASSERT_TRUE(skills && hero);
  hero->InitHero(skills);
  Store store = StoreOf(hero);
  auto fund = [&](const std::shared_ptr<const vald::store::IPrice>& price) {
    for (auto& line : dynamic_cast<const rpg::Price&>(*price).prices()) store.GiveItem(line.itemID(), line.amount());
  };
  auto upgradeToTheEnd = [&](const rpg::gameitem::UpgradableGameItem& good) {
    std::string_view parameterID = good.upgradeParameterName();
    for (int i = 1; i < good.upgradeCount(); ++i) {
      fund(good.GetParameter(parameterID)->GetUpgrade(i)->price());
      EXPECT_TRUE(store.UpgradeInstance(good.instanceID(), parameterID)) << good.itemID() << " " << i;
    }
  };

  hero->AddExperience(1'000'000);
  EXPECT_EQ(hero->level(), hero->upgradeCount());
  upgradeToTheEnd(*hero->backpackGameItem());
  upgradeToTheEnd(*hero->campChestGameItem());
  hero->UpdateAfterUpgrade();
  for (auto& good : rpg::gameitem::GameItemManager::GetAllGameItems()) {
    if (!good->instance() || !good->price()) continue;
    std::string id;
    fund(good->price());
    ASSERT_TRUE(store.BuyItem(good->itemID(), id)) << good->itemID();
    upgradeToTheEnd(*hero->GetItem(id)->asUpgradable());
    int slot = hero->backpack().GetSlotIndex(id);
    EXPECT_TRUE(hero->EquipWeapon(slot) || hero->EquipHat(slot) || hero->EquipShield(slot) || hero->HasItem(id));
  }

  ASSERT_EQ(skills->skills.size(), rt::TypeOf<Hero::SkillType>().enumerators.size() - 1);
  for (auto& [type, skill] : skills->skills) {  // the file lists none before the one that opens it
    std::string name = rt::EnumName(type);
    SCOPED_TRACE(name);
    EXPECT_EQ(skill.skillType, type);
    for (auto& level : skill.levels) {
      for (auto& [itemID, amount] : level.upgradeCost) EXPECT_TRUE(store.GiveItem(itemID, amount));
      ASSERT_TRUE(hero->CanUpgradeSkill(type) && hero->UpgradeSkill(type));
      for (auto& [itemID, amount] : level.upgradeCost) EXPECT_TRUE(hero->TakeFromBackpack(kMain, itemID, amount));
    }
    EXPECT_TRUE(hero->UseSkill(type) && hero->GetSkill(type)->onCooldown());
    for (auto* ending : {"", "_desc", "_next"}) EXPECT_NE(rpg::Localization::GetSubstitution(name + ending), "");
  }
  EXPECT_FALSE(hero->HasItem("item_sc"));

  std::string saved = vald::ToJSON(*hero);
  auto loaded = vald::FromJSON<Hero>(saved);
  ASSERT_TRUE(loaded);
  loaded->InitHero(skills);
  EXPECT_EQ(vald::ToJSON(*loaded), saved);
  EXPECT_EQ(loaded->fullDamage(), hero->fullDamage());
  EXPECT_EQ(log.errors(), Lines());
}

}  // namespace
}  // namespace hero_test
