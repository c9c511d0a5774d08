#pragma once

namespace rt {

class Drawer;

// Draws all canvases over the finished picture of the cameras. Gives the number of draw calls.
int DrawInterface(Drawer& drawer);

}  // namespace rt
