#include <SDL2/SDL.h>
#include <dlfcn.h>

#include <chrono>

#include "kit/devices.h"
#include "kit/sdl_layer.h"
#include "render/studio.h"
#include "runtime/input/device_events.h"
#include "runtime/input/devices.h"

// Stands before SDL's function: the graphics card of a test may be too old for the game's OpenGL version.
static bool cardIsOld = false;
extern "C" SDL_GLContext SDL_GL_CreateContext(SDL_Window* window) {
  static const auto create = reinterpret_cast<SDL_GLContext (*)(SDL_Window*)>(dlsym(RTLD_NEXT, "SDL_GL_CreateContext"));
  return cardIsOld && !getenv("LIBGL_ALWAYS_SOFTWARE") ? nullptr : create(window);
}

namespace studio {

class Listener : public Component {
  RT_CLASS(Listener, Component)
 public:
  std::string told;
  void OnApplicationPause(bool paused) override { told += paused ? "pause " : "resume "; }
  void OnApplicationQuit() override { told += "quit "; }
};
RT_DESCRIBE(studio::Listener) {}

static void Send(SDL_WindowEventID what) {
  SDL_Event event{.window = {.type = SDL_WINDOWEVENT,
                             .windowID = SDL_GetWindowID(SDL_GL_GetCurrentWindow()),
                             .event = std::uint8_t(what)}};
  ASSERT_EQ(SDL_PushEvent(&event), 1);
}

TEST_F(HeadlessRendering, MissingScreenOrDriverLogsOneLineAndGameRuns) {
  MeshRenderer& square = Square({}, kRed);
  struct Lack {
    const char *variable, *value;
    bool offscreen;
  };
  for (auto [variable, value, offscreen] : {Lack{"SDL_VIDEODRIVER", "dummy", false},
                                            {"SDL_VIDEODRIVER", "nothing", false},
                                            {"SDL_VIDEO_EGL_DRIVER", "/nothing", true}}) {
    log.Clear();
    setenv(variable, value, 1);
    EXPECT_FALSE(Graphics::Open({.width = 300, .height = 100, .offscreen = offscreen})) << value;
    unsetenv(variable);
    EXPECT_EQ(camera.aspect(), 3);
    Graphics::SetDisplay({.width = 200, .height = 100});
    Step(3);
    EXPECT_EQ(log.lines().size(), 1u) << value;
    EXPECT_EQ(camera.aspect(), 2);
    EXPECT_TRUE(square.visible());
    EXPECT_EQ(Graphics::counts().passes, 1);
    EXPECT_TRUE(Graphics::screenSizes().empty());
  }
}

TEST_F(HeadlessRendering, ProcessorDrawsIfCardIsTooOld) {
  cardIsOld = true;
  for (int window = 0; window < 2; ++window) {
    EXPECT_TRUE(Graphics::Open(kDisplay));
    EXPECT_FALSE(getenv("LIBGL_ALWAYS_SOFTWARE")) << "programs that the game starts would draw slowly";
    Graphics::Close();
  }
  cardIsOld = false;
}

TEST_F(Rendering, WindowEventsPauseAndQuitGame) {
  auto& listener = Make<Listener>();
  MeshRenderer& square = Square({}, kRed);
  struct Case {
    SDL_WindowEventID event;
    const char* told;
    int drawCalls;
  };
  for (auto [event, told, drawCalls] : {Case{SDL_WINDOWEVENT_RESTORED, "", 1},
                                        {SDL_WINDOWEVENT_MINIMIZED, "pause ", 0},
                                        {SDL_WINDOWEVENT_MINIMIZED, "", 0},
                                        {SDL_WINDOWEVENT_MAXIMIZED, "resume ", 1},
                                        {SDL_WINDOWEVENT_MINIMIZED, "pause ", 0},
                                        {SDL_WINDOWEVENT_RESTORED, "resume ", 1},
                                        {SDL_WINDOWEVENT_FOCUS_LOST, "pause ", 1},
                                        {SDL_WINDOWEVENT_MINIMIZED, "", 0},
                                        {SDL_WINDOWEVENT_RESTORED, "resume ", 1},
                                        {SDL_WINDOWEVENT_FOCUS_GAINED, "", 1},
                                        {SDL_WINDOWEVENT_CLOSE, "quit ", 1}}) {
    Send(event);
    Step();
    EXPECT_EQ(std::exchange(listener.told, ""), told);
    EXPECT_EQ(Graphics::counts().drawCalls, drawCalls);
    EXPECT_TRUE(square.visible());
  }
  EXPECT_TRUE(world.isQuitting());
}

TEST_F(Rendering, MovedWindowStaysFullyOnScreen) {
  if (kit::isLayeredSDL()) GTEST_SKIP() << "its offscreen windows don't move";
  SDL_Rect room{};
  ASSERT_EQ(SDL_GetDisplayUsableBounds(0, &room), 0);
  const auto [width, height] = Graphics::windowPlace()->size;
  const int lowest = room.y + room.h - height, farthest = room.x + room.w - width;
  auto moved = [](int left, int top) {
    Graphics::MoveWindow(left, top);
    return std::pair(Graphics::windowPlace()->left, Graphics::windowPlace()->top);
  };
  EXPECT_EQ(moved(20, 10), std::pair(20, 10));
  EXPECT_EQ(moved(farthest + 5, lowest + 5), std::pair(farthest, lowest));
  EXPECT_EQ(moved(room.w * 3, 10), std::pair(farthest, lowest)) << "that screen is gone";
}

TEST_F(Rendering, RenderedImageIsResizedWithWindow) {
  Square({7, 0, 0}, kRed);
  Step();
  SDL_SetWindowSize(SDL_GL_GetCurrentWindow(), 128, 64);
  Step();
  EXPECT_EQ(Graphics::display().width, 128);
  EXPECT_COLOR(At({7, 0, 0}), kRed);
}

TEST_F(Rendering, DeviceEventsAreHandledBeforeInputUpdate) {
  std::string order;
  DeviceEvents::Listen([&](const SDL_Event& event) { order += event.type == SDL_QUIT ? "event " : ""; });
  world.RegisterStep(World::Stage::Devices, [&] { order += "step"; });
  SDL_Event quit{.type = SDL_QUIT};
  SDL_PushEvent(&quit);
  Step();
  EXPECT_EQ(order, "event step");
  EXPECT_TRUE(world.isQuitting());
}

TEST_F(Rendering, ScreenMayGoDarkOnceNobodyPlays) {
  kit::Gamepad pad;
  auto mayGoDarkAfter = [](int minutes) {
    Step(minutes, 60);
    return bool(SDL_IsScreenSaverEnabled());
  };
  EXPECT_FALSE(mayGoDarkAfter(14));
  EXPECT_TRUE(mayGoDarkAfter(2));
  for (auto use : {+[] { kit::Keyboard().Tap(SDL_SCANCODE_SPACE); }, +[] { kit::Mouse().Move({5, 5}); }}) {
    use();
    EXPECT_FALSE(mayGoDarkAfter(1));
    EXPECT_TRUE(mayGoDarkAfter(16));
  }
  pad.LeftStick({0, 1});
  EXPECT_FALSE(mayGoDarkAfter(60)) << "the stick is held still";
  pad.LeftStick({});
  EXPECT_TRUE(mayGoDarkAfter(16));
  kit::Keyboard().Press(SDL_SCANCODE_W);
  EXPECT_FALSE(mayGoDarkAfter(60)) << "a key is held down";
  kit::Keyboard().Release(SDL_SCANCODE_W);
  Devices::current().staysAwake = true;
  EXPECT_FALSE(mayGoDarkAfter(60));
}

TEST_F(Rendering, FrameCapLimitsFrameRate) {
  Display capped = kDisplay;
  capped.maxFrameRate = 100;
  Graphics::SetDisplay(capped);
  Step();
  auto start = std::chrono::steady_clock::now();
  Step(5);
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(39));
}

}  // namespace studio
