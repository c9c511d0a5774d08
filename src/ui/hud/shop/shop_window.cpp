/*
 * Runs the trader's window: it prepares three tabs that share one pool of rows, fills them for a
 * hero and a trader, and handles selection, scrolling and keys each frame. Init must come first
 * and Reset before each opening; closing the window clears it again. The visible tab isn't stored
 * but read from the toggles, so switching tabs means turning a toggle on. Traded resources fly as
 * icons, and the currency counters follow the hero's real amounts once none is in the air.
 */
#include "ui/hud/shop/shop_window.h"

#include "data/localization.h"
#include "engine/object_helper.h"
#include "engine/showing.h"
#include "game/events/game_events.h"
#include "game/events/items.h"
#include "game/game.h"
#include "game/location/location.h"
#include "input/game_input.h"
#include "input/input_actions.h"
#include "runtime/input/ui_input_module.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/toggle.h"
#include "runtime/ui/focus.h"
#include "runtime/ui/scroll_view.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "shell/services/aliases.h"
#include "stage/object_creator.h"
#include "ui/framework/game_helpers.h"
#include "ui/hud/items/amount_window.h"
#include "ui/hud/shop/currency_panel.h"

RT_DESCRIBE(rpg::ui::ShopWindow) {
  RT_EDITOR(_BuyToggle, _SellToggle, _UpgradeToggle, _BuyScrollRect, _SellScrollRect, _UpgradeScrollRect, _NoRows,
            _NPCIcon, _NPCName, _CurrencyPanel, _ResourceAnimParams, _FlyEffectParent, _BackpackFlyPoint,
            _SelectAmountWindow, _SelectAmountWindowPoint, _WindowsBack);
  RT_CALL(UI_HideWindows);
}

