#include "game/shop.h"

#include <climits>

#include "data/game_item_manager.h"
#include "data/upgradable_game_item.h"

namespace rpg::game {

namespace {

using gameitem::GameItem;

constexpr float kWantedGoodsShare = 0.3f, kOtherGoodsShare = 0.2f;

struct ShopStock {
  rt::OrderedMap<std::string, std::vector<std::string>> shopItems;
};
rt::PerPeer<ShopStock> s_stock;

Price AsPrice(const std::shared_ptr<const vald::store::IPrice>& price) {
  auto* lines = dynamic_cast<const Price*>(price.get());
  return lines ? *lines : Price();
}

// The price of getting the item. For equipment, this includes every level up to its own.
Price BasePrice(const GameItem& gi) {
  auto* upgradable = gi.asUpgradable();
  if (!upgradable) return AsPrice(gi.price());
  Price sum;
  if (!upgradable->known()) return sum;
  auto* levels = upgradable->GetParameter(upgradable->upgradeParameterName());
  for (int i = 0; i <= upgradable->upgradeIndex(); ++i) sum = sum + AsPrice(levels->GetUpgrade(i)->price());
  return sum;
}

// With `subprices`, every other item in the price counts as the coins of its own price, but only once, whatever its
// amount.
int GetCostInCoins(const Price& price, bool subprices) {
  std::int64_t coins = 0;
  for (const vald::store::IItemPrice& line : price.prices()) {
    if (line.itemID() == Shop::coinID) coins += line.amount();
    else if (auto good = subprices ? gameitem::GameItemManager::CreateGameItem(line.itemID()) : nullptr)
      coins += GetCostInCoins(AsPrice(good->price()), false);
  }
  return int(std::min<std::int64_t>(coins, INT_MAX));
}

}  // namespace

void Shop::SetShopItems(std::string_view shopName, std::vector<std::string> shopItems) {
  s_stock->shopItems[shopName] = std::move(shopItems);
}

std::shared_ptr<const Price> Shop::CreateSellPrice(const std::shared_ptr<GameItem>& gi, std::string_view shopName) {
  const std::vector<std::string>* sold = s_stock->shopItems.Get(shopName);
  if (!gi || shopName.empty() || !sold) return nullptr;
  float share = std::ranges::count(*sold, gi->itemID()) > 0 ? kWantedGoodsShare : kOtherGoodsShare;
  int amount = int(float(GetCostInCoins(BasePrice(*gi), true)) * share + 0.5f);
  if (amount < 1) return nullptr;
  auto price = std::make_shared<Price>();
  price->AddPrice(coinID, amount);
  return price;
}

}  // namespace rpg::game
