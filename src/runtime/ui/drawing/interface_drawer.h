#pragma once

namespace rt {

class Drawer;

// Draws all canvases over the finished picture of the cameras. Gives the number of draw calls.
int DrawInterface(Drawer& drawer);

// Behind a loading screen: the next place shows other letters and icons. What is still shown is painted again.
void ForgetDrawnInterface();

}  // namespace rt
