#pragma once

#include "game/game_levels.h"

namespace rpg::game {

// Whether the party can rest and trade there. The game is saved there on leaving, too.
inline bool IsHub(std::string_view locationID) {
  using Levels = GameLevels;
  return locationID == Levels::campLocationID || locationID == Levels::tavernLocationID ||
         locationID == Levels::swampLocationID || locationID == Levels::villageLocationID ||
         Levels::IsTavernLevel(locationID);
}

}  // namespace rpg::game
