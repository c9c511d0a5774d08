/*
 * Opens, closes and destroys windows under keyboard, gamepad and pointer input, and checks
 * callbacks, selection and the stack of open windows. NotingWindow turns its lifecycle hooks into
 * strings, so comparing the whole list catches a missing, doubled or misplaced call. The Windows
 * fixture builds windows of two buttons, and the navigation tests read the name of the selected
 * one. Several results depend on how many frames have passed, so the frame counts between the
 * steps matter.
 */
#include "kit/window_test.h"
#include "engine/platform.h"
#include "runtime/render/gl/drawer.h"
#include "runtime/render/graphics.h"
#include "runtime/render/texture.h"
#include "runtime/scene/world.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/controls/text_field.h"
#include "ui/framework/widgets/dialogs.h"

namespace framework_test {

using namespace rpg::ui;
using Strings = std::vector<std::string>;

// Notes each step of its life, with what `open` says then.
class NotingWindow : public Window {
  RT_CLASS(NotingWindow, Window)
 public:
  Strings notes;
  // Returned by OnCancel. With true the window deals with cancel itself and stays open; with false
  // cancel closes it.
  bool takesCancel = false;

  void Note(std::string step) { notes.push_back(step + (open() ? " open" : "")); }
  bool OnCancel() override { return takesCancel; }

 protected:
  void OnCreateWindow() override { Note("create"); }
  void OnOpenWindow() override { Note("OnOpen"); }
  void AfterOpenWindow() override { Note("AfterOpen"); }
  void OnCloseWindow() override { Note("OnClose"); }
  void AfterCloseWindow() override { Note("AfterClose"); }
};

// Lets window data call Note by its name, as the _OpenActions and _CloseActions in the first test
// do.
RT_DESCRIBE(framework_test::NotingWindow) {
  RT_CALL(Note);
}

class Windows : public kit::WindowTest {
 protected:
  // With the buttons name + "1", which it selects, and name + "2" below.
  NotingWindow& MakeWindow(const std::string& name) {
    // Doubled braces are fmt's escape for single ones, and {0} is the name: "A" gives the buttons
    // A1 and A2, with A1 selected first.
    return Make<NotingWindow>(fmt::format(R"({{"name": "{0}", "template": "UI/Kit/window", "first": "*/{0}1",
      "framework_test.NotingWindow": {{}}, "children": [
        {{"name": "{0}1", "template": "UI/Kit/button"}}, {{"name": "{0}2", "template": "UI/Kit/button"}}]}})",
                                          name));
  }
};

TEST_F(Windows, OpenAndCloseCallbacksRunOnceInOrder) {
  auto& window = Make<NotingWindow>(R"({"name": "W", "framework_test.NotingWindow": {
    "_OpenActions": [{"method": "Note", "argument": "show"}], "_CloseActions": [{"method": "Note", "argument": "hide"}]}})");
  window.onOpen.Add(&screen, [&](Window&) { window.Note("onOpen"); });
  window.onClose.Add(&screen, [&](Window&) { window.Note("onClose"); });
  // Closing a closed window and opening an open one do nothing, so these four calls amount to one
  // opening and one closing.
  for (auto operation : {&Window::CloseWindow, &Window::OpenWindow, &Window::OpenWindow, &Window::CloseWindow})
    (window.*operation)();
  // The suffix shows when the state flips: open() turns true between AfterOpenWindow and onOpen,
  // and false between OnCloseWindow and the close actions.
  EXPECT_EQ(window.notes, (Strings{"create", "OnOpen", "show", "AfterOpen", "onOpen open", "OnClose open", "hide",
                                   "onClose", "AfterClose"}));
}

