#include "kit/window_test.h"
#include "runtime/scene/world.h"
#include "ui/framework/navigation_builder.h"

namespace {

using namespace rpg::ui;
using enum NavigationBuilder::NavigationMode;

class Navigation : public kit::WindowTest {
 protected:
  // A button for each letter.
  rt::SceneObject& Buttons(std::string_view letters, std::string_view more = "") {
    std::string children;
    for (char letter : letters) children += fmt::format(R"(,{{"name": "{}", "Button": {{}}}})", letter);
    return MakeObject(fmt::format(R"({{"name": "Root", {} "children": [{}]}})", more, children.substr(1)));
  }
  // For each of them where up, down, left and right lead.
  std::string LinksOf(std::string_view letters) {
    std::string all;
    for (char letter : letters) {
      all += ' ';
      for (rt::Side side : {rt::Side::Up, rt::Side::Down, rt::Side::Left, rt::Side::Right}) {
        rt::Control* next = Button(letter).FindNeighbour(side);
        all += next ? next->name() : "-";
      }
    }
    return all.substr(1);
  }
  rt::Control& Button(char letter) { return The<rt::Control>(std::string(1, letter)); }
  static std::string Names(const NavigationBuilder& builder) {
    std::string names;
    for (const auto& control : builder.selectables()) names += control->name();
    return names;
  }
};

TEST_F(Navigation, RowsColumnsAndGridsLinkNeighbouringControls) {
  NavigationBuilder builder(&Buttons("abcde"));
  const std::tuple<NavigationBuilder::NavigationMode, int, const char*> cases[] = {
      {Horizontal, 0, "---b --ac --bd --ce --d-"},
      {Vertical, 0, "-b-- ac-- bd-- ce-- d---"},
      {Matrix, 3, "-d-b -eac --bd a-ce b-d-"},
      {Manual, 0, "-d-b -eac --bd a-ce b-d-"},
      {NavigationBuilder::NavigationMode(9), 0, "---- ---- ---- ---- ----"}};
  for (auto [mode, param, links] : cases) {
    builder.BuildNavigation(mode, param);
    EXPECT_EQ(LinksOf("abcde"), links);
  }
  builder.BuildNavigation(false);  // the mode that it was made with
  EXPECT_EQ(LinksOf("a"), "-b--");
}

TEST_F(Navigation, OnlyUsableControlsOfThisWindowAreLinked) {
  NavigationBuilder builder(&MakeObject(R"({"name": "Root", "Button": {}, "children": [
    {"name": "a", "Button": {}, "children": [{"name": "b", "Button": {}}]},
    {"name": "c", "active": false, "Button": {}, "children": [{"name": "d", "Button": {}}]},
    {"name": "e", "Button": {"_Interactable": false}, "children": [{"name": "f", "Button": {}}]},
    {"name": "g", "Button": {"_Links": {"mode": "None"}}},
    {"name": "h", "Button": {}, "rpg.ui.Window": {}, "children": [{"name": "i", "Button": {}}]},
    {"name": "j", "Button": {}}, {"name": "k", "Button": {}}, {"name": "l", "Button": {}}]})"));
  Button('j').SetEnabled(false);
  rt::Destroy(&Named("k"));
  EXPECT_EQ(Names(builder.FindElements(false)), "al");
  EXPECT_EQ(Names(builder.FindElements(true)), "abfl");
  EXPECT_EQ(Names(builder.SetIncludeNotActive(true).FindElements(true)), "abcdfl");

  Button('a').SetInteractable(false);
  rt::World::current().DestroyImmediate(&Named("b"));
  builder.SelectFirst();
  EXPECT_EQ(UI::selectedOrDealyedGameObject(), &Named("c"));
}

TEST_F(Navigation, LinksSkipHiddenControls) {
  NavigationBuilder::BuildNavigation(&Buttons("abcde"), Vertical, false);
  NavigationBuilder::SetRight(&Button('a'), &Button('e'));
  NavigationBuilder::Deactivate(&Button('b'));
  EXPECT_EQ(LinksOf("abc"), "-c-e ac-- ad--");

  Named("e").transform().SetParent(&Named("d").transform());
  NavigationBuilder::Deactivate(&Named("d"));
  EXPECT_EQ(LinksOf("c"), "a---");
  EXPECT_FALSE(Named("b").activeSelf() || Named("d").activeSelf());
}

TEST_F(Navigation, NavigationIsRebuiltWhenHiddenRowReappears) {
  PlugGamepad();
  rt::SceneObject& row = Buttons("abc", R"("rpg.ui.UINavigation": {},)");
  EXPECT_EQ(Selected(), "a");
  row.SetActive(false);
  Button('a').SetInteractable(false);
  row.SetActive(true);
  EXPECT_EQ(Selected(), "b");
  EXPECT_EQ(LinksOf("bc"), "---c --b-");

  MakeObject(R"({"name": "Eager", "Button": {}, "rpg.ui.UINavigationFocus": {}})");
  EXPECT_EQ(Selected(), "Eager");
}

}  // namespace
