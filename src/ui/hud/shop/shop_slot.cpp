/*
 * Shows one item with its price lines and the one main button that fits the row's mode, and hands
 * presses to the actions given to Init. Init stores the data, then fills the price lines, then
 * refreshes the rest, because the buttons are enabled by what those lines say about the hero's
 * means. Later refreshes need the same order: UpdatePrice, then UpdateSlot, then SetupNavigation,
 * which looks at which buttons are visible.
 */
#include "ui/hud/shop/shop_slot.h"

#include "data/game_item_manager.h"
#include "data/game_param_manager.h"
#include "data/localization.h"
#include "engine/showing.h"
#include "game/hero/hero.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/text.h"
#include "stage/object_creator.h"
#include "ui/framework/text_format.h"
#include "ui/framework/ui.h"
#include "ui/hud/items/ui_item.h"
#include "ui/hud/items/ui_item_price.h"
#include "ui/hud/items/ui_slot.h"
#include "ui/hud/shop/currency_panel.h"

RT_DESCRIBE(rpg::ui::ShopSlot) {
  RT_EDITOR(_Name, _ItemAmount, _ItemSlot, _Prices, _UpgradeEffectPoint, _BuyButton, _SellButton, _SellAllButton,
            _UpgradeButton, _SellAllButtonObject, _MaxUpgradeLevel, _UpgradeEffect, _SelectActions, _DeselectActions);
  RT_CALL(Buy, Sell, Upgrade, SellAll);
}

