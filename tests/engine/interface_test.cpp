#include "engine/ui/scroll_rect_ensure_visible.h"
#include "engine/ui/toggle_events.h"
#include "runtime/ui/focus.h"
#include "runtime/ui/scroll_view.h"
#include "template_test.h"

namespace {

using InterfaceTest = test::TemplateTest;

TEST_F(InterfaceTest, ListScrollsToSelectionUnlessPointerIsOverList) {
  std::string rows;
  for (int i = 0; i < 10; ++i)
    rows += std::string(i ? "," : "") + R"({"Rect": {"_Width": 300, "_Height": 100}, "Image": {}, "children": [
      {"name": "Icon", "Rect": {}}]})";
  auto& view = *Make(R"({"Canvas": {}, "children": [{"Rect": {"_Width": 300, "_Height": 400, "_Place": "Center"},
    "ScrollView": {"_Content": "*/Rows"}, "vald.engine.ScrollRectEnsureVisible": {}, "children": [
      {"name": "Rows", "Stack": {"_Direction": "Column"}, "children": [)" +
                     rows + "]}]}]}")
                    .GetInChildren<rt::ScrollView>();
  auto offsetAfterSelecting = [&](int row, const char* below = "") {
    rt::Focus::Select(view.content().transform().child(row).object().Find(below));
    Step(2);
    return std::round(view.offset().y);
  };
  EXPECT_EQ(offsetAfterSelecting(3), 300);
  EXPECT_EQ(offsetAfterSelecting(9), 600);
  EXPECT_EQ(offsetAfterSelecting(2, "Icon"), 600);
  EXPECT_EQ(offsetAfterSelecting(0), 0);
  view.SetOffset({0, 50});
  EXPECT_EQ(offsetAfterSelecting(0), 50) << "who scrolls away from the selection may stay there";

  rt::Focus::PointerMove(view.rect().screenArea().middle());
  EXPECT_EQ(offsetAfterSelecting(4), 50);
  rt::Focus::PointerMove({1, 1});
  EXPECT_EQ(offsetAfterSelecting(4), 400);
}

TEST_F(InterfaceTest, ToggleReportsItsValueAndWhetherItIsEnabled) {
  auto& toggle = Make<rt::Toggle>(R"({"test.Diary": {},
    "vald.engine.ui.ToggleTransmitionEvents": {"_OnChange": [{"method": "OnToggle", "argument": "."}],
      "_OnEnabled": [{"method": "Note", "argument": "plain"}], "_OnDisabled": [{"method": "Note", "argument": "grey"}]},
    "ToggleEvents": {"_OnEvents": [{"method": "Note", "argument": "on"}],
                     "_OffEvents": [{"method": "Note", "argument": "off"}]}})");
  auto& diary = *toggle.Get<test::Diary>();
  diary.Read();
  toggle.SetOn(true);
  toggle.SetOn(false);
  toggle.SetInteractable(false);
  toggle.SetInteractable(true);
  toggle.Select();
  EXPECT_EQ(diary.Read(), "on off grey plain");
}

}  // namespace
