#pragma once

#include "data/geometry.h"

namespace rpg::GameHelpers {

// Where one more hero can stand, a step from the first one. It faces the camera, or as the first one does.
game::Transformation FindAddHeroPoint(bool takeFirstHeroRot);

}  // namespace rpg::GameHelpers
