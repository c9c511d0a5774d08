#pragma once

#include "data/geometry.h"

namespace rpg::GameHelpers {

// Where one more hero can stand, a step from the first one or from where that hero is. It faces the camera, or as that
// one does.
game::Transformation FindAddHeroPoint(bool takeItsRotation, std::string_view heroID = {});

}  // namespace rpg::GameHelpers
