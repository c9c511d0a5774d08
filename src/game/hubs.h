#pragma once

#include "game/game_levels.h"

namespace rpg::game {

// Where a party rests and trades. It is saved there on leaving, too.
inline bool IsHub(std::string_view locationID) {
  using Levels = GameLevels;
  return locationID == Levels::campLocationID || locationID == Levels::tavernLocationID ||
         locationID == Levels::swampLocationID || locationID == Levels::villageLocationID ||
         Levels::IsTavernLevel(locationID);
}

}  // namespace rpg::game
