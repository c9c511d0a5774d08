// Equipment. Other peers only get the item id of what a hero wears.

#include "game/events/items.h"
#include "game/game.h"
#include "game/location/markers.h"

namespace rpg::game {

using gameitem::GameItem;
using gameitem::Hero;

namespace {

// One equipment slot.
struct EquipmentSlot {
  GameItem::Type kind;
  std::shared_ptr<GameItem> (*worn)(const Hero& hero);
  bool (Hero::*equip)(int backpackSlot);
  bool (Hero::*unequip)();
  void (Hero::*drop)();
  std::string_view emptySlotItemID;  // the item id that other peers get when the slot is empty

  void Announce(const Hero& hero) const {
    std::shared_ptr<GameItem> item = worn(hero);
    if (item || !emptySlotItemID.empty())
      TQEvents::SendA2O_ItemEquipped(hero.instanceID(), item ? item->itemID() : emptySlotItemID);
  }
};

template <auto Get>
std::shared_ptr<GameItem> Worn(const Hero& hero) {
  return (hero.*Get)();
}

constexpr EquipmentSlot kEquipmentSlots[] = {
    {GameItem::Type::Weapon, Worn<&Hero::weapon>, &Hero::EquipWeapon, &Hero::UnequipWeapon, &Hero::DropWeapon, ""},
    {GameItem::Type::Hat, Worn<&Hero::hat>, &Hero::EquipHat, &Hero::UnequipHat, &Hero::DropHat,
     Hero::UNEQUIPPED_HAT_ITEMID},
    {GameItem::Type::Shield, Worn<&Hero::shield>, &Hero::EquipShield, &Hero::UnequipShield, &Hero::DropShield,
     Hero::UNEQUIPPED_SHIELD_ITEMID},
};

const EquipmentSlot* FindEquipmentSlot(const Hero& hero, std::string_view instanceID) {
  for (const EquipmentSlot& equipmentSlot : kEquipmentSlots)
    if (auto item = equipmentSlot.worn(hero); item && item->instanceID() == instanceID) return &equipmentSlot;
  return nullptr;
}

}  // namespace

void Game::OnS2S_EquipItem(const ev::S2S_EquipItem& e) {
  HeroData* data = FindLocalReceiver(e);
  if (!data) return;
  Hero& hero = *data->hero;
  int slot = hero.backpack().GetSlotIndex(e.data());
  if (slot < 0) return LogRefusedEvent(e, "not in the backpack");
  GameItem::Type kind = hero.backpack().GetSlot(slot)->item()->gameItemType();
  for (const EquipmentSlot& equipmentSlot : kEquipmentSlots)
    if (equipmentSlot.kind == kind && (hero.*equipmentSlot.equip)(slot)) equipmentSlot.Announce(hero);
}

void Game::OnS2S_EquipFromBackpack(const ev::S2S_EquipFromBackpack& e) {
  HeroData* data = FindLocalReceiver(e);
  if (!data) return;
  Hero& hero = *data->hero;
  const EquipmentSlot* equipmentSlot = FindEquipmentSlot(hero, e->equipped);
  if (!equipmentSlot || !(hero.*equipmentSlot->equip)(e->slot)) return LogRefusedEvent(e, "these can't change places");
  equipmentSlot->Announce(hero);
}

void Game::OnS2S_UnequipItem(const ev::S2S_UnequipItem& e) {
  HeroData* data = FindLocalReceiver(e);
  if (!data) return;
  Hero& hero = *data->hero;
  const EquipmentSlot* equipmentSlot = FindEquipmentSlot(hero, e.data());
  if (!equipmentSlot) return LogRefusedEvent(e, "not worn");
  if ((hero.*equipmentSlot->unequip)() || equipmentSlot->kind != GameItem::Type::Weapon) equipmentSlot->Announce(hero);
}

void Game::OnS2S_DropEquipped(const ev::S2S_DropEquipped& e) {
  HeroData* data = FindLocalReceiver(e);
  ITransformation* place = GetHeroTransform(e.receiver());
  if (!data || !place) return;
  Hero& hero = *data->hero;
  const EquipmentSlot* equipmentSlot = FindEquipmentSlot(hero, e.data());
  if (!equipmentSlot) return LogRefusedEvent(e, "not worn");
  SharedItem item = equipmentSlot->worn(hero);
  if (GameItem::Same(item, hero.defaultWeapon())) return;
  (hero.*equipmentSlot->drop)();
  equipmentSlot->Announce(hero);
  if (auto* drop = DropGameItem(item, 1, place->position, place->rotation.forward(), DropType::HeroDrop))
    drop->thrownBy = e.receiver();
}

void Game::OnA2O_ItemEquipped(const ev::A2O_ItemEquipped& e) {
  HeroData* data = GetHeroData(e.receiver());
  if (data && !data->local) data->hero->EquipCoop(e.data());
}

}  // namespace rpg::game
