#include "engine/components/visibility.h"
#include "kit/window_test.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/scroll_view.h"
#include "ui/framework/ui_culling.h"

namespace {

using namespace rpg::ui;

// A window with a list, 500 high, of rows "0", "1", ..., each 100 high.
class Scrolling : public kit::WindowTest {
 protected:
  void Open(int rows, std::string_view member) {
    std::string children = R"({"name": "Rows", "gap": 0, "Stack": {"_Pad": 0}})";
    for (int i = 0; i < rows; ++i)
      children += fmt::format(R"(,{{"name": "{}", "template": "UI/Kit/list_row", "Rect": {{"_Height": 100}}}})", i);
    window =
        &Make<Window>(fmt::format(R"({{"name": "W", "template": "UI/Kit/dialog", "rpg.ui.Window": {{"{}": "*/List"}},
      "children": [{{"name": "List", "template": "UI/Kit/list", "height": 500, "children": [{}]}},
                   {{"name": "Below", "template": "UI/Kit/button"}}]}})",
                                  member, children));
    window->OpenWindow();
    list = &The<rt::ScrollView>("List");
  }
  rt::Button* Row(int number) { return &The<rt::Button>(std::to_string(number)); }
  float offset() { return list->offset().y; }

  Window* window = nullptr;
  rt::ScrollView* list = nullptr;
};

TEST_F(Scrolling, ListScrollsSmoothlyToKeepSelectionVisible) {
  Open(20, "_AutoScroll");
  auto settled = [&](rt::Component* control) {
    UI::ForceSelect(control);
    Frames(50);
    return offset();
  };
  EXPECT_EQ(settled(Row(3)), 0);
  UI::ForceSelect(Row(9));
  Frames();
  EXPECT_NEAR(offset(), 550 * 0.2f, 0.1f);
  EXPECT_NEAR(settled(Row(9)), 950 - 400, 1.5f);
  EXPECT_NEAR(settled(Row(4)), 450 - 100, 1.5f);
  EXPECT_NEAR(settled(&The<rt::Button>("Below")), 350, 1.5f);
  EXPECT_NEAR(settled(Row(19)), 1500, 1.5f);

  list->SetOffset({0, 700});  // the player may look elsewhere
  EXPECT_EQ(settled(Row(19)), 700);
  window->CloseWindow();
  window->OpenWindow();
  EXPECT_EQ(offset(), 0);
}

TEST_F(Scrolling, ClickedRowAtEdgeDoesNotScrollAway) {
  Open(20, "_AutoScroll");
  int clicks = 0;
  Row(4)->onClick.Add(&screen, [&] { ++clicks; });
  kit::Mouse mouse;
  mouse.Move(Row(4)->rect().ToScreen({0, -30}));
  mouse.Press();
  Frames(15);
  mouse.Release();
  Frames();
  EXPECT_EQ(clicks, 1);
}

TEST_F(Scrolling, ScrollingByCodeOverridesScrollingToSelection) {
  Open(20, "_VerticalScroll");
  AutoScroll scroll;
  scroll.Init(list, -0.5f, 1.7f, true);
  UI::ForceSelect(Row(19));
  scroll.ScrollTo(Row(9));
  scroll.Update(0.1f);
  EXPECT_NEAR(offset(), 950 - 500, 0.1f);
  scroll.SetScrollPos(0.5f);
  scroll.Update(0.1f);
  EXPECT_NEAR(offset(), 750, 0.1f);

  AutoScroll::ScrollTo(list, Row(2));
  EXPECT_NEAR(offset(), 250, 0.1f);
  list->SetOffset({0, 260});
  std::string visible;
  for (int i = 0; i < 10; ++i) visible += scroll.IsVisible(&Row(i)->transform()) ? std::to_string(i) : "";
  EXPECT_EQ(visible, "34567");
  EXPECT_FALSE(scroll.IsVisible(nullptr));
}

TEST_F(Scrolling, PageKeysScrollOpenWindowWithinItsLimits) {
  Open(20, "_VerticalScroll");
  keyboard.Press(SDL_SCANCODE_PAGEDOWN);
  Frames(10);
  EXPECT_NEAR(list->position().y, 1 - 0.25f * 2 * 0.2f, 0.001f);
  Frames(100);
  EXPECT_EQ(list->position().y, 0);

  window->CloseWindow();
  list->SetVerticalPosition(1);
  window->ManualUpdate(1);
  EXPECT_EQ(offset(), 0);
}

TEST_F(Scrolling, CulledObjectReportsEachVisibilityChange) {
  Open(20, "_VerticalScroll");
  rt::SceneObject& row = Row(5)->object();
  rt::SceneObject& watcher = MakeObject(R"({"name": "Watcher", "active": false, "vald.engine.VisibleActions": {},
    "rpg.ui.UICulling": {"m_OnVisibleChanged": [{"target": "./Dear", "method": "SetActive", "argument": true}]},
    "children": [{"name": "Dear"}, {"name": "Inner", "vald.engine.VisibleActions": {}}]})");
  auto& culling = *watcher.Get<UICulling>();
  culling.rect = row.Get<rt::Rect>();
  culling.viewport = &list->viewport();
  std::string heard;
  auto note = [&](const char* who) {
    return [&, who](bool visible) { heard += fmt::format("{}{:d} ", who, visible); };
  };
  The<vald::engine::VisibleActions>("Watcher").onVisibleChanged.Add(&screen, note("own"));
  The<vald::engine::VisibleActions>("Inner").onVisibleChanged.Add(&screen, note("inner"));
  culling.onVisibleChanged.Add(&screen, note("changed"));
  culling.onBecameVisible.Add(&screen, [&] { heard += "in"; });
  culling.onBecameInvisible.Add(&screen, [&] { heard += "out"; });
  auto at = [&](float offset, UICulling::MessageMode mode) {
    culling.messageMode = mode;
    list->SetOffset({0, offset});
    watcher.SetActive(true);
    Frames(2);
    EXPECT_EQ(Named("Dear").activeSelf(), culling.isVisible());
    return std::exchange(heard, {});
  };
  using enum UICulling::MessageMode;
  EXPECT_EQ(at(0, Send), "own0 changed0 out");  // it only touches the edge
  EXPECT_EQ(at(1, Broadcast), "own1 inner1 changed1 in");
  EXPECT_EQ(at(599, Broadcast), "");
  EXPECT_EQ(at(601, None), "changed0 out");
}

}  // namespace
