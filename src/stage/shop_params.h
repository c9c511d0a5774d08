#pragma once

#include <string>

#include "runtime/core/object.h"

namespace rpg::ui {

// What a trader sends to the HUD to open a shop:
//   ClientEvents::SendEvent("open_shop", std::make_shared<ShopParams>(...))
struct ShopParams : rt::Record {
  std::string shopName;  // selects the catalogue
  std::string npcID, npcIcon;
  bool allowUpgrade = false, canUpgradeAllWeapons = false, canUpgradeAllHats = false, canUpgradeAllShields = false;
  bool allowSell = false;
  std::string heroID;  // the local hero who has opened the shop
};

}  // namespace rpg::ui
