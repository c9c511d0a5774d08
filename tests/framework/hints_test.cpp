#include <cstring>

#include "data/localization.h"
#include "input/game_input.h"
#include "input/im_controller.h"
#include "kit/sdl_layer.h"
#include "kit/window_check.h"
#include "kit/window_test.h"
#include "runtime/input/devices.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"
#include "ui/framework/hints/control_hint.h"
#include "ui/framework/hints/control_slot.h"

namespace {

using namespace rpg;
using namespace rpg::ui;
using namespace std::string_literals;
using Strings = std::vector<std::string>;
using Hints = kit::WindowTest;

TEST_F(Hints, HintShowsKeyUntilGamepadIsConnected) {
  MakeObject(R"({"name": "All", "template": "UI/Kit/row", "rpg.ui.AutoLocalization": {}, "children": [
    {"name": "Pictured", "template": "UI/Kit/hint", "control": "Action"},
    {"name": "Plain", "template": "UI/Kit/hint", "control": "Dig", "rpg.ui.ControlHint": {"_ControlIcon": null}},
    {"name": "Absent", "template": "UI/Kit/hint", "control": "Action", "player": "Player3"},
    {"name": "None", "template": "UI/Kit/hint"},
    {"name": "Console", "template": "UI/Kit/hint", "control": "Action", "rpg.ui.ControlHint": {"_ControllerOnlyPlatform": true}}]})");
  EXPECT_EQ(ui.Read("All"), "Space F");
  EXPECT_FALSE(ui.Find("Pictured/Icon") || ui.Find("None") || ui.Find("Console"));

  PlugGamepad();
  EXPECT_EQ(ui.Read("All"), "Right Shoulder");
  ASSERT_TRUE(ui.Find("Pictured/Icon"));
  rt::Sprite* button = GameInput::GetControllerIcon(ControlType::Action, UI::input()->GetFirstJoystic());
  ASSERT_TRUE(button);
  EXPECT_EQ(ui.Find("Pictured/Icon")->Get<rt::Image>()->_Sprite, button);
  EXPECT_FALSE(ui.Find("Absent/Icon"));
}

TEST_F(Hints, HintShowsKeyOfDeviceUsedLast) {
  MakeObject(R"({"name": "All", "template": "UI/Kit/row", "rpg.ui.AutoLocalization": {}, "children": [
    {"name": "Up", "template": "UI/Kit/hint", "control": "MoveUp"}, {"name": "Left", "template": "UI/Kit/hint", "control": "MoveLeft"},
    {"name": "Use", "template": "UI/Kit/hint", "control": "Action"}, {"name": "Block", "template": "UI/Kit/hint", "control": "Block"},
    {"name": "Dig", "template": "UI/Kit/hint", "control": "Dig"},
    {"name": "PutDown", "template": "UI/Kit/hint", "control": "PutDown"}]})");
  EXPECT_EQ(ui.Read("All"), "W A Space Left Shift F Space");
  UI::input()->walksByMouse = true;
  Tap(SDL_SCANCODE_1);
  EXPECT_EQ(ui.Read("All"), "Left Click Left Click Right Click F Right Click") << "a touchpad has no middle button";

  PlugGamepad();
  EXPECT_FALSE(ui.Find("Use/Icon")) << "it hasn't been touched yet";
  Tap(SDL_CONTROLLER_BUTTON_A);
  EXPECT_TRUE(ui.Find("Use/Icon"));
  UI::input()->walksByMouse = false;
  Tap(SDL_SCANCODE_W);
  EXPECT_EQ(ui.Read("All"), "W A Space Left Shift F Space");
}

