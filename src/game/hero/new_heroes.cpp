/*
 * Creates a hero from the item tables and, if asked, puts a shovel into its backpack and, unless
 * onlyShovel is set, a shield that it also equips.
 */
#include "game/hero/new_heroes.h"

#include "data/game_item_manager.h"
#include "game/hero/hero.h"

namespace rpg::GameHelpers {

using gameitem::GameItemManager;
using gameitem::Hero;

std::shared_ptr<Hero> CreateHero(bool giveItems, bool onlyShovel) {
  auto hero = std::dynamic_pointer_cast<Hero>(GameItemManager::CreateGameItem("hero_incognito"));
  if (!hero) throw std::runtime_error("the tables have no hero");
  if (giveItems) GiveStartItemsToHero(*hero, onlyShovel);
  return hero;
}

void GiveStartItemsToHero(Hero& hero, bool onlyShovel) {
  hero.PutToBackpack(Hero::BackpackType::Backpack, GameItemManager::CreateGameItem("weapon_shovel"), 1);
  if (!onlyShovel) GiveStartShieldToHero(hero);
}

void GiveStartShieldToHero(Hero& hero) {
  auto shield = GameItemManager::CreateGameItem("shield_01");
  if (!shield) return;
  hero.PutToBackpack(Hero::BackpackType::Backpack, shield, 1);
  // EquipShield takes a slot index, so the shield must be in the backpack before its slot is
  // looked up by instance id.
  hero.EquipShield(hero.backpack().GetSlotIndex(shield->instanceID()));
  hero.DropBetterItemFlag();
}

}  // namespace rpg::GameHelpers
