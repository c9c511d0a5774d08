#include "runtime/render/camera.h"
#include "runtime/ui/arrangers.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/controls/control.h"
#include "runtime/ui/face.h"
#include "runtime/ui/scroll_view.h"
#include "runtime/ui/text.h"
#include "ui/screen_test.h"

namespace ui_test {
namespace {

class LayoutTest : public ScreenTest {
 protected:
  // "left,bottom widthxheight", in pixels
  std::string Place(std::string_view name) {
    Area area = The<Rect>(name).screenArea();
    return fmt::format("{:.0f},{:.0f} {:.0f}x{:.0f}", area.min.x, area.min.y, area.size().x, area.size().y);
  }
  Strings LinesOf(const std::string& text, float width) {
    auto& label = The<Text>("Text");
    label.SetText(text);
    label.rect()._Width = Units(width);
    label.MarkLayout();
    label.rect().LayOut();
    const auto& glyphs = label.lines().shaped->glyphs;
    auto place = [&](std::size_t i) { return i < glyphs.size() ? glyphs[i].place : text.size(); };
    Strings lines;
    for (auto [first, end, _] : label.lines().all)
      lines.push_back(text.substr(place(first), place(end) - place(first)));
    return lines;
  }
};

constexpr const char* kRow = R"({"name": "Row", "Rect": {"_Width": 500, "_Place": "BottomLeft", "_Margin": [100, 200]},
  "Stack": {"_Gap": 10, "_Pad": 20, "_Align": "BottomLeft"}, "children": [
    {"name": "A", "Rect": {"_Width": 100, "_Height": 60}},
    {"name": "B", "Rect": {"_Width": "Fill", "_Height": 20, "_Max": [80, 0]}},
    {"name": "C", "Rect": {"_Width": "Fill", "_Height": "Fill"}},
    {"name": "Badge", "Rect": {"_Width": 30, "_Height": 30, "_Place": "TopRight", "_Margin": -10}}]})";

TEST_F(LayoutTest, StackSharesSpaceAndSkipsFreelyPlacedChildren) {
  Show(kRow);
  EXPECT_EQ(Place("Row"), "100,200 500x100");
  EXPECT_EQ(Place("A"), "120,220 100x60");
  EXPECT_EQ(Place("B"), "230,220 80x20");
  EXPECT_EQ(Place("C"), "320,220 260x60");
  EXPECT_EQ(Place("Badge"), "580,280 30x30");
  auto corners = The<Rect>("A").corners();
  EXPECT_TRUE(corners[0] == (Vec3{-840, -320}) && corners[1] == (Vec3{-840, -260}) && corners[2] == (Vec3{-740, -260}));
}

TEST_F(LayoutTest, LayoutIsCurrentAfterEveryChangeEvenWhileHidden) {
  for (bool hidden : {false, true}) {
    SceneObject& row = Show(kRow);
    row.SetActive(!hidden);
    EXPECT_EQ(Place("C"), "320,220 260x60");
    The("B").SetActive(false);
    EXPECT_EQ(Place("C"), "230,220 350x60");
    The("C").transform().SetSiblingIndex(0);
    EXPECT_EQ(Place("C"), "120,220 350x60");
    The<Rect>("A").SetSize({200, 40});
    EXPECT_EQ(Place("C"), "120,220 250x40");
    world.Copy(The("A"), &row.transform())->SetName("D");
    EXPECT_EQ(Place("C"), "120,220 40x40");
    world.Destroy(&The("A"));
    EXPECT_EQ(Place("C"), "120,220 250x40");
    The<Stack>("Row").SetEnabled(false);
    The("D").transform().SetLocalPosition({});
    EXPECT_EQ(MiddleOf("D"), MiddleOf("Row"));
    world.DestroyImmediate(&row);
  }
}

TEST_F(LayoutTest, GridPlacesElementsRowByRowFromTop) {
  Show(R"({"name": "Grid", "Rect": {"_Place": "TopRight"}, "Grid": {"_Columns": 2, "_Cell": [90, 60], "_Gap": 30},
    "children": [{"name": "A", "Image": {}}, {"name": "B", "Image": {}}, {"name": "C", "Image": {}}]})");
  EXPECT_EQ(Place("B"), "1830,1020 90x60");
  EXPECT_EQ(Place("C"), "1710,930 90x60");
  Graphics::SetDisplay({.width = 2560, .height = 720});
  EXPECT_EQ(Place("C"), "2420,620 60x40");
  Graphics::SetDisplay({.width = 800, .height = 600});
  EXPECT_EQ(screen.Get<Rect>()->size(), (Vec2{1600, 1200}));
}

