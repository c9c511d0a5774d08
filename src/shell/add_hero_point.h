#pragma once

#include <optional>

#include "data/geometry.h"

namespace rpg::GameHelpers {

// A free place for one more hero, a step away from the first hero or from hero `heroID`. In couch play the new hero
// faces the camera. Online he stands beside the other one and faces the same way, so that neither hides the other.
// In couch play, the place in direction `side` of the other hero is tried first. But if he stands in a swamp or on
// hazardous ground, and can walk to the nearest safe ground, the place is there.
game::Transformation FindAddHeroPoint(std::string_view heroID = {}, rt::Vec3 side = rt::kForward);

// Free ground some steps away from a boss who is near `place`, with a path to him. A hero who dies beside a boss, or
// leaves the game there, would otherwise respawn within the boss's reach. Nullopt if there is no boss nearby.
std::optional<game::Transformation> FindPointAwayFromBoss(const game::Transformation& place);

// A place beside the fire at which the game is saved, or nullopt for a hero who stands there already. The fire can also
// be used from further off, even across ink.
std::optional<game::Transformation> FindPointAtCampfire(std::string_view heroID);

}  // namespace rpg::GameHelpers
