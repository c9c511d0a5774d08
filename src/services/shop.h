#pragma once

#include <memory>
#include <string_view>

namespace vald::store {
class IStoreItems;
}
namespace rpg::gameitem {
class GameItem;
}

namespace rpg {

// The catalogue of all that can be bought, sold, held or upgraded: one shared definition for each item id, without an
// instance id. game::Shop decides which trader sells what.
class Shop {
 public:
  // Currencies are ordinary items.
  static constexpr std::string_view CURRENCY_SC_ID = "item_sc", CURRENCY_COIN_ID = CURRENCY_SC_ID;
  static constexpr std::string_view CURRENCY_HC_ID = "item_hc", CURRENCY_CRYSTAL_ID = CURRENCY_HC_ID;
  static constexpr std::string_view CURRENCY_R1_ID = "item_wood", CURRENCY_WOOD_ID = CURRENCY_R1_ID;
  static constexpr std::string_view CURRENCY_R2_ID = "item_stone", CURRENCY_STONE_ID = CURRENCY_R2_ID;

  static void Init();  // call it after the tables are loaded; until then the catalogue is empty
  static std::shared_ptr<const vald::store::IStoreItems> storeItems();
  // null if it isn't in the catalogue
  static std::shared_ptr<gameitem::GameItem> GetStoreGameItem(std::string_view itemID);
  static bool IsUsableItem(const gameitem::GameItem* gi);  // can be put on the quick panel
};

}  // namespace rpg
