#include "runtime/ui/canvas.h"
#include "runtime/ui/controls/dropdown.h"
#include "runtime/ui/controls/joystick.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/controls/text_field.h"
#include "runtime/ui/controls/toggle.h"
#include "runtime/ui/group.h"
#include "runtime/ui/image.h"
#include "ui/screen_test.h"

namespace ui_test {

// Tells what it hears.
class Ear : public Component, public IPressHandler, public IClickHandler, public IDragHandler, public IDropHandler {
  RT_CLASS(Ear, Component)
 public:
  std::function<void(std::string)> tell;
  void OnPointerDown(const PointerEvent&) override { tell("down " + name()); }
  void OnPointerUp(const PointerEvent&) override { tell("up " + name()); }
  void OnPointerClick(const PointerEvent&) override { tell("click " + name()); }
  void OnBeginDrag(const PointerEvent&) override { tell("begin " + name()); }
  void OnEndDrag(const PointerEvent&) override { tell("end " + name()); }
  void OnDrop(const PointerEvent& event) override { tell("drop " + event.dragged->name() + " on " + name()); }
};
RT_DESCRIBE(ui_test::Ear) {}

namespace {

constexpr const char* kForm = R"({"name": "Form", "template": "UI/Kit/dialog", "children": [
  {"name": "Tabs", "template": "UI/Kit/tabs", "children": [
    {"name": "One", "template": "UI/Kit/tab", "on": true}, {"name": "Two", "template": "UI/Kit/tab", "page": "*/Page"}]},
  {"name": "Page", "template": "UI/Kit/label", "text": "second page"},
  {"name": "Volume", "template": "UI/Kit/slider"},
  {"name": "Name", "template": "UI/Kit/field", "most": 12},
  {"name": "Region", "template": "UI/Kit/dropdown"},
  {"name": "Answers", "template": "UI/Kit/row", "children": [
    {"name": "Yes", "template": "UI/Kit/button", "text": "yes"}, {"name": "No", "template": "UI/Kit/button"}]}]})";

class ControlsTest : public ScreenTest {
 protected:
  ControlsTest() {
    for (const char* name : {"Yes", "No"}) The<Button>(name).onClick.Add(&screen, [=, this] { heard.push_back(name); });
  }
  template <class... Args>
  void Listen(Signal<Args...>& signal, std::string name) {
    signal.Add(&screen, [=, this](Args... value) { heard.push_back(fmt::format("{} {}", name, value...)); });
  }
  std::string Walk(std::initializer_list<Side> sides) {
    std::string way;
    for (Side side : sides) ui.Move(side), way += Selected() + " ";
    return way;
  }
  Ref<SceneObject> form = &Show(kForm);
};
using enum Side;

TEST_F(ControlsTest, ButtonClicksOnlyWhenReleasedOverSameButton) {
  using State = Control::State;
  auto& yes = The<Button>("Yes");
  ASSERT_TRUE(ui.Hover("Yes"));
  EXPECT_EQ(yes.state(), State::Hovered);
  Focus::PointerDown(MiddleOf("Yes"));
  EXPECT_EQ(yes.state(), State::Pressed);
  Focus::PointerUp(MiddleOf("No"));
  EXPECT_EQ(yes.state(), State::Selected);
  EXPECT_EQ(Heard(), Strings());
  ASSERT_TRUE(ui.Press("Form/Yes"));
  ui.Submit();
  Focus::Click(yes.object());
  EXPECT_EQ(Heard(), (Strings{"Yes", "Yes", "Yes"}));

  The<Group>("Veil").SetInteractable(false);
  EXPECT_EQ(yes.state(), State::Disabled);
  ui.Submit();
  Focus::Click(yes.object());
  EXPECT_EQ(Heard(), Strings());
  EXPECT_EQ(screen.Get<Canvas>()->ElementsAt(MiddleOf("Yes")).at(0), &yes.object());
  yes.Click();
  EXPECT_EQ(Heard(), Strings{"Yes"});
}

TEST_F(ControlsTest, ControlAppearingUnderMouseIsHovered) {
  ASSERT_TRUE(ui.Hover("Yes"));
  The("No").transform().SetSiblingIndex(0);
  Step();
  EXPECT_EQ(The<Button>("Yes").state(), Control::State::Normal);
  EXPECT_EQ(The<Button>("No").state(), Control::State::Hovered);
}

