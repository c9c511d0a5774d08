/*
 * Checks laid-out interface by measuring rects against their parents and the screen, and by
 * following the moves between controls. Faults are gathered as lines of text. LayoutFaults looks
 * at a tree as it stands; WindowFaults builds a bare copy of a template, opens its views one after
 * the other and calls LayoutFaults at three display sizes. The display is shared state, so it is
 * put back at the end.
 */
#include "kit/window_check.h"

#include <set>

#include "data/localization.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/world.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/controls/toggle.h"
#include "runtime/ui/group.h"
#include "runtime/ui/scroll_view.h"
#include "runtime/ui/text.h"

namespace kit {

using namespace rt;
using Faults = std::vector<std::string>;

namespace {

// The intersection equals inner just when inner lies within outer, here widened by 1 to forgive
// rounding: an edge at 100.5 fits a limit of 100, one at 101.5 doesn't.
bool Holds(const Area& outer, const Area& inner) {
  return inner.Intersection(outer.Expanded(1)) == inner;
}

// A margin below 0 is meant to stick out, and what is free goes where code puts it.
bool Overflows(Rect& parent, Rect& child) {
  const Rect::Parts& parts = parent.parts();
  Vec2 size = child.sizeAtLastLayout(), room = parent.sizeAtLastLayout();
  // A list may hold more than it shows, but just along an axis that it scrolls.
  if (const ScrollView* list = parts.scroll)
    return (!list->_Horizontal && size.x > room.x + 1) || (!list->_Vertical && size.y > room.y + 1);
  bool placed = child._Place != Spot::Free || parts.stack || parts.grid;
  if (!placed || child.parts().canvas || child._Width == Length::Screen) return false;
  Vec3 at = child.transform().localPosition();
  // Margins of -10 and 4 give a minimum of -10, so the room grows by 10. With 5 and 8 the minimum
  // is 0 and the room stays as it is.
  Area allowed = Area::Around({}, room).Expanded(-std::min({child._Margin.x, child._Margin.y, 0.0f}));
  return !Holds(allowed, Area::Around({at.x, at.y}, size));
}

// Below a scroll view `scrolled` stays true all the way down, as rows out of sight may well lie
// outside the screen.
void CheckSizes(Rect& rect, bool scrolled, Faults& faults) {
  const Rect::Parts& parts = rect.parts();
  std::string path = rect.object().path();
  Area screen{{}, {float(Graphics::display().width), float(Graphics::display().height)}};
  bool onScreen = rect.canvas() && rect.canvas()->_Kind == Canvas::Kind::Screen && !scrolled;
  // Returns at once, so that one window off the screen isn't reported again for all that is in it.
  if (onScreen && !Holds(screen, rect.screenArea())) return faults.push_back(path + " leaves the screen");
  if (parts.text && parts.text->isTruncated()) faults.push_back(path + " is cut");
  for (Rect* child : parts.children) {
    if (Overflows(rect, *child)) faults.push_back(child->object().path() + " overflows");
    CheckSizes(*child, scrolled || parts.scroll, faults);
  }
}

// Inside a modal group each control must lead to each other one. Those without links have a key of their own.
void CheckMoves(SceneObject& modal, Faults& faults) {
  for (Group* inner : modal.GetAllInChildren<Group>(false))
    if (inner->_Modal && &inner->object() != &modal) return;  // nobody moves here while that is open
  std::vector<Control*> all = modal.GetAllInChildren<Control>(false);
  // Controls that are disabled or have no links are neither starts nor goals.
  std::erase_if(all,
                [](Control* control) { return !control->canBeUsed() || control->_Links.mode == Links::Mode::None; });
  // Holds the moves of the controls erased above as well, since a way may lead through them. A
  // side that a control uses itself leads nowhere.
  std::map<Control*, std::vector<Control*>> next;
  for (Control* control : modal.GetAllInChildren<Control>(false))
    for (Side side : {Side::Up, Side::Down, Side::Left, Side::Right})
      if (!control->UsesMove(side)) next[control].push_back(control->FindNeighbour(side));
  // Links may go one way, so the search is made from each start. It walks by index because
  // `reached` grows meanwhile.
  for (Control* start : all) {
    std::vector<Control*> reached{start};
    for (std::size_t i = 0; i < reached.size(); ++i)
      for (Control* one : next[reached[i]])
        if (one && !std::ranges::count(reached, one)) reached.push_back(one);
    for (Control* control : all)
      if (!std::ranges::count(reached, control))
        return faults.push_back(fmt::format("{} can't be reached from {}", control->object().path(), start->name()));
  }
}

// Makes an object visible for a while.
class Opened {
 public:
  // An object shows only when all above it are active, so the parents are opened too. Just those
  // that were inactive are noted, and the destructor hides no others.
  explicit Opened(SceneObject& object) {
    for (SceneObject* above = &object; above; above = above->parent())
      if (!above->activeSelf()) m_hidden.emplace_back(above);
    for (auto& hidden : m_hidden)
      if (hidden) hidden->SetActive(true);
  }
  ~Opened() {
    for (auto& hidden : m_hidden)
      if (hidden) hidden->SetActive(false);
  }

