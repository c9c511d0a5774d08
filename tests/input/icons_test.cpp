#include <SDL2/SDL_keycode.h>

#include <cstring>

#include "input/input_test.h"
#include "kit/sdl_layer.h"
#include "runtime/input/element_names.h"
#include "runtime/render/texture.h"

namespace rpg {

using enum ControlType;
using Icons = InputTest;

static std::string IconOf(ControlType control, const std::shared_ptr<IController>& controller) {
  rt::Sprite* icon = GameInput::GetControllerIcon(control, controller);
  return icon ? icon->texture->path().substr(std::strlen("ControllerMaps/Icons/")) : "none";
}

TEST_F(Icons, EachGamepadFamilyShowsItsOwnButtons) {
  if (kit::isLayeredSDL()) GTEST_SKIP() << "its virtual gamepads have no family";
  struct Case {
    kit::GamepadModel model;
    const char *submit, *pause, *name;
  };
  for (auto& [model, submit, pause, name] : {Case{{"One", 0x045e, 0x028e}, "a_coloured", "menu", "A"},
                                             {{"Two", 0x054c, 0x0268}, "cross", "start", "Cross"},
                                             {{"Three", 0x054c, 0x05c4}, "cross", "menu", "Cross"},
                                             {{"Four", 0x057e, 0x2009}, "a", "plus", "A"},
                                             {{"Five"}, "face_down", "start", "A"},
                                             {{"Six", 0x18d1, 0x9400}, "a", "start", "A"},
                                             {{"Seven", 0x05ac, 0x0001}, "a", "menu", "A"}}) {
    kit::Gamepad pad(model);
    auto controller = Identify(pad);
    EXPECT_EQ(IconOf(Submit, controller), submit);
    EXPECT_EQ(IconOf(Pause, controller), pause);
    EXPECT_EQ(single().GetBindingName(Submit, InputType::Joystick), name);
    for (auto& [control, number] : rt::TypeOf<ControlType>().enumerators) {
      const bool bound = !single().GetBindingName(ControlType(number), InputType::Joystick).empty();
      const bool fixed = ControlType(number) == UINavigation || ControlType(number) == Scroll;
      EXPECT_EQ(IconOf(ControlType(number), controller) != "none", bound || fixed) << model.name << " " << control;
    }
  }
}

TEST_F(Icons, IconShowsNewButtonAfterRebinding) {
  kit::Gamepad pad, reader({.name = "uinput-fpc"});
  auto controller = Identify(pad);
  ASSERT_TRUE(GameInput::ListenForBinding(&single(), Journal, InputType::Joystick));
  pad.Pull(SDL_CONTROLLER_AXIS_TRIGGERLEFT, 1);
  reader.Tap(SDL_CONTROLLER_BUTTON_A);
  Frames();
  EXPECT_EQ(IconOf(Journal, controller), "lt");
  ASSERT_TRUE(GameInput::GetNotAssignedJoysticReadyToAssign());
  EXPECT_EQ(IconOf(UINavigation, GameInput::GetNotAssignedJoysticReadyToAssign()), "none");
  EXPECT_EQ(IconOf(UINavigation, nullptr), "none");

  for (int attempt = 0; attempt < 2; ++attempt) EXPECT_EQ(GameInput::GetControllerIcon(6, controller, "Lost"), nullptr);
  EXPECT_EQ(log.errors().size(), 2u);
  log.Clear();
}

TEST_F(Icons, KeyHintsNameLatinLettersOnEveryKeyboard) {
  struct Case {
    const char* keyboard;
    int letterOnD;
    SDL_Scancode key;
    int letter;
    const char* name;
  };
  for (auto [keyboard, letterOnD, key, letter, name] :
       {Case{"Russian", 0x432, SDL_SCANCODE_F, 0x430, "F"},
        {"Russian", 0x432, SDL_SCANCODE_SEMICOLON, 0x436, ";"},
        {"Greek", 0x3B4, SDL_SCANCODE_Q, ';', "Q"},
        {"Hebrew", 0x5D2, SDL_SCANCODE_W, '\'', "W"},
        {"Thai", 0xE01, SDL_SCANCODE_1, 0xE45, "1"},
        {"Russian", 0x432, SDL_SCANCODE_LSHIFT, SDLK_LSHIFT, "Left Shift"},
        {"French", 'd', SDL_SCANCODE_W, 'z', "Z"},
        {"French", 'd', SDL_SCANCODE_LEFTBRACKET, SDLK_SCANCODE_MASK, "^"},
        {"German", 'd', SDL_SCANCODE_EQUALS, SDLK_SCANCODE_MASK, "\u00B4"},
        {"Turkish", 'd', SDL_SCANCODE_SEMICOLON, 0x15F, "\u015F"},
        {"Dvorak", 'e', SDL_SCANCODE_Q, '\'', "'"},
        {"Hausa", 0x257, SDL_SCANCODE_W, 0xFC, "\u00FC"}})
    EXPECT_EQ(rt::KeyLabel(key, letter, letterOnD), name) << keyboard;
}

}  // namespace rpg