TEST_F(ControlsTest, IdleMouseHighlightsNothingWhileKeysAreUsed) {
  The<Control>("One").Select();
  ASSERT_TRUE(ui.Hover("No"));
  ui.Move(Right);
  Step();
  EXPECT_EQ(The<Button>("No").state(), Control::State::Normal);
  ASSERT_TRUE(ui.Hover("No"));
  EXPECT_EQ(The<Button>("No").state(), Control::State::Hovered);

  // A window that keys open below it.
  SceneObject& window = The<Button>("No").object();
  window.SetActive(false);
  Step();
  Focus::ShowRing();
  window.SetActive(true);
  Step();
  EXPECT_EQ(The<Button>("No").state(), Control::State::Normal);
  ASSERT_TRUE(ui.Hover("No"));
  Focus::ShowRing();
  Step();
  EXPECT_EQ(The<Button>("No").state(), Control::State::Hovered) << "a key that acts on it";
}

TEST_F(ControlsTest, KeyboardNavigationStaysInModalWindow) {
  Show(R"({"name": "Outside", "template": "UI/Kit/button", "Rect": {"_Place": "Bottom"}})");
  The<Control>("One").Select();
  The<Control>("Name").SetInteractable(false);
  EXPECT_EQ(Walk({Right, Right, Down, Down, Down, Right, Down, Left}), "Two Two Volume Region Yes No No Yes ");
  The<Control>("Yes")._Links = {.mode = Links::Mode::Explicit, .left = &The<Control>("Name")};
  EXPECT_EQ(Walk({Right, Left}), "Yes Name ");
}

TEST_F(ControlsTest, ExplicitFocusLinkReplacesAutomaticOneIfUsable) {
  The<Control>("One").Select();
  The<Control>("One")._Links.up = &The<Control>("No");
  The<Control>("No")._Links.left = &The<Control>("Volume");
  The<Control>("Volume").SetInteractable(false);
  EXPECT_EQ(Walk({Up, Left}), "No Yes ");
}

TEST_F(ScreenTest, ProgressBarCannotBeMovedByPointer) {
  Show(R"({"name": "Row", "template": "UI/Kit/list_row", "children": [{"name": "Health", "template": "UI/Kit/bar"}]})");
  auto& bar = The<Slider>("Health");
  bar.SetRange(0, 200);
  bar.SetValue(50);
  Focus::PointerDown(MiddleOf("Health"));
  EXPECT_EQ(Selected(), "Row");
  EXPECT_FLOAT_EQ(The<Image>("Filling")._Amount, 0.25f);
}

TEST_F(ScreenTest, DisabledControlMayKeepItsColours) {
  Show(R"({"Group": {"_Interactable": false}, "children": [
    {"name": "Pause", "Button": {"_Greys": false}}, {"name": "Exit", "Button": {}}]})");
  EXPECT_EQ(The<Control>("Pause").look().grey, 0);
  EXPECT_EQ(The<Control>("Exit").look().grey, 1);
}

TEST_F(ScreenTest, JoystickFollowsFirstFingerAndReturnsToZero) {
  auto& stick = *Show(R"({"name": "Stick", "template": "UI/Kit/joystick"})").Get<Joystick>();
  stick.onChange.Add(&screen, [this](Vec2 way) {
    heard.push_back(fmt::format("{} {}", std::lround(way.x * 100), std::lround(way.y * 100)));
  });
  Vec2 middle = MiddleOf("Stick");
  Focus::PointerDown(middle + Vec2{5, 0}, 3);
  Focus::PointerMove(middle + Vec2{42, 0}, 3);
  Focus::PointerDown(middle - Vec2{80, 0}, 4);
  Focus::PointerUp(middle - Vec2{80, 0}, 4);
  EXPECT_TRUE(stick.isDragged());
  Focus::PointerUp(middle + Vec2{-300, 400}, 3);
  EXPECT_EQ(Heard(), (Strings{"50 0", "-60 80", "0 0"}));
  stick.ManualUpdate(1);
  EXPECT_EQ(MiddleOf("Knob"), middle);

  Focus::PointerDown(middle + Vec2{0, 84});
  stick.object().SetActive(false);
  EXPECT_EQ(Heard(), (Strings{"0 100", "0 0"}));
  EXPECT_FALSE(stick.isDragged());
}

