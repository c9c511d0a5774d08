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

// One row of a shop: the template UI/ShopSlot. Rows are used again; Init begins a use.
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
  rt::Actions _SelectActions, _DeselectActions;  // when one of its buttons gets the selection, and loses it

  static bool IsAtLastLevel(const gameitem::GameItem& item);

  void Init(std::shared_ptr<gameitem::Hero> hero, std::shared_ptr<gameitem::GameItem> gameItem, Action action,
            Action alternativeAction, Price price, Mode mode);
  void UpdatePrice(Price price);  // none for what can't be raised any more
  void UpdateSlot();
  void SetupNavigation(ShopSlot* up);  // as the last row so far
  void CreateUpgradeEffect();

  const std::shared_ptr<gameitem::GameItem>& gameItem() const { return m_gameItem; }
  int amount() const { return m_amount; }  // in the hero's backpack
  const Price& price() const { return m_price; }
  Mode mode() const { return m_mode; }
  rt::Sprite* icon() const;
  const rt::Ref<rt::Button>& GetButton() const;  // of its mode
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
  const rt::Ref<rt::Button>& lastButton() const;  // the rightmost that shows

  std::shared_ptr<gameitem::Hero> m_hero;
  std::shared_ptr<gameitem::GameItem> m_gameItem;
  Action m_action, m_alternativeAction;
  Price m_price;
  Mode m_mode = Mode::Buy;
  int m_amount = 0;
  rt::Ref<UISlot> m_slot;
  std::vector<rt::Ref<UIItemPrice>> m_prices;  // as many as it has ever needed: most rows are never used
  bool m_selected = false;
};

}  // namespace rpg::ui
