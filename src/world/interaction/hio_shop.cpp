#include "world/interaction/hio_shop.h"

#include "game/game.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "stage/shop_params.h"

RT_DESCRIBE(rpg::gameobject::HIO_Shop) {
  RT_EDITOR(_ShopName, _NPCIcon, _AllowUpgrades, _CanUpgradeAllWeapons, _CanUpgradeAllHats, _CanUpgradeAllShields,
            _AllowSell);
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
