#pragma once

#include <SDL2/SDL_version.h>

namespace kit {

// Whether this SDL 2 is a layer over SDL 3, as on newer systems. There a virtual gamepad has no family, and a window of
// the offscreen driver doesn't move.
inline bool isLayeredSDL() {
  SDL_version sdl;
  SDL_GetVersion(&sdl);
  return sdl.patch >= 50;
}

}  // namespace kit
