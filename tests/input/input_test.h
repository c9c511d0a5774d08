#pragma once

#include "input/game_input.h"
#include "kit/devices.h"
#include "kit/kit.h"

namespace rpg {

// The input service in single play, with the shipped bindings.
class InputTest : public kit::PeerTest {
 protected:
  InputTest() {
    GameInput::Init();
    GameInput::ResetInput();
  }
  void TearDown() override { EXPECT_EQ(log.errors(), std::vector<std::string>()); }

  static void Frames(int count = 1) {
    for (; count > 0; --count) {
      Step();
      GameInput::Update();
    }
  }
  static IInputActions& single() { return *GameInput::singlePlayerInput(); }
  static IInputActions& couch(std::size_t number) { return *GameInput::counchPlayerInputs()[number]; }

  // As the couch lobby learns of a pad.
  static std::shared_ptr<IController> Identify(const kit::Gamepad& pad) {
    pad.Tap(SDL_CONTROLLER_BUTTON_A);
    Frames();
    auto controllers = single().submit().GetInputControllers();
    Frames();
    return controllers.at(0);
  }

  kit::Keyboard keyboard;
  kit::Mouse mouse;
};

// What an action says in this frame: "pressed down repeated".
inline std::string Says(const IInputAction& action) {
  std::string words;
  for (auto [is, word] : {std::pair(action.pressed(), "pressed"),
                          {action.down(), "down"},
                          {action.up(), "up"},
                          {action.repeated(), "repeated"}})
    if (is) words += (words.empty() ? "" : " ") + std::string(word);
  return words;
}

}  // namespace rpg
