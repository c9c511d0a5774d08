#include "ui/hud/players/party.h"

#include <algorithm>

#include "game/game.h"
#include "net/coop.h"
#include "shell/app.h"

namespace rpg::ui {

std::vector<std::shared_ptr<gameitem::Hero>> PartyInOrder() {
  game::Game& game = *App::game();
  auto party = game.localHeroes();
  Coop* coop = App::coop();
  if (!coop) return party;
  for (auto& hero : game.heroes())
    if (!game.IsLocalHero(hero->instanceID()) && coop->GetPlayer(hero->instanceID())) party.push_back(hero);
  std::ranges::sort(party.begin() + game.localHeroCount(), party.end(), {},
                    [&](auto& hero) { return coop->GetPlayer(hero->instanceID())->coopID; });
  return party;
}

}  // namespace rpg::ui