TEST_F(Windows, BrightMenuDoesNotFlashUpBetweenTwoWindows) {
  // The menu image is far larger than the 400 by 270 target, so one pixel near the corner is
  // enough to tell how much an open window dims it.
  auto brightness = [] {
    rt::Texture corner(1, 1);
    rt::Graphics::drawer()->Read(nullptr, 5, 5, corner);
    return corner.Pixel(0, 0).r;
  };
  ASSERT_TRUE(rt::Graphics::Open({.width = 400, .height = 270, .samples = 0, .offscreen = true}));
  MakeObject(R"({"name": "Menu", "Rect": {"_Width": 4000, "_Height": 4000}, "Image": {}})");
  NotingWindow &first = MakeWindow("First"), &next = MakeWindow("Next");
  Frames(2);
  const float bright = brightness();
  first.OpenWindow();
  Frames(30);
  const float dark = brightness();
  // Without a clear gap between the two values, the limit in the loop below would prove nothing.
  ASSERT_LT(dark, 0.7f * bright);
  first.CloseWindow();
  next.OpenWindow();
  for (int frame = 0; frame < 10; ++frame) {
    Frames();
    // A quarter of the gap is allowed. With bright at 1.0 and dark at 0.5, a frame fails from
    // 0.625 upwards, which would mean the menu shines through while one window fades out and the
    // next fades in.
    EXPECT_LT(brightness(), dark + 0.25f * (bright - dark)) << "frame " << frame;
  }
}

TEST_F(Windows, HiddenWindowIsCreatedOnceBeforeFirstUse) {
  MakeObject(R"({"name": "Owner", "children": [
    {"name": "Outer", "active": false, "template": "UI/Kit/dialog", "framework_test.NotingWindow": {}, "children": [
      {"name": "Inner", "template": "UI/Kit/dialog", "framework_test.NotingWindow": {}}]}]})");
  auto &outer = The<NotingWindow>("Outer"), &inner = The<NotingWindow>("Inner");
  windows.AddWindow(outer);
  // Inner sits inside a hidden window that has not been opened yet, but it has already had its
  // create step.
  EXPECT_EQ(inner.notes, Strings{"create"});
  outer.OpenWindow();
  // Opening Outer makes Inner's object active as well. That must neither create Inner a second
  // time nor count as opening it, so its notes stay as they were.
  EXPECT_TRUE(inner.object().activeInHierarchy());
  EXPECT_EQ(outer.notes, (Strings{"create", "OnOpen", "AfterOpen"}));
  EXPECT_EQ(inner.notes, Strings{"create"});
}

TEST_F(Windows, GamepadCancelClosesTopWindowAndRestoresSelection) {
  PlugGamepad();
  auto &a = MakeWindow("A"), &b = MakeWindow("B");
  The<rt::Button>("A2").onClick.Add(&b, [&] { b.OpenWindow(); });
  a.OpenWindow();
  EXPECT_EQ(Selected(), "A1");
  Frames(2);
  Tap(SDL_CONTROLLER_BUTTON_DPAD_DOWN);
  Tap(SDL_CONTROLLER_BUTTON_A);
  EXPECT_EQ(Selected(), "B1");

  // B refuses the first cancel and stays on top. The second closes it, and the selection returns
  // to A2, the button that opened B, not to A1, where A started. B keeps B1 in lastSelected for
  // itself.
  b.takesCancel = true;
  Tap(SDL_CONTROLLER_BUTTON_B);
  EXPECT_EQ(windows.top(), &b);
  b.takesCancel = false;
  Tap(SDL_CONTROLLER_BUTTON_B);
  EXPECT_EQ(windows.top(), &a);
  EXPECT_EQ(Selected(), "A2");
  EXPECT_EQ(b.lastSelected, &Named("B1"));
  EXPECT_EQ(ui.Find("B1"), nullptr);

  // With the last window gone, no button stays selected.
  Tap(SDL_CONTROLLER_BUTTON_B);
  EXPECT_TRUE(windows.empty());
  EXPECT_EQ(Selected(), "");
}

