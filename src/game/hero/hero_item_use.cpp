/*
 * Lets the hero eat, drink or take in hands a plain item from a backpack. Both ways of use go
 * through GetUsableItem, which rules out what can't be used now. UseBackpackItem announces a
 * potion with an event and leaves it in its slot; UseBackpackPotion takes the potion out and
 * applies it.
 */
#include "data/plain_items.h"
#include "game/events/fights.h"
#include "game/events/items.h"
#include "game/events/things.h"
#include "game/hero/hero.h"
#include "game/hero/promised_item.h"

namespace rpg::gameitem {

namespace TQEvents = game::TQEvents;

// The plain item in that slot, or null. Also null for a dead hero, and for a healing item at full health: it would be
// wasted.
std::shared_ptr<Item> Hero::GetUsableItem(BackpackType type, int slotIndex) {
  game::IBackpack* backpack = alive() ? GetBackpack(type) : nullptr;
  game::IBackpackSlot* slot = backpack ? backpack->GetSlot(slotIndex) : nullptr;
  auto item = slot ? std::dynamic_pointer_cast<Item>(slot->item()) : nullptr;
  const bool isHurt = health() < float(maxHealth());
  return item && item->heals() && !isHurt ? nullptr : item;
}

bool Hero::UseQuickPanelItem(int slotIndex) {
  // The panel keeps item ids, so the slot is looked up at each use and the item may have been
  // moved since.
  return UseBackpackItem(BackpackType::Backpack, m_backpack.GetSlotIndex(m_quickPanel.GetItem(slotIndex)));
}

bool Hero::UseBackpackItem(BackpackType type, int slotIndex) {
  std::shared_ptr<Item> item = GetUsableItem(type, slotIndex);
  if (!item) return false;
  if (item->isPotion()) {
    TQEvents::SendS2S_UsePotion(instanceID(), {.slot = slotIndex, .backpack = type});
    return true;
  }
  switch (item->use()) {
    // Taking comes first: if TakeFromBackpack refuses, as it may for a promised item, there is no
    // healing.
    case Item::Use::Eat: return TakeFromBackpack(type, item->instanceID(), 1) && Heal(item);
    case Item::Use::TakeInHands:
      // The item stays in its slot for now. The promise is set before the events go out, so their
      // handlers can rely on it.
      PromisedItem::Set(instanceID(), item->instanceID());
      TQEvents::SendA2M_TakeToHandFromBackpack(instanceID(), {.type = type, .entityID = item->instanceID()});
      TQEvents::SendS2S_ItemUsed(instanceID(), item->instanceID());
      return true;
    case Item::Use::None:
    case Item::Use::Drink: break;
  }
  return false;
}

bool Hero::UseBackpackPotion(BackpackType type, int slotIndex) {
  std::shared_ptr<Item> item = GetUsableItem(type, slotIndex);
  if (!item) return false;
  switch (item->use()) {
    case Item::Use::Eat: return TakeFromBackpack(type, item->instanceID(), 1) && Heal(item);
    case Item::Use::Drink:
      if (!TakeFromBackpack(type, item->instanceID(), 1)) return false;
      UsePotion(item);
      return true;
    case Item::Use::None:
    case Item::Use::TakeInHands: break;
  }
  return false;
}

// Doesn't change m_health itself: the value goes out with the Heal event. An item of another kind
// sends nothing and gives false.
bool Hero::Heal(const std::shared_ptr<GameItem>& item) {
  const Item* medicine = item ? item->asItem() : nullptr;
  if (!medicine || medicine->itemType() != Item::ItemType::Heal) return false;
  TQEvents::SendA2A_Heal(instanceID(), {.value = float(medicine->itemValue()), .healer = medicine->itemID()});
  TQEvents::SendS2S_ItemUsed(instanceID(), medicine->instanceID());
  return true;
}

}  // namespace rpg::gameitem
