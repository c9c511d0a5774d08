#include "input/action_set.h"
#include "input/input_test.h"
#include "kit/allocations.h"
#include "runtime/input/input_mapping.h"

namespace rpg {

using Actions = InputTest;

TEST_F(Actions, HeldKeyReportsDownRepeatAndUp) {
  keyboard.Press(SDL_SCANCODE_SPACE);
  EXPECT_EQ(Says(single().action()), "");  // not before the next frame
  Frames();
  EXPECT_EQ(Says(single().action()), "pressed down repeated");
  EXPECT_TRUE(single().action().changed());
  Frames();
  EXPECT_EQ(Says(single().action()), "pressed");
  EXPECT_FALSE(single().action().changed());

  rt::Clock::current().timeScale = 0;  // windows pause the game
  std::vector<int> repeats;
  for (int frame = 2; frame < 30; ++frame)
    if (Frames(); single().action().repeated()) repeats.push_back(frame);
  ASSERT_EQ(repeats.size(), 2u);
  EXPECT_NEAR(repeats[0], 20, 1);
  EXPECT_NEAR(repeats[1] - repeats[0], 5, 1);

  keyboard.Release(SDL_SCANCODE_SPACE);
  Frames();
  EXPECT_EQ(Says(single().action()), "up");
  EXPECT_TRUE(single().action().changed());
}

TEST_F(Actions, PressesShorterThanFrameAreNotLost) {
  kit::Gamepad pad;
  struct Case {
    std::function<void()> tap;
    const IInputAction& action;
  };
  for (auto& [tap, action] : {Case{[&] { keyboard.Tap(SDL_SCANCODE_Q); }, single().skill1()},
                              {[&] { mouse.Click({}, SDL_BUTTON_RIGHT); }, single().block()},
                              {[&] { pad.Tap(SDL_CONTROLLER_BUTTON_Y); }, single().skill2()},
                              {[&] {
                                 for (float way : {0.3f, 1.0f, 0.3f, 0.0f})
                                   pad.Pull(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, way);
                               },
                               single().map()}}) {
    std::string seen;
    tap();
    tap();
    for (int frame = 0; frame < 5; ++frame) seen += (Frames(), action.down() ? 'v' : action.up() ? '^' : '.');
    EXPECT_EQ(seen, "v^v^.");
  }

  // Nor does a long stall play back all that was hammered meanwhile.
  for (int tap = 0; tap < 100; ++tap) keyboard.Tap(SDL_SCANCODE_Q);
  Frames(5);
  EXPECT_EQ(Says(single().skill1()), "");
}

TEST_F(Actions, StickWithBadContactCountsAsHeld) {
  kit::Gamepad pad;
  pad.LeftStick({1, 1});
  for (int frame = 0; frame < 4; ++frame) {
    Frames();
    EXPECT_EQ(single().move().axes(), (rt::Vec2{1, 1}));
    for (float way : {0.0f, -1.0f, 1.0f}) pad.LeftStick({way, way});
  }
}

TEST_F(Actions, HeldKeysAreReleasedWhenWindowLosesFocus) {
  keyboard.Press(SDL_SCANCODE_W);
  mouse.Press(SDL_BUTTON_RIGHT);
  Frames();
  ASSERT_TRUE(single().move().pressed() && single().block().pressed());
  keyboard.LoseFocus();
  Frames();
  EXPECT_EQ(single().move().axes(), rt::Vec2());
  EXPECT_EQ(Says(single().block()), "up");
}

TEST_F(Actions, OppositeKeysFormAxisLikeGamepadStick) {
  keyboard.Press(SDL_SCANCODE_A);
  keyboard.Press(SDL_SCANCODE_LEFT);
  keyboard.Press(SDL_SCANCODE_W);
  keyboard.Press(SDL_SCANCODE_PAGEUP);
  Frames();
  EXPECT_EQ(single().move().axes(), (rt::Vec2{-1, 1}));
  EXPECT_EQ(Says(single().horizontal().leftInput()), "pressed down repeated");
  EXPECT_EQ(Says(single().horizontal().rightInput()), "");
  EXPECT_TRUE(single().horizontal().pressed() && single().uiNavigation().down());
  EXPECT_EQ(single().verticalScroll().rawValue(), 1);
  EXPECT_EQ(single().verticalScroll().value(), 0.01f);
  keyboard.Press(SDL_SCANCODE_D);
  Frames();
  EXPECT_EQ(single().move().axes(), (rt::Vec2{0, 1}));
  keyboard.LoseFocus();

  kit::Gamepad pad;
  pad.LeftStick({0.15f, -0.6f});
  pad.RightStick({1, 0});
  Frames();
  EXPECT_EQ(single().move().axes().x, 0);  // inside the dead zone
  EXPECT_NEAR(single().move().axes().y, -0.5f, 0.001f);
  EXPECT_EQ(single().view().axes(), (rt::Vec2{1, 0}));
  for (float tremble : {-0.5f, -0.54f}) {
    pad.LeftStick({0, tremble});
    Frames();
    EXPECT_EQ(Says(single().vertical().downInput()), "pressed");
  }
}

TEST_F(Actions, EveryButtonHasActionAndDefaultKey) {
  int buttons = 0;
  for (auto& [name, number] : rt::TypeOf<ControlType>().enumerators) {
    const auto control = ControlType(number);
    EXPECT_EQ(GameInput::GetControlType(name), control);
    if (control == ControlType::UINavigation || !single().GetInputAction(control)) continue;
    ++buttons;
    EXPECT_NE(single().GetBindingName(control, InputType::Keyboard), "") << name;
  }
  EXPECT_GE(buttons, 30);
  EXPECT_EQ(GameInput::GetControlType("Dance"), ControlType::None);
  EXPECT_EQ(single().GetInputAction(ControlType::UINavigation), &single().uiNavigation());
  EXPECT_EQ(single().GetInputAction(ControlType::Vertical), nullptr);
  EXPECT_THROW(single().move().actionID(), std::logic_error);
}

TEST_F(Actions, ActionIsBlockedWhileRequiredModifierIsOff) {
  struct Modifier : IInputActionModifier {
    bool used = true, on = false;
    bool inUse() const override { return used; }
    bool isOn() const override { return on; }
  } modifier;
  rt::InputPlayer& player = *rt::InputMapping::current().FindPlayer("SinglePlayer");
  GameInput::ActionSet::OneAxisInputAction unknown(player, "Dance");
  GameInput::ActionSet::InputAction gated(player, single().dig().actionID(), &modifier);
  keyboard.Press(SDL_SCANCODE_F);
  Frames();
  EXPECT_EQ(unknown.actionID(), -1);
  EXPECT_EQ(Says(unknown), "");
  EXPECT_EQ(unknown.value(), 0);
  EXPECT_EQ(Says(gated), "");
  modifier.on = true;
  EXPECT_TRUE(gated.down());
  modifier.on = modifier.used = false;
  EXPECT_TRUE(gated.down());
}

using Layouts = kit::PeerTest;

TEST_F(Layouts, EnablingLayoutReplacesDefaultKeys) {
  AddFile("Core/InputMapInputManager.object.json", R"({"InputManager": {"_Config": {
    "players": [{"name": "SinglePlayer", "keyboard": true,
                 "layoutRules": [{"tag": "left-handed", "category": "Default", "layout": "Mirrored"}]}],
    "actions": [{"name": "Dig"}, {"name": "Submit"}], "categories": [{"name": "Default"}, {"name": "UI"}],
    "maps": [{"category": "Default", "bindings": {"Dig": ["F"]}}, {"category": "UI", "bindings": {"Submit": ["F"]}},
             {"category": "Default", "layout": "Mirrored", "bindings": {"Dig": ["J"]}}]}}})");
  GameInput::Init();
  GameInput::ActionSet& set = *GameInput::inputActions()[0];
  auto works = [&] {
    std::string result;
    for (SDL_Scancode key : {SDL_SCANCODE_F, SDL_SCANCODE_J}) {
      kit::Keyboard().Tap(key);
      Step();
      result += fmt::format("{:d}{:d} ", set.dig().down(), set.submit().down());
      Step();
    }
    return result;
  };
  set.EnableRule("other", true);
  EXPECT_EQ(works(), "11 00 ");
  set.EnableRule("left-handed", true);
  EXPECT_EQ(works(), "01 10 ");
  set.EnableRule("left-handed", false);
  EXPECT_EQ(works(), "11 00 ");
}

#ifdef __SANITIZE_ADDRESS__
TEST_F(Actions, ReadingInputAllocatesNoMemory) {
  auto play = [&] {
    keyboard.Tap(SDL_SCANCODE_SPACE);
    kit::allocations() = 0;
    Frames(2);
    return kit::allocations();
  };
  play();
  EXPECT_EQ(play(), 0);
}
#endif

}  // namespace rpg
