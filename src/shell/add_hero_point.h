#pragma once

#include <optional>

#include "data/geometry.h"

namespace rpg::GameHelpers {

// Where one more hero can stand, a step from the first one or from where that hero is. On a couch it faces the camera;
// online it faces as that one does, and stands beside it, where neither covers the other.
game::Transformation FindAddHeroPoint(std::string_view heroID = {});

// Who falls beside a boss, or leaves the game there, would wake in his ring: from there on it is free ground some steps
// off, from which one can walk to him. None where no boss is in reach.
std::optional<game::Transformation> FindPointAwayFromBoss(const game::Transformation& place);

// Beside the fire at which the game is saved, for a hero who stands further off: its light may reach over the ink.
std::optional<game::Transformation> FindPointAtFire(std::string_view heroID);

}  // namespace rpg::GameHelpers
