#pragma once

#include <memory>
#include <string>
#include <vector>

#include "runtime/render/material.h"

namespace rt {

class Camera;
class Drawer;
class Texture;

struct Display {
  std::string title = "Game";
  int width = 1280, height = 720;
  bool fullScreen = false;
  bool vsync = true;
  int samples = 4;         // smooth edges: 0, 2, 4 or 8
  bool offscreen = false;  // draws the same without a window
};

// The window, what all shaders share, and the count of what was drawn.
class Graphics {
 public:
  // Opens the window, or changes the one that is open. Without a screen or a driver: false, one line in the log, and
  // everything else answers as before; only nothing is drawn.
  static bool Open(const Display& display);
  static void Close();
  static const Display& display();
  struct Size {
    int width, height;
    bool operator==(const Size&) const = default;
  };
  static std::vector<Size> screenSizes();  // that full screen can have, from the smallest; none without a screen

  static ShaderValues& globals();

  struct Counts {
    int passes = 0;     // cameras that drew
    int drawCalls = 0;  // the card was told to draw, shadows and effects not counted
    int objects = 0;    // that were in view
  };
  static const Counts& counts();  // since the frame began

  // Draws what all enabled cameras see and shows it. The frame does this by itself.
  static void DrawFrame();
  // What the last frame showed, at most so wide.
  static std::unique_ptr<Texture> Screenshot(int width);

  static Drawer* drawer();  // null: nothing is drawn

 private:
  friend class Camera;
  friend class Renderer;
  struct State;
  static State& state();
  static void Draw(const Camera& camera, const Shader* replacement, bool watch);
  static void TellVisibility();
};

}  // namespace rt
