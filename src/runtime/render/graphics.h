#pragma once

#include "runtime/render/shader_values.h"

namespace rt {

class Camera;
class Drawer;
class Renderer;
class Shader;

struct Display {
  std::string title = "Game";
  int width = 1280, height = 720;  // of the picture: it follows a window that the player resizes
  bool fullScreen = false;         // the picture is stretched over the screen, keeping its shape
  bool vsync = true;
  int frameCap = 0;  // at most so many frames a second; 0: no cap
  int samples = 4;   // smooth edges: 0, 2, 4 or 8
  // For machines without a graphics card: the scene has fewer pixels than the interface over it, no smooth edges
  // whatever `samples` says, and plainer shadows and lamps.
  bool lightWay = false;
  bool offscreen = false;  // draws the same without a window
};

// The window, what all shaders share, and the count of what was drawn. Closing the window quits the world, and it is
// paused while the window is minimised or another one has the keyboard.
class Graphics {
 public:
  // Without a screen or a driver: false, one line in the log, and everything else answers as before; only nothing is
  // drawn.
  static bool Open(const Display& display);
  static void Close();
  static void SetIcon(const Texture& icon);  // of the window, in the task bar
  // Asked when the player closes the window: false keeps it open.
  static void SetCloseTest(std::function<bool()> mayClose);
  static void DrawOnlyOnRequest();  // Camera::Render and Screenshot: frames go by as fast as without a screen
  static const Display& display();
  static void SetDisplay(const Display& display);  // opens nothing; cameras go by it also without a window

  struct Size {
    int width, height;
    auto operator<=>(const Size&) const = default;
  };
  struct Place {  // of the window on the desktop
    int left = 0, top = 0;
    Size size{};
  };
  static std::optional<Place> windowPlace();  // none in full screen, and where there is no window
  static void MoveWindow(int left, int top);

  static std::vector<Size> screenSizes();  // that the screen can show, from the smallest; none without a screen

  static float sceneScale();  // of the scene's sides, below the interface: see SceneScale
  static bool inSoftware();   // the processor does a graphics card's work; false where nothing is drawn

  static ShaderValues& globals();

  struct Counts {
    int passes = 0;     // cameras that drew, also without a screen
    int objects = 0;    // renderers that they saw, the same
    int drawCalls = 0;  // for those objects with their shadows and outlines
    int triangles = 0;  // the same
    int overlayCalls = 0;
  };
  static const Counts& counts();  // since the last frame began

  // What the screen would show now, scaled to this width. Black without a screen.
  static std::unique_ptr<Texture> Screenshot(int width);

  // From when a loading screen comes until it goes, nobody minds what takes long: see Drawer.
  static void SetLoading(bool underway);

  static Drawer* drawer();  // null: nothing is drawn
  // Draws last, after all cameras and their effects, at the display's size, and gives its draw calls: the interface.
  static void SetOverlay(int (*draw)(Drawer& drawer));

 private:
  friend class Camera;
  struct State;
  static State& state();
  static void ListenToWindow();
  static void DrawFrame();
  static void DrawCameras(bool watch);
  static void Draw(const Camera& camera, const Shader* replacement, bool watch);  // `watch`: what it sees is visible
  static void TellVisibility();
};

}  // namespace rt
