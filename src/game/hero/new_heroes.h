#pragma once

#include <memory>

namespace rpg::gameitem {
class Hero;
}

namespace rpg::GameHelpers {

std::shared_ptr<gameitem::Hero> CreateHero(bool giveItems, bool onlyShovel);
void GiveStartItemsToHero(gameitem::Hero& hero, bool onlyShovel);  // the shovel and a shield
void GiveStartShieldToHero(gameitem::Hero& hero);                  // puts it on, too

}  // namespace rpg::GameHelpers