 private:
  std::vector<Ref<SceneObject>> m_hidden;
};

// A copy on a screen that is still inactive. The game's own components are gone: what they do is for their tests.
SceneObject& BareCopy(const SceneObject& original) {
  World& world = World::current();
  SceneObject& screen = *world.Copy(*Resources::Load<SceneObject>("UI/Kit/screen"));
  screen.SetActive(false);
  SceneObject& copy = *world.Copy(original, &screen.transform());
  for (Component* component : copy.GetAllInChildren<Component>())
    if (!component->type().Is(Widget::StaticType())) world.DestroyImmediate(component);
  // The screen takes over the kind of the template's own canvas, which then fills it like any
  // other child.
  if (auto* own = copy.Get<Canvas>()) {
    screen.Get<Canvas>()->_Kind = own->_Kind;
    own->rect()._Width = own->rect()._Height = Length::Fill;
  }
  // For templates that are stored inactive. Nothing shows yet, as the screen above is still off.
  copy.SetActive(true);
  return screen;
}

}  // namespace

// The root needs a Widget. It may itself be inside a list, which is why its parents are searched
// for a scroll view.
Faults LayoutFaults(SceneObject& root) {
  Faults faults;
  Rect& rect = root.Get<Widget>()->rect();
  rect.LayOut();
  CheckSizes(rect, root.parent() && root.parent()->GetInParents<ScrollView>(), faults);
  for (Group* group : root.GetAllInChildren<Group>(false))
    if (group->_Modal) CheckMoves(group->object(), faults);
  return faults;
}

Faults WindowFaults(const std::string& path) {
  auto* asset = Resources::Load<ObjectAsset>(path);
  if (!asset) return {path + " can't be loaded"};
  std::set<std::string> faults;
  for (const std::string& name : asset->unmatchedNames()) faults.insert(name + " fills nothing");

  SceneObject& screen = BareCopy(asset->root());
  // Before localizing, the texts hold their ids. They are kept to tell an unknown id, which leaves
  // its text empty, from a label that never had one.
  std::vector<std::pair<Text*, std::string>> ids;
  for (Text* text : screen.GetAllInChildren<Text>()) ids.emplace_back(text, text->text());
  rpg::Localization::LocalizeUI(&screen);
  for (const auto& [text, id] : ids)
    if (!id.empty() && text->text().empty()) faults.insert(text->object().path() + " has the unknown text id " + id);
  screen.SetActive(true);

  // The screen comes first, which checks the window as it opens, before any group or tab is
  // forced.
  std::vector<Ref<SceneObject>> views{&screen};
  for (Group* group : screen.GetAllInChildren<Group>())
    if (group->_Modal) views.emplace_back(&group->object());
  std::vector<Toggle*> tabs = screen.GetAllInChildren<Toggle>();
  for (Toggle* tab : tabs)
    if (tab->_Page) views.push_back(tab->_Page);

  Display before = Graphics::display();
  for (const Ref<SceneObject>& view : views) {
    for (Toggle* tab : tabs)
      if (tab->_Page && view == tab->_Page) tab->SetOn(true);
    // Closed again at the end of each round, so that one view doesn't cover the next.
    Opened opened(*view);
    for (auto [width, height] : {std::pair{1024, 768}, {1280, 720}, {2560, 1080}}) {
      Graphics::SetDisplay({.width = width, .height = height});
      for (std::string& fault : LayoutFaults(screen)) faults.insert(std::move(fault));
    }
  }
  Graphics::SetDisplay(before);
  World::current().DestroyImmediate(&screen);
  // The set has made a fault that shows in several views or sizes into one line, and sorted them.
  return {faults.begin(), faults.end()};
}

}  // namespace kit
