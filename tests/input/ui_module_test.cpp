#include <SDL2/SDL.h>

#include "input/input_test.h"
#include "input/touch/touch_processor.h"
#include "input/touch/touch_providers.h"
#include "runtime/input/device_events.h"
#include "runtime/input/devices.h"
#include "runtime/input/ui_input_module.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/text_field.h"
#include "runtime/ui/focus.h"
#include "runtime/ui/rect.h"

namespace rpg {

// Three buttons and a text field, one below the other, in front of the world.
class Windows : public InputTest {
 protected:
  Windows() {
    AddFile("Test/screen.object.json", R"({"name": "Screen", "Canvas": {}, "children": [
      {"name": "World", "Rect": {"_Width": "Fill", "_Height": "Fill"}, "Image": {}, "vald.ui.LocalTouchProvider": {}},
      {"name": "A", "position": [0, 200, 0], "Rect": {"_Width": 200, "_Height": 80}, "Image": {}, "Button": {}},
      {"name": "B", "position": [0, 100, 0], "Rect": {"_Width": 200, "_Height": 80}, "Image": {}, "Button": {}},
      {"name": "C", "Rect": {"_Width": 200, "_Height": 80}, "Image": {}, "Button": {}},
      {"name": "Field", "position": [0, -100, 0], "Rect": {"_Width": 200, "_Height": 80}, "Image": {},
       "TextField": {"_Label": "./Field/Label"}, "children": [{"name": "Label", "Text": {}}]}]})");
    screen = rt::World::current().Copy(*rt::Resources::Load<rt::SceneObject>("Test/screen"));
    for (rt::Button* button : screen->GetAllInChildren<rt::Button>())
      button->onClick.Add(button, [this, button] { clicked += button->name(); });
    GameInput::SetInputToFirstAssigned();
    rt::Focus::Select(screen->Find("A"));
  }
  static std::string Selected() { return rt::Focus::selected()->name(); }
  rt::Vec2 MiddleOf(std::string_view name) { return screen->Find(name)->Get<rt::Rect>()->ToScreen({}); }

  rt::Ref<rt::SceneObject> screen;
  std::string clicked;
};

TEST_F(Windows, OnlyAssignedPlayerNavigatesButPointerAlwaysWorks) {
  kit::Gamepad pad;
  IInputActions* told = nullptr;
  GameInput::SetWindowInputListener([&](IInputActions* input) { told = input; });
  GameInput::SetInputTo(nullptr);
  couch(0).AddJoystic(Identify(pad));
  mouse.Click(MiddleOf("C"));
  Frames();
  EXPECT_EQ(clicked, "C");

  GameInput::SetInputTo(&couch(0));
  EXPECT_EQ(told, &couch(0));
  keyboard.Tap(SDL_SCANCODE_DOWN);
  keyboard.Tap(SDL_SCANCODE_RETURN);
  Frames(2);
  pad.LeftStick({0.6f, 0.8f});
  Frames(10);
  EXPECT_EQ(Selected(), "B");
  Frames(13);
  EXPECT_EQ(Selected(), "A");  // held
  pad.Tap(SDL_CONTROLLER_BUTTON_A);
  Frames(2);
  EXPECT_EQ(clicked, "CA");
}

TEST_F(Windows, TypingInTextFieldTriggersNoGameButtons) {
  auto& field = *screen->GetInChildren<rt::TextField>();
  mouse.Click(MiddleOf("Field"));
  Frames();
  keyboard.Tap(SDL_SCANCODE_I);
  keyboard.Tap(SDL_SCANCODE_W);
  keyboard.Type("Zwölf");
  for (SDL_Scancode key : {SDL_SCANCODE_LEFT, SDL_SCANCODE_LEFT, SDL_SCANCODE_BACKSPACE}) keyboard.Tap(key);
  keyboard.Type("e");
  Frames();
  EXPECT_EQ(field.text(), "Zwelf");
  EXPECT_FALSE(single().inventory().pressed() || single().uiNavigation().pressed());

  ASSERT_TRUE(rt::Graphics::Open({.offscreen = true}));  // the clipboard comes with a window
  SDL_SetClipboardText("Pasted");
  keyboard.Shortcut(SDL_SCANCODE_A);
  keyboard.Shortcut(SDL_SCANCODE_V);
  Frames();
  EXPECT_EQ(field.text(), "Pasted");

  keyboard.Press(SDL_SCANCODE_ESCAPE);
  for (int frame = 0; frame < 2; ++frame) {
    Frames();
    EXPECT_FALSE(single().cancel().pressed() || single().pause().pressed());
  }
  EXPECT_EQ(field.text(), "");
  keyboard.Release(SDL_SCANCODE_ESCAPE);
  keyboard.Press(SDL_SCANCODE_ESCAPE);
  Frames(2);
  EXPECT_TRUE(single().cancel().down());
}

