/*
 * Drives selectors, tips, a video player, touches and text formatting through simulated input and
 * frames, then compares what the screen shows. The Selector fixture opens one window and strings
 * the reported indexes together, so a single comparison checks both their values and their order.
 * Tips makes a new label for each request and reads it back after a frame.
 */
#include "data/global_params.h"
#include "data/localization.h"
#include "game/game.h"
#include "input/game_input.h"
#include "input/touch/touch_providers.h"
#include "kit/application.h"
#include "kit/window_test.h"
#include "runtime/scene/world.h"
#include "runtime/ui/video_player.h"
#include "shell/app_data.h"
#include "ui/framework/text_format.h"
#include "ui/framework/widgets/layout_components.h"
#include "ui/framework/widgets/list_control.h"

namespace {

using namespace rpg;
using namespace rpg::ui;
using Widgets = kit::WindowTest;

// Three values, with a button to the left and one below.
class Selector : public kit::WindowTest {
 protected:
  Selector() {
    Make<Window>(R"({"name": "W", "template": "UI/Kit/dialog", "first": "*/Beside", "children": [
      {"name": "Row", "template": "UI/Kit/row", "children": [
        {"name": "Beside", "template": "UI/Kit/button"}, {"name": "Size", "template": "UI/Kit/selector"}]},
      {"name": "Below", "template": "UI/Kit/button"}]})")
        .OpenWindow();
    list = &The<ListControl>("Size");
    list->SetValues({"S", "M", "L"});
    // Added after SetValues, so steps holds nothing that filling the list might report. The
    // indexes have no separator between them, which works while each has one digit.
    list->onSelectedIndexChanged.Add(&screen, [this](int index) { steps += std::to_string(index); });
  }
  ListControl* list;
  std::string steps;
};

TEST_F(Selector, ArrowClicksStopAtEndOrWrapAround) {
  for (const char* path : {"Size/Left", "Size/Right", "Size", "Size/Right"}) ASSERT_TRUE(ui.Press(path));
  list->_Loop = true;
  for (const char* path : {"Size/Right", "Size/Left"}) ASSERT_TRUE(ui.Press(path));
  // From index 0, Left stays at 0, Right gives 1, a click on the selector itself gives 2 and Right
  // stays at 2. With _Loop on, Right wraps to 0 and Left back to 2. A click that cannot move still
  // reports its index.
  EXPECT_EQ(steps, "012202");
  EXPECT_EQ(ui.Read("Size"), "L");

  // The old index 2 is past the end of two values, so it becomes 1, "Two". An empty list sets the
  // index to 0 but leaves the old text on screen. Neither call reports a change.
  list->SetValues({"One", "Two"});
  EXPECT_EQ(ui.Read("Size"), "Two");
  list->SetValues({});
  EXPECT_EQ(ui.Read("Size"), "Two");
  EXPECT_EQ(list->selectedIndex(), 0);
  EXPECT_EQ(steps, "012202");
}

TEST_F(Selector, LeftAndRightKeysChangeValueButKeepSelection) {
  for (SDL_Scancode key : {SDL_SCANCODE_RETURN, SDL_SCANCODE_F1, SDL_SCANCODE_RIGHT}) Tap(key);
  EXPECT_EQ(Selected(), "Size");
  EXPECT_EQ(steps, "");
  // The Right before this one only moved the selection from Beside to Size. From here Right gives
  // 1, button A gives 2, the pad's left gives 1 and the held stick gives 0.
  Tap(SDL_SCANCODE_RIGHT);
  PlugGamepad();
  for (auto button : {SDL_CONTROLLER_BUTTON_A, SDL_CONTROLLER_BUTTON_DPAD_LEFT}) Tap(button);
  pad->LeftStick({-0.8f, 0.55f});
  Frames(40);  // held, it steps once
  pad->LeftStick({});
  Frames();
  // The sideways 0.55 must not step the value while the vertical part is larger.
  pad->LeftStick({0.55f, 0.8f});
  Frames();
  EXPECT_EQ(Selected(), "Size");
  EXPECT_EQ(steps, "1210");
  pad->LeftStick({});
  Frames();
  Tap(SDL_CONTROLLER_BUTTON_DPAD_DOWN);
  EXPECT_EQ(Selected(), "Below");
}

TEST_F(Selector, DisabledSelectorChangesOnlyByCode) {
  UI::ForceSelect(list->selectable());
  list->SetInteractable(false);
  Frames();
  Tap(SDL_SCANCODE_RIGHT);
  EXPECT_FALSE(ui.Press("Size/Right"));
  // While disabled, even a direct call of the click handler changes nothing. ChangeIndex still
  // works and reports 2.
  list->UI_OnClickLeft();
  list->ChangeIndex(2);
  EXPECT_EQ(steps, "2");
}

