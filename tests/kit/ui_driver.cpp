/*
 * Turns a path of names into one visible object, the object into a pixel, and the pixel into
 * pointer input. Lookups keep nothing between calls: they lay the canvases out and walk the
 * visible rects anew, so a result holds just for the moment. Aim stands between lookup and input,
 * and refuses a target that the pointer would miss. Without a frame function the input goes to
 * Focus at once; with one it goes to the mouse and keyboard here, and frames are run so that the
 * game reads it.
 */
#include "kit/ui_driver.h"

#include "runtime/scene/world.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/controls/toggle.h"
#include "runtime/ui/group.h"
#include "runtime/ui/scroll_view.h"
#include "runtime/ui/text.h"

namespace kit {

using namespace rt;
using testing::AssertionFailure;
using testing::AssertionResult;
using testing::AssertionSuccess;

namespace {

// A disabled canvas or a group with no alpha hides all that is below it, as the return comes
// before the children are walked. A parent is listed before its children.
void AddVisible(Rect& rect, std::vector<Rect*>& all) {
  const Rect::Parts& parts = rect.parts();
  if ((parts.canvas && !parts.canvas->enabled()) || (parts.group && parts.group->_Alpha <= 0)) return;
  all.push_back(&rect);
  for (Rect* child : parts.children) AddVisible(*child, all);
}

// Also what is scrolled out of sight.
std::vector<Rect*> Visible() {
  std::vector<Rect*> all;
  for (Canvas* canvas : World::current().All<Canvas>()) {
    // A canvas whose rect belongs to another canvas is no starting point: the walk gets to it from
    // above, and a second entry would make its paths ambiguous.
    if (canvas->rect().canvas() != canvas) continue;
    canvas->rect().LayOut();
    AddVisible(canvas->rect(), all);
  }
  return all;
}

// Goes up from the object and uses the path up from its end. "YesNo/Yes" fits YesNo/Buttons/Yes:
// Yes matches and leaves "YesNo", Buttons is skipped, YesNo matches with no slash left. The
// object's own name can't be skipped.
bool Fits(const SceneObject& object, std::string_view path) {
  for (const SceneObject* at = &object; at; at = at->parent()) {
    std::size_t slash = path.rfind('/');
    // Without a slash rfind gives npos, and npos + 1 wraps to 0, so the whole rest is compared.
    if (at->name() != path.substr(slash + 1)) {
      if (at == &object) return false;
    } else if (slash == path.npos) {
      return true;
    } else {
      path = path.substr(0, slash);
    }
  }
  return false;
}

// Meant for none or several: a single match would be called ambiguous too.
std::string WhyNot(std::string_view path, const std::vector<SceneObject*>& found) {
  std::string why = fmt::format("{} is {}", path, found.empty() ? "missing" : "ambiguous:");
  for (const SceneObject* object : found) why += " " + object->path();
  return why;
}

}  // namespace

// --- looking

std::vector<SceneObject*> UiDriver::Matches(std::string_view path) {
  std::vector<SceneObject*> found;
  for (Rect* rect : Visible())
    if (Fits(rect->object(), path)) found.push_back(&rect->object());
  return found;
}

SceneObject* UiDriver::Find(std::string_view path) {
  std::vector<SceneObject*> found = Matches(path);
  return found.size() == 1 ? found.front() : nullptr;
}

std::string UiDriver::Read(std::string_view path) {
  std::vector<SceneObject*> found = Matches(path);
  if (found.size() != 1) return "<" + WhyNot(path, found) + ">";
  std::vector<Rect*> below;
  // Begins with the object's own rect, so that a path to a label reads the label itself.
  AddVisible(*found.front()->Get<Rect>(), below);
  std::string all;
  for (const Rect* rect : below)
    if (const Text* text = rect->parts().text; text && !text->text().empty())
      all += (all.empty() ? "" : " ") + text->text();
  return all;
}

std::string UiDriver::Dump() {
  std::string lines;
  for (const Rect* rect : Visible()) {
    const auto& parts = rect->parts();
    std::string says = parts.text && !parts.text->text().empty() ? " \"" + parts.text->text() + "\"" : "";
    if (parts.control) says += " " + parts.control->type().name + (parts.control->canBeUsed() ? "" : " disabled");
    if (auto* toggle = rect->Get<Toggle>(); toggle && toggle->on()) says += " on";
    if (Focus::selected() == &rect->object()) says += " selected";
    if (!says.empty()) lines += rect->object().path() + says + "\n";
  }
  return lines;
}

// Aiming has a side effect: lists scroll to the controls that are tried. A control whose full path
// also fits another visible object is left out as ambiguous.
std::vector<std::string> UiDriver::Offers() {
  std::vector<std::string> paths;
  for (const Rect* rect : Visible())
    if (Vec2 pixel; rect->parts().control && Aim(rect->object().path(), pixel, true))
      paths.push_back(rect->object().path());
  return paths;
}

AssertionResult UiDriver::Aim(std::string_view path, Vec2& pixel, bool mustBeUsable) {
  std::vector<SceneObject*> found = Matches(path);
  if (found.size() != 1) return AssertionFailure() << WhyNot(path, found) << "\nThis shows:\n" << Dump();
  SceneObject& object = *found.front();
  Rect& rect = *object.Get<Rect>();
  // The control may be above the named object, so a button can be aimed at by its label.
  Control* control = object.GetInParents<Control>();
  if (mustBeUsable && control && !control->canBeUsed()) return AssertionFailure() << path << " is disabled";
  // Lists are scrolled before the pixel is taken, since scrolling moves the rect. With nested
  // lists the innermost comes first.
  for (SceneObject* above = object.parent(); above; above = above->parent())
    if (auto* list = above->Get<ScrollView>()) list->Reveal(rect);
  pixel = rect.ToScreen({});
  SceneObject* hit = Focus::HitAt(pixel);
  if (!hit) return AssertionFailure() << path << " is out of the pointer's reach";
  // A hit on a part of the object, or on another part of the same control, still reaches it.
  if (hit->transform().IsChildOf(object.transform()) || (control && hit->GetInParents<Control>() == control))
    return AssertionSuccess();
  return AssertionFailure() << path << " is covered by " << hit->path();
}

// --- doing

void UiDriver::Point(Vec2 pixel) {
  if (!m_frame) return Focus::PointerMove(pixel);
  m_mouse.Move(pixel);
  m_frame();
}

// The pointer moves first, in a frame of its own. With a frame function a Press so takes four
// frames: move and down, move and up.
void UiDriver::Button(Vec2 pixel, bool down) {
  Point(pixel);
  if (!m_frame) return down ? Focus::PointerDown(pixel) : Focus::PointerUp(pixel);
  down ? m_mouse.Press() : m_mouse.Release();
  m_frame();
}

// Needs a frame function, as calling an empty one throws; Move, Submit and Type test for it first.
void UiDriver::Tap(SDL_Scancode key) {
  m_keyboard.Tap(key);
  m_frame();
  m_frame();
}

AssertionResult UiDriver::Hover(std::string_view path) {
  Vec2 pixel;
  AssertionResult aimed = Aim(path, pixel, false);
  if (aimed) Point(pixel);
  return aimed;
}

AssertionResult UiDriver::Press(std::string_view path) {
  Vec2 pixel;
  AssertionResult aimed = Aim(path, pixel, true);
  if (!aimed) return aimed;
  Button(pixel, true);
  Button(pixel, false);
  return aimed;
}

AssertionResult UiDriver::Drag(std::string_view from, std::string_view to) {
  Vec2 start, goal;
  AssertionResult aimed = Aim(from, start, true);
  if (!aimed) return aimed;
  Button(start, true);
  aimed = Aim(to, goal, false);
  // A drag whose goal can't be aimed at ends where it began, so that the button doesn't stay down
  // for the next call. The failure is still returned.
  if (!aimed) goal = start;
  Point((start + goal) * 0.5f);
  Button(goal, false);
  return aimed;
}

AssertionResult UiDriver::Type(std::string_view path, std::string_view text) {
  if (AssertionResult pressed = Press(path); !pressed) return pressed;
  if (!Focus::isTyping()) return AssertionFailure() << path << " is no text field";
  // Selecting and deleting go to Focus directly, in both modes; the new text then meets an empty
  // field.
  Focus::Edit(EditKey::SelectAll);
  Focus::Edit(EditKey::Delete);
  if (!m_frame) Focus::Type(text);
  else m_keyboard.Type(text), m_frame();
  m_frame ? Tap(SDL_SCANCODE_TAB) : Focus::Tab(false);
  return AssertionSuccess();
}

void UiDriver::Move(Side side) {
  // Indexed by the value of Side, so the order here must stay that of the enum.
  constexpr SDL_Scancode kKeys[] = {SDL_SCANCODE_UP, SDL_SCANCODE_DOWN, SDL_SCANCODE_LEFT, SDL_SCANCODE_RIGHT};
  m_frame ? Tap(kKeys[int(side)]) : Focus::Move(side);
}

void UiDriver::Submit() {
  m_frame ? Tap(SDL_SCANCODE_RETURN) : Focus::Submit();
}

}  // namespace kit
