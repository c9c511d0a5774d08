#pragma once

#include <string_view>

#include "runtime/input/guid.h"

namespace rt {

// Gamepads with the same labels are a family. `sdlType` is an SDL_GameControllerType. Returns an empty Guid for an
// unknown family.
Guid PadFamily(int sdlType, int vendor);
// The label that a family prints on the element of this name; the name itself if the family has no label for it.
std::string_view PadLabel(Guid family, std::string_view name);

}  // namespace rt
