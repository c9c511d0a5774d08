#include "world/interaction/hio_shop.h"

#include "game/game.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "stage/shop_params.h"

RT_DESCRIBE(rpg::gameobject::HIO_Shop) {
  type.editor("_ShopName", &HIO_Shop::_ShopName)
      .editor("_NPCIcon", &HIO_Shop::_NPCIcon)
      .editor("_AllowUpgrades", &HIO_Shop::_AllowUpgrades)
      .editor("_CanUpgradeAllWeapons", &HIO_Shop::_CanUpgradeAllWeapons)
      .editor("_CanUpgradeAllHats", &HIO_Shop::_CanUpgradeAllHats)
      .editor("_CanUpgradeAllShields", &HIO_Shop::_CanUpgradeAllShields)
      .editor("_AllowSell", &HIO_Shop::_AllowSell);
}

namespace rpg::gameobject {

void HIO_Shop::OnInteraction(std::string_view actorID) {
  if (!TakeRequest(actorID)) return;
  auto shop = std::make_shared<rpg::ui::ShopParams>();
  shop->shopName = _ShopName;
  shop->npcID = loid();
  shop->npcIcon = _NPCIcon;
  shop->allowUpgrade = _AllowUpgrades;
  shop->canUpgradeAllWeapons = _CanUpgradeAllWeapons;
  shop->canUpgradeAllHats = _CanUpgradeAllHats;
  shop->canUpgradeAllShields = _CanUpgradeAllShields;
  shop->allowSell = _AllowSell;
  shop->heroID = actorID;
  ClientEvents::SendEvent("open_shop", shop);
}

}  // namespace rpg::gameobject