TEST_F(ControlsTest, FocusMovesThroughAllRowsBeforeLeavingList) {
  SceneObject& window = Show(R"({"name": "Shop", "template": "UI/Kit/dialog", "children": [
    {"name": "List", "template": "UI/Kit/list", "height": 70, "children": [
      {"name": "A", "template": "UI/Kit/list_row"}, {"name": "B", "template": "UI/Kit/list_row"},
      {"name": "C", "template": "UI/Kit/list_row"}, {"name": "D", "template": "UI/Kit/list_row"}]},
    {"name": "Leave", "template": "UI/Kit/button"}]})");
  The<Control>("A").Select();
  EXPECT_EQ(Walk({Down, Down, Down, Down, Up}), "B C D Leave A ");
  EXPECT_EQ(Focus::HitAt(MiddleOf("D")), window.Find("Veil")) << "what is clipped can't be hit";
  ASSERT_TRUE(ui.Press("D"));
  EXPECT_EQ(Selected(), "D");
}

TEST_F(ControlsTest, ToggleGroupReportsDeselectionBeforeSelection) {
  auto &one = The<Toggle>("One"), &two = The<Toggle>("Two");
  Listen(one.onChange, "one");
  Listen(two.onChange, "two");
  EXPECT_FALSE(ui.Find("Page"));
  ASSERT_TRUE(ui.Press("Two"));
  EXPECT_EQ(Heard(), (Strings{"one false", "two true"}));
  EXPECT_EQ(ui.Read("Page"), "second page");
  form->SetActive(false);
  two.SetOn(true);
  EXPECT_EQ(Heard(), Strings());
  two.SetOn(false);
  EXPECT_EQ(Heard(), Strings{"two true"});
  one.SetOn(true);
  EXPECT_EQ(Heard(), (Strings{"two false", "one true"}));
}

TEST_F(ControlsTest, SliderReportsEachChangedValueOnce) {
  auto& slider = The<Slider>("Volume");
  Listen(slider.onChange, "to");
  slider.SetWhole(true);
  slider.SetRange(1, 9);
  slider.SetValue(1.2f);
  ASSERT_TRUE(ui.Press("Volume"));
  ui.Move(Right);
  Focus::PointerDown(MiddleOf("Handle"));
  Focus::PointerUp({1900, 0});
  ui.Move(Right);
  slider.SetRange(1, 4);
  EXPECT_EQ(Heard(), (Strings{"to 1", "to 5", "to 6", "to 9", "to 4"}));
  EXPECT_EQ(The<Rect>("Handle").screenArea().max.x, slider.rect().screenArea().max.x);
}

TEST_F(ControlsTest, DropdownWorksByPointerAndKeys) {
  auto& region = The<Dropdown>("Region");
  Listen(region.onChange, "to");
  region.SetOptions({"North", "East", "South", "West", "Up", "Down", "In", "Out"});
  for (float room = 0; room < 400; room += 40) {  // under the form
    The<Rect>("Panel").SetPlace(Spot::Bottom, {0, room});
    ASSERT_TRUE(ui.Press("Region"));
    const Area list = The<Rect>("Options").screenArea(), box = region.rect().screenArea();
    EXPECT_GE(list.min.y, 0);
    EXPECT_TRUE(list.max.y <= box.min.y + 1 || list.max.y >= box.max.y - 1) << "half of a word looks out above it";
    Focus::Cancel();
  }
  ASSERT_TRUE(ui.Press("Region"));
  ASSERT_TRUE(ui.Press("Region/Out"));
  EXPECT_EQ(ui.Read("Region"), "Out");
  ui.Submit();
  EXPECT_EQ(Walk({Down, Up}), "Out In ");
  ui.Submit();
  EXPECT_EQ(Selected(), "Region");
  ui.Submit();
  EXPECT_TRUE(Focus::Cancel());
  EXPECT_FALSE(Focus::Cancel());
  ui.Submit();
  Focus::PointerDown({5, 5});
  Focus::PointerUp({5, 5});
  EXPECT_FALSE(region.open());
  region.SetValue(6);
  region.SetValue(99);
  EXPECT_EQ(Heard(), (Strings{"to 7", "to 6", "to 7"}));
}