TEST_F(Selector, OffersOnlyAllowedDifficulties) {
  AddFile("GlobalParams.object.json",
          R"({"rpg.GlobalParams": {"_Game": {"_Difficulties": [{"_CanBeChanged": false}, {}, {}]}}})");
  GlobalParams::Init();
  using enum game::GameDifficulty;
  // With None, all three are offered. The entry with _CanBeChanged false acts as Easy: from Easy
  // nothing else is offered, and from the other two Easy is left out.
  for (auto [current, shown, offered] : {std::tuple{None, "Normal", "Easy Normal Hard "},
                                         {Hard, "Hard", "Normal Hard Hard "},
                                         {Normal, "Normal", "Normal Hard Hard "},
                                         {Easy, "Easy", "Easy Easy Easy "}}) {
    list->SetSelectedIndex(1);
    ListControl::InitAsDifficulty(list, current);
    EXPECT_EQ(ui.Read("Size"), shown);
    std::string all;
    // An index past the end picks the last value, so a list of Normal and Hard reads Normal, Hard,
    // Hard.
    for (int i = 0; i < 3; ++i) list->SetSelectedIndex(i), all += ui.Read("Size") + " ";
    EXPECT_EQ(all, offered);
  }
}

class Tips : public kit::WindowTest {
 protected:
  // A frame passes before the read so that the tip can fill in its text. The label is then
  // switched off, because the next one has the same name and Read has to find that one.
  std::string Next() {
    rt::SceneObject& tip = MakeObject(R"({"name": "Tip", "template": "UI/Kit/label", "rpg.ui.Tip": {"_Text": "."}})");
    Frames();
    std::string shown = ui.Read("Tip");
    tip.SetActive(false);
    return shown;
  }
};

TEST_F(Tips, TipsAppearInOrderAndThenRepeat) {
  // Counting ends at the first missing number, here tip_3, so Two is followed by One and tip_4 is
  // not shown.
  AddFile("Texts/few.texts.csv", "text_id, en\ntip_1, One\ntip_2, Two\ntip_4, Four");
  rt::Resources::Load<Localization>("Core/Localization")->_UIs = {rt::Resources::Load<xlsdata::UI>("Texts/few")};
  Localization::Init("en-US", {}, nullptr);
  EXPECT_EQ(Next(), "");  // without a game
  App::data().game = std::make_shared<game::Game>();
  for (const char* tip : {"One", "Two", "One"}) EXPECT_EQ(Next(), tip);
  App::game()->lastTipNumber = -7;  // from a damaged save
  EXPECT_EQ(Next(), "One");
}

TEST_F(Widgets, VideoPlayerReportsEachTimeItIsReady) {
  MakeObject(R"({"name": "Film", "VideoPlayer": {}, "children": [{"name": "Skip", "active": false}],
    "rpg.ui.VideoPlayerEvents": {"_OnPreparedCompleted": [{"target": "./Skip", "method": "SetActive", "argument": true}]}})");
  for (bool ready : {true, false, true}) {
    // Hidden again in each round, so only an event of that round can show it. The film prepares
    // itself in the first round, nothing happens in the second, and the Prepare call at its end
    // brings the event of the third.
    Named("Skip").SetActive(false);
    Frames();
    EXPECT_EQ(Named("Skip").activeSelf(), ready);
    if (!ready) The<rt::VideoPlayer>("Film").Prepare();
  }
}

TEST_F(Widgets, WorldGetsOnlyTouchesThatNoWindowTakes) {
  auto& provider = *rt::World::current().Copy(*rt::Resources::Load<GameTouchProvider>("UI/GameTouchProvider"));
  int begun = 0;
  provider.localTouchProvider()->OnTouchEvent.Add(
      &screen, [&](int, auto phase, rt::Vec2, float) { begun += phase == vald::ui::Touch::Phase::Begin; });
  auto& message = Make<Window>("UI/Message");
  // In the first round no window is open and the touch reaches the world. In the second the
  // message is open and takes it, so begun stays at 1.
  for (int round = 0; round < 2; ++round) {
    kit::TouchScreen().Press(0, {100, 100});
    kit::TouchScreen().Release(0, {100, 100});
    Frames(2);
    EXPECT_EQ(begun, 1);
    message.OpenWindow();
  }
}

TEST(FormatText, PlaceholderWithoutValueStaysInText) {
  // Inserted text is not searched again: {1} puts in "{0}", which then stays as it is.
  EXPECT_EQ(FormatText("{1} hat {0} Äpfel, {1}!", 3, "{0}"), "{0} hat 3 Äpfel, {0}!");
  EXPECT_EQ(FormatText("{1} {} {name} } {0} {0", 7), "{1} {} {name} } 7 {0");
}

using StartedGame = kit::ApplicationTest;

TEST_F(StartedGame, WindowsReadInputOfAssignedPlayer) {
  Launch();
  GameInput::SetInputTo(GameInput::counchPlayerKNMInput());
  // Only GameInput was told about the player, so UI has to follow it without a SetInput call of
  // its own.
  EXPECT_EQ(UI::input(), GameInput::counchPlayerKNMInput());
}

}  // namespace
