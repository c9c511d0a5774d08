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

// A place for one item's picture: the template UI/Slot. A drop moves the picture at once and tells the window, which
// asks the model and paints all anew.
class UISlot : public rt::Component, public rt::IDropHandler, public rt::ISelectHandler {
  RT_CLASS(UISlot, rt::Component)
 public:
  enum class SlotType { Hat, Weapon, Inventory, NonInteractable, Shop, QuickPanel, Chest, Quest, Shield };
  RT_NESTED_ENUM(SlotType, Hat, Weapon, Inventory, NonInteractable, Shop, QuickPanel, Chest, Quest, Shield)

  SlotType _SlotType = SlotType::Inventory;
  rt::Ref<rt::Button> _Button;
  rt::Ref<rt::Image> _Background, _SelectedImage;
  rt::Ref<rt::Skin> _BackgroundSprite, _EquippedBackgroundSprite;  // of a backpack's slot

  std::function<void(UISlot&)> onSetItem, onPressItem;
  std::function<void(UISlot& to, UISlot* from)> onSwapItems;

  static UISlot& Create(SlotType type, rt::Transform& parent);  // as its last child, numbered by its place

  void Init(SlotType type);  // only the first call counts
  void SetSlotType(SlotType type);
  SlotType slotType() const { return m_slotType; }
  bool worn() const;    // hat, weapon or shield
  bool stored() const;  // in backpack or chest

  UIItem* item() const { return m_item.get(); }
  bool empty() const { return !m_item; }

  // Paints it from the model: keeps a picture of the same item, replaces another, and is cleared by none.
  void ShowItem(const std::shared_ptr<gameitem::GameItem>& gameItem, int amount,
                const std::shared_ptr<gameitem::Hero>& hero, rt::Transform* dragParent = nullptr);
  bool CanSet(const UIItem* view) const;
  bool SetItem(UIItem* view, bool drop = false);  // destroys the one that it held
  void SetEmpty();                                // lets go of its picture
  void ClearSlot();                               // destroys it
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
