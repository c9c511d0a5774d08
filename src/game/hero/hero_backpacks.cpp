/*
 * Creates the hero's backpacks, sizes them by their upgrade level and moves items in and out of
 * them. The main backpack is m_backpack, the others live in m_backpacks, and GetBackpackInt leads
 * from a type to either. Putting and taking in the main backpack also refreshes betterItem and the
 * list of possible skill upgrades. Events go out after a change, so that listeners see the new
 * state.
 */
#include "data/game_item_manager.h"
#include "game/events/items.h"
#include "game/game.h"
#include "game/game_utils.h"
#include "game/hero/hero.h"
#include "game/hero/promised_item.h"

namespace rpg::gameitem {

using game::Backpack;
namespace TQEvents = game::TQEvents;

constexpr int kDefaultSlotCount = 6;
constexpr std::pair<std::string_view, int> kFirstCampChestItems[] = {
    {"item_torch", 1}, {"item_potion_heal", 2}, {"item_skin", 1}};

// The backpacks and their sizes. The name of a backpack type is the id of its upgrade parameter.

Backpack* Hero::GetBackpackInt(BackpackType type) {
  if (type == BackpackType::Backpack) return &m_backpack;
  if (Backpack* made = m_backpacks.Get(type)) return made;
  // A type other than these two gives null until it has an entry in the map. The camp chest is
  // made at its first request, so merely asking for it fills it with the first items.
  if (type != BackpackType::CampChest) return nullptr;
  Backpack& chest = m_backpacks[type];
  chest.IncreaseSlotCount(GetFirstSlotCount(type));
  for (auto [itemID, amount] : kFirstCampChestItems) chest.Put(GameItemManager::CreateGameItem(itemID), amount);
  return &chest;
}

int Hero::GetSlotCount(BackpackType type, int upgradeIndex) const {
  auto* levels = dynamic_cast<const GameParamManager::BackpackUpgradeParameter*>(GetParameter(rt::EnumName(type)));
  auto* level = levels ? levels->GetUpgrade(upgradeIndex) : nullptr;
  return level ? level->slotCount() : 0;
}

// Index 0 is the size before any upgrade. When the parameter gives no count, the 0 from
// GetSlotCount becomes 6 here, so a new backpack still has room.
int Hero::GetFirstSlotCount(BackpackType type) const {
  int count = GetSlotCount(type, 0);
  return count > 0 ? count : kDefaultSlotCount;
}

void Hero::UpdateAfterUpgrade() {
  CheckBackpackSlotCount(BackpackType::CampChest, *m_campChestGameItem);
  CheckBackpackSlotCount(BackpackType::Backpack, *m_backpackGameItem);
}

void Hero::CheckBackpackSlotCount(BackpackType type, UpgradableGameItem& gameItem) {
  std::string parameterID = rt::EnumName(type);
  int index = GetUpgradeIndex(parameterID);
  gameItem.SetUpgradeIndex(parameterID, index);
  // IncreaseSlotCount takes the new total, not the number of slots to add. The backpack isn't
  // checked for null, so type must be one that GetBackpackInt can supply, as both of
  // UpdateAfterUpgrade's are.
  GetBackpackInt(type)->IncreaseSlotCount(GetSlotCount(type, index));
}

// What the hero has

std::shared_ptr<GameItem> Hero::GetItem(std::string_view entityID) const {
  if (game::IBackpackSlot* slot = m_backpack.GetSlot(entityID)) return slot->item();
  // Without the test for an empty id, a request for no item would match a worn thing that has no
  // instance id.
  auto isIt = [&](const auto& worn) { return worn && !entityID.empty() && worn->instanceID() == entityID; };
  if (isIt(weapon())) return weapon();
  if (isIt(hat())) return hat();
  return isIt(shield()) ? shield() : nullptr;
}

int Hero::GetItemAmount(std::string_view entityID) const {
  if (int amount = m_backpack.GetAmount(entityID)) return amount;
  return GetItem(entityID) ? 1 : 0;
}

// Also covers what GetItem doesn't search: the other backpacks and the hero himself. PutToBackpack
// relies on this to keep one instance from being held twice.
bool Hero::Owns(const GameItem& gi) const {
  return HasItem(gi.instanceID()) || Same(&gi, m_defaultWeapon) || Same(&gi, this) ||
         std::ranges::any_of(m_backpacks, [&](const auto& entry) { return entry.second.HasItem(gi.instanceID()); });
}

// Putting, taking and moving

bool Hero::PutToBackpack(BackpackType type, std::shared_ptr<GameItem> gi, int amount, int slotIndex,
                         bool byInteraction) {
  if (!gi || amount < 1 || game::Game::IsQuestItem(gi)) return false;
  Backpack* backpack = GetBackpackInt(type);
  if (!backpack || (gi->instance() && Owns(*gi))) return false;
  // An instance is a single thing, so a request to put 5 of it puts 1.
  if (gi->instance()) amount = 1;

  // The first weapon becomes the default one and takes no slot, so slotIndex is ignored and no put
  // event is sent.
  if (type == BackpackType::Backpack && !m_defaultWeapon && gi->asWeapon()) {
    m_defaultWeapon = std::static_pointer_cast<Weapon>(gi);
    SendEquipped(gi.get());
    return true;
  }

  if (!(slotIndex < 0 ? backpack->Put(gi, amount) : backpack->Put(gi, amount, slotIndex))) return false;
  if (type == BackpackType::Backpack) {
    betterItem = betterItem || IsBetter(gi.get());
    UpdateNewSkills();
  }
  TQEvents::SendS2S_OnPutToBackpack(instanceID(),
                                    TQEvents::PutToBackpackParams::Create(type, gi, amount, byInteraction));
  return true;
}

bool Hero::PutToCampChest(std::shared_ptr<GameItem> gi, int amount) {
  constexpr int kMaxSlots = 42;  // as many as its window can show: a dishonest host can send any number of items
  Backpack& chest = *GetBackpackInt(BackpackType::CampChest);
  // A full chest with 20 slots grows to 21 for an item it doesn't hold yet; at 42 the total stays
  // 42.
  if (gi && !chest.HasItem(gi) && !chest.HasEmptySlot())
    chest.IncreaseSlotCount(std::min(chest.slotCount() + 1, kMaxSlots));
  return PutToBackpack(BackpackType::CampChest, std::move(gi), amount, kAnySlot, true);
}

bool Hero::TakeFromBackpack(BackpackType type, std::string_view entityID, int amount, int slotIndex) {
  Backpack* backpack = GetBackpackInt(type);
  if (!backpack) return false;
  std::string id(entityID);  // a copy: entityID may be part of the item that is taken
  // Taking the last of an item matters here, taking a part doesn't: with 3 held, an amount of 3
  // asks PromisedItem, an amount of 2 goes straight on.
  if (backpack->GetAmount(id) <= amount && PromisedItem::MustStayInBackpack(instanceID(), id)) return false;
  if (!(slotIndex == kAnySlot ? backpack->Take(id, amount) : backpack->Take(id, amount, slotIndex))) return false;
  if (type == BackpackType::Backpack) {
    auto holdsBetter = [this](game::IBackpackSlot& slot) { return IsBetter(slot.item().get()); };
    // Taking can't make betterItem true; it stays set just while some item left in the main
    // backpack still beats the worn one.
    betterItem = betterItem && std::ranges::any_of(m_backpack.slots(), holdsBetter);
    UpdateNewSkills();
  }
  TQEvents::SendS2S_TakenFromBackpack(instanceID(), {.type = type, .entityID = id, .amount = amount});
  return true;
}

bool Hero::SwapBackpackSlots(BackpackType type, int slot1, int slot2) {
  Backpack* backpack = slot1 != slot2 ? GetBackpackInt(type) : nullptr;
  if (!backpack) return false;
  game::IBackpackSlot* first = backpack->GetSlot(slot1);
  game::IBackpackSlot* second = backpack->GetSlot(slot2);
  if (!first || !second || (first->empty() && second->empty())) return false;

  bool oneItem = Same(first->item(), second->item());
  if (!(oneItem ? backpack->MergeSlots(slot1, slot2) : backpack->SwapSlots(slot1, slot2))) return false;
  TQEvents::SendS2S_BackpackSlotsSwapped(instanceID(), {.type1 = type, .slot1 = slot1, .type2 = type, .slot2 = slot2});
  return true;
}

bool Hero::SetQuickPanelItem(int slotIndex, std::string_view entityID) {
  game::IBackpackSlot* slot = m_backpack.GetSlot(entityID);
  if (!entityID.empty() && !(slot && game::GameUtils::IsQuickPanelItem(slot->item().get()))) return false;
  std::string id(entityID);  // a copy: entityID may be the panel's own string
  if (!m_quickPanel.SetSlot(slotIndex, id)) return false;
  TQEvents::SendS2S_QuickPanelItemSet(instanceID(), {.slot = slotIndex, .enityID = id});
  return true;
}

}  // namespace rpg::gameitem
