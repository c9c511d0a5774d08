// Buying, selling and upgrading, each through the hero's own store.

#include "data/game_item_manager.h"
#include "game/events/items.h"
#include "game/game.h"
#include "game/game_utils.h"
#include "game/shop.h"

namespace rpg::game {

Game::HeroData* Game::FindLivingReceiver(const IEvent& e) const {
  HeroData* data = FindLocalReceiver(e);
  if (!data || data->hero->alive()) return data;
  LogRefusedEvent(e, "the hero is dead");
  return nullptr;
}

void Game::OnS2S_BuyItem(const ev::S2S_BuyItem& e) {
  HeroData* data = FindLivingReceiver(e);
  if (!data) return;
  bool instance = gameitem::GameItemManager::IsInstanceItem(e->entityID);
  if (!data->store.IsValidID(e->entityID) || e->amount < 1 || (instance && e->amount != 1))
    return LogRefusedEvent(e, "no such good or amount");
  IBackpack& backpack = data->hero->backpack();
  if (!backpack.CanPutByItemID(e->entityID, e->amount)) return TQEvents::SendS2S_BackpackFull(data->heroID);

  std::string boughtID = e->entityID;
  if (!(instance ? data->store.BuyItem(e->entityID, boughtID) : data->store.BuyItem(e->entityID, e->amount))) return;
  IBackpackSlot* slot = backpack.GetSlot(boughtID);
  if (!slot) return;  // the hero's first weapon was equipped instead
  GameUtils::AddToQuickPanelIfUsable(*data->hero, *slot->item());
  TQEvents::SendS2S_ItemBought(data->heroID, TQEvents::ItemBoughtParams::Create(slot->item(), e->amount));

  ExcludeFromLoot(*data, boughtID, e->amount);
}

void Game::OnS2S_SellItem(const ev::S2S_SellItem& e) {
  HeroData* data = FindLivingReceiver(e);
  if (!data) return;
  IBackpack& backpack = data->hero->backpack();
  if (e->amount < 1 || e->amount > backpack.GetAmount(e->entityID))
    return LogRefusedEvent(e, "not that many in the backpack");
  SharedItem item = backpack.GetSlot(e->entityID)->item();
  std::shared_ptr<const Price> price = Shop::CreateSellPrice(item, e->shopName);
  if (!price) return;
  const int coins = backpack.GetAmount(Shop::coinID);
  bool sold = item->instance() ? data->store.SellItemInstance(e->entityID, price.get())
                               : data->store.SellItem(item->itemID(), e->amount, price.get());
  if (!sold) return;
  ExcludeSaleFromLoot(*data, e->entityID, e->amount, backpack.GetAmount(Shop::coinID) - coins);
  TQEvents::SendS2S_ItemSold(data->heroID, {.entityID = e->entityID, .amount = e->amount});
}

void Game::OnS2S_UpgradeItem(const ev::S2S_UpgradeItem& e) {
  HeroData* data = FindLivingReceiver(e);
  if (!data) return;
  bool itself = e->entityID == data->heroID;
  if (!itself && !data->hero->HasItem(e->entityID)) return LogRefusedEvent(e, "not that hero's item");
  if (!data->store.UpgradeInstance(e->entityID, e->parameterID)) return;
  TQEvents::SendA2A_ItemUpgraded(data->heroID, e.data());
  if (itself) data->hero->UpdateAfterUpgrade();
}

// For a remote hero, applies only upgrades of the hero itself, not of its items.
void Game::OnA2A_ItemUpgraded(const ev::A2A_ItemUpgraded& e) {
  HeroData* data = GetHeroData(e.receiver());
  if (!data || data->local || e->entityID != data->heroID) return;
  gameitem::Hero& hero = *data->hero;
  if (!hero.SetUpgradeIndex(e->parameterID, hero.GetUpgradeIndex(e->parameterID) + 1))
    return LogRefusedEvent(e, "no such upgrade");
  hero.UpdateAfterUpgrade();
}

}  // namespace rpg::game
