#include <random>

#include "foundation/record_json.h"
#include "input/input_state.h"
#include "input/input_test.h"
#include "runtime/input/input_mapping.h"

namespace rpg {

using enum ControlType;
using State = GameInput::State;

class Rebinding : public InputTest {
 protected:
  static bool Listen(ControlType control, InputType type = InputType::Keyboard) {
    return GameInput::ListenForBinding(&single(), control, type);
  }
  void Rebind(ControlType control, SDL_Scancode key) {
    ASSERT_TRUE(Listen(control));
    Frames(30);  // otherwise the key might count as the second half of a double press
    keyboard.Tap(key);
    Frames(3);
  }
  static std::string Key(ControlType control) { return single().GetBindingName(control, InputType::Keyboard); }
  static std::string Button(ControlType control) { return single().GetBindingName(control, InputType::Joystick); }
};

TEST_F(Rebinding, NewKeyReplacesOldOneForEveryPlayer) {
  EXPECT_EQ(GameInput::GetState(), nullptr);
  ASSERT_TRUE(Listen(MoveLeft));
  EXPECT_FALSE(Listen(Dig));
  Frames(50);
  keyboard.Press(SDL_SCANCODE_RETURN);
  Step();
  EXPECT_EQ(Key(MoveLeft), "Return");
  for (int frame = 0; frame < 2; ++frame) {
    EXPECT_TRUE(GameInput::IsListeningForBindings());
    EXPECT_FALSE(single().submit().pressed());  // or it would start the next listen
    Frames();
  }
  EXPECT_FALSE(GameInput::IsListeningForBindings());
  keyboard.Release(SDL_SCANCODE_RETURN);

  for (auto [key, x] : {std::pair(SDL_SCANCODE_A, 0), {SDL_SCANCODE_RETURN, -1}, {SDL_SCANCODE_LEFT, -1}}) {
    Frames();
    keyboard.Tap(key);
    Frames();
    EXPECT_EQ(GameInput::counchPlayerKNMInput()->move().axes().x, x) << key;
  }
}

TEST_F(Rebinding, ReboundKeyIsTakenFromItsOldControl) {
  Rebind(Dig, SDL_SCANCODE_C);
  EXPECT_EQ(Key(Character), "");
  Rebind(Character, SDL_SCANCODE_LCTRL);
  EXPECT_EQ(Key(Character), "Left Ctrl");
  Rebind(MoveDown, SDL_SCANCODE_DOWN);  // its own second key
  Rebind(Skill1, SDL_SCANCODE_DOWN);
  EXPECT_EQ(Key(MoveDown), "");
  Rebind(MoveDown, SDL_SCANCODE_NONUSBACKSLASH);
  keyboard.Tap(SDL_SCANCODE_NONUSBACKSLASH);
  Frames();
  EXPECT_EQ(single().move().axes(), (rt::Vec2{0, -1}));
  EXPECT_EQ(Key(Down), "Down");  // the windows keep theirs
}

TEST_F(Rebinding, RebindingCannotTakeKeyFromEssentialControl) {
  Rebind(Pause, SDL_SCANCODE_P);
  for (auto [control, key] :
       {std::pair(Dig, SDL_SCANCODE_P), {Inventory, SDL_SCANCODE_RETURN}, {Journal, SDL_SCANCODE_1}}) {
    const std::string before = Key(control);
    Rebind(control, key);
    EXPECT_TRUE(GameInput::IsListeningForBindings());
    EXPECT_EQ(Key(control), before);
    keyboard.Tap(SDL_SCANCODE_ESCAPE);
    Frames(3);
  }
  EXPECT_EQ(Key(Pause) + Key(Submit) + Key(DialogAnswer1) + Key(QuickPanel1), "PReturn11");
  Rebind(Pause, SDL_SCANCODE_ESCAPE);
  EXPECT_EQ(Key(Pause), "Escape");
}

TEST_F(Rebinding, RefusedOrCancelledRebindingChangesNothing) {
  kit::Gamepad pad;
  const std::function<void()> cases[] = {
      [&] { EXPECT_FALSE(Listen(Map, InputType::Mouse)); },
      [&] { EXPECT_FALSE(Listen(Submit)); },
      [&] { EXPECT_FALSE(Listen(Modifier)); },
      [&] { EXPECT_FALSE(GameInput::ListenForBinding(&couch(0), Dig, InputType::Keyboard)); },
      [&] { EXPECT_FALSE(GameInput::ListenForBinding(nullptr, Dig, InputType::Keyboard)); },
      [&] {
        EXPECT_TRUE(Listen(Dig, InputType::Mouse));
        keyboard.Tap(SDL_SCANCODE_RETURN);
        Frames();
        EXPECT_FALSE(single().submit().pressed());
        keyboard.Press(SDL_SCANCODE_ESCAPE);
        Frames(3);
        EXPECT_FALSE(single().cancel().pressed() || single().pause().pressed());
      },
      [&] {
        pad.Press(SDL_CONTROLLER_BUTTON_A);  // as a player does who begins with the gamepad
        EXPECT_TRUE(Listen(Dig));
        Frames(2);
        pad.Release(SDL_CONTROLLER_BUTTON_A);
        pad.Tap(SDL_CONTROLLER_BUTTON_A);
        pad.LeftStick({0, 1});
        Frames(3);
        pad.LeftStick({});
        EXPECT_FALSE(rt::InputMapping::current().mapper.idle());
        pad.Press(SDL_CONTROLLER_BUTTON_B);
        Frames(4);
        EXPECT_FALSE(single().cancel().pressed()) << "it would also close the window";
        pad.Release(SDL_CONTROLLER_BUTTON_B);
      },
      [&] {
        EXPECT_TRUE(Listen(Dig, InputType::Joystick));
        pad.Unplug();
      }};
  for (auto& attempt : cases) {
    attempt();
    Frames(3);
    EXPECT_FALSE(GameInput::IsListeningForBindings());
    EXPECT_EQ(GameInput::GetState(), nullptr);
    keyboard.Tap(SDL_SCANCODE_RETURN);
    Frames();
    EXPECT_TRUE(single().submit().down());
    Frames();
  }
}

TEST_F(Rebinding, GamepadRebindingAppliesToAllGamepads) {
  kit::Gamepad first, second;
  Identify(second);
  ASSERT_TRUE(Listen(Dig, InputType::Joystick));
  second.LeftStick({0, 1});
  Frames(3);
  second.LeftStick({});
  EXPECT_EQ(Button(Dig) + "/" + Button(MoveUp) + "/" + Button(MoveDown), "Left Stick Up//Left Stick Down");

  // Begun for one pad, answered on the other.
  ASSERT_TRUE(Listen(Skill1, InputType::Joystick));
  first.Tap(SDL_CONTROLLER_BUTTON_RIGHTSHOULDER);
  Frames(3);
  kit::Gamepad third;
  for (kit::Gamepad* pad : {&first, &second, &third}) {
    pad->LeftStick({0, 1});
    pad->Tap(SDL_CONTROLLER_BUTTON_RIGHTSHOULDER);
    Frames();
    EXPECT_TRUE(single().dig().down() && single().skill1().down());
    pad->LeftStick({});
    Frames(2);
  }
}

TEST_F(Rebinding, BindingsSurviveRestartUntilReset) {
  Rebind(Skill1, SDL_SCANCODE_K);
  ASSERT_TRUE(Listen(Skill2, InputType::Mouse));
  mouse.Turn(-1);
  Frames(3);
  const std::string settings = vald::ToJSON(*GameInput::GetState());

  rt::Peer restarted;
  rt::Peer::Scope running(restarted);
  GameInput::Init();
  GameInput::Reinit(vald::FromJSON<State>(settings));
  kit::Keyboard().Tap(SDL_SCANCODE_K);
  kit::Mouse().Turn(-1);
  Frames();
  EXPECT_TRUE(single().skill1().down() && single().skill2().down());
  EXPECT_EQ(GameInput::GetLowerDeadZone(), 0.2f);
  EXPECT_EQ(vald::ToJSON(*GameInput::GetState()), settings);

  GameInput::ResetToDefaults();
  EXPECT_EQ(Key(Skill1), "Q");
  EXPECT_EQ(GameInput::GetState(), nullptr);
}

TEST_F(Rebinding, SavedKeyBindingFormatNeverChanges) {
  const std::string stored =
      R"({"imData":{"mouseMaps":[{"dataJson":"{\"device\":1,\"category\":\"Default\",\"layout\":\"Default\",)"
      R"(\"bindings\":{\"Dig\":[\"Wheel Up\"]}}","category":"Default","layout":"Default","mapType":"MouseMap"}]},)"
      R"("overrideDeadZone":true,"lowerDeadZone":35})";
  GameInput::Reinit(vald::FromJSON<State>(stored));
  EXPECT_EQ(single().GetBindingName(Dig, InputType::Mouse), "Wheel Up");
  EXPECT_EQ(single().GetBindingName(Block, InputType::Mouse), "");
  EXPECT_EQ(vald::ToJSON(*GameInput::GetState()), stored);
}

