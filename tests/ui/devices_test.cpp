#include <SDL2/SDL_clipboard.h>

#include "input/game_input.h"
#include "runtime/ui/controls/dropdown.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/controls/text_field.h"
#include "runtime/ui/controls/toggle.h"
#include "ui/screen_test.h"

namespace ui_test {
namespace {

// Every kind of control, worked through the events of real devices.
class DevicesTest : public ScreenTest {
 protected:
  DevicesTest() {
    rpg::GameInput::Init();
    rpg::GameInput::ResetInput();
    rpg::GameInput::SetInputToFirstAssigned();
    Show(R"({"name": "Form", "template": "UI/Kit/dialog", "children": [
      {"name": "Music", "template": "UI/Kit/toggle"}, {"name": "Volume", "template": "UI/Kit/slider", "value": 0.4},
      {"name": "Region", "template": "UI/Kit/dropdown"}, {"name": "Hero", "template": "UI/Kit/field"},
      {"name": "Done", "template": "UI/Kit/button"}]})");
    The<Dropdown>("Region").SetOptions({"North", "South"});
    The<Button>("Done").onClick.Add(&screen, [this] {
      heard.push_back(fmt::format("{} {:.1f} {} {}", The<Toggle>("Music").on(), The<Slider>("Volume").value(),
                                  ui.Read("Region"), The<TextField>("Hero").text()));
    });
  }
  static void Frame() {
    Step();
    rpg::GameInput::Update();
  }
  void FillIn(const std::function<void(Side)>& move, const std::function<void()>& submit) {
    The<Control>("Music").Select();
    for (char step : std::string_view("!v>v!v!vt!!")) {
      if (step == '!') submit();
      else if (step == 't') {
        if (!Focus::isTyping()) submit();  // with keys, a field that is lit takes letters
        kit::Keyboard().Type(kName), Frame();
      } else move(step == 'v' ? Side::Down : Side::Right);
    }
  }

  static constexpr const char* kName = "Ada Ада 旅人";
  const Strings filled{"true 0.5 South Ada Ада 旅人"};
  kit::UiDriver player{&Frame};
};

TEST_F(DevicesTest, FormCanBeFilledByMouse) {
  for (const char* path : {"Music", "Volume", "Region", "South"}) ASSERT_TRUE(player.Press(path));
  ASSERT_TRUE(player.Type("Hero", kName));
  ASSERT_TRUE(player.Press("Done"));
  EXPECT_EQ(Heard(), filled);
}

TEST_F(DevicesTest, FormCanBeFilledByKeyboard) {
  FillIn([&](Side side) { player.Move(side); }, [&] { player.Submit(); });
  EXPECT_EQ(Heard(), filled);
}

TEST_F(DevicesTest, FormCanBeFilledByGamepad) {
  kit::Gamepad pad;
  Frame();
  auto tap = [&](SDL_GameControllerButton button) { pad.Tap(button), Frame(), Frame(); };
  FillIn(
      [&](Side side) { tap(side == Side::Down ? SDL_CONTROLLER_BUTTON_DPAD_DOWN : SDL_CONTROLLER_BUTTON_DPAD_RIGHT); },
      [&] { tap(SDL_CONTROLLER_BUTTON_A); });
  EXPECT_EQ(Heard(), filled);
}

TEST_F(DevicesTest, PastedTextIsInsertedAtCaretInAnyScript) {
  ASSERT_TRUE(Graphics::Open({.width = 1920, .height = 1080, .offscreen = true}));  // the clipboard comes with a window
  kit::Keyboard keyboard;
  ASSERT_TRUE(player.Press("Hero"));
  keyboard.Type("Я人");
  keyboard.Tap(SDL_SCANCODE_LEFT);
  SDL_SetClipboardText("Zoë Ада 旅\n");
  keyboard.Shortcut(SDL_SCANCODE_V);
  Frame();
  EXPECT_EQ(ui.Read("Hero"), "ЯZoë Ада 旅人");
}

}  // namespace
}  // namespace ui_test
