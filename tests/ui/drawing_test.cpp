#include "data/localization.h"
#include "kit/allocations.h"
#include "kit/window_check.h"
#include "runtime/core/clock.h"
#include "runtime/render/colors.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/drawing/interface_drawer.h"
#include "runtime/ui/drawing/painter.h"
#include "runtime/ui/group.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "ui/screen_test.h"

namespace ui_test {
namespace {

class DrawingTest : public ScreenTest {
 protected:
  void SetUp() override { ASSERT_TRUE(Graphics::Open({.width = 400, .height = 270, .samples = 0, .offscreen = true})); }

  // "rrggbb" at so many units from the middle of the screen
  static std::string At(float x, float y) {
    auto [r, g, b, a] = ToBytes(Graphics::Screenshot(400)->Pixel(200 + int(x / 4), 135 + int(y / 4)));
    return fmt::format("{:02x}{:02x}{:02x}", r, g, b);
  }
  Image& Square(const std::string& more) {
    return *Show(R"({"name": "Square", "Rect": {"_Width": 200, "_Height": 200}, )" + more + "}").Get<Image>();
  }
};

TEST_F(DrawingTest, LaterElementsAndHigherOrdersAreOnTop) {
  Square(R"("Image": {"_Color": "#ff0000"}, "Canvas": {"_Order": 1}, "position": [-150, 0, 0])");
  Square(R"("Image": {"_Color": "#00ff00"})");
  Square(R"("Image": {"_Color": "#0000ff"}, "Group": {"_Alpha": 0.6}, "position": [150, 0, 0])");
  EXPECT_EQ(At(-75, 0), "ff0000");
  EXPECT_EQ(At(0, 0), "00ff00");
  EXPECT_EQ(At(75, 0), "006699");
  screen.Get<Canvas>()->SetEnabled(false);
  EXPECT_EQ(At(-75, 0), "000000");
}

TEST_F(DrawingTest, ImagesCanBePartlyFilledMaskedAndClipped) {
  Image& image = Square(R"("Image": {"_Fill": "Round", "_Amount": 0.625})");
  EXPECT_EQ(At(50, 50) + At(50, -50) + At(-20, -80) + At(-80, -20), "ffffffffffffffffff000000");
  image._Fill = Image::Fill::Up;
  EXPECT_EQ(At(0, 16) + At(0, 36), "ffffff000000");
  world.DestroyImmediate(&image.object());

  Square(R"("Image": {"_Material": {"shader": "Thornquill/Masked Image", "color": "#ff0000",
    "textures": {"_MaskTex": {"width": 8, "height": 8, "clamp": true, "marks": [{"at": [0, 0.5]}]}}}})");
  EXPECT_EQ(At(-50, 0) + At(50, 0), "ff0000000000");
  Show(R"({"name": "List", "template": "UI/Kit/list", "width": 200, "height": 200, "position": [400, 0, 0],
    "children": [{"name": "Tall", "Image": {}, "Rect": {"_Width": 100, "_Height": 900}}]})");
  EXPECT_EQ(At(400, -90) + At(400, -110), "ffffff000000");
}

TEST_F(DrawingTest, FocusRingAppearsWithKeysNotWithPointer) {
  Show(R"({"name": "Button", "template": "UI/Kit/button"})");
  ASSERT_TRUE(ui.Press("Button"));
  EXPECT_EQ(At(-128, 0), "000000");
  ui.Move(Side::Up);
  EXPECT_EQ(At(-128, 0), "ffd456");
}

TEST_F(DrawingTest, FocusRingGlidesOnlyFromVisibleElement) {
  SceneObject& left = Show(R"({"name": "Left", "template": "UI/Kit/button", "position": [-200, 0, 0]})");
  SceneObject& right = Show(R"({"name": "Right", "template": "UI/Kit/button", "position": [200, 0, 0]})");
  for (bool stays : {true, false}) {
    Focus::Select(&left);
    ui.Move(Side::Up);
    Step(10);
    EXPECT_EQ(At(-328, 0), "ffd456");
    left.SetActive(stays);
    Focus::Select(&right);
    EXPECT_EQ(At(72, 0) == "ffd456", !stays);
  }
}

TEST_F(DrawingTest, InterfaceIsRedrawnAfterCacheIsCleared) {
  Show(R"({"name": "Button", "template": "UI/Kit/button", "position": [-200, 0, 0]})");
  Square(R"("Image": {"_Material": {"shader": "Thornquill/Masked Image", "color": "#ff0000",
    "textures": {"_MaskTex": {"width": 8, "height": 8, "marks": [{}]}}}}, "position": [200, 0, 0])");
  const std::string before = At(-200, 0) + At(200, 0);
  EXPECT_TRUE(before.ends_with("ff0000") && !before.starts_with("000000")) << before;
  FreeInterfaceCache();
  EXPECT_EQ(At(-200, 0) + At(200, 0), before);
}