TEST_F(LayoutTest, DialogInsideWindowCoversWholeScreen) {
  Show(R"({"template": "UI/Kit/window", "children": [{"name": "Question", "template": "UI/Kit/dialog"}]})");
  EXPECT_EQ(The<Rect>("Panel").size(), (Vec2{640, 116}));
  EXPECT_EQ(Place("Question"), "0,0 1920x1080");
  Graphics::SetDisplay({.width = 2560, .height = 1080});
  EXPECT_EQ(Place("Question"), "0,0 2560x1080");
}

TEST_F(LayoutTest, TextWrapsAccordingToItsLanguage) {
  Show(R"({"name": "Box", "Stack": {}, "children": [{"name": "Text", "template": "UI/Kit/text"}]})");
  EXPECT_EQ(LinesOf("one two three", 130), (Strings{"one two ", "three"}));
  EXPECT_EQ(The<Rect>("Box").size().y, 76);
  EXPECT_EQ(LinesOf("a\n\nb", 500), (Strings{"a\n", "\n", "b"}));
  EXPECT_EQ(LinesOf("旅人的背包。", 145), (Strings{"旅人的背", "包。"})) << "no line begins with a full stop";
  EXPECT_EQ(LinesOf("mmmmm", 80), (Strings{"mmm", "mm"}));
  EXPECT_EQ(LinesOf("ab", 0), (Strings{"a", "b"}));
  EXPECT_EQ(LinesOf("\xff<b>\xe6", 500).size(), 1u);
}

TEST_F(LayoutTest, OverlongLabelShrinksThenIsCut) {
  auto& label = *Show(R"({"name": "Text", "template": "UI/Kit/label", "text": "Thornblade of the deep"})").Get<Text>();
  float whole = label.rect().size().x;
  EXPECT_FALSE(label.isTruncated());
  label.rect().SetSize({whole * 0.85f, 40});
  EXPECT_FALSE(label.isTruncated());
  EXPECT_NEAR(label.lines().size, 28 * 0.85f, 0.6f);
  label.rect().SetSize({whole * 0.5f, 40});
  EXPECT_TRUE(label.isTruncated());
  EXPECT_FLOAT_EQ(label.lines().size, 28 * 0.8f);
  EXPECT_LE(label.lines().all[0].width * label.lines().size, whole * 0.5f + 1);
}

TEST_F(LayoutTest, FallbackFontCoversMissingFamilyOrLetter) {
  Font font;
  font.families = {"No Such Family"};
  auto shaped = Shape(&font, "aЖ旅");
  ASSERT_EQ(shaped->glyphs.size(), 3u);
  for (const auto& glyph : shaped->glyphs) {
    EXPECT_NE(glyph.number, 0u);
    EXPECT_GT(PaintGlyph(*glyph.face, glyph.number, 20, 0, 0).width, 5);
  }
}

TEST_F(LayoutTest, ScrollViewKeepsPositionWhenContentChanges) {
  Show(R"({"name": "List", "template": "UI/Kit/list", "width": 300, "height": 200, "children": [
    {"name": "Tall", "Rect": {"_Width": "Fill", "_Height": 580}}]})");
  auto& list = The<ScrollView>("List");
  EXPECT_EQ(list.position().y, 1);
  list.SetVerticalPosition(0.25f);
  EXPECT_EQ(list.content().corners()[1].y - list.viewport().corners()[1].y, 300);
  Focus::Wheel(MiddleOf("List"), 1);
  EXPECT_EQ(list.offset().y, 204);
  The<Rect>("Tall").SetSize({100, 980});
  EXPECT_EQ(list.offset().y, 204);

  auto drag = [&](Vec2 from, float up) {
    Focus::PointerDown(from);
    Focus::PointerUp(from + Vec2{0, up});
  };
  drag(MiddleOf("List"), 50);
  EXPECT_EQ(list.offset().y, 254);
  drag(list.rect().ToScreen(list.thumb().middle()), -200);
  EXPECT_EQ(list.position().y, 0);
  The<Rect>("Tall").SetSize({100, 20});
  EXPECT_EQ(list.position().y, 1);
  EXPECT_EQ(list.content().corners()[1].y, list.viewport().corners()[1].y);
}

