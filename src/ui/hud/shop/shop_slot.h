#pragma once

#include "runtime/scene/actions.h"
#include "runtime/scene/component.h"
#include "runtime/ui/pointer.h"

class AutoEffect;
namespace rt {
class Button;
class Rect;
class Sprite;
class Text;
}  // namespace rt

namespace vald::store {
class IStorePrice;
}

namespace rpg::gameitem {
class GameItem;
class Hero;
}  // namespace rpg::gameitem

namespace rpg::ui {

class UIItemPrice;
class UISlot;

// A row in a shop: the template UI/ShopSlot. Rows are reused: call Init before each use.
class ShopSlot : public rt::Component, public rt::IPressHandler {
  RT_CLASS(ShopSlot, rt::Component)
 public:
  enum class Mode { Buy, Sell, Upgrade };
  using Action = std::function<void(ShopSlot&)>;
  using Price = std::shared_ptr<const vald::store::IStorePrice>;

  rt::Ref<rt::Text> _Name, _ItemAmount;
  rt::Ref<rt::Rect> _ItemSlot;
  rt::Ref<rt::Transform> _Prices, _UpgradeEffectPoint;
  rt::Ref<rt::Button> _BuyButton, _SellButton, _SellAllButton, _UpgradeButton;
  rt::Ref<rt::SceneObject> _SellAllButtonObject, _MaxUpgradeLevel;
  rt::Ref<AutoEffect> _UpgradeEffect;
  rt::Actions _SelectActions, _DeselectActions;  // run when one of the row's buttons is selected, and deselected

  static bool IsAtLastLevel(const gameitem::GameItem& item);

  void Init(std::shared_ptr<gameitem::Hero> hero, std::shared_ptr<gameitem::GameItem> gameItem, Action action,
            Action alternativeAction, Price price, Mode mode);
  void UpdatePrice(Price price);  // null when the item is at its highest level
  void UpdateSlot();
  void SetupNavigation(ShopSlot* up);  // links this row to the one above; call it from top to bottom
  void CreateUpgradeEffect();

  const std::shared_ptr<gameitem::GameItem>& gameItem() const { return m_gameItem; }
  int amount() const { return m_amount; }  // in the hero's backpack
  const Price& price() const { return m_price; }
  Mode mode() const { return m_mode; }
  rt::Sprite* icon() const;
  const rt::Ref<rt::Button>& GetButton() const;  // the button that fits the row's mode
  rt::Vec3 GetItemPos() const;
  rt::Vec3 GetCurrencyPos(std::string_view currencyID) const;

  void Buy() { Run(m_action); }
  void Sell() { Run(m_action); }
  void Upgrade() { Run(m_action); }
  void SellAll() { Run(m_alternativeAction); }

  void OnCreate() override;
  void OnUpdate() override;
  void OnPointerDown(const rt::PointerEvent&) override;

 private:
  void Run(const Action& action) {
    if (action) action(*this);
  }
  const rt::Ref<rt::Button>& lastButton() const;  // the rightmost visible one

  std::shared_ptr<gameitem::Hero> m_hero;
  std::shared_ptr<gameitem::GameItem> m_gameItem;
  Action m_action, m_alternativeAction;
  Price m_price;
  Mode m_mode = Mode::Buy;
  int m_amount = 0;
  rt::Ref<UISlot> m_slot;
  std::vector<rt::Ref<UIItemPrice>> m_prices;  // created when they are first needed: most rows are never used
  bool m_selected = false;
};

}  // namespace rpg::ui