TEST_F(ControlsTest, TextFieldEditsCharactersNotBytes) {
  auto& field = The<TextField>("Name");
  Listen(field.onEndEdit, "done");
  field.Select();
  Focus::Type("not yet");
  ui.Submit();
  Focus::Type("aЖ\n旅b");
  for (EditKey key : {EditKey::Left, EditKey::Backspace, EditKey::Home, EditKey::Right, EditKey::Delete})
    Focus::Edit(key);
  EXPECT_EQ(field.text(), "ab");
  Focus::Type("Странник旅人旅人");
  EXPECT_EQ(ui.Read("Form/Name"), "aСтранник旅人b");
  ui.Move(Down);
  EXPECT_FALSE(Focus::isTyping());

  ASSERT_TRUE(ui.Type("Form/Name", "Ada\xff"));
  field.BeginEdit();
  Focus::Type("m");
  EXPECT_TRUE(Focus::Cancel());
  EXPECT_EQ(Heard(), (Strings{"done aСтранник旅人b", "done Ada\uFFFD", "done Ada\uFFFD"}));
}

TEST_F(ControlsTest, HandlerMayDestroyItsOwnWindow) {
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"Yes", [&] { EXPECT_TRUE(ui.Press("Yes")); }},
      {"Two", [&] { EXPECT_TRUE(ui.Press("Two")); }},
      {"Volume", [&] { EXPECT_TRUE(ui.Press("Volume")); }},
      {"Name", [&] { EXPECT_TRUE(ui.Type("Form/Name", "x")); }},
      {"Region", [&] { EXPECT_TRUE(ui.Press("Region") && ui.Press("Region/b")); }}};
  for (const auto& [name, work] : cases) {
    auto end = [&](auto...) { world.DestroyImmediate(form.get()); };
    The<Button>("Yes").onClick.Add(&screen, end);
    The<Toggle>("One").onChange.Add(&screen, end);
    The<Slider>("Volume").onChange.Add(&screen, end);
    The<TextField>("Name").onChange.Add(&screen, end);
    The<Dropdown>("Region").onChange.Add(&screen, end);
    The<Dropdown>("Region").SetOptions({"a", "b"});
    work();
    EXPECT_FALSE(form) << name;
    Step();
    EXPECT_EQ(Walk({Down}), " ") << name;
    ui.Submit();
    form = &Show(kForm);
  }
}

TEST_F(ControlsTest, TestDriverExplainsWhyButtonCannotBePressed) {
  auto why = [&](const char* path) { return std::string(ui.Press(path).message()); };
  The<Button>("No").SetInteractable(false);
  EXPECT_TRUE(why("Answers/Form").starts_with("Answers/Form is missing"));
  EXPECT_TRUE(why("Answers/Label").starts_with("Answers/Label is ambiguous"));
  EXPECT_EQ(why("No"), "No is disabled");
  Show(R"({"name": "Other", "Group": {"_Modal": true}})");
  EXPECT_EQ(why("Yes"), "Yes is covered by Screen/Other");
  EXPECT_NE(ui.Dump().find("Answers/No rt.Button disabled\n"), std::string::npos);
  EXPECT_EQ(Heard(), Strings());
}

class DragTest : public ScreenTest {
 protected:
  DragTest() {
    Show(R"({"name": "Slots", "template": "UI/Kit/grid", "children": [
      {"name": "Item", "Image": {}, "ui_test.Ear": {}},
      {"name": "Slot", "Rect": {}, "ui_test.Ear": {}, "children": [{"name": "Back", "Image": {}, "Rect": {"_Width": 96, "_Height": 96}}]}]})");
    for (Ear* ear : screen.GetAllInChildren<Ear>()) ear->tell = [this](std::string what) { heard.push_back(what); };
  }
};

TEST_F(DragTest, ReleaseFiresDropThenDragEndThenPointerUp) {
  ASSERT_TRUE(ui.Drag("Item", "Slot"));
  EXPECT_EQ(Heard(), (Strings{"down Item", "begin Item", "drop Item on Slot", "end Item", "up Item"}));
  Focus::PointerDown(MiddleOf("Slot"), 3);
  Focus::PointerUp(MiddleOf("Slot") + Vec2{4, 4}, 3);
  EXPECT_EQ(Heard(), (Strings{"down Slot", "up Slot", "click Slot"})) << "a trembling finger still taps";
}

TEST_F(DragTest, InterruptedDragDropsNothing) {
  for (bool destroyed : {false, true}) {
    Focus::PointerDown(MiddleOf("Item"));
    Focus::PointerMove(MiddleOf("Slot"));
    Heard();
    destroyed ? world.DestroyImmediate(&The("Item")) : Focus::PointerLost();
    Step();
    Focus::PointerUp(MiddleOf("Slot"));
    EXPECT_EQ(Heard(), destroyed ? Strings() : (Strings{"end Item", "up Item"}));
  }
}

}  // namespace
}  // namespace ui_test