TEST_F(LayoutTest, WorldSpaceElementsLieBelowAllWindows) {
  world.Create("Camera").Add<Camera>().transform().SetPosition({0, 0, -10});
  SceneObject& button = Show(R"({"name": "Button", "template": "UI/Kit/button"})");
  SceneObject& signs = *world.Copy(*Resources::Load<SceneObject>("UI/WorldCanvas"));
  AddFile("sign.object.json", R"({"template": "UI/Kit/button", "Canvas": {"_Order": 1}})");
  SceneObject* sign = world.Copy(*Resources::Load<SceneObject>("sign"), &signs.transform());
  EXPECT_EQ(Focus::HitAt({960, 540}), &button);
  button.SetActive(false);
  EXPECT_EQ(Focus::HitAt({960, 540}), sign);
}

TEST_F(LayoutTest, FreelyPlacedChildShowsWhenParentIsScrolledAway) {
  Show(R"({"ScrollView": {"_Content": "./Page"}, "Rect": {"_Width": 400, "_Height": 400}, "children": [
    {"name": "Page", "Rect": {"_Width": 400, "_Height": 2000}, "children": [{"name": "Marks", "children": [
      {"name": "Mark", "template": "UI/Kit/icon_button", "position": [0, 800, 0]}]}]}]})");
  EXPECT_EQ(Focus::HitAt(MiddleOf("Mark")), &The("Mark"));
}

TEST_F(LayoutTest, WorldMapIconsAreClickableAtAnyScreenSize) {
  AddFile("map.object.json", R"({"template": "UI/Kit/map", "width": 6000, "height": 4000, "children": [
    {"name": "Places", "children": [{"name": "Mill", "template": "UI/Kit/icon_button", "position": [1500, -1200, 0]}]},
    {"name": "Hero", "Image": {}, "Rect": {"_Width": 20, "_Height": 20}}]})");
  SceneObject& map = *world.Copy(*Resources::Load<SceneObject>("map"));
  auto& view = *map.GetInChildren<ScrollView>();
  SceneObject &mill = map.GetInChildren<Control>()->object(), &hero = *map.Find("View/Page/Hero");
  for (auto [width, height] : {std::pair{1024, 768}, {2560, 1080}}) {
    Graphics::SetDisplay({.width = width, .height = height});
    auto seen = view.viewport().corners(), page = view.content().corners();
    Vec3 window = seen[2] - seen[0], range = page[2] - page[0] - window;
    Vec3 way = mill.transform().position() - page[0] - window * 0.5f;
    view.SetPosition({way.x / range.x, way.z / range.z});
    Vec2 middle{float(width) / 2, float(height) / 2};
    EXPECT_EQ(Focus::HitAt(middle), &mill);

    hero.transform().SetPosition(mill.transform().position() + Vec3{0, 0, 30});
    EXPECT_EQ(Focus::HitAt(middle + Vec2{0, 30 * Canvas::pixelsPerUnit()}), &hero);
  }
}

TEST_F(LayoutTest, WorldSpaceElementsAppearWhereCameraSeesThem) {
  auto& camera = world.Create("Camera").Add<Camera>();
  camera.transform().SetPlace({3, 20, -10}, Quat::Euler(60, 10, 0));
  Show(R"({"name": "Mark", "Image": {}, "Rect": {"_Width": 4, "_Height": 2}, "position": [1, 2, 0]})");
  auto& canvas = *screen.Get<Canvas>();
  auto& mark = The<Rect>("Mark");
  auto seen = [&](Vec3 point) { return Vec2{camera.WorldToScreen(point).x, camera.WorldToScreen(point).y}; };

  canvas._Kind = Canvas::Kind::Signs;
  EXPECT_LT((MiddleOf("Mark") - seen({1, 2, 0})).Length(), 0.1f);
  EXPECT_LT((mark.screenArea().size() - Vec2{4, 2}).Length(), 0.01f);

  canvas._Kind = Canvas::Kind::World;
  screen.transform().SetRotation(Quat::Euler(90, 0, 0));
  EXPECT_LT(Distance(mark.corners()[2], {3, 0, 3}), 0.001f);
  EXPECT_EQ(Focus::HitAt(seen({2.9f, 0, 2.9f})), &mark.object());
  EXPECT_EQ(Focus::HitAt(seen({3.1f, 0, 2.9f})), nullptr);
  EXPECT_LT(Distance(canvas.ScreenToWorld(seen({5, 0, 7})), {5, 0, 7}), 0.01f);
  EXPECT_LT((canvas.WorldToScreen({5, 0, 7}) - seen({5, 0, 7})).Length(), 0.1f);
}

}  // namespace
}  // namespace ui_test