TEST_F(DrawingTest, WindowOfAllControlsNeedsFewDrawCalls) {
  rpg::Localization::Init("en", {}, nullptr);
  rpg::Localization::LocalizeUI(&Show(R"({"template": "UI/sheet"})"));
  Step(10);
  EXPECT_GT(Graphics::counts().overlayCalls, 0);
  EXPECT_LT(Graphics::counts().overlayCalls, 10);
#ifdef __SANITIZE_ADDRESS__
  Painter painter;
  painter.Paint();
  kit::allocations() = 0;
  painter.Paint();
  EXPECT_EQ(kit::allocations(), 0);
#endif
}

TEST_F(ScreenTest, FullGlyphAtlasIsRebuilt) {
  auto& label = *Show(R"({"name": "Big", "Text": {"_Style": {"size": 400}}})").Get<Text>();
  Painter painter;
  for (char letter = '!'; letter <= '~'; ++letter) {
    label.SetText({letter});
    painter.Paint();
    ASSERT_EQ(painter.vertices().size(), 6u) << letter;
  }
}

TEST_F(ScreenTest, AnimationCanFadeGroupWhilePaused) {
  Show(R"({"name": "Notice", "Group": {}, "ClipPlayer": {"_RealTime": true, "_Clip":
    {"length": 1, "tracks": {"": {"alpha": [[0, 0], [0.4, 1], [1, 0]]}}}}})");
  Clock::current().timeScale = 0;
  Step(10);
  EXPECT_NEAR(The<Group>("Notice").shownAlpha(), 0.5f, 0.06f);
}

TEST_F(ScreenTest, LocalisationKeepsTextSetByCode) {
  rpg::Localization::Init("de-DE", {}, nullptr);
  SceneObject& row = Show(R"({"name": "Row", "template": "UI/Kit/stat", "text": "yes"})");
  The<Text>("Value").SetText("no");  // a hero may be called so
  rpg::Localization::LocalizeUI(&row);
  world.Copy(row, &screen.transform())->SetName("Copy");
  rpg::Localization::LocalizeUI(&screen);
  EXPECT_EQ(ui.Read("Row"), "Ja no");
  EXPECT_EQ(ui.Read("Copy"), "Ja no");
}

TEST_F(ScreenTest, WindowCheckFindsLayoutTextAndFocusFaults) {
  rpg::Localization::Init("en", {}, nullptr);
  const std::pair<const char*, const char*> cases[] = {
      {R"({"name": "A", "Rect": {"_Width": 1200, "_Height": 10}})", "A overflows"},
      {R"({"name": "A", "Rect": {"_Width": 9, "_Height": 9, "_Place": "Left", "_Margin": -500}})",
       "A leaves the screen"},
      {R"({"name": "A", "template": "UI/Kit/label", "width": 50, "text": "@Much too long"})", "A is cut"},
      {R"({"name": "A", "template": "UI/Kit/label", "text": "no_such"})", "A has the unknown text id no_such"},
      {R"({"name": "_A", "Image": {}})", "_A fills nothing"},
      {R"({"name": "A", "template": "UI/Kit/button", "Button": {"_Links": {"mode": "Explicit"}}},
          {"name": "B", "template": "UI/Kit/button"})",
       "B can't be reached from A"}};
  for (int i = 0; auto [children, fault] : cases) {
    std::string path = fmt::format("Test/faulty{}", ++i);
    AddFile(path + ".object.json", fmt::format(R"({{"template": "UI/Kit/dialog", "children": [{}]}})", children));
    Strings faults = kit::WindowFaults(path);
    ASSERT_EQ(faults.size(), 1u) << fault << testing::PrintToString(faults);
    EXPECT_TRUE(faults[0].ends_with(fault)) << faults[0];
  }
}

}  // namespace
}  // namespace ui_test
