#pragma once

namespace rt {

class Drawer;

// Draws all canvases over what the cameras have drawn. Returns the number of draw calls.
int DrawInterface(Drawer& drawer);

// Frees painted letters and icons, and shaders that were first used while loading: the next place needs others. Call it
// behind a loading screen; what still shows is painted again.
void FreeInterfaceCache();

}  // namespace rt