TEST_F(Rebinding, UnreadableKeyMapFallsBackToDefaults) {
  for (const char* damaged : {"", "{", "[]", "{}", R"({"category":"UI","layout":"Default"})",
                              R"({"device":2,"category":"Default","layout":"Default"})",
                              R"({"device":9,"category":"Default","layout":"Default","bindings":{"Dig":["Wheel Up"]}})",
                              R"({"category":"Default","layout":"Default","bindings":{"Dance":["K"]}})",
                              R"({"category":"Default","layout":"Default","bindings":{"Dig":["Any Key"]}})",
                              R"({"category":"Default","layout":"Lost"})"}) {
    auto state = std::make_shared<State>();
    state->imData->keyboardMaps = {
        {{R"({"category":"SharedMenu","layout":"Default","bindings":{"Inventory":["B"]}})"}, {damaged}}};
    GameInput::Reinit(state);
    EXPECT_EQ(Key(Inventory) + Key(Dig), "IF") << damaged;
    EXPECT_TRUE(log.Has("a saved Keyboard map can't be read")) << damaged;
    log.Clear();
  }
}

TEST_F(Rebinding, KeyCategoryMissingInSettingsKeepsDefaults) {
  auto state = std::make_shared<State>();
  state->imData->keyboardMaps.emplace(1).front().dataJson =
      R"({"category":"SharedMenu","layout":"Default","bindings":{"Inventory":["B"]}})";
  GameInput::Reinit(state);
  EXPECT_EQ(Key(Inventory) + Key(Journal) + Key(MoveUp) + Key(DialogAnswer1), "BW1");
}