TEST_F(Hints, HintShowsButtonOfGamepadInUse) {
  if (kit::isLayeredSDL()) GTEST_SKIP() << "its virtual gamepads have no family";
  MakeObject(R"({"name": "Window", "template": "UI/Kit/hint", "control": "Action"})");
  MakeObject(R"({"name": "Second", "template": "UI/Kit/hint", "control": "Action", "player": "Player2"})");
  auto shown = [&](std::string_view hint) -> std::string {
    const rt::SceneObject* icon = ui.Find(std::string(hint) + "/Icon");
    return icon ? icon->Get<rt::Image>()->_Sprite->texture->path().substr(std::strlen("ControllerMaps/Icons/")) : "";
  };
  auto use = [&](const kit::Gamepad& pad) {
    pad.Tap(SDL_CONTROLLER_BUTTON_A);
    Frames(2);
  };
  kit::Gamepad shapes({.name = "Shapes", .vendor = 0x054c, .product = 0x09cc});
  use(shapes);
  EXPECT_EQ(shown("Window"), "cross");
  shapes.Unplug();
  kit::Gamepad letters({.name = "Letters", .vendor = 0x057e, .product = 0x2009});
  Frames();
  EXPECT_EQ(shown("Window"), "a");
  shapes.Plug();
  use(shapes);
  EXPECT_EQ(shown("Window"), "cross") << "both are plugged in";
  GameInput::SetInputTo(nullptr);
  use(letters);
  EXPECT_EQ(shown("Window"), "a") << "also where anybody may press";

  const auto couch = GameInput::counchPlayerInputs();
  for (std::size_t i : {0, 1})
    couch[i]->AddJoystic(GameInput::IMController::Create(rt::Devices::current().gamepads.connected().at(i)));
  GameInput::ResetInput({couch[0], couch[1]});
  GameInput::SetInputTo(couch[0]);
  Frames();
  EXPECT_EQ(shown("Window") + " " + shown("Second"), "a cross");
  shapes.Unplug();
  kit::Gamepad colours({.name = "Colours", .vendor = 0x045e, .product = 0x028e});
  use(colours);
  EXPECT_EQ(shown("Window") + " " + shown("Second"), "a a_coloured") << "the second player goes on with another";
}

TEST_F(Hints, CaptionStaysTranslatedWhenHintReappears) {
  rt::SceneObject& hint = MakeObject(R"({"name": "Hint", "template": "UI/Kit/caption_hint", "control": "Dig",
    "text": "@hint_use", "rpg.ui.ControlHint": {"_Text": "./Caption"}})");
  for (bool active : {true, false, true}) hint.SetActive(active), Frames();
  EXPECT_EQ(ui.Read("Hint"), "F Use");
}

TEST_F(Hints, PanelShowsHintsOfOpenWindow) {
  using enum ControlInfo::ControlType;
  auto& panel = Make<ControlInfoPanel>("UI/ControlInfoPanel");
  auto& window = Make<Window>(R"({"name": "W", "template": "UI/Kit/dialog", "hints": ["Close", "Use"]})");
  window.SetControlInfoPanel(&panel);
  window.OpenWindow();
  EXPECT_EQ(ui.Read("ControlInfoPanel"), "Enter Use Esc Close");
  window.SetControlInfos({ChangeTab, ControlInfo::ControlType(77)});
  window.UpdateControlInfoPanel();
  EXPECT_EQ(ui.Read("ControlInfoPanel"), "Q E Turn the page");
  window.CloseWindow();
  EXPECT_FALSE(panel.object().activeSelf());

  window.SetControlInfos({});
  window.OpenWindow();
  EXPECT_FALSE(panel.object().activeSelf());
}

class Bindings : public kit::WindowTest {
 protected:
  ControlSlot& Row(ControlType control) {
    auto& slot = Make<ControlSlot>("UI/ControlSlot");
    slot.Get<rt::Rect>()->SetSize({1300, 56});
    slot.Init(control);
    slot.UpdateSlot();
    slot.onListening = [this](bool on, rt::Rect* prompt) { heard.push_back(fmt::format("{} {}", prompt->name(), on)); };
    slot.playButtonSound = [this] { heard.push_back("sound"); };
    return slot;
  }
  Strings heard;
};

TEST_F(Bindings, ControlRowShowsNewKeyAfterRebinding) {
  ControlSlot& slot = Row(ControlType::Dig);
  EXPECT_EQ(ui.Read("ControlSlot"), "Dig F Middle Click");
  ASSERT_TRUE(ui.Press("_ButtonControl1"));
  slot.UI_ListenForBiniding(InputType::Mouse);
  Frames(5);
  EXPECT_EQ(ui.Read("_ListenBindingText"), "F");
  keyboard.Tap(SDL_SCANCODE_K);
  Frames();
  EXPECT_EQ(ui.Read("_ListenBindingText"), "K");
  Frames(4);
  EXPECT_EQ(ui.Read("ControlSlot"), "Dig K Middle Click");
  EXPECT_EQ(heard, (Strings{"sound", "_ListenWindow true", "_ListenWindow false"}));
}

