/*
 * Holds at most one item view and keeps both ends of the link, the slot's m_item and the view's
 * slot, in step. ShowItem paints the model's state into the slot, while OnDrop moves a view in
 * from another slot; both go through SetItem, which checks the slot type before DoSetItem changes
 * the links. Owners hear of a changed view through onSetItem, and of drops through onSwapItems.
 */
#include "ui/hud/items/ui_slot.h"

#include "engine/object_helper.h"
#include "engine/showing.h"
#include "game/game.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/image.h"
#include "services/shop.h"
#include "stage/object_creator.h"
#include "ui/hud/items/ui_item.h"

RT_DESCRIBE(rpg::ui::UISlot) {
  RT_EDITOR(_SlotType, _Button, _Background, _SelectedImage, _BackgroundSprite, _EquippedBackgroundSprite);
  RT_CALL(OnPress);
}

namespace rpg::ui {

using gameitem::GameItem;
using vald::engine::ObjectHelper;
using enum UISlot::SlotType;

UISlot& UISlot::Create(SlotType type, rt::Transform& parent) {
  UISlot& slot = *rt::Ref(ObjectCreator::CreateSlot<UISlot>());
  slot.object().SetName("Slot" + std::to_string(parent.childCount()));
  slot.transform().SetParent(&parent, false);
  slot.SetSlotType(type);
  return slot;
}

void UISlot::Init(SlotType type) {
  // Setting the type sets the flag too, so a type given before OnCreate wins over the editor's
  // _SlotType.
  if (!m_initialized) SetSlotType(type);
}

void UISlot::SetSlotType(SlotType type) {
  m_initialized = true;
  m_slotType = type;
  _Button->SetEnabled(type != NonInteractable && type != SlotType::Shop);
}

bool UISlot::isWorn() const {
  return m_slotType == Hat || m_slotType == Weapon || m_slotType == Shield;
}

bool UISlot::stored() const {
  return m_slotType == Inventory || m_slotType == Chest;
}

void UISlot::ShowItem(const std::shared_ptr<GameItem>& gameItem, int amount,
                      const std::shared_ptr<gameitem::Hero>& hero, rt::Transform* dragParent) {
  if (m_item && GameItem::Same(m_item->gameItem(), gameItem)) return m_item->Init(dragParent, hero, gameItem, amount);
  // Emptying first matters: a worn or stored slot that still holds a view refuses a new one that
  // comes from no slot.
  ClearSlot();
  if (!gameItem) return;
  rt::Ref view = ObjectCreator::CreateSlotItem<UIItem>();
  view->Init(dragParent, hero, gameItem, amount);
  // A refused view belongs to no slot, so it is destroyed here instead of staying in the scene.
  if (!SetItem(view.get())) ObjectHelper::DestroyImmediate(view);
}

bool UISlot::CanSet(const UIItem* view) const {
  if (!view) return true;
  const GameItem* gameItem = view->gameItem().get();
  if (!gameItem) return false;
  switch (m_slotType) {
    case Hat: return gameItem->asHat();
    case Weapon: return gameItem->asWeapon();
    case Shield: return gameItem->asShield();
    case QuickPanel: return rpg::Shop::IsUsableItem(gameItem);
    case Quest: return game::Game::IsQuestItem(gameItem->itemID());
    default: return true;
  }
}

bool UISlot::SetItem(UIItem* view, bool drop) {
  if (!view || !CanSet(view)) return false;
  // Read before DoSetItem, which makes the view point to this slot.
  UISlot* from = view->slot();
  if ((isWorn() || stored()) && m_item && !from) return false;
  DoSetItem(*view);
  if (drop && m_slotType != QuickPanel && onSwapItems) onSwapItems(*this, from);
  return true;
}

void UISlot::DoSetItem(UIItem& view) {
  // Without this check, a view dropped back on its own slot would be destroyed by the next line.
  if (m_item == &view) return;
  ObjectHelper::DestroyImmediate(std::exchange(m_item, &view));
  // The old slot lets go first, since its SetEmpty also clears the view's slot and would undo
  // SetSlot(this).
  if (view.slot()) view.slot()->SetEmpty();
  view.SetSlot(this);
  if (onSetItem) onSetItem(*this);
}

void UISlot::SetEmpty() {
  SetEquipped(false);
  if (rt::Ref view = std::exchange(m_item, {})) view->SetSlot(nullptr);
  if (onSetItem) onSetItem(*this);
}

void UISlot::ClearSlot() {
  ObjectHelper::DestroyImmediate(m_item);
  SetEmpty();
}

void UISlot::SetEquipped(bool equipped) {
  if (m_slotType == Inventory) _Background->_Skin = equipped ? _EquippedBackgroundSprite : _BackgroundSprite;
}

void UISlot::PressButton() {
  _Button->Click();
}

void UISlot::OnPress() {
  if (onPressItem) onPressItem(*this);
}

void UISlot::OnDrop(const rt::PointerEvent& event) {
  UIItem* view = event.dragged ? event.dragged->Get<UIItem>() : nullptr;
  if (view && view->isDragged() && m_slotType != QuickPanel) SetItem(view, true);
}

void UISlot::OnSelect() {
  Show(_SelectedImage, stored());
}

void UISlot::OnDeselect() {
  Show(_SelectedImage, false);
}

}  // namespace rpg::ui
