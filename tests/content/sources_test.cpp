#include <set>

#include "data/game_item_manager.h"
#include "data/game_param_manager.h"
#include "data/global_params.h"
#include "data/upgradable_game_item.h"
#include "game/hero/hero.h"
#include "game/storage/data_provider.h"
#include "kit/game_data.h"
#include "kit/kit.h"
#include "shell/services/asset_data_reader.h"

namespace {

using namespace rpg;

class PricesTest : public kit::PeerTest {
 protected:
  void Ask(std::string_view who, const std::shared_ptr<const vald::store::IPrice>& price) {
    if (auto* lines = dynamic_cast<const vald::store::IStorePrice*>(price.get()))
      for (const auto& line : lines->prices()) askers[line.itemID()] = who;
  }
  void AskForUpgrades(std::string_view who, const vald::store::IUpgradeParameter* levels) {
    for (int i = 0; levels && i < levels->upgradeCount(); ++i) Ask(who, levels->GetUpgrade(i)->price());
  }

  std::map<std::string, std::string> askers;  // by what they ask for
};

// What lies about or is won is there once, and can be sold, spent or left behind.
TEST_F(PricesTest, EveryItemNeededAsPaymentIsSoldInShops) {
  kit::StartGameData();
  for (const auto& item : gameitem::GameItemManager::GetAllGameItems()) {
    Ask(item->itemID(), item->price());
    if (auto* gear = dynamic_cast<const gameitem::UpgradableGameItem*>(item.get()))
      for (const auto& levels : gear->parameters()) AskForUpgrades(item->itemID(), levels.get());
  }
  AskForUpgrades("the backpack", GameParamManager::GetHerobackpack("Backpack").get());
  game::DataReader assets{std::make_shared<AssetDataReader>(), std::make_shared<game::DataSerializer_Json>()};
  const auto skills = assets.Load<gameitem::Hero::SkillsData>("Core/HeroSkills");
  for (const auto& [type, skill] : skills->skills)
    for (const auto& level : skill.levels)
      for (const auto& [itemID, amount] : level.upgradeCost) askers[itemID] = fmt::format("skill {}", int(type));

  GlobalParams::Init();
  const GlobalParams::Shop& shop = GlobalParams::shop();
  std::set<std::string> sold{"item_sc"};  // whatever is sold brings coins
  for (const auto* wares : {&shop.smithItems, &shop.hucksterItems, &shop.workerItems, &shop.boilerItems,
                            &shop.dealerItems, &shop.pumpkinSellerItems, &shop.royalSmithItems, &shop.witchItems})
    sold.insert(wares->begin(), wares->end());
  EXPECT_GT(askers.size(), 20u);
  for (const auto& [itemID, who] : askers) EXPECT_TRUE(sold.contains(itemID)) << itemID << ", for " << who;
}

}  // namespace
