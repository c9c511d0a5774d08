#include "services/shop.h"

#include "data/game_item_manager.h"
#include "data/plain_items.h"
#include "foundation/store/helpers.h"
#include "runtime/core/peer.h"

namespace rpg {

using gameitem::GameItem;

namespace {

struct ShopState {
  std::shared_ptr<vald::store::helpers::StoreItems> storeItems = std::make_shared<vald::store::helpers::StoreItems>();
  rt::OrderedMap<std::string, std::shared_ptr<GameItem>> storeGameItems;
};
rt::PerPeer<ShopState> s_shop;

}  // namespace

void Shop::Init() {
  std::vector<std::shared_ptr<GameItem>> goods = gameitem::GameItemManager::GetAllGameItems();
  std::erase_if(goods, [](const auto& gi) {  // leaves out ids of other kinds, which rows of the items' table may have
    using enum GameItem::Type;
    GameItem::Type type = gi->gameItemType();
    return type != Weapon && type != Hat && type != Shield && type != Item && type != Hero;
  });
  s_shop->storeItems->Set({goods.begin(), goods.end()}, {});
  for (const auto& gi : goods) s_shop->storeGameItems[gi->itemID()] = gi;
}

std::shared_ptr<const vald::store::IStoreItems> Shop::storeItems() {
  return s_shop->storeItems;
}

std::shared_ptr<GameItem> Shop::GetStoreGameItem(std::string_view itemID) {
  auto* gi = s_shop->storeGameItems.Get(itemID);
  return gi ? *gi : nullptr;
}

bool Shop::IsUsableItem(const GameItem* gi) {
  return gi && gi->asItem() && gi->asItem()->itemType() != gameitem::Item::ItemType::Unknown;
}

}  // namespace rpg
