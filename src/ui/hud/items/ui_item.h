#pragma once

#include "runtime/scene/component.h"
#include "runtime/ui/pointer.h"

namespace rt {
class Group;
class Image;
class Sprite;
class Text;
}  // namespace rt

namespace rpg::gameitem {
class GameItem;
class Hero;
}  // namespace rpg::gameitem

namespace rpg::ui {

class UISlot;

// The icon of an item in a slot: the template UI/SlotItem. A stack shows its amount. Equipment shows its value: in the
// backpack and the chest, the difference to what the hero wears.
class UIItem : public rt::Component, public rt::IDragHandler {
  RT_CLASS(UIItem, rt::Component)
 public:
  rt::Ref<rt::Image> _Icon;
  float _ZeroAmountAlpha = 0.35f;
  rt::Ref<rt::Text> _Amount, _Damage, _Armor, _Block, _Upgrade;
  rt::Ref<rt::SceneObject> _DamageObject, _ArmorObject, _BlockObject, _UpgradeObject;
  rt::Color _AmountColor, _BetterColor, _WorseColor, _ParameterColor;
  rt::Ref<rt::Group> _CanvasGroup;

  void Init(rt::Transform* dragParent, std::shared_ptr<gameitem::Hero> hero,
            std::shared_ptr<gameitem::GameItem> gameItem, int amount);
  void Init(const UIItem& other) { Init(other.m_dragParent.get(), other.m_hero, other.m_gameItem, other.m_amount); }
  void SetAmount(int amount);
  void SetSlot(UISlot* slot);  // only called by the slot
  void UpdateItem();

  const std::shared_ptr<gameitem::GameItem>& gameItem() const { return m_gameItem; }
  int amount() const { return m_amount; }
  rt::Sprite* icon() const;
  UISlot* slot() const { return m_currentSlot.get(); }

  bool draggable() const;
  bool isDragged() const { return m_isDragged; }
  void SetDragMode(bool drag);  // false: returns the icon to its slot
  void OnBeginDrag(const rt::PointerEvent&) override;
  void OnDrag(const rt::PointerEvent& event) override;
  void OnEndDrag(const rt::PointerEvent&) override { SetDragMode(false); }

 private:
  void ShowStat(int value, int worn, rt::Text& label, rt::SceneObject& holder);

  std::shared_ptr<gameitem::GameItem> m_gameItem;
  std::shared_ptr<gameitem::Hero> m_hero;
  int m_amount = 0;
  rt::Ref<UISlot> m_currentSlot;
  rt::Ref<rt::Transform> m_dragParent;
  bool m_isDragged = false;
};

}  // namespace rpg::ui