TEST_F(Windows, ClosingLowerWindowKeepsSelectionOfUpperOne) {
  Window &below = MakeWindow("A"), &banner = Make<Window>("UI/Kit/dialog"), &above = MakeWindow("B");
  // One lower window has a first button and the other has none. Closing either must leave the
  // selection in the window above it.
  for (Window* lower : {&below, &banner}) {
    lower->OpenWindow();
    above.OpenWindow();
    lower->CloseWindow();
    EXPECT_EQ(Selected(), "B1") << lower->name();
    above.CloseWindow();
  }
}

TEST_F(Windows, FocusRingAppearsOnlyWhenKeyOpensWindow) {
  auto& a = MakeWindow("A");
  int presses = 0;
  The<rt::Button>("A1").onClick.Add(&a, [&] { ++presses; });
  // The window is opened by code in both runs, so the only difference is whether a key or the
  // pointer was used just before.
  auto openBy = [&](auto hand) {
    hand();
    Frames(2);
    a.OpenWindow();
    Frames(40);  // the key that has opened it may come twice
    const bool ring = rt::Focus::isRingVisible();
    Tap(SDL_SCANCODE_RETURN);
    a.CloseWindow();
    return ring;
  };
  EXPECT_TRUE(openBy([&] { keyboard.Tap(SDL_SCANCODE_I); }));
  EXPECT_FALSE(openBy([&] { rt::Focus::PointerDown({5, 5}), rt::Focus::PointerUp({5, 5}); }));
  // Return pressed A1 in both runs, so the button is selected even while the ring is hidden.
  EXPECT_EQ(presses, 2);
}

TEST_F(Windows, PhoneSelectsButtonOnlyAfterKeyIsReleased) {
  vald::engine::Platform::Choose("android");
  auto &a = MakeWindow("A"), &b = MakeWindow("B");
  a.OpenWindow();
  b.OpenWindow();  // takes over what was only waiting
  ASSERT_TRUE(ui.Press("B/Close"));
  EXPECT_FALSE(b.open());
  // On a phone, opening a window leaves its selection waiting for a key. While Down is held
  // nothing is selected; the release selects A1, and that first press does not also move on to A2.
  // The next Down does.
  keyboard.Press(SDL_SCANCODE_DOWN);
  Frames(3);
  EXPECT_EQ(Selected(), "");
  keyboard.Release(SDL_SCANCODE_DOWN);
  Frames(3);
  EXPECT_EQ(Selected(), "A1");
  Tap(SDL_SCANCODE_DOWN);
  EXPECT_EQ(Selected(), "A2");

  UI::Select(&Named("A1"));
  // ClearSelection also drops a waiting selection, so the key that follows has nothing to select.
  UI::ClearSelection();
  Tap(SDL_SCANCODE_RETURN);
  EXPECT_EQ(Selected(), "");

  UI::Select(&Named("A1"));
  rpg::IInputActions* input = UI::input();
  // Without input the Return goes unnoticed, but A1 keeps waiting. It is selected by the first key
  // after the input is back.
  UI::SetInput(nullptr);
  Tap(SDL_SCANCODE_RETURN);
  EXPECT_EQ(Selected(), "");
  UI::SetInput(input);
  Tap(SDL_SCANCODE_RETURN);
  EXPECT_EQ(Selected(), "A1");
}

TEST_F(Windows, ForcedSelectionIsRepeatedTwoFramesLater) {
  MakeWindow("A").OpenWindow();
  UI::ForceSelect(&The<rt::Button>("A1"));
  Frames();
  UI::ForceSelect(&The<rt::Button>("A2"));
  Strings seen;
  // The selection is wiped before each frame, so seen shows only what the repeat restores. A1's
  // repeat would fall in the first of these frames, but the request for A2 has replaced it. A2
  // returns in the second frame, once.
  for (int frame = 0; frame < 3; ++frame) {
    rt::Focus::Select(nullptr);
    Frames();
    seen.push_back(Selected());
  }
  EXPECT_EQ(seen, (Strings{"", "A2", ""}));
}

