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

TEST_F(Actions, StickIsObeyedAtOnceWhenFramesAreSlow) {
  constexpr float kSlow = 0.08f;
  kit::Gamepad pad;
  for (rt::Vec2 place : {rt::Vec2{1, 0}, {}, {1, 0}, {}}) {
    pad.LeftStick(place);
    Step(1, kSlow);
    EXPECT_EQ(single().move().axes(), place);
  }
  for (rt::Vec2 place : {rt::Vec2{1, 0}, {}}) pad.LeftStick(place);
  Step(1, kSlow);
  EXPECT_EQ(single().move().axes(), (rt::Vec2{1, 0})) << "also if it was flicked between two frames";
}

// Plays on screens of 30, 60 and 240 Hz.
class Sticks : public InputTest, public testing::WithParamInterface<int> {
 protected:
  // Holds the stick there, and calls `look` after each frame.
  void Hold(
      rt::Vec2 place, float seconds, const std::function<void()>& look = [] {}) {
    for (; seconds > 0; seconds -= 1.0f / float(GetParam())) {
      const float tremble = 0.02f * float(m_frame++ % 3 - 1);
      pad.LeftStick(place + rt::Vec2{tremble, -tremble});
      Step(1, 1.0f / float(GetParam()));
      look();
    }
  }
  static rt::Vec2 move() { return single().move().axes(); }
  static void ExpectRest() { EXPECT_EQ(move(), rt::Vec2()); }

  kit::Gamepad pad;

 private:
  int m_frame = 0;
};

INSTANTIATE_TEST_SUITE_P(, Sticks, testing::Values(30, 60, 240), testing::PrintToStringParamName());

TEST_P(Sticks, NothingMovesOnceStickIsLetGo) {
  for (rt::Vec2 rest : {rt::Vec2(), {0.2f, 0}, {-0.19f, 0.19f}, {0, -0.29f}})
    for (rt::Vec2 push : {rt::Vec2{1, 0}, {-0.8f, 0}, {0.7f, -0.7f}, {0.3f, 0.9f}}) {
      SCOPED_TRACE(fmt::format("pushed to {} {}, rests at {} {}", push.x, push.y, rest.x, rest.y));
      Hold(rest, 0.5f, ExpectRest);
      Hold(push, 0.3f);
      EXPECT_NE(move(), rt::Vec2());
      const rt::Vec2 held = move();
      Hold(push * -0.4f, 0.08f, [&] { EXPECT_TRUE(move() == rt::Vec2() || move() == held); });
      Hold(rest, 0.5f, ExpectRest);
    }
}

TEST_P(Sticks, ThumbIsObeyed) {
  constexpr float kGentle = 0.37f, kAtOnce = 0.035f;  // at 30 Hz, the second frame
  for (float angle = 0; angle < 2 * rt::kPi; angle += 0.1f)
    Hold({kGentle * std::cos(angle), kGentle * std::sin(angle)}, 0.03f, [] { EXPECT_NE(move(), rt::Vec2()); });
  Hold({-1, 0}, kAtOnce);
  Hold({-1, 0}, 0.1f, [] { EXPECT_LT(move().x, -0.9f); });
  Hold({0, 1}, kAtOnce);
  Hold({0, 1}, 0.1f, [] { EXPECT_GT(move().y, 0.9f); });
  Hold({}, 0.1f);
  Hold({0, -0.8f}, 0.01f, [] { EXPECT_LT(move().y, -0.5f); });
  Hold({}, 0.15f);
  Hold({0, -kGentle}, 0.01f, [] { EXPECT_LT(move().y, 0) << "small steps in one direction"; });

  // Half a push suffices for a quick turn, and for a dodge to the other side.
  constexpr float kHalf = 0.5f;
  Hold({}, 0.15f);
  for (float angle : {0.0f, 1.3f, 0.0f, -1.3f})
    Hold({kHalf * std::cos(angle), kHalf * std::sin(angle)}, 0.1f, [] { EXPECT_NE(move(), rt::Vec2()); });
  Hold({1, 0}, 0.2f);
  Hold({-kHalf, 0}, 0.17f);
  EXPECT_LT(move().x, 0);
}

TEST_P(Sticks, StickWithBadContactCountsAsHeld) {
  const rt::Vec2 push{0.5f, 0.8f};
  Hold(push, 0.2f);
  auto isHeld = [&] { return move().x > 0.3f && move().y > 0.7f; };
  for (rt::Vec2 broken : {rt::Vec2(), {0, push.y}, {push.x, 0}, {-1, -1}}) {
    for (rt::Vec2 place : {broken, push, broken, push}) pad.LeftStick(place);  // within a frame
    Hold(push, 0.1f, [&] { EXPECT_TRUE(isHeld()); });
    Hold(broken, 0.001f, [&] { EXPECT_TRUE(isHeld()) << "when the frame begins"; });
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
