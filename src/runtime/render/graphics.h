#pragma once

#include "runtime/render/scene_quality.h"
#include "runtime/render/shader_values.h"

namespace rt {

class Camera;
class Drawer;
class Renderer;
class Shader;

struct Display {
  std::string title = "Game";
  int width = 1280, height = 720;  // size of the picture in pixels; it follows a window that the player resizes
  bool fullScreen = false;         // the picture is scaled to the screen, keeping its aspect ratio
  bool vsync = true;
  int maxFrameRate = 0;  // at most so many frames a second; 0: no cap
  int samples = 4;       // antialiasing (MSAA): 0, 2, 4 or 8
  // Low quality: the scene ignores `samples`, and has plainer shadows and lamps and fewer triangles. Without a graphics
  // card it also has a lower resolution than the interface over it. If this is off, a scene that takes too long still
  // gets low quality: see SceneQuality.
  bool lowQuality = false;
  bool offscreen = false;  // draws the same, but shows no window
};

// The window, the global shader values, and counts of what was drawn. Closing the window quits the world. The world is
// paused while the window is minimised or another one has the keyboard.
class Graphics {
 public:
  // Without a screen or a driver, returns false and logs one warning. Everything else then works as usual, but nothing
  // is drawn.
  static bool Open(const Display& display);
  static void Close();
  static void SetIcon(const Texture& icon);  // the window's icon in the task bar
  // `mayClose` is called when the player closes the window: false keeps it open.
  static void SetCloseHandler(std::function<bool()> mayClose);
  // From now on only Camera::Render and Screenshot draw: frames run as fast as without a screen.
  static void DrawOnlyOnRequest();
  static const Display& display();
  static void SetDisplay(const Display& display);  // opens no window; cameras use its size even without one

  struct Size {
    int width, height;
    auto operator<=>(const Size&) const = default;
  };
  struct Place {  // the window's place on the desktop
    int left = 0, top = 0;
    Size size{};
  };
  static std::optional<Place> windowPlace();  // none in full screen, and where there is no window
  static void MoveWindow(int left, int top);

  static std::vector<Size> screenSizes();  // resolutions of the screen, smallest first; empty without a screen

  static const SceneQuality::Level& sceneQuality();  // of the scene below the interface
  static bool isSoftwareRendered();  // the processor renders, for lack of a graphics card; false where nothing is drawn

  static ShaderValues& globals();

  struct Counts {
    int passes = 0;     // cameras that drew, also without a screen
    int objects = 0;    // renderers that they saw, also without a screen
    int drawCalls = 0;  // for those objects with their shadows and outlines
    int triangles = 0;  // triangles in those draw calls
    int overlayCalls = 0;
  };
  static const Counts& counts();  // since the last frame began

  // A picture of what the screen would show now, scaled to this width. Black without a screen.
  static std::unique_ptr<Texture> Screenshot(int width);

  // Cross-fades from the frame that the screen shows to the next ones. Call it when most of the screen changes at once.
  static void Dissolve();
  // Call it with true when a loading screen comes, and with false when it goes: slow work is done meanwhile, see
  // Drawer.
  static void SetLoading(bool underway);

  static Drawer* drawer();  // null: nothing is drawn
  // `draw` draws the interface: last, over all cameras and their effects, at the display's size. It returns its number
  // of draw calls.
  static void SetOverlay(int (*draw)(Drawer& drawer));

 private:
  friend class Camera;
  struct State;
  static State& state();
  static void ListenToWindow();
  static void SetSize(Size size);
  static void DrawFrame();
  static void DrawDissolve();
  static void AdaptQuality();
  static void DrawCameras(bool tracksVisibility);
  // `tracksVisibility`: renderers that it sees count as visible
  static void Draw(const Camera& camera, const Shader* replacement, bool tracksVisibility);
  static void SendVisibilityEvents();
};

}  // namespace rt
