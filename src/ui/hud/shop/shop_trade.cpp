// The rows of a shop, the requests that they send to the model, and the model's answers.

#include "foundation/log.h"
#include "game/events/items.h"
#include "game/game.h"
#include "game/shop.h"
#include "input/game_input.h"
#include "runtime/input/ui_input_module.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/scroll_view.h"
#include "services/shop.h"
#include "shell/app.h"
#include "ui/hud/items/amount_window.h"
#include "ui/hud/shop/currency_panel.h"
#include "ui/hud/shop/shop_window.h"

namespace rpg::ui {

namespace TQEvents = game::TQEvents;
using vald::store::IStorePrice;

namespace {

// Whether a row can show the price: it is in coins or in crystals, but not in both, or it contains another item.
bool IsPriceValid(const IStorePrice& price) {
  // Parts with an amount of 0 or less don't count. 10 coins pass, 10 coins with 5 crystals fail,
  // and the same with some wood passes, because another item settles it at once. An empty price
  // fails, as both flags stay false.
  bool coins = false, crystals = false;
  for (int i = 0; i < price.priceCount(); ++i) {
    const vald::store::IItemPrice& part = price.GetPrice(i);
    if (part.amount() <= 0) continue;
    if (part.itemID() == Shop::CURRENCY_COIN_ID) coins = true;
    else if (part.itemID() == Shop::CURRENCY_CRYSTAL_ID) crystals = true;
    else return true;
  }
  return coins != crystals;
}

}  // namespace

// --- rows

void ShopWindow::FillTabs() {
  for (const std::string& id : m_items) {
    Item good = Shop::GetStoreGameItem(id);
    if (good && good->asUpgradable() && good->minHeroLevel() >= m_hero->level()) continue;
    // Doesn't offer the hero's first weapon: he can't sell it, so he never needs to buy it.
    if (m_hero->defaultWeapon() && m_hero->defaultWeapon()->itemID() == id) continue;
    // AddRow refuses a null item, so an id that the store doesn't know is logged here, and so is a
    // good whose price a row can't show.
    if (!AddRow(m_buy, good)) vald::LOG::ErrorF("no such game item {0}", id);
  }
  // May contain nulls, for instance when the hero wears no hat; CanUpgrade filters them out. Quest
  // items are kept from the sell tab but can still be upgraded.
  std::vector<Item> owned{m_hero->weapon(), m_hero->hat(), m_hero->shield()};
  for (game::IBackpackSlot& slot : m_hero->backpack().slots()) {
    if (!game::Game::IsQuestItem(slot.item())) AddRow(m_sell, slot.item());
    owned.push_back(slot.item());
  }
  for (const Item& item : owned)
    if (CanUpgrade(item)) AddRow(m_upgrade, item);
}

// Call it after Reset, which clears the rows. The links are built again because these rows are
// appended after Reset has linked the list. CanUpgrade isn't asked, so only the tab's `enabled`
// flag and the price can refuse them.
void ShopWindow::AddHeroBackpackUpgrade() {
  AddRow(m_upgrade, m_hero->campChestGameItem());
  AddRow(m_upgrade, m_hero->backpackGameItem());
  m_upgrade.BuildNavigation();
}

bool ShopWindow::IsShopItem(const gameitem::GameItem& item) {
  return item.asWeapon() || item.asHat() || item.asItem();
}

bool ShopWindow::CanUpgrade(const Item& item) const {
  if (!item || !item->asUpgradable()) return false;
  // A trader upgrades what he sells himself, and beyond that whole kinds of gear if his parameters
  // allow it.
  return std::ranges::count(m_items, item->itemID()) || (item->asWeapon() && m_params.canUpgradeAllWeapons) ||
         (item->asHat() && m_params.canUpgradeAllHats) || (item->asShield() && m_params.canUpgradeAllShields);
}

// The price of one piece or of one upgrade step. For an upgrade it belongs to the level after the
// current one: at index 1 it is the price of upgrade 2. Null means that there is no next level or
// no price of the store's type.
ShopSlot::Price ShopWindow::GetPrice(const Item& item, Mode mode) const {
  if (mode == Mode::Buy) return std::dynamic_pointer_cast<const IStorePrice>(item->price());
  if (mode == Mode::Sell) return game::Shop::CreateSellPrice(item, m_params.shopName);
  const gameitem::UpgradableGameItem* upgradable = item->asUpgradable();
  auto* parameter = upgradable ? upgradable->GetParameter(upgradable->upgradeParameterName()) : nullptr;
  auto* next = parameter ? parameter->GetUpgrade(upgradable->upgradeIndex() + 1) : nullptr;
  return next ? std::dynamic_pointer_cast<const IStorePrice>(next->price()) : nullptr;
}

bool ShopWindow::AddRow(Tab& tab, const Item& item) {
  if (!item || !tab.enabled) return false;
  ShopSlot::Price price = GetPrice(item, tab.mode);
  // An item with a single level is at its last level from the start, but there was never anything
  // to upgrade. The count check keeps it from getting a row marked as fully upgraded.
  bool maxed = tab.mode == Mode::Upgrade && ShopSlot::IsAtLastLevel(*item) && item->asUpgradable()->upgradeCount() > 1;
  if (price ? !IsPriceValid(*price) : !maxed) return false;

  ShopSlot& row = m_slotsPool->GetObject();
  row.Init(m_hero, item, std::bind_front(&ShopWindow::OnRowPressed, this),
           std::bind_front(&ShopWindow::SellAllItems, this), std::move(price), tab.mode);
  row.transform().SetParent(&tab.list->content().transform(), false);
  row.object().SetActive(true);
  tab.slots.emplace_back(&row);
  return true;
}

// Updates all rows, since any trade may use up the item of another row, or change its price.
void ShopWindow::UpdateRows() {
  auto owned = [this](const Item& item) {
    // The camp chest and the backpack are compared separately, so that their upgrade rows stay
    // even if HasItem doesn't find them.
    return m_hero->HasItem(item->instanceID()) || item == m_hero->campChestGameItem() ||
           item == m_hero->backpackGameItem();
  };
  for (Tab* tab : tabs()) {
    std::erase_if(tab->slots, [&](const rt::Ref<ShopSlot>& row) {
      // Buy rows show the trader's goods, which the hero needn't own, so they are never removed
      // here.
      if (tab == &m_buy || owned(row->gameItem())) return false;
      // Cleared before the row returns to the pool, where it may be given out for another item.
      // OnItemSold also relies on this null to learn that the sold row is gone.
      if (tab->activeSlot == row) tab->activeSlot = nullptr;
      m_slotsPool->RecycleObject(row);
      return true;
    });
    for (const auto& row : tab->slots) {
      // The price comes first, since UpdateSlot enables the buttons by the price lines.
      row->UpdatePrice(GetPrice(row->gameItem(), tab->mode));
      row->UpdateSlot();
    }
    // Rows may have gone and buttons for selling all may have been hidden, so the old links could
    // lead nowhere.
    tab->BuildNavigation();
  }
}

// --- requests

void ShopWindow::OnRowPressed(ShopSlot& row) {
  // The mode serves as an index, so the enum and tabs() must keep the same order. The active row
  // is set before the request goes out, because the handlers of the answers ignore a tab without
  // one.
  tabs()[int(row.mode())]->activeSlot = &row;
  switch (row.mode()) {
    case Mode::Buy: return BuyItem(row);
    case Mode::Sell: return SellItem(row);
    case Mode::Upgrade: return UpgradeItem(row);
  }
}

void ShopWindow::BuyItem(ShopSlot& row) {
  // The amount window takes a single unit price. Items with an instance and prices of several
  // parts therefore skip it and are bought one at a time.
  if (row.gameItem()->instance() || row.price()->priceCount() > 1) return BuyAmount(1);
  int maxAmount = App::game()->CanBuyItemAmount(m_hero->instanceID(), row.gameItem()->itemID());
  m_buyWindow->Reset(row.icon(), maxAmount, 1, row.price()->GetPrice(0).amount());
  m_subWindows.Open(*m_buyWindow, row.GetButton());
}

// Runs either directly or when the amount window reports a choice. The item comes from the active
// row, and nothing is sent if Clear has dropped that row in the meantime.
void ShopWindow::BuyAmount(int amount) {
  if (m_buy.activeSlot)
    TQEvents::SendS2S_BuyItem(m_hero->instanceID(), {m_buy.activeSlot->gameItem()->itemID(), amount});
  m_subWindows.Close();
}

void ShopWindow::SellItem(ShopSlot& row) {
  if (row.gameItem()->instance()) return SellAmount(1);
  m_sellWindow->Reset(row.icon(), row.amount(), 1, row.price()->GetPrice(0).amount());
  m_subWindows.Open(*m_sellWindow, row.GetButton());
}

void ShopWindow::SellAllItems(ShopSlot& row) {
  // This path doesn't go through OnRowPressed, so it has to mark the active row itself before
  // SellAmount reads it.
  m_sell.activeSlot = &row;
  SellAmount(row.amount());
}

void ShopWindow::SellAmount(int amount) {
  if (m_sell.activeSlot)
    TQEvents::SendS2S_SellItem(m_hero->instanceID(),
                               {m_sell.activeSlot->gameItem()->instanceID(), m_params.shopName, amount});
  m_subWindows.Close();
}

void ShopWindow::UpgradeItem(ShopSlot& row) {
  // The pointer can't be null here: without an upgradable item GetPrice returns null, and AddRow
  // then makes no upgrade row.
  const gameitem::UpgradableGameItem& item = *row.gameItem()->asUpgradable();
  TQEvents::SendS2S_UpgradeItem(m_hero->instanceID(), {item.instanceID(), std::string(item.upgradeParameterName())});
}

// --- answers

bool ShopWindow::IsAwaitingTradeOf(const Tab& tab, std::string_view heroID) const {
  // Answers may concern another hero or arrive after the window has closed; the active row tells
  // whether this tab is waiting at all.
  return open() && tab.activeSlot && heroID == m_hero->instanceID();
}

void ShopWindow::OnItemBought(const ev::S2S_ItemBought& e) {
  if (!IsAwaitingTradeOf(m_buy, e.receiver())) return;
  // Emptied at once, so the same request isn't answered twice. The reference stays usable, as
  // UpdateRows doesn't recycle buy rows.
  ShopSlot& row = *std::exchange(m_buy.activeSlot, {});
  Item item = e->gameItem ? e->gameItem : row.gameItem();
  AddResourceAnim(item, e->amount, row.GetItemPos(), _BackpackFlyPoint->position());
  // New rows are added before UpdateRows, which then links them with the rest. HasSlot prevents a
  // second row for a stack that is already listed.
  if (!m_sell.HasSlot(item) && AddRow(m_sell, item)) m_sell.list->SetVerticalPosition(1);
  if (CanUpgrade(item) && !m_upgrade.HasSlot(item) && AddRow(m_upgrade, item)) m_upgrade.list->SetVerticalPosition(1);
  UpdateRows();
  GameInput::IgnoreEarlyPresses(item->instance() ? rt::PromptDelay::Costly : rt::PromptDelay::Quick);
}

void ShopWindow::OnItemSold(const ev::S2S_ItemSold& e) {
  if (!IsAwaitingTradeOf(m_sell, e.receiver())) return;
  ShopSlot& row = *m_sell.activeSlot;
  // Icons are launched before UpdateRows, which may recycle this row along with its price and
  // positions. The price is for one piece: 3 pieces at 5 coins send 15 coins flying.
  for (int i = 0; i < row.price()->priceCount(); ++i) {
    const vald::store::IItemPrice& part = row.price()->GetPrice(i);
    AddResourceAnim(Shop::GetStoreGameItem(part.itemID()), part.amount() * e->amount, row.GetCurrencyPos(part.itemID()),
                    _CurrencyPanel->GetCurrencyPos(part.itemID()));
  }
  // Copied, because UpdateRows rebuilds the links and may recycle the row. If the row is gone, the
  // selection moves to the one above, or below if it was at the top.
  const rt::Links links = row.GetButton()->_Links;
  UpdateRows();
  if (!m_sell.activeSlot) UI::Select(links.up ? links.up : links.down);
  GameInput::IgnoreEarlyPresses(rt::PromptDelay::Quick);  // a double press must not sell the next row's item as well
}

void ShopWindow::OnItemUpgraded(const ev::A2A_ItemUpgraded& e) {
  if (!IsAwaitingTradeOf(m_upgrade, e.receiver())) return;
  // UpdateRows then shows the price of the following level, or disables the button if this was the
  // last one.
  std::exchange(m_upgrade.activeSlot, {})->CreateUpgradeEffect();
  UpdateRows();
  GameInput::IgnoreEarlyPresses(rt::PromptDelay::Quick);
}

void ShopWindow::AddResourceAnim(const Item& item, int amount, rt::Vec3 from, rt::Vec3 to) {
  if (item) m_anims.Launch(*item, amount, FlyingIcons::IconCountForTrade(amount), from, to, *_FlyEffectParent);
}

}  // namespace rpg::ui
