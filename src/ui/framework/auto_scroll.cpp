#include "ui/framework/auto_scroll.h"

#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/control.h"
#include "runtime/ui/scroll_view.h"
#include "ui/framework/ui.h"

namespace rpg::ui {

namespace {

struct Span {
  float bottom, top;
  float height() const { return std::abs(top - bottom); }
};

// In world coordinates. corners() also lays out the tree, so the transforms in it are up to date afterwards.
Span SpanOf(rt::Rect& rect) {
  auto corners = rect.corners();
  return {corners[0].y, corners[1].y};
}

}  // namespace

void AutoScroll::Init(const rt::Ref<rt::ScrollView>& view, float upBound, float downBound, bool autoScroll) {
  m_scrollRect = view;
  m_enableAutoscroll = autoScroll;
  SetUpScrollBound(upBound);
  SetDownScrollBound(downBound);
}

void AutoScroll::SetUpScrollBound(float bound) {
  m_upBound = std::clamp(bound, 0.0f, 1.0f);
}

void AutoScroll::SetDownScrollBound(float bound) {
  m_downBound = std::clamp(bound, 0.0f, 1.0f);
}

void AutoScroll::ScrollTo(const Element& element) {
  m_enableAutoscroll = false;
  ScrollToInt(element);
}

void AutoScroll::SetScrollPos(float pos) {
  m_enableAutoscroll = false;
  SetScrollPosInt(pos);
}

void AutoScroll::ScrollToInt(const Element& element) {
  if (!element || !m_scrollRect) return;
  const Span view = SpanOf(m_scrollRect->viewport()), content = SpanOf(m_scrollRect->content());
  const float range = content.height() - view.height();
  if (range <= 0) return;

  const float at = element->transform().position().y;
  const float upper = view.top - view.height() * m_upBound, lower = view.bottom + view.height() * (1 - m_downBound);
  if (at <= upper && at >= lower) return;
  const float shift = (at > upper ? upper : lower) - at;
  SetScrollPosInt(1 - (content.top - view.top + shift) / range);
}

void AutoScroll::SetScrollPosInt(float pos) {
  m_desiredAnchorPos = std::clamp(pos, 0.0f, 1.0f);
  m_onScroll = true;
}

void AutoScroll::ScrollTo(const rt::Ref<rt::ScrollView>& view, const Element& element) {
  AutoScroll once;
  once.Init(view, 0, 1, false);
  once.ScrollToInt(element);
  once.Update(1e9f);
}

void AutoScroll::Update(float dt) {
  if (!m_scrollRect) return;
  if (m_enableAutoscroll) FollowSelection();
  if (!m_onScroll) return;
  const float at = m_scrollRect->position().y, distance = m_desiredAnchorPos - at;
  if (std::abs(distance) < 0.001f) m_onScroll = false;
  else m_scrollRect->SetVerticalPosition(at + std::min(SPEED * dt, 1.0f) * distance);
}

void AutoScroll::FollowSelection() {
  rt::Control* selected = UI::selected();
  if (!selected || m_currentAutoscroll == selected) return;
  if (m_scrollRect != selected->object().GetInParents<rt::ScrollView>()) return;
  m_currentAutoscroll = selected;
  // Doesn't scroll after a pointer's press: the pressed control must stay under the pointer, or the release would miss
  // it.
  if (rt::Focus::isRingVisible()) ScrollToInt(selected);
}

bool AutoScroll::IsVisible(const Element& element) const {
  if (!element || !m_scrollRect) return false;
  const Span view = SpanOf(m_scrollRect->viewport());
  const float at = element->transform().position().y;
  return at >= view.bottom && at <= view.top;
}

}  // namespace rpg::ui
