#pragma once

#include <string_view>

#include "runtime/input/guid.h"

namespace rt {

// Pads that look alike are a family. `sdlType` is an SDL_GameControllerType; none for a pad of no known family.
Guid PadFamily(int sdlType, int vendor);
// What the family prints on the element of this name; that name, where it has none of its own.
std::string_view PadLabel(Guid family, std::string_view name);

}  // namespace rt
