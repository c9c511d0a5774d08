#pragma once

#include "engine/objects_pool.h"
#include "stage/shop_params.h"
#include "ui/hud/hud_window.h"
#include "ui/hud/items/flying_icons.h"
#include "ui/hud/items/sub_windows.h"
#include "ui/hud/shop/shop_slot.h"

namespace rpg::ev {
struct A2A_ItemUpgraded;
struct S2S_ItemBought;
struct S2S_ItemSold;
}  // namespace rpg::ev

namespace rt {
class Toggle;
}

namespace rpg::ui {

class CurrencyPanel;
class ShopSelectAmountWindow;

// A trader's window: the template UI/Hud/Shop. It never changes the hero, but sends requests to the model, which
// doesn't answer when it refuses one.
//
//   a row's button -> for a stack, how many? -> request -> the model's answer -> icons fly, the rows are updated
class ShopWindow : public HudWindow {
  RT_CLASS(ShopWindow, HudWindow)
 public:
  // One toggle group; each toggle shows its list as a page.
  rt::Ref<rt::Toggle> _BuyToggle, _SellToggle, _UpgradeToggle;
  rt::Ref<rt::ScrollView> _BuyScrollRect, _SellScrollRect, _UpgradeScrollRect;  // their content holds the rows
  rt::Ref<rt::SceneObject> _NoRows;                                             // shown while the visible list is empty
  rt::Ref<rt::Transform> _NPCIcon;
  rt::Ref<rt::Text> _NPCName;
  rt::Ref<CurrencyPanel> _CurrencyPanel;
  ResourceAnimParams _ResourceAnimParams;
  rt::Ref<rt::Transform> _FlyEffectParent;
  rt::Ref<rt::Rect> _BackpackFlyPoint;
  rt::Ref<ShopSelectAmountWindow> _SelectAmountWindow;  // a template
  rt::Ref<rt::Transform> _SelectAmountWindowPoint;
  rt::Ref<rt::SceneObject> _WindowsBack;

  static bool IsShopItem(const gameitem::GameItem& item);  // a weapon, a hat or a plain item

  void Init();  // once, in a location with traders
  // Call it before every opening.
  void Reset(std::shared_ptr<gameitem::Hero> hero, std::vector<std::string> items, ShopParams params);
  void AddHeroBackpackUpgrade();

  void UI_HideWindows() { m_subWindows.Close(); }
  bool OnCancel() override { return m_subWindows.Cancel(); }
  void ManualUpdate(float dt) override;

 private:
  using Item = std::shared_ptr<gameitem::GameItem>;
  using Mode = ShopSlot::Mode;

  struct Tab {
    Mode mode;
    rt::Ref<rt::Toggle> toggle;
    rt::Ref<rt::ScrollView> list;
    bool enabled = false;  // whether this trader offers the tab
    std::vector<rt::Ref<ShopSlot>> slots;
    rt::Ref<ShopSlot> activeSlot;  // the row whose request hasn't been answered yet
    AutoScroll autoScroll;

    bool HasSlot(const Item& item) const;
    void BuildNavigation();
    void SelectFirst();
  };

  // --- opening and updates (shop_window.cpp)
  void OnOpenWindow() override;
  void OnCloseWindow() override;
  void Clear();
  void ShowTrader();
  void UpdateScroll(Tab& tab, float dt);
  void ProcessInput(const IInputActions& input);
  void UpdateInfoPanel();
  std::array<Tab*, 3> tabs() { return {&m_buy, &m_sell, &m_upgrade}; }
  Tab& shownTab();

  // --- rows and trade (shop_trade.cpp)
  void FillTabs();
  ShopSlot::Price GetPrice(const Item& item, Mode mode) const;
  // false: no row, since the item has no price that a row can show. A fully upgraded item gets a row without a price.
  bool AddRow(Tab& tab, const Item& item);
  bool CanUpgrade(const Item& item) const;  // whether this trader can
  void UpdateRows();
  void OnRowPressed(ShopSlot& row);
  void BuyItem(ShopSlot& row);
  void BuyAmount(int amount);
  void SellItem(ShopSlot& row);
  void SellAllItems(ShopSlot& row);
  void SellAmount(int amount);
  void UpgradeItem(ShopSlot& row);
  bool IsAwaitingTradeOf(const Tab& tab, std::string_view heroID) const;
  void OnItemBought(const ev::S2S_ItemBought& e);
  void OnItemSold(const ev::S2S_ItemSold& e);
  void OnItemUpgraded(const ev::A2A_ItemUpgraded& e);
  void AddResourceAnim(const Item& item, int amount, rt::Vec3 from, rt::Vec3 to);

  std::vector<std::string> m_items;
  ShopParams m_params;
  Tab m_buy{Mode::Buy}, m_sell{Mode::Sell}, m_upgrade{Mode::Upgrade};
  std::optional<ObjectsPool<ShopSlot>> m_slotsPool;
  rt::Ref<rt::SceneObject> m_lastSelected;
  rt::Ref<rt::Rect> m_portrait;
  FlyingIcons m_anims{_ResourceAnimParams};
  SubWindows m_subWindows;
  rt::Ref<ShopSelectAmountWindow> m_buyWindow, m_sellWindow;
};

}  // namespace rpg::ui
