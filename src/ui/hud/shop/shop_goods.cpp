/*
 * Finds a trader's list of item ids by name, copies it and drops the ids that the story hasn't
 * unlocked yet. Progress is read on each call, so the goods must be asked for again after the
 * story moves on.
 */
#include "ui/hud/shop/shop_goods.h"

#include "data/global_params.h"
#include "foundation/collections.h"
#include "game/game_levels.h"
#include "game/game_variables.h"

namespace rpg::ui {

namespace {

using Goods = GlobalParams::Shop;

constexpr std::pair<std::string_view, std::vector<std::string> Goods::*> kTraderGoods[] = {
    {"smith", &Goods::smithItems},
    {"huckster", &Goods::hucksterItems},
    {"worker", &Goods::workerItems},
    {"boiler", &Goods::boilerItems},
    {"dealer", &Goods::dealerItems},
    {"pumpkinSeller", &Goods::pumpkinSellerItems},
    {"royalSmith", &Goods::royalSmithItems},
    {"witch", &Goods::witchItems},
    {"citadelWorker", &Goods::citadelWorkerItems},
    {"citadelSmith", &Goods::citadelSmithItems},
};

// Traders without a rule here, such as the dealer, offer their whole list from the start.
bool IsNotYetForSale(std::string_view shopName, std::string_view itemID, game::GameVariables& progress) {
  if (shopName == "smith" || shopName == "worker")
    return itemID.starts_with("item_defense_") && !progress.GetGlobalQuestVariable_Bool("gf_pumpkin_saved");
  if (shopName != "boiler") return false;
  // Each potion waits for its own level: with the tavern open and the swamp closed, the boiler
  // offers poison but not speed.
  return (itemID == "item_potion_poison" && !progress.IsLevelOpen(game::GameLevels::tavernLocationID)) ||
         (itemID == "item_potion_speed" && !progress.IsLevelOpen(game::GameLevels::swampLocationID));
}

}  // namespace

std::optional<std::vector<std::string>> ShopGoods(std::string_view shopName, game::GameVariables& progress) {
  for (auto [name, list] : kTraderGoods) {
    if (name != shopName) continue;
    // A copy, so that the filter below doesn't shrink the shared list for later calls.
    std::vector<std::string> goods = GlobalParams::shop().*list;
    vald::utils::Array::UnstableRemoveAll(goods,
                                          [&](const std::string& id) { return IsNotYetForSale(name, id, progress); });
    return goods;
  }
  return std::nullopt;
}

}  // namespace rpg::ui
