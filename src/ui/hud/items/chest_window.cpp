#include "ui/hud/items/chest_window.h"

#include "engine/showing.h"
#include "engine/sound/sound.h"
#include "game/hero/hero.h"
#include "input/input_actions.h"
#include "runtime/ui/arrangers.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/focus.h"
#include "shell/client_events.h"
#include "ui/framework/hints/control_hint.h"
#include "ui/framework/navigation_builder.h"
#include "ui/hud/items/inventory_item_window.h"
#include "ui/hud/items/ui_item.h"
#include "ui/hud/items/ui_slot.h"

RT_DESCRIBE(rpg::ui::ChestWindow) {
  RT_EDITOR(_ChestSlots, _ChestSortButton);
  RT_CALL(UI_SortChest, UI_SortBackpack);
}

namespace rpg::ui {

void ChestWindow::OnInit() {
  m_chest.grid = _ChestSlots;
  m_inventoryItemWindow->chest = true;
  m_inventoryItemWindow->toChest = m_inventoryItemWindow->toInventory = [this] { MoveToOtherSide(); };
}

void ChestWindow::OnOpenWindow() {
  Init();
  UpdateWindow();
  BuildNavigation();
  UI::Select(m_backpack.button(0));
}

void ChestWindow::OnCloseWindow() {
  BackpackWindow::OnCloseWindow();
  m_hero = nullptr;
  ClientEvents::SendEvent("storage_closed");
}

void ChestWindow::UpdateWindow() {
  if (!m_hero) return;
  UpdateSlots(m_chest);
  UpdateSlots(m_backpack);
}

void ChestWindow::BuildNavigation() {
  OpenSide(m_chest, _ChestSortButton);
  OpenSide(m_backpack, _BackpackSortButton);
  NavigationBuilder::SetLeft(_BackpackSortButton, _ChestSortButton);
  NavigationBuilder::SetRight(_ChestSortButton, _BackpackSortButton);

  for (int row = 0; auto first = m_backpack.button(row * m_backpack.columns()); ++row) {
    auto beside = m_chest.button((row + 1) * m_chest.columns() - 1);  // null where the chest has no full row
    NavigationBuilder::SetRight(beside, first);
    NavigationBuilder::SetLeft(first, beside ? beside : m_chest.button(int(m_chest.slots.size()) - 1));
  }
}

const BackpackWindow::Side* ChestWindow::SideOf(const UISlot& slot) const {
  return slot.slotType() == UISlot::SlotType::Chest ? &m_chest : BackpackWindow::SideOf(slot);
}

// The keys work on the slot that the player looks at. Only the side that would be sorted shows the hint of the sort
// key.
void ChestWindow::ProcessInput(const IInputActions& input) {
  const rt::SceneObject* seen = rt::Focus::hoveredOrSelected();
  UISlot* slot = seen ? seen->GetInParents<UISlot>() : nullptr;
  const rt::Button* button = seen ? seen->GetInParents<rt::Button>() : nullptr;
  if (m_chest.IndexOf(slot) >= 0 || button == _ChestSortButton) m_lastViewedSide = &m_chest;
  else if (m_backpack.IndexOf(slot) >= 0 || button == _BackpackSortButton) m_lastViewedSide = &m_backpack;
  else slot = nullptr;
  for (auto [sortButton, side] : {std::pair{_ChestSortButton, &m_chest}, {_BackpackSortButton, &m_backpack}})
    Show(rt::Ref(sortButton->object().GetInChildren<ControlHint>()), side == m_lastViewedSide);

  if (input.moveToChestBackpack().pressed() && slot) {
    m_currentSlot = slot;
    MoveToOtherSide();
  } else if (input.uiAction2().down()) {
    Sort(*m_lastViewedSide);
  }
}

// Moves the item to the other side: onto its stack there, or into the first empty slot.
void ChestWindow::MoveToOtherSide() {
  if (!currentItem()) return;
  BackpackType other = SideOf(*m_currentSlot) == &m_chest ? m_backpack.type : m_chest.type;
  game::IBackpack& target = *m_hero->GetBackpack(other);
  int index = target.GetSlotIndex(currentItem()->gameItem()->instanceID());
  if (index < 0) index = target.GetEmptySlotIndex();
  if (index >= 0) SendSwap(*m_currentSlot, other, index);
}

void ChestWindow::OnSwapItems(UISlot& to, UISlot& from) {
  SendSwap(from, SideOf(to)->type, SideOf(to)->IndexOf(&to));
  Sound::Play2DSound(_ItemSlotDropSound.get());
}

void ChestWindow::OnItemUsed(std::string_view) {
  if (IsTakenInHand()) CloseWindow();
  else if (!currentItem()) HideInventoryItemWindow();
}

}  // namespace rpg::ui