TEST_F(Windows, PendingSelectionDoesNotInterruptTyping) {
  Make<Window>(R"({"name": "Form", "template": "UI/Kit/dialog", "first": "*/Done", "children": [
    {"name": "Hero", "template": "UI/Kit/field"}, {"name": "Done", "template": "UI/Kit/button"}]})")
      .OpenWindow();
  // The click starts editing in Hero although Done is the window's first choice. Gamepad input
  // must not bring that choice back and end the typing.
  ASSERT_TRUE(ui.Press("Hero"));
  PlugGamepad();
  Tap(SDL_CONTROLLER_BUTTON_DPAD_LEFT);
  EXPECT_TRUE(The<rt::TextField>("Hero").isEditing());
}

TEST_F(Windows, WindowMayBeDestroyedByItsOwnButton) {
  PlugGamepad();
  auto &a = MakeWindow("A"), &b = MakeWindow("B"), &c = MakeWindow("C");
  for (Window* window : {&a, &b, &c}) window->OpenWindow();
  // onClose is called from inside CloseWindow, so the window is already gone when that call goes
  // on. Nothing after it may touch the window.
  c.onClose.Add(&screen, [](Window& closed) { rt::World::current().DestroyImmediate(&closed.object()); });
  // B is destroyed from the middle of the stack without being closed first. At the end only A may
  // remain listed, with no dead entry for B or C.
  rt::World::current().DestroyImmediate(&b.object());
  ASSERT_TRUE(ui.Press("C/Close"));
  Frames(3);
  EXPECT_EQ(Selected(), "");
  EXPECT_EQ(windows.all(), std::vector<rt::Ref<Window>>{&a});
}

TEST_F(Windows, CloseAllEndsEvenIfWindowReopensItself) {
  auto &a = MakeWindow("A"), &b = MakeWindow("B");
  a.OpenWindow();
  b.OpenWindow();
  int closes = 0;
  a.onClose.Add(&screen, [&](Window&) { ++closes, a.OpenWindow(); });
  windows.CloseAll();
  EXPECT_FALSE(b.open());
  // A opens again on each close, so CloseAll would never end without a limit. Nine closes of A and
  // the single one of B make ten.
  EXPECT_EQ(closes, 9);
}

TEST_F(Windows, CancelClosesQuestionWithoutAnswering) {
  auto& ask = Make<YesNoWindow>("UI/YesNo");
  Strings answers;
  ask.SetText("Delete <b>{0}</b>?");
  ask.onNo = [&] { answers.push_back("no"); };
  // The handler removes itself and then still uses its captured word, so the window has to keep
  // the running handler alive. Forty characters are too long for the usual in-place storage of
  // short strings, so a freed capture would mean reading released memory.
  ask.onYes = [&, word = std::string(40, 'y')] {
    ask.onYes = nullptr;
    answers.push_back(word.substr(38));
  };
  ask.OpenWindow();
  EXPECT_EQ(ui.Read("YesNo"), "Delete <b>{0}</b>? Yes No");
  // The first Yes answers "yy" and removes its handler, so the second closes the window without an
  // answer. Escape later closes it without calling onNo.
  for (const char* button : {"Yes", "Yes", "No"}) {
    Frames(40);
    ASSERT_TRUE(ui.Press(button));
    EXPECT_FALSE(ask.open());
    ask.OpenWindow();
  }
  Tap(SDL_SCANCODE_ESCAPE);
  EXPECT_FALSE(ask.open());
  EXPECT_EQ(answers, (Strings{"yy", "no"}));
}

TEST_F(Windows, MessageIsDismissedWithKeyboard) {
  auto& message = Make<MessageWindow>("UI/Message");
  message.SetText("The room is full.");
  message.OpenWindow();
  EXPECT_EQ(ui.Read("Message"), "The room is full. OK");
  Tap(SDL_SCANCODE_RETURN);
  EXPECT_TRUE(message.open()) << "nobody has seen it yet";
  // Return is ignored right after opening. After this wait the same key closes the message.
  Frames(45);
  Tap(SDL_SCANCODE_RETURN);
  EXPECT_FALSE(message.open());
}

}  // namespace framework_test
