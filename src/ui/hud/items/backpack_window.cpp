#include "ui/hud/items/backpack_window.h"

#include "game/events/game_events.h"
#include "game/events/items.h"
#include "game/events/tq_event_names.h"
#include "game/hero/hero.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/core/clock.h"
#include "runtime/ui/arrangers.h"
#include "runtime/ui/controls/button.h"
#include "ui/framework/navigation_builder.h"
#include "ui/hud/items/amount_window.h"
#include "ui/hud/items/inventory_item_window.h"
#include "ui/hud/items/ui_item.h"
#include "ui/hud/items/ui_slot.h"

RT_DESCRIBE(rpg::ui::BackpackWindow) {
  RT_EDITOR(_BackpackSlots, _BackpackSortButton, _SlotDragParent, _InventoryItemWindowPoint, _WindowsBack,
            _InventoryItemWindow, _DropWindow, _ItemSlotDropSound);
  RT_CALL(UI_HideWindows);
}

namespace rpg::ui {

namespace TQEvents = game::TQEvents;
using enum game::TQEventType;
using gameitem::Hero;

int BackpackWindow::Side::columns() const {
  return grid->_Columns;
}

int BackpackWindow::Side::IndexOf(const UISlot* slot) const {
  for (int i = 0; i < std::ssize(slots); ++i)
    if (slots[i] == slot) return i;
  return -1;
}

rt::Ref<rt::Control> BackpackWindow::Side::button(int index) const {
  return index >= 0 && index < std::ssize(slots) ? slots[index]->_Button : nullptr;
}

void BackpackWindow::Init() {
  if (m_inventoryItemWindow) return;
  m_backpack.grid = _BackpackSlots;
  m_subWindows.Init(*this, _WindowsBack, _InventoryItemWindowPoint);

  InventoryItemWindow& details = m_subWindows.Add(*_InventoryItemWindow);
  m_inventoryItemWindow = &details;
  auto onItem = [this](auto action) {
    return [this, action] {
      if (UIItem* item = currentItem()) action(item->gameItem()->instanceID());
    };
  };
  details.drop = onItem([this](std::string_view) { Drop(); });
  details.use = onItem([this](std::string_view) { Use(); });
  details.equip = onItem([this](std::string_view id) { TQEvents::SendS2S_EquipItem(heroID(), id); });
  details.unequip = onItem([this](std::string_view id) { TQEvents::SendS2S_UnequipItem(heroID(), id); });

  m_dropWindow = &m_subWindows.Add(*_DropWindow);
  m_dropWindow->drop = std::bind_front(&BackpackWindow::DropAmount, this);

  // Also listens to changes without a request: online, the game goes on under the window.
  game::GameEvents::SubscribeForEvent({S2S_ItemEquipped, S2S_ItemUsed, S2S_BackpackSlotsSwapped,
                                       S2S_BackpackSlotsSorted, S2S_TakenFromBackpack, S2S_OnPutToBackpack},
                                      this, [](BackpackWindow& me, const game::IEvent& e) { me.OnGameEvent(e); });
  OnInit();
}

const std::string& BackpackWindow::heroID() const {
  return m_hero->instanceID();
}

void BackpackWindow::OnCloseWindow() {
  m_subWindows.Close();
  for (UIItem* dragged : _SlotDragParent->object().GetAllInChildren<UIItem>()) dragged->SetDragMode(false);
}

void BackpackWindow::ManualUpdate(float dt) {
  if (m_swapFrame && m_swapFrame != rt::Clock::current().frame) {
    m_swapFrame.reset();
    UpdateWindow();
  }
  if (Window* shown = m_subWindows.shown()) shown->ManualUpdate(dt);
  else if (UI::input()) ProcessInput(*UI::input());
}

void BackpackWindow::OnGameEvent(const game::IEvent& e) {
  if (!open() || !m_hero || e.receiver() != heroID()) return;
  UpdateWindow();
  // Details and amounts are about the chosen item, not about whatever has come into its slot since.
  if (m_subWindows.shown() && (!currentItem() || currentItem()->gameItem()->instanceID() != m_chosenID))
    m_subWindows.Close();
  if (e.eventType() == S2S_ItemEquipped) HideInventoryItemWindow();
  if (e.eventType() != S2S_ItemUsed) return;

  if (m_inventoryItemWindow->open() && currentItem()) m_inventoryItemWindow->SetItem(*currentItem(), m_hero);
  m_inventoryItemWindow->OnUse();
  if (m_inventoryItemWindow->open()) OnItemUsed(e.asString());
}

// --- the grids

const BackpackWindow::Side* BackpackWindow::SideOf(const UISlot& slot) const {
  return slot.slotType() == UISlot::SlotType::Inventory ? &m_backpack : nullptr;
}

void BackpackWindow::ConnectSlot(UISlot& slot) {
  slot.onPressItem = std::bind_front(&BackpackWindow::ShowInventoryItemWindow, this);
  slot.onSwapItems = [this](UISlot& to, UISlot* from) {
    m_swapFrame = rt::Clock::current().frame;
    if (from) OnSwapItems(to, *from);
  };
}

void BackpackWindow::UpdateSlots(Side& side) {
  const auto& held = m_hero->GetBackpack(side.type)->slots();
  auto type = side.type == BackpackType::CampChest ? UISlot::SlotType::Chest : UISlot::SlotType::Inventory;
  while (side.slots.size() < held.size())
    ConnectSlot(*side.slots.emplace_back(&UISlot::Create(type, side.grid->transform())));
  for (; side.slots.size() > held.size(); side.slots.pop_back())
    rt::World::current().DestroyImmediate(&side.slots.back()->object());
  for (std::size_t i = 0; i < held.size(); ++i)
    side.slots[i]->ShowItem(held[i].item(), held[i].amount(), m_hero, _SlotDragParent.get());
}

void BackpackWindow::OpenSide(Side& side, const rt::Ref<rt::Button>& sortButton) {
  side.sortingIndex = -1;
  NavigationBuilder(&side.grid->object()).BuildNavigation(NavigationBuilder::NavigationMode::Matrix, side.columns());
  for (int i = 0; i < side.columns(); ++i) NavigationBuilder::SetUp(side.button(i), sortButton);
  NavigationBuilder::SetDown(sortButton, side.button(side.columns() / 2));
}

// The first call closes the gaps between items; further calls alternate between the two orders.
void BackpackWindow::Sort(Side& side) {
  using enum Hero::BackpackSortingType;
  constexpr std::array BACKPACK_SORTING_TYPES{IWHS, WHSI};
  bool packed = std::ranges::is_sorted(m_hero->GetBackpack(side.type)->slots(), {}, &game::Backpack::Slot::empty);
  side.sortingIndex = packed ? (side.sortingIndex + 1) % int(BACKPACK_SORTING_TYPES.size()) : -1;
  TQEvents::SendS2S_SortBackpackSlots(heroID(),
                                      {side.type, packed ? BACKPACK_SORTING_TYPES[side.sortingIndex] : Packing});
}

void BackpackWindow::SendSwap(const UISlot& from, BackpackType type, int index) {
  const Side& side = *SideOf(from);
  if (side.type != type || side.IndexOf(&from) != index)
    TQEvents::SendS2S_SwapBackpackSlots(heroID(), {side.type, side.IndexOf(&from), type, index});
}

// --- one item

UIItem* BackpackWindow::currentItem() const {
  return m_currentSlot ? m_currentSlot->item() : nullptr;
}

void BackpackWindow::ShowInventoryItemWindow(UISlot& slot) {
  if (!open() || slot.empty()) return;
  m_currentSlot = &slot;
  m_chosenID = slot.item()->gameItem()->instanceID();
  m_inventoryItemWindow->SetItem(*slot.item(), m_hero);
  m_subWindows.Open(*m_inventoryItemWindow, &slot);
}

void BackpackWindow::HideInventoryItemWindow() {
  m_inventoryItemWindow->CloseWindow();
}

bool BackpackWindow::IsTakenInHand() const {
  using enum InventoryItemWindow::UseType;
  return m_inventoryItemWindow->useType() == Explosion || m_inventoryItemWindow->useType() == Trap;
}

void BackpackWindow::Use() {
  if (const Side* side = SideOf(*m_currentSlot))
    TQEvents::SendS2S_UseItem(heroID(), {.slot = side->IndexOf(m_currentSlot.get()), .backpack = side->type});
}

void BackpackWindow::Drop() {
  const UIItem& item = *currentItem();
  if (m_currentSlot->isWorn()) {
    TQEvents::SendS2S_DropEquipped(heroID(), item.gameItem()->instanceID());
    HideInventoryItemWindow();
  } else if (item.amount() > 1) {
    m_dropWindow->Reset(item.icon(), item.amount());
    m_subWindows.Open(*m_dropWindow, m_currentSlot);
  } else {
    DropAmount(0);  // the whole slot
  }
}

void BackpackWindow::DropAmount(int amount) {
  if (const Side* side = currentItem() ? SideOf(*m_currentSlot) : nullptr)
    TQEvents::SendS2S_DropFromBackpack(heroID(), {side->type, side->IndexOf(m_currentSlot.get()), amount});
  m_subWindows.Close();
}

}  // namespace rpg::ui
