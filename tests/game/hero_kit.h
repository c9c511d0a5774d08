#pragma once

#include "data/game_item_manager.h"
#include "game/hero/hero.h"
#include "kit/kit.h"
#include "kit/sent_events.h"

namespace hero_test {

using rpg::game::Backpack;
using rpg::gameitem::GameItem;
using rpg::gameitem::Hero;
using Lines = std::vector<std::string>;

constexpr auto kMain = Hero::BackpackType::Backpack, kChest = Hero::BackpackType::CampChest;

inline std::shared_ptr<GameItem> Make(std::string_view itemID) {
  return rpg::gameitem::GameItemManager::CreateGameItem(itemID);
}

// "wood*3 - weapon_axe": an empty slot is a dash.
std::string Contents(const Backpack& backpack);

// Small tables, skills, and a new hero "iid1" who has heard of the skills.
class HeroTest : public kit::PeerTest {
 protected:
  HeroTest();

  // Into the main backpack, unannounced.
  std::shared_ptr<GameItem> Give(std::string_view itemID, int amount = 1, int slotIndex = Hero::kAnySlot);
  std::string Carried() const { return Contents(hero->backpack()); }
  // The events since the last call, each with its data: "S2S_Healed value=5 healer=well".
  Lines Sent();
  void Wait(int seconds);
  // The hero in `members` takes the place of the new one.
  void Restore(std::string_view members);

  kit::SentEvents events;
  std::shared_ptr<Hero::SkillsData> skills;
  std::shared_ptr<Hero> hero;
};

}  // namespace hero_test