namespace rpg::ui {

using gameitem::GameItem;

// The name of a larger backpack or chest includes its number of slots.
static std::string NameOf(const GameItem& item, ShopSlot::Mode mode) {
  const gameitem::UpgradableGameItem* bag = mode == ShopSlot::Mode::Upgrade ? item.asUpgradable() : nullptr;
  if (!bag || item.asWeapon() || item.asHat() || item.asShield()) return item.title();
  const auto levels = GameParamManager::GetHerobackpack(item.itemID());
  // The row advertises the level that is being bought: a bag at index 0 shows the slot count of
  // upgrade 1. At the last level there is no next one, and the plain title stays.
  const auto* next = levels ? levels->GetUpgrade(bag->upgradeIndex() + 1) : nullptr;
  return next ? FormatText(Localization::GetUIText("shop_places"), item.title(), next->slotCount()) : item.title();
}

bool ShopSlot::IsAtLastLevel(const GameItem& item) {
  const gameitem::UpgradableGameItem* upgradable = item.asUpgradable();
  // The index counts from 0: with 3 levels, index 2 is the last. Items that can't be upgraded give
  // false.
  return upgradable && upgradable->upgradeIndex() + 1 == upgradable->upgradeCount();
}

void ShopSlot::OnCreate() {
  Localization::LocalizeUI(&object());
  m_slot = &UISlot::Create(UISlot::SlotType::Shop, _ItemSlot->transform());
}

void ShopSlot::Init(std::shared_ptr<gameitem::Hero> hero, std::shared_ptr<GameItem> gameItem, Action action,
                    Action alternativeAction, Price price, Mode mode) {
  m_hero = std::move(hero);
  m_gameItem = std::move(gameItem);
  m_action = std::move(action);
  m_alternativeAction = std::move(alternativeAction);
  m_mode = mode;
  object().SetName(m_gameItem->itemID());
  // Must precede UpdateSlot, which goes through the price lines that are set up here.
  UpdatePrice(std::move(price));
  UpdateSlot();
}

void ShopSlot::UpdatePrice(Price price) {
  constexpr int kMaxLines = 6;
  m_price = std::move(price);
  // A null price gives no parts, so the loop at the end hides every line left from the previous
  // use.
  int parts = m_price ? std::min(m_price->priceCount(), kMaxLines) : 0, shown = 0;
  for (int i = 0; i < parts; ++i) {
    const vald::store::IItemPrice& part = m_price->GetPrice(i);
    auto currency = gameitem::GameItemManager::CreateGameItem(part.itemID());
    if (!currency || part.amount() == 0) continue;
    if (shown == std::ssize(m_prices))
      m_prices.emplace_back(ObjectCreator::CreateItemPrice<UIItemPrice>())->transform().SetParent(_Prices.get(), false);
    m_prices[shown++]->Init(m_hero, currency, part.amount(), m_mode == Mode::Sell);
  }
  for (int i = 0; i < std::ssize(m_prices); ++i) Show(m_prices[i], i < shown);
}

void ShopSlot::UpdateSlot() {
  m_amount = m_hero->backpack().GetAmount(m_gameItem);
  m_slot->ShowItem(m_gameItem, 1, m_hero);
  _Name->SetText(NameOf(*m_gameItem, m_mode));

  // Upgradable items are sold one by one, so they show neither an amount nor the button for
  // selling all.
  bool sellsStack = m_mode == Mode::Sell && !m_gameItem->asUpgradable();
  _ItemAmount->SetText(std::to_string(m_amount));
  Show(_ItemAmount, sellsStack);
  Show(_SellAllButtonObject, sellsStack && m_amount > 1);
  for (const auto& button : {_BuyButton, _SellButton, _UpgradeButton}) Show(button, button == GetButton());

  bool affordable = true;
  for (const auto& line : m_prices) {
    // Hidden lines still hold an earlier price and must not decide whether the hero can afford
    // this one.
    if (!line->object().activeSelf()) continue;
    line->UpdatePrice();
    affordable &= line->enough();
  }
  // Needed besides `affordable`: a fully upgraded item has no visible price line, so `affordable`
  // stays true for it.
  bool maxed = m_mode == Mode::Upgrade && IsAtLastLevel(*m_gameItem);
  _BuyButton->SetInteractable(affordable);
  _UpgradeButton->SetInteractable(affordable && !maxed);
  Show(_MaxUpgradeLevel, maxed);
}

void ShopSlot::SetupNavigation(ShopSlot* up) {
  const auto &own = GetButton(), &last = lastButton();
  // Assigning the whole struct also drops the old up and down links of a reused row. That is why
  // rows are linked from top to bottom: linking a row after the one below it would erase its link
  // down.
  own->_Links = {.mode = rt::Links::Mode::Explicit, .right = last != own ? last : nullptr};
  _SellAllButton->_Links = {.mode = rt::Links::Mode::Explicit, .left = own};
  if (!up) return;
  own->_Links.up = up->GetButton();
  up->GetButton()->_Links.down = own;
  _SellAllButton->_Links.up = up->lastButton();
  // If this row has no visible button for selling all, `last` is its main button, so moving down
  // from the right column still lands on something visible.
  up->_SellAllButton->_Links.down = last;
}

const rt::Ref<rt::Button>& ShopSlot::GetButton() const {
  return m_mode == Mode::Buy ? _BuyButton : m_mode == Mode::Sell ? _SellButton : _UpgradeButton;
}

const rt::Ref<rt::Button>& ShopSlot::lastButton() const {
  return _SellAllButtonObject->activeSelf() ? _SellAllButton : GetButton();
}

rt::Sprite* ShopSlot::icon() const {
  return m_slot->item()->icon();
}

rt::Vec3 ShopSlot::GetItemPos() const {
  return _ItemSlot->position();
}

// Only correct for sales, which are paid in coins: coins are the first currency.
rt::Vec3 ShopSlot::GetCurrencyPos(std::string_view currencyID) const {
  int index = CurrencyPanel::IndexOf(currencyID);
  return index < 0 || index >= std::ssize(m_prices) ? rt::Vec3() : m_prices[index]->currencyPos();
}

void ShopSlot::CreateUpgradeEffect() {
  AutoEffect::Create(_UpgradeEffect, _UpgradeEffectPoint, _UpgradeEffectPoint);
}

void ShopSlot::OnUpdate() {
  const rt::SceneObject* selection = UI::selectedGameObject();
  bool selected = selection == &GetButton()->object() || selection == &_SellAllButton->object();
  // The exchange compares with the previous frame, so the actions run once per change and not on
  // every update. Moving between the two buttons of one row is no change.
  if (std::exchange(m_selected, selected) != selected) (selected ? _SelectActions : _DeselectActions).Invoke();
}

void ShopSlot::OnPointerDown(const rt::PointerEvent&) {
  UI::ForceSelect(GetButton());
}

}  // namespace rpg::ui