TEST_F(Bindings, PromptNamesKeyThatCancels) {
  ControlSlot& slot = Row(ControlType::Dig);
  PlugGamepad();
  for (auto [byPad, awaited, key] : {std::tuple{false, InputType::Keyboard, "Esc"},
                                     {true, InputType::Keyboard, "B"},
                                     {true, InputType::Mouse, "B"},
                                     {true, InputType::Joystick, "Esc"}}) {
    if (byPad) Tap(SDL_CONTROLLER_BUTTON_DPAD_DOWN);
    else Tap(SDL_SCANCODE_S);
    slot._ListenWindow->object().SetActive(true);  // as a press on the row does
    slot.UI_ListenForBiniding(awaited);
    EXPECT_EQ(ui.Read("_CancelText"), key + " keeps the old one."s);
    if (key == "B"s) Tap(SDL_CONTROLLER_BUTTON_B);
    else Tap(SDL_SCANCODE_ESCAPE);
    Frames(5);
    EXPECT_FALSE(GameInput::IsListeningForBindings());
  }
}

TEST_F(Bindings, DoublePressOnRowBindsNothing) {
  PlugGamepad();
  kit::Mouse mouse;
  ControlSlot& slot = Row(ControlType::Dig);
  const std::tuple<InputType, rt::Button*, std::function<void()>, std::string> kDevices[] = {
      {InputType::Keyboard, slot.control1(), [&] { Tap(SDL_SCANCODE_RETURN); }, "Return"},
      {InputType::Mouse, slot.control2(), [&] { mouse.Click(slot.control2()->rect().ToScreen({})); },
       "Left Mouse Button"},
      {InputType::Joystick, slot.control3(), [&] { Tap(SDL_CONTROLLER_BUTTON_A); }, "A"}};
  for (const auto& [device, field, press, name] : kDevices) {
    UI::Select(field);
    press();
    Frames(10);
    press();
    Frames(30);
    EXPECT_TRUE(GameInput::IsListeningForBindings());
    EXPECT_NE(UI::input()->GetBindingName(ControlType::Dig, device), name);
    press();
    Frames(5);
    EXPECT_EQ(UI::input()->GetBindingName(ControlType::Dig, device), name);
  }
}

TEST_F(Bindings, PromptOfRefusedRebindingClosesInNextFrame) {
  ControlSlot& slot = Row(ControlType::MoveLeft);
  EXPECT_FALSE(slot.control2()->interactable());
  slot.control2()->Click();
  Frames();
  EXPECT_EQ(heard, (Strings{"sound", "_ListenWindow false"}));
  EXPECT_FALSE(ui.Find("_ListenWindow"));
}

TEST_F(Bindings, ControlRowOffersOnlyPlayersOwnDevices) {
  ControlSlot& slot = Row(ControlType::Dig);
  EXPECT_EQ(slot.selectable(), slot.control1());
  EXPECT_EQ(slot.control2()->FindNeighbour(rt::Side::Right), nullptr);
  PlugGamepad();
  slot.UpdateSlot();
  EXPECT_EQ(slot.control2()->FindNeighbour(rt::Side::Right), slot.control3());

  IInputActions* couch = GameInput::counchPlayerInputs()[0];
  couch->AddJoystic(UI::input()->GetFirstJoystic());
  GameInput::SetInputTo(couch);
  slot.UpdateSlot();
  EXPECT_EQ(ui.Read("ControlSlot"), "Dig Right Shoulder");
  EXPECT_EQ(slot.selectable(), slot.control3());
  EXPECT_EQ(slot.control3()->FindNeighbour(rt::Side::Left), nullptr);
}

TEST_F(Bindings, EveryControlNameFitsInGerman) {
  Localization::Init("de-DE", {}, nullptr);
  PlugGamepad();
  for (int control = 1; control <= int(ControlType::Quests); ++control) {
    if (GameInput::IM_GetCategory(ControlType(control)).empty()) continue;
    EXPECT_EQ(kit::LayoutFaults(Row(ControlType(control)).object()), Strings()) << control;
  }
}

}  // namespace
