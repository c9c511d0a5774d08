#include "ui/worldmap/map_auto_scroll.h"

#include "foundation/math.h"
#include "runtime/ui/scroll_view.h"

namespace rpg::ui {

using rt::Vec2;

void MapAutoScroll::Init(rt::ScrollView& view) {
  m_scrollRect = &view;
  yScrollShift = 1;
}

void MapAutoScroll::SetState(State state) {
  if (state == m_state) return;
  if (state == State::Default || state == State::Following) m_scrollPoints.clear();
  while (state == State::ScrollToPoint && !m_scrollPoints.empty() && !m_scrollPoints.front().element)
    m_scrollPoints.pop_front();
  m_state = m_scrollPoints.empty() && state != State::Following ? State::Default : state;
  m_stateTime = 0;
  if (m_state != State::ScrollToPoint) return;
  ScrollPoint& first = m_scrollPoints.front();
  first.fromPoint = m_scrollRect->position();
  first.point = CalculateScrollPos(*first.element);
}

void MapAutoScroll::Update(float dt) {
  using vald::math::Math::SinDamping;
  auto moveBetween = [&](Vec2 from, Vec2 to, float share) {
    m_scrollRect->SetPosition(from + (to - from) * std::clamp(share, 0.0f, 1.0f));
  };
  m_stateTime += dt;
  if (m_state == State::Default) return;
  if (m_state == State::Following) {
    if (!m_followTo) return SetState(State::Default);
    return moveBetween(m_scrollRect->position(), CalculateScrollPos(*m_followTo), m_followDamping * dt);
  }

  const ScrollPoint& first = m_scrollPoints.front();
  if (m_state == State::WaitPoint) {
    if (m_stateTime < first.waitTime) return;
    m_scrollPoints.pop_front();
    SetState(State::ScrollToPoint);
  } else if (m_stateTime < first.scrollTime) {
    moveBetween(first.fromPoint, first.point, SinDamping(SinDamping(m_stateTime / first.scrollTime)));
  } else {
    m_scrollRect->SetPosition(first.point);
    SetState(State::WaitPoint);
  }
}

void MapAutoScroll::AddScrollPoint(rt::SceneObject* element, float scrollTime, float waitForNext) {
  if (!element) return;
  m_scrollPoints.push_back({element, scrollTime, waitForNext, {}, {}});
  SetState(State::ScrollToPoint);
}

void MapAutoScroll::ScrollImmediately() {
  if (m_scrollPoints.empty()) return;
  if (const auto& last = m_scrollPoints.back().element) m_scrollRect->SetPosition(CalculateScrollPos(*last));
  SetState(State::Default);
}

void MapAutoScroll::Follow(rt::SceneObject* element, float damping) {
  if (!element) return;
  m_followTo = element;
  m_followDamping = damping;
  SetState(State::Following);
}

void MapAutoScroll::StopFollowing() {
  if (onFollowing()) SetState(State::Default);
}

static rt::Area WorldAreaOf(rt::Rect& rect) {
  rt::Area area{{INFINITY, INFINITY}, {-INFINITY, -INFINITY}};
  for (rt::Vec3 corner : rect.corners())
    area = {{std::min(area.min.x, corner.x), std::min(area.min.y, corner.z)},
            {std::max(area.max.x, corner.x), std::max(area.max.y, corner.z)}};
  return area;
}

Vec2 MapAutoScroll::CalculateScrollPos(const rt::SceneObject& element) const {
  const rt::Area view = WorldAreaOf(m_scrollRect->viewport()), content = WorldAreaOf(m_scrollRect->content());
  const Vec2 offset = To2(element.transform().position()) - content.min - view.size() * 0.5f;
  const Vec2 range = content.size() - view.size();
  auto share = [](float part, float whole, float shift) {
    return whole > 0 ? std::clamp(shift + part / whole, 0.0f, 1.0f) : 0;
  };
  return {share(offset.x, range.x, 0), share(offset.y, range.y, yScrollShift)};
}

}  // namespace rpg::ui