TEST_F(Windows, LettersGoToFocusedFieldAndTabLeavesIt) {
  for (int i = 0; i < 3; ++i) {
    keyboard.Tap(SDL_SCANCODE_S);
    Frames(2);
  }
  ASSERT_EQ(Selected(), "Field");
  for (SDL_Scancode key : {SDL_SCANCODE_W, SDL_SCANCODE_SPACE, SDL_SCANCODE_S}) keyboard.Tap(key);
  keyboard.Type("w s");
  Frames(2);
  EXPECT_EQ(screen->GetInChildren<rt::TextField>()->text(), "w s");
  EXPECT_EQ(Selected(), "Field");
  keyboard.Tap(SDL_SCANCODE_TAB);
  Frames(2);
  EXPECT_EQ(Selected(), "A");
  EXPECT_FALSE(rt::Focus::isTyping() || single().inventory().pressed());

  kit::Gamepad pad;
  Frames();
  pad.Tap(SDL_CONTROLLER_BUTTON_DPAD_UP);
  rt::Focus::Select(screen->Find("Field"));
  Frames(2);
  EXPECT_FALSE(rt::Focus::isTyping()) << "the system's keyboard would cover the screen";
}

TEST_F(Windows, KeysPressedDuringPlayDoNotAnswerNewWindow) {
  GameInput::SetInputTo(nullptr);
  keyboard.Press(SDL_SCANCODE_S);
  keyboard.Tap(SDL_SCANCODE_SPACE);
  Frames(30);
  keyboard.Tap(SDL_SCANCODE_SPACE);
  Frames(2);
  GameInput::SetInputToFirstAssigned();
  keyboard.Tap(SDL_SCANCODE_SPACE);  // people press twice
  Frames(40);
  EXPECT_EQ(Selected() + clicked, "A");
  keyboard.Release(SDL_SCANCODE_S);
  Frames();
  keyboard.Tap(SDL_SCANCODE_S);
  Frames(2);
  keyboard.Tap(SDL_SCANCODE_SPACE);
  Frames(2);
  keyboard.Tap(SDL_SCANCODE_SPACE);
  Frames(2);
  EXPECT_EQ(Selected() + clicked, "BBB");
}

TEST_F(Windows, SecondPurchaseOfSameItemNeedsPause) {
  auto tap = [this](SDL_Scancode key, int frames) {
    keyboard.Tap(key);
    Frames(frames);
  };
  tap(SDL_SCANCODE_SPACE, 2);
  GameInput::IgnoreEarlyPresses(rt::PromptDelay::Costly);
  Frames(28);
  tap(SDL_SCANCODE_SPACE, 28);
  EXPECT_EQ(clicked, "A");
  tap(SDL_SCANCODE_S, 2);
  tap(SDL_SCANCODE_SPACE, 2);
  EXPECT_EQ(clicked, "AB");
}

TEST_F(Windows, KeyAnswersNothingWhenHeroArrivesByClick) {
  for (rt::PromptDelay window : {rt::PromptDelay::Costly, rt::PromptDelay::Usual, rt::PromptDelay::UnderPointer}) {
    clicked.clear();
    mouse.Click({5, 5});  // the hero sets out
    Frames(100);
    GameInput::IgnoreEarlyPresses(window);
    rt::Focus::Select(screen->Find("A"));
    for (SDL_Scancode key : {SDL_SCANCODE_SPACE, SDL_SCANCODE_S, SDL_SCANCODE_SPACE}) keyboard.Tap(key), Frames(7);
    EXPECT_EQ(clicked, "");
    EXPECT_FALSE(GameInput::AcceptsKeys(single()));
    Frames(10);
    EXPECT_TRUE(GameInput::AcceptsKeys(single()));
    keyboard.Tap(SDL_SCANCODE_SPACE);
    Frames(2);
    EXPECT_EQ(clicked.size(), 1);
  }
  clicked.clear();
  for (rt::PromptDelay window : {rt::PromptDelay::Usual, rt::PromptDelay::Costly}) {
    keyboard.Tap(SDL_SCANCODE_W);  // the hero walks
    Frames(50);
    GameInput::IgnoreEarlyPresses(window);
    keyboard.Tap(SDL_SCANCODE_SPACE);
    Frames(2);
  }
  EXPECT_EQ(clicked.size(), 2) << "without a click, a window can be answered at once";
}

TEST_F(Windows, DoubleClickDoesNotPressButtonThatAppearsUnderIt) {
  auto click = [this](const char* name) {
    mouse.Click(MiddleOf(name));
    Frames(2);
  };
  for (bool comesUp : {false, true}) {
    click("A");
    if (comesUp) GameInput::IgnoreEarlyPresses(rt::PromptDelay::Usual);
    click("A");
    click("A");
    click("B");
    Frames(20);
  }
  EXPECT_EQ(clicked, "AAABAB");

  clicked.clear();
  GameInput::IgnoreEarlyPresses(rt::PromptDelay::Deliberate);
  click("A");
  Frames(10);
  click("B");  // one more blow, at another foe
  Frames(15);
  click("B");
  EXPECT_EQ(clicked, "B");
}

