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

  // In coins: three tenths of its worth, upgrades included, at a shop that sells it, and two tenths at any other. None
  // at a shop without a list, and for what would fetch less than a coin.
  static std::shared_ptr<const Price> CreateSellPrice(const std::shared_ptr<gameitem::GameItem>& gi,
                                                      std::string_view shopName);
};

}  // namespace rpg::game
