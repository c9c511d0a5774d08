/*
 * Keeps the state, the look and the navigation of controls. Pointer and selection events end in
 * RefreshState, which derives one state from the flags, the groups above and the focus, and starts
 * a short blend towards its look. Moves go through OnMove to FindNeighbour, which follows the
 * links or searches ever wider containers, where FindNearest compares the candidates by their
 * areas on the screen.
 */
#include "runtime/ui/controls/control.h"

#include "runtime/audio/audio_source.h"
#include "runtime/core/clock.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/group.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/scroll_view.h"

namespace rt {

RT_DESCRIBE(rt::Links) {
  RT_EDITOR(mode, up, down, left, right);
}

RT_DESCRIBE(rt::Control) {
  RT_EDITOR(_Interactable, _Links, _Greys, _Sound);
  RT_CALL(SetInteractable, Select);
}

// --- its state

void Control::SetInteractable(bool interactable) {
  _Interactable = interactable;
  RefreshState();
}

bool Control::isAllowed() const {
  // An enabled group that is not interactable blocks everything below it, however deep; a disabled
  // group has no say.
  for (const SceneObject* at = &object(); at; at = at->parent())
    if (const Group* group = at->Get<Group>(); group && group->enabled() && !group->interactable()) return false;
  return _Interactable;
}

bool Control::canBeUsed() const {
  return isRunning() && isAllowed();
}

void Control::RefreshState() {
  if (!isRunning()) return;
  // The first match wins. A pressed control that the pointer has left is no longer Pressed, but
  // Selected or Normal.
  State state = !isAllowed()                     ? State::Disabled
                : m_pressed && m_hovered         ? State::Pressed
                : Focus::selected() == &object() ? State::Selected
                : m_hovered                      ? State::Hovered
                                                 : State::Normal;
  // Must be read before the time and the goal change: the new blend starts from what is visible
  // now, so a change halfway through does not jump.
  m_lookBefore = look();
  m_lookChangedAt = Clock::current().unscaledTime;
  // The light follows the pointer and not just the state, so a selected control still brightens
  // under it.
  m_lookGoal = {.light = state == State::Pressed                 ? -0.1f
                         : m_hovered && state != State::Disabled ? 0.2f
                                                                 : 0,
                .grey = float(state == State::Disabled && _Greys),
                .pressDepth = float(state == State::Pressed)};
  if (std::exchange(m_state, state) != state) OnStateChanged(state);
}

Control::Look Control::look() const {
  constexpr float kLookChangeSeconds = 0.1f;
  // Reaches 1 after a tenth of a second: 0.05 s into a change from light 0 to 0.2, the light is
  // 0.1.
  float t = float(Clock::current().unscaledTime - m_lookChangedAt) / kLookChangeSeconds;
  return {Lerp(m_lookBefore.light, m_lookGoal.light, t), Lerp(m_lookBefore.grey, m_lookGoal.grey, t),
          Lerp(m_lookBefore.pressDepth, m_lookGoal.pressDepth, t)};
}

void Control::OnEnable() {
  RefreshState();
  // Skips the blend that RefreshState has just started, so the control appears in its final look.
  m_lookBefore = m_lookGoal;
}

void Control::OnDisable() {
  // Forgets the pointer, so that the control does not come back hovered or pressed.
  m_hovered = m_pressed = false;
}

void Control::OnPointerEnter(const PointerEvent&) {
  m_hovered = true;
  RefreshState();
}

void Control::OnPointerExit(const PointerEvent&) {
  m_hovered = false;
  RefreshState();
}

void Control::OnPointerDown(const PointerEvent&) {
  m_pressed = m_hovered;  // a press without a pointer has no release
  RefreshState();
}

void Control::OnPointerUp(const PointerEvent&) {
  m_pressed = false;
  RefreshState();
}

void Control::PlaySound() const {
  if (AudioSource* source = _Sound ? object().GetInParents<AudioSource>() : nullptr) source->PlayOneShot(_Sound.get());
}

// --- moves

void Control::Select() {
  Focus::Select(&object());
}

void Control::OnMove(Side side) {
  if (Control* next = FindNeighbour(side)) next->Select();
}

Control* Control::FindNeighbour(Side side) {
  if (_Links.mode == Links::Mode::Explicit) return _Links[side].get();
  if (_Links.mode == Links::Mode::None) return nullptr;
  if (_Links[side] && _Links[side]->canBeUsed()) return _Links[side].get();
  // Searches inside the own scroll view first: its rows that are scrolled out of sight lie behind the controls around
  // it.
  for (SceneObject* at = object().parent(); at; at = at->parent()) {
    const Group* group = at->Get<Group>();
    // A modal group or the root ends the search, even without a result. Of the other parents, only
    // scroll views are searched on the way up.
    bool last = (group && group->_Modal) || !at->parent();
    if (!last && !at->Get<ScrollView>()) continue;
    if (Control* found = FindNearest(side, *at); found || last) return found;
  }
  return nullptr;
}

Control* Control::FindNearest(Side side, SceneObject& among) {
  // Turns an area so that the move goes to the right.
  auto turned = [side](Area a) -> Area {
    // Up and down swap the axes, then left and down mirror x. For a move to the left, an area from
    // x 10 to 20 becomes one from -20 to -10.
    if (side == Side::Up || side == Side::Down) a = {{a.min.y, a.min.x}, {a.max.y, a.max.x}};
    return side == Side::Up || side == Side::Right ? a : Area{{-a.max.x, a.min.y}, {-a.min.x, a.max.y}};
  };
  Area own = rect().screenArea();
  // The scroll view that the selection leaves. The search starts from its nearest visible point, since the control may
  // be scrolled out of sight.
  ScrollView* left = object().GetInParents<ScrollView>();
  // A search inside this very scroll view does not leave it, so the control's real area counts.
  if (left && &left->object() == &among) left = nullptr;
  if (left) {
    auto [min, max] = left->rect().screenArea();
    // A row 40 high whose middle lies below the view is moved to have its middle on the lower
    // edge, and the intersection keeps the upper 20.
    own = Area::Around({std::clamp(own.middle().x, min.x, max.x), std::clamp(own.middle().y, min.y, max.y)}, own.size())
              .Intersection({min, max});
  }
  Area from = turned(own);
  Control* best = nullptr;
  float minDistance = INFINITY;
  for (Control* other : among.GetAllInChildren<Control>(false)) {
    if (other == this || !other->canBeUsed() || other->_Links.mode == Links::Mode::None ||
        other->object().isDestroyed())
      continue;
    // The search has moved on from this view, so its contents no longer count.
    if (left && other->transform().IsChildOf(left->transform())) continue;
    Area area = other->rect().screenArea();
    // In a scroll view that this control is not part of, only the visible part of a target counts.
    // One out of sight gets an empty area and is skipped.
    if (auto* list = other->object().GetInParents<ScrollView>(); list && !transform().IsChildOf(list->transform()))
      area = area.Intersection(list->rect().screenArea());
    Area to = turned(area);
    // The target's middle must lie past the far edge of the start. It may overlap the start, but
    // not enclose it.
    if (area.empty() || to.middle().x <= from.max.x || to.min.x <= from.min.x) continue;
    float ahead = std::max(to.min.x - from.max.x, 0.0f);
    float aside = std::max({to.min.y - from.max.y, from.min.y - to.max.y, 0.0f});
    // Lying aside costs three times as much as lying ahead: 30 ahead in line costs 30, while 10
    // ahead and 10 aside costs at least 40. The small last term decides between otherwise equal
    // targets.
    float cost = ahead + aside * 3 + std::abs(to.middle().y - from.middle().y) * 0.05f;
    if (cost < minDistance) minDistance = cost, best = other;
  }
  return best;
}

}  // namespace rt
