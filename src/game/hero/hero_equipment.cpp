/*
 * Changes what the hero wears and tells listeners through SendEquipped which instance is in use
 * afterwards. Equip trades a backpack slot for the worn thing, while the Drop methods and
 * EquipCoop replace the worn pointer without touching the backpack.
 */
#include "data/game_item_manager.h"
#include "game/events/items.h"
#include "game/hero/hero.h"

namespace rpg::gameitem {

// `otherwise` is in use when nothing is worn, and never goes into a backpack.
template <class T>
bool Hero::Equip(int backpackSlot, std::shared_ptr<T>& worn, const std::shared_ptr<T>& otherwise) {
  game::IBackpackSlot* slot = m_backpack.GetSlot(backpackSlot);
  std::shared_ptr<T> next = GetFromBackpack<T>(backpackSlot);
  // An empty slot is accepted and takes off what is worn; a slot with a thing of another kind is
  // refused.
  if (!slot || (!slot->empty() && !next)) return false;

  // The item is already held by next, and the slot has to be free before the worn thing goes into
  // it.
  m_backpack.ClearSlot(backpackSlot);
  if (worn && !Same(worn, otherwise)) m_backpack.Put(worn, 1, backpackSlot);
  worn = std::move(next);
  SendEquipped(worn ? worn.get() : otherwise.get());
  return true;
}

bool Hero::EquipWeapon(int backpackSlot) {
  return Equip(backpackSlot, m_equippedWeapon, m_defaultWeapon);
}

bool Hero::EquipHat(int backpackSlot) {
  return Equip(backpackSlot, m_equippedHat);
}

bool Hero::EquipShield(int backpackSlot) {
  return Equip(backpackSlot, m_equippedShield);
}

void Hero::DropWeapon() {
  m_equippedWeapon = nullptr;
  SendEquipped(m_defaultWeapon.get());
}

void Hero::DropHat() {
  m_equippedHat = nullptr;
  SendEquipped(nullptr);
}

void Hero::DropShield() {
  m_equippedShield = nullptr;
  SendEquipped(nullptr);
}

void Hero::EquipCoop(std::string_view itemID) {
  if (itemID == UNEQUIPPED_SHIELD_ITEMID) return DropShield();
  if (itemID == UNEQUIPPED_HAT_ITEMID) return DropHat();
  // The id names a kind of item, not an instance, so a new one is made here.
  std::shared_ptr<GameItem> gi = GameItemManager::CreateGameItem(itemID);
  if (!gi) return;
  if (gi->asShield()) m_equippedShield = std::static_pointer_cast<Shield>(gi);
  if (gi->asHat()) m_equippedHat = std::static_pointer_cast<Hat>(gi);
  if (gi->asWeapon()) m_equippedWeapon = std::static_pointer_cast<Weapon>(gi);
  SendEquipped(gi.get());
}

void Hero::SendEquipped(const GameItem* inUse) const {
  game::TQEvents::SendS2S_ItemEquipped(instanceID(), inUse ? inUse->instanceID() : std::string());
}

bool Hero::IsBetter(const GameItem* gi) const {
  if (!gi) return false;
  // Equal isn't better: with a weapon of damage 10 in use, another of 10 doesn't count.
  if (const Weapon* other = gi->asWeapon()) return !weapon() || other->damage() > weapon()->damage();
  if (const Hat* other = gi->asHat()) return !hat() || other->armor() > hat()->armor();
  if (const Shield* other = gi->asShield()) return !shield() || other->block() > shield()->block();
  return false;
}

}  // namespace rpg::gameitem