namespace rpg::ui {

bool ShopWindow::Tab::HasSlot(const Item& item) const {
  // Compares the items themselves, not the pointers, so two objects that are equal count as one.
  return std::ranges::any_of(slots, [&](const auto& row) { return *row->gameItem() == *item; });
}

void ShopWindow::Tab::BuildNavigation() {
  for (std::size_t i = 0; i < slots.size(); ++i) slots[i]->SetupNavigation(i > 0 ? slots[i - 1].get() : nullptr);
}

void ShopWindow::Tab::SelectFirst() {
  if (!slots.empty()) UI::Select(slots.front()->GetButton());
}

void ShopWindow::Init() {
  constexpr int kPoolSize = 144;
  // The pool also marks that Init has run: a second call would add the toggle handlers and the
  // event subscriptions again.
  if (m_slotsPool) return;
  m_slotsPool.emplace("ShopSlots", kPoolSize, [] { return ObjectCreator::CreateShopSlot<ShopSlot>(); });
  m_buy = {Mode::Buy, _BuyToggle, _BuyScrollRect};
  m_sell = {Mode::Sell, _SellToggle, _SellScrollRect};
  m_upgrade = {Mode::Upgrade, _UpgradeToggle, _UpgradeScrollRect};
  for (Tab* tab : tabs())
    tab->toggle->onChange.Add(this, [this](bool on) {
      // Switching changes two toggles, but only the one turned on matters. While the window is
      // closed the hints are left alone, since Reset updates them itself at its end.
      if (on && open()) UpdateInfoPanel();
    });

  m_subWindows.Init(*this, _WindowsBack, _SelectAmountWindowPoint);
  // Buying and selling have a window each, because the callbacks differ: one works on the active
  // row of the buy tab, the other on that of the sell tab.
  m_buyWindow = &m_subWindows.Add(*_SelectAmountWindow);
  m_buyWindow->onAmountSelected = std::bind_front(&ShopWindow::BuyAmount, this);
  m_sellWindow = &m_subWindows.Add(*_SelectAmountWindow);
  m_sellWindow->onAmountSelected = std::bind_front(&ShopWindow::SellAmount, this);

  game::GameEvents::Subscribe<&ShopWindow::OnItemBought, &ShopWindow::OnItemSold, &ShopWindow::OnItemUpgraded>(this);
}

void ShopWindow::Reset(std::shared_ptr<gameitem::Hero> hero, std::vector<std::string> items, ShopParams params) {
  m_hero = std::move(hero);
  m_items = std::move(items);
  m_params = std::move(params);
  // Comes before ShowTrader, since it destroys the portrait, and before FillTabs, which only
  // appends rows.
  Clear();
  ShowTrader();

  m_buy.enabled = true;
  m_sell.enabled = m_params.allowSell;
  m_upgrade.enabled = m_params.allowUpgrade;
  // The toggles keep their state from the last trader. If that tab is missing here, the window
  // falls back to buying, which every trader offers.
  if (!shownTab().enabled) _BuyToggle->SetOn(true);
  // Needs the `enabled` flags from above, since AddRow refuses rows for a disabled tab.
  FillTabs();
  for (Tab* tab : tabs()) {
    Show(tab->toggle, tab->enabled);
    tab->BuildNavigation();
    tab->list->SetVerticalPosition(1);
    tab->autoScroll = {};
    tab->autoScroll.Init(tab->list, _AutoScrollUp, _AutoScrollDown, true);
  }
  shownTab().SelectFirst();
  _CurrencyPanel->ForceUpdatePanel_Backpack(*m_hero);
  UpdateInfoPanel();
}

// Shows the trader's name or, for a nameless stall, the title of its item.
void ShopWindow::ShowTrader() {
  if (!m_params.npcIcon.empty())
    m_portrait = GameHelpers::LoadUIIcon("UI/Icons/" + m_params.npcIcon + "_full", _NPCIcon.get());
  const std::string& name = Localization::GetSubstitution(App::aliases().GetID(m_params.npcID));
  auto stall = App::game()->location()->GetGameItem<gameitem::GameItem>(m_params.npcID);
  _NPCName->SetText(name.empty() && stall ? stall->title() : name);
}

void ShopWindow::OnOpenWindow() {
  GameInput::IgnoreEarlyPresses(rt::PromptDelay::Costly);
}

void ShopWindow::OnCloseWindow() {
  m_subWindows.Close();
  Clear();
}

// Also runs when no pool exists yet. The tabs must let go of their rows, because the pool will
// hand them out again, and without an active row a late answer is ignored.
void ShopWindow::Clear() {
  m_anims.Clear();
  vald::engine::ObjectHelper::Destroy(m_portrait);
  m_lastSelected = nullptr;
  if (m_slotsPool) m_slotsPool->RecycleAll();
  for (Tab* tab : tabs()) {
    tab->slots.clear();
    tab->activeSlot = nullptr;
  }
}

ShopWindow::Tab& ShopWindow::shownTab() {
  return _BuyToggle->on() ? m_buy : _SellToggle->on() ? m_sell : m_upgrade;
}

void ShopWindow::ManualUpdate(float dt) {
  Window::ManualUpdate(dt);
  if (!open() || !m_hero) return;

  // The callback reports icons that have arrived, and the counter then rises by their amount.
  m_anims.Update(dt, [this](const std::string& itemID, int amount) {
    _CurrencyPanel->UpdateCurrency(itemID, amount, _ResourceAnimParams._ResourceSpinTime);
  });
  // Waits for the last icon: copying the hero's amounts earlier would show the whole gain before
  // the icons land.
  if (m_anims.empty()) _CurrencyPanel->ForceUpdatePanel_Backpack(*m_hero);
  // While an amount is being chosen, that window alone is updated; the list behind it neither
  // scrolls nor reacts to keys.
  if (Window* amount = m_subWindows.shown()) return amount->ManualUpdate(dt);

  UpdateScroll(shownTab(), dt);
  if (rt::SceneObject* selected = UI::selectedGameObject()) {
    m_lastSelected = selected;
    // Moving the selection onto a toggle is enough to show its page; no press is needed.
    if (auto* toggle = selected->Get<rt::Toggle>()) toggle->SetOn(true);
  }
  if (UI::input()) ProcessInput(*UI::input());
  Show(_NoRows, shownTab().slots.empty());
}

// Keeps the selection inside the visible list.
void ShopWindow::UpdateScroll(Tab& tab, float dt) {
  auto inside = [&](const rt::SceneObject* object) {
    return object && object->activeSelf() && object->transform().IsChildOf(tab.list->transform());
  };
  if (!inside(UI::selectedOrDealyedGameObject())) {
    // The last selection is restored only if it is still active in this list. After a tab change
    // or the removal of a row it isn't, and the first row is selected.
    if (inside(m_lastSelected.get())) UI::Select(m_lastSelected);
    else tab.SelectFirst();
  }
  tab.autoScroll.Update(dt);
}

void ShopWindow::ProcessInput(const IInputActions& input) {
  if (int step = input.tabRight().down() ? 1 : input.tabLeft().down() ? -1 : 0) {
    int index = int(shownTab().mode);
    // Wraps around and skips disabled tabs: going left from 0 gives 2, and if there are no
    // upgrades, 1. The loop ends because the buy tab is enabled.
    do index = vald::math::Math::Repeat(index + step, int(tabs().size()));
    while (!tabs()[index]->enabled);
    tabs()[index]->toggle->SetOn(true);
  }
  const bool sells = input.sellAll().down() && GameInput::AcceptsKeys(input);
  // The key acts on the row under the pointer or on the selected one. The object found may be a
  // child of the row, hence the search through its parents.
  rt::SceneObject* selected = sells ? rt::Focus::hoveredOrSelected() : nullptr;
  ShopSlot* row = selected && selected->activeInHierarchy() ? selected->GetInParents<ShopSlot>() : nullptr;
  if (row && row->mode() == Mode::Sell) SellAllItems(*row);
}

void ShopWindow::UpdateInfoPanel() {
  using enum ControlInfo::ControlType;
  std::vector<ControlInfo::ControlType> hints;
  // The buy tab is there in any case, so changing tabs is only possible if one of the other two is
  // enabled.
  if (m_sell.enabled || m_upgrade.enabled) hints.push_back(ChangeTab);
  if (_SellToggle->on()) hints.insert(hints.end(), {Sell, SellAll});
  else hints.push_back(_BuyToggle->on() ? Buy : Upgrade);
  hints.push_back(Close);
  SetControlInfos(std::move(hints));
  UpdateControlInfoPanel();
}

}  // namespace rpg::ui
