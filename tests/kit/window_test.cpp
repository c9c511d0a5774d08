/*
 * Runs game windows on a 1920 by 1080 screen, with game data and input started but no application
 * loop. MakeObject puts windows and other objects on the screen, and Frames then drives world,
 * input, interface and windows in a fixed order.
 */
#include "kit/window_test.h"

#include "data/localization.h"
#include "input/game_input.h"
#include "kit/game_data.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"

namespace kit {

using namespace rt;
using rpg::GameInput;
using rpg::ui::UI;

constexpr float kFrameSeconds = 0.02f;

WindowTest::WindowTest() : screen(*World::current().Copy(*Resources::Load<SceneObject>("UI/Kit/screen"))) {
  Graphics::SetDisplay({.width = 1920, .height = 1080});
  StartGameData();
  GameInput::Init();
  GameInput::SetWindowInputListener(&UI::SetInput);
  GameInput::ResetInput();
  GameInput::SetInputToFirstAssigned();
}

// A logged error fails the test even when its own checks pass.
WindowTest::~WindowTest() {
  EXPECT_EQ(log.errors(), std::vector<std::string>());
}

SceneObject& WindowTest::MakeObject(const std::string& pathOrJson) {
  std::string path = pathOrJson;
  // Text that begins with a brace is JSON. It is stored under a new number, so that Load doesn't
  // find an earlier object.
  if (path.starts_with('{')) AddFile((path = fmt::format("Test/made{}", ++m_files)) + ".object.json", pathOrJson);
  auto* original = Resources::Load<SceneObject>(path);
  if (!original) throw std::runtime_error(path + " can't be loaded");
  SceneObject& copy = *World::current().Copy(*original, &screen.transform());
  rpg::Localization::LocalizeUI(&copy);
  if (auto* window = copy.Get<rpg::ui::Window>()) windows.AddWindow(*window);
  return copy;
}

SceneObject& WindowTest::Named(std::string_view name) const {
  SceneObject* found = nullptr;
  screen.Visit([&](SceneObject& object) { return object.name() == name && (found = &object); });
  if (!found) throw std::runtime_error(fmt::format("there is no {}", name));
  return *found;
}

// Throws rather than returning null, so callers can use the result at once.
Object* WindowTest::Require(SceneObject& object, const Type& type) {
  Object* found = object.As(type);
  if (!found) throw std::runtime_error(fmt::format("{} has no {}", object.path(), type.name));
  return found;
}

std::string WindowTest::Selected() {
  return UI::selectedGameObject() ? UI::selectedGameObject()->name() : "";
}

void WindowTest::Frames(int count) {
  for (int i = 0; i < count; ++i) {
    Step(1, kFrameSeconds);
    GameInput::Update();
    UI::Update();
    // Must follow GameInput::Update, or cancel would be seen a frame late.
    if (UI::input() && UI::input()->cancel().down()) windows.CancelTop();
    windows.UpdateAll(kFrameSeconds);
  }
}

void WindowTest::Tap(SDL_Scancode key) {
  keyboard.Tap(key);
  Frames(2);
}

void WindowTest::Tap(SDL_GameControllerButton button) {
  // Throws unless PlugGamepad has been called before.
  pad.value().Tap(button);
  Frames(2);
}

void WindowTest::PlugGamepad() {
  // The frame lets the input notice the new pad before a button is tapped.
  pad.emplace();
  Frames();
}

}  // namespace kit
