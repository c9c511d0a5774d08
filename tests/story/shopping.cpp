#include "shopping.h"

#include "data/game_item_manager.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/control.h"

namespace story {

namespace {

using vald::store::IStorePrice;

const IStorePrice& AsPrice(const auto& price) {
  return dynamic_cast<const IStorePrice&>(*price);
}

// Of the weapon; null if it has them all.
auto NextUpgrade(Party& party) {
  const auto& weapon = *party.leader().hero().weapon();
  return weapon.GetParameter(weapon.upgradeParameterName())->GetUpgrade(weapon.upgradeIndex() + 1);
}

}  // namespace

void StepUpTo(Party& party, std::string_view loid) {
  party.leader().WalkTo(party.leader().PlaceOf(loid) - rt::kForward * 2.2f);
  party.leader().Run({0, 1}, 0.3f);
}

void Shop(Party& party, std::string_view stall, const std::function<void()>& deals) {
  StepUpTo(party, stall);
  party.Trade(stall, deals);
}

void SellWhatNoUpgradeTakes(Party& party) {
  party.SellTheFinds({"item_wood", "item_stone", "item_skin", "item_cloth", "item_leather", "item_shell", "item_plume",
                      "item_torch", "item_plant_reddope", "item_mushroom_red", "item_mushroom_blue",
                      "item_mushroom_yellow", "item_mushroom_purple"});
  Player& player = party.leader();
  for (const std::string itemID : {"weapon_club", "weapon_sword"}) {  // if he has laid it aside for a better one
    if (player.Has(itemID) - (player.hero().weapon()->itemID() == itemID) != 1) continue;
    player.Tap(ControlType::TabRight);
    party.PressEach({itemID + "/Sell"});
    player.Tap(ControlType::TabLeft);
  }
}

void BuyUpTo(Party& party, std::string_view itemID, int amount) {
  Player& player = party.leader();
  const int each = AsPrice(rpg::gameitem::GameItemManager::CreateGameItem(itemID)->price()).GetPrice(0).amount();
  for (int lacking = amount - player.Has(itemID); lacking > 0 && player.Has("item_sc") >= each; --lacking)
    party.PressEach({fmt::format("{}/Buy", itemID), "Confirm"});
}

void BuyWhatTheUpgradeTakes(Party& party) {
  const auto next = NextUpgrade(party);
  if (!next) return;
  const IStorePrice& price = AsPrice(next->price());
  int coins = 0;
  for (int i = 0; i < price.priceCount(); ++i) {
    const auto& part = price.GetPrice(i);
    if (part.itemID() == "item_sc") coins = part.amount();
    else BuyUpTo(party, part.itemID(), part.amount());
  }
  Player& player = party.leader();
  player.Tap(ControlType::TabRight);
  while (player.Has("item_sc") < coins && player.Has("item_potion_heal"))
    party.PressEach({"item_potion_heal/Sell", "Confirm"});
  player.Tap(ControlType::TabLeft);
}

void UpgradeTheWeapon(Party& party) {
  if (!NextUpgrade(party)) return;
  Player& player = party.leader();
  const int before = player.hero().weapon()->weaponLevel();
  player.Tap(ControlType::TabLeft);
  const std::string button = fmt::format("{}/Upgrade", player.hero().weapon()->itemID());
  const rt::SceneObject* object = kit::UiDriver::Find(button);
  if (party.mayLackCoins && object && !object->Get<rt::Control>()->canBeUsed())
    return player.Tap(ControlType::TabRight);
  party.PressEach({button});
  player.Tap(ControlType::TabRight);
  EXPECT_EQ(player.hero().weapon()->weaponLevel(), before + 1);
}

}  // namespace story
