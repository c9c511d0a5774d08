#pragma once

#include "runtime/scene/component.h"
#include "runtime/ui/pointer.h"

namespace rt {
class Button;
class Image;
class Skin;
}  // namespace rt

namespace rpg::gameitem {
class GameItem;
class Hero;
}  // namespace rpg::gameitem

namespace rpg::ui {

class UIItem;

// A slot for one item's icon: the template UI/Slot. When an item is dropped on it, the icon moves at once; the window
// then sends a request to the model, and repaints everything.
class UISlot : public rt::Component, public rt::IDropHandler, public rt::ISelectHandler {
  RT_CLASS(UISlot, rt::Component)
 public:
  enum class SlotType { Hat, Weapon, Inventory, NonInteractable, Shop, QuickPanel, Chest, Quest, Shield };
  RT_NESTED_ENUM(SlotType, Hat, Weapon, Inventory, NonInteractable, Shop, QuickPanel, Chest, Quest, Shield)

  SlotType _SlotType = SlotType::Inventory;
  rt::Ref<rt::Button> _Button;
  rt::Ref<rt::Image> _Background, _SelectedImage;
  rt::Ref<rt::Skin> _BackgroundSprite, _EquippedBackgroundSprite;  // only used by slots of the backpack

  std::function<void(UISlot&)> onSetItem, onPressItem;
  std::function<void(UISlot& to, UISlot* from)> onSwapItems;

  // Creates the slot as the last child of `parent`; its name ends with its index.
  static UISlot& Create(SlotType type, rt::Transform& parent);

  void Init(SlotType type);  // only the first call counts
  void SetSlotType(SlotType type);
  SlotType slotType() const { return m_slotType; }
  bool isWorn() const;  // hat, weapon or shield
  bool stored() const;  // in backpack or chest

  UIItem* item() const { return m_item.get(); }
  bool empty() const { return !m_item; }

  // Shows the model's state: keeps the icon of the same item, replaces that of another, and removes it for null.
  void ShowItem(const std::shared_ptr<gameitem::GameItem>& gameItem, int amount,
                const std::shared_ptr<gameitem::Hero>& hero, rt::Transform* dragParent = nullptr);
  bool CanSet(const UIItem* view) const;
  bool SetItem(UIItem* view, bool drop = false);  // destroys the icon that the slot held
  void SetEmpty();                                // gives up the slot's icon without destroying it
  void ClearSlot();                               // destroys the slot's icon
  void SetEquipped(bool equipped);

  void PressButton();
  void OnPress();

  void OnCreate() override { Init(_SlotType); }
  void OnDrop(const rt::PointerEvent& event) override;
  void OnSelect() override;
  void OnDeselect() override;

 private:
  void DoSetItem(UIItem& view);

  rt::Ref<UIItem> m_item;
  SlotType m_slotType = SlotType::Inventory;
  bool m_initialized = false;
};

}  // namespace rpg::ui
