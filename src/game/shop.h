#pragma once

#include "data/price.h"

namespace rpg::gameitem {
class GameItem;
}

namespace rpg::game {

// What each trader sells, and what traders pay.
class Shop {
 public:
  static constexpr std::string_view coinID = "item_sc";

  static void SetShopItems(std::string_view shopName, std::vector<std::string> shopItems);

  // In coins: 30 % of the item's value, upgrades included, at a shop that sells it, and 20 % at any other. Null at a
  // shop without a list, and for an item that would bring less than one coin.
  static std::shared_ptr<const Price> CreateSellPrice(const std::shared_ptr<gameitem::GameItem>& gi,
                                                      std::string_view shopName);
};

}  // namespace rpg::game