TEST_F(Windows, FastClicksRemoveOneRowAfterAnother) {
  for (rt::Button* button : screen->GetAllInChildren<rt::Button>())
    button->onClick.Add(button, [this, button] {
      button->object().SetActive(false);
      for (rt::Button* row : screen->GetAllInChildren<rt::Button>())
        row->transform().SetLocalPosition(row->transform().localPosition() + rt::kUp * 100);
    });
  const rt::Vec2 firstRow = MiddleOf("A");
  for (int click = 0; click < 3; ++click) {
    mouse.Click(firstRow);
    Frames(10);
  }
  EXPECT_EQ(clicked, "ABC");
}

TEST_F(Windows, WindowOpenedInFightIgnoresHastyPresses) {
  kit::Gamepad pad, friends;
  Frames();
  couch(0).AddJoystic(Identify(pad));
  couch(1).AddJoystic(Identify(friends));
  const struct {
    const char* name;
    int before, own, ofFriend;  // frames from press to press, each a fiftieth of a second
    int answered;               // about so many frames after it has come up
  } kCases[] = {
      {"who has stood still answers as soon as he has seen it", 0, 15, 0, 15},
      {"a friend's presses are no business of his", 0, 45, 10, 45},
      {"who fights on says nothing by it, but isn't held up for ever", 10, 10, 0, 190},
  };
  for (const auto& one : kCases) {
    auto press = [](kit::Gamepad& hand, int frame, int every) {
      if (every && frame % every == 0) hand.Press(SDL_CONTROLLER_BUTTON_A);
      if (every && frame % every == 1) hand.Release(SDL_CONTROLLER_BUTTON_A);
    };
    GameInput::SetInputTo(nullptr);
    Frames(60);
    clicked.clear();
    for (int frame = 0; frame < 42; ++frame) press(pad, frame, one.before), Frames();
    GameInput::SetInputTo(&couch(0));
    GameInput::IgnoreEarlyPresses(rt::PromptDelay::Deliberate);
    int frame = 0;
    while (clicked.empty() && frame < 250) press(pad, ++frame, one.own), press(friends, frame, one.ofFriend), Frames();
    EXPECT_NEAR(frame, one.answered, one.own) << one.name;
    for (kit::Gamepad* hand : {&pad, &friends}) hand->Release(SDL_CONTROLLER_BUTTON_A);
  }

  GameInput::SetInputTo(nullptr);
  Frames(60);
  clicked.clear();
  pad.Tap(SDL_CONTROLLER_BUTTON_A);
  Frames(5);
  GameInput::SetInputTo(&couch(0));
  GameInput::IgnoreEarlyPresses(rt::PromptDelay::Deliberate);
  Frames(20);
  pad.Tap(SDL_CONTROLLER_BUTTON_DPAD_DOWN);
  Frames(18);
  pad.Tap(SDL_CONTROLLER_BUTTON_A);
  Frames(2);
  EXPECT_EQ(clicked, "") << "who moved on too early doesn't get the first answer";
}

TEST_F(Windows, TouchesOutsideButtonsReachWorld) {
  vald::ui::TouchProcessor processor;
  screen->GetInChildren<vald::ui::LocalTouchProvider>()->OnTouchEvent.Add(
      screen.get(), std::bind_front(&vald::ui::TouchProcessor::ProcessTouch, &processor));
  auto touches = [&] {
    Frames();
    std::string seen;
    for (auto& touch : processor.touches())
      seen += fmt::format("{} {} {:.0f},{:.0f}; ", touch.id, touch.phase, touch.pos.x, touch.pos.y);
    processor.ClearTouches();
    return seen;
  };

  mouse.Click(MiddleOf("B"));
  mouse.Move({10, 20});
  mouse.Press();
  EXPECT_EQ(touches(), "0 Begin 10,20; ");
  mouse.Move({90, 20});
  mouse.Release();
  EXPECT_EQ(touches(), "0 Begin 90,20; 0 Move 90,20; 0 End 90,20; ");

  kit::TouchScreen fingers;
  fingers.Press(5, {30, 40});
  fingers.Press(6, {50, 60});
  rt::DeviceEvents::Send(
      {.button = {.type = SDL_MOUSEBUTTONDOWN, .which = SDL_TOUCH_MOUSEID, .button = 1, .x = 30, .y = 30}});
  EXPECT_EQ(touches(), "0 Begin 30,40; 1 Begin 50,60; ");
  keyboard.LoseFocus();
  EXPECT_EQ(touches(), "0 End 30,40; 1 End 50,60; ");
}

TEST_F(Windows, PointerPositionIsCorrectInLetterboxedWindow) {
  ASSERT_TRUE(rt::Graphics::Open({.width = 200, .height = 100, .offscreen = true}));
  SDL_Window* window = SDL_CreateWindow("", 0, 0, 400, 400, SDL_WINDOW_HIDDEN);
  SDL_Event event{.motion = {.type = SDL_MOUSEMOTION, .windowID = SDL_GetWindowID(window), .x = 100, .y = 120}};
  SDL_PushEvent(&event);
  Frames();
  SDL_DestroyWindow(window);
  EXPECT_EQ(rt::Devices::current().pointerInputs().back().position, (rt::Vec2{50, 90}));
}

}  // namespace rpg