TEST_F(Rebinding, WaitingForNewKeyStopsAfterTimeout) {
  rt::InputMapping& mapping = rt::InputMapping::current();
  rt::InputPlayer& player = mapping.players()[0];
  std::vector<rt::BindingMapper::End> ends;
  mapping.mapper.onEnded.Add(&mapping, [&](rt::BindingMapper::End end) { ends.push_back(end); });
  for (int listen = 0; listen < 2; ++listen) {
    ASSERT_TRUE(mapping.mapper.Start({&player,
                                      player.LastUsedController(rt::ControllerType::Keyboard),
                                      "Default",
                                      "Default",
                                      single().dig().actionID(),
                                      {},
                                      {},
                                      0.5f}));
    Step(3, 0.125f);
    EXPECT_FALSE(mapping.mapper.idle());
    Step(1, 0.125f);
  }
  EXPECT_EQ(ends, std::vector(2, rt::BindingMapper::End::TimedOut));
}

TEST_F(Rebinding, RebindingsNeverLockPlayerOut) {
  const ControlType controls[] = {MoveUp, MoveLeft,  Action, Skill1,       QuickPanel1,
                                  Pause,  Inventory, Quests, DialogAnswer1};
  kit::Gamepad pad;
  std::mt19937 chance(1);
  for (int round = 0; round < 200; ++round) {
    const bool keys = round % 2;
    ASSERT_TRUE(Listen(controls[chance() % std::size(controls)], keys ? InputType::Keyboard : InputType::Joystick));
    if (keys) keyboard.Tap(SDL_Scancode(SDL_SCANCODE_A + chance() % 41));
    else pad.Tap(SDL_GameControllerButton(chance() % SDL_CONTROLLER_BUTTON_MISC1));
    Frames(2);
    keyboard.Tap(SDL_SCANCODE_ESCAPE);
    Frames(3);
    for (ControlType needed : {Pause, Submit, Cancel, Up, DialogAnswer1, DialogAnswer3})
      ASSERT_TRUE(Key(needed) != "" && Button(needed) != "") << rt::EnumName(needed) << " in round " << round;
  }
}

}  // namespace rpg
