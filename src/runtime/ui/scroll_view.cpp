/*
 * Scrolls a content rectangle behind a view and works out the bar for it. The state is m_offset,
 * in units from the content's top left corner; dragging, the wheel, SetPosition and Reveal all end
 * in SetOffset. OnLaidOut clamps the offset and moves the content, both after each layout of the
 * view and after each new offset.
 */
#include "runtime/ui/scroll_view.h"

#include "runtime/scene/scene_object.h"

namespace rt {

RT_DESCRIBE(rt::ScrollView) {
  RT_EDITOR(_Content, _Horizontal, _Vertical, _Sensitivity, _Track, _Thumb);
}

Vec2 ScrollView::range() const {
  if (!_Content) return {};
  Vec3 scale = _Content->transform().localScale();
  Vec2 whole = _Content->sizeAtLastLayout(), seen = rect().sizeAtLastLayout();
  // How far the scaled content exceeds the view: 500 at a scale of 2 in a view of 600 leaves 400.
  return {std::max(whole.x * scale.x - seen.x, 0.0f), std::max(whole.y * scale.y - seen.y, 0.0f)};
}

// Runs within the layout, so it reads the sizes as of the last layout instead of asking for a new
// one.
void ScrollView::OnLaidOut() {
  if (!_Content) return;
  Vec2 maxOffset = range();
  m_offset = {std::clamp(m_offset.x, 0.0f, maxOffset.x), std::clamp(m_offset.y, 0.0f, maxOffset.y)};
  Transform& place = _Content->transform();
  Vec2 whole = _Content->sizeAtLastLayout(), seen = rect().sizeAtLastLayout();
  // At offset 0 the upper left corners meet. Content 1000 high in a view of 600 lies at y = -200,
  // and at 200 when scrolled to the end at 400.
  Vec3 at{(whole.x * place.localScale().x - seen.x) / 2 - m_offset.x,
          (seen.y - whole.y * place.localScale().y) / 2 + m_offset.y, place.localPosition().z};
  if (at != place.localPosition()) place.SetLocalPosition(at);
}

Vec2 ScrollView::offset() {
  rect().LayOut();
  return m_offset;
}

void ScrollView::SetOffset(Vec2 to) {
  if (!std::isfinite(to.x + to.y)) return;
  Vec2 before = offset();
  m_offset = to;
  OnLaidOut();
  // Compares after clamping, so pushing against an end reports nothing.
  if (m_offset != before) onScrolled();
}

Vec2 ScrollView::position() {
  Vec2 at = offset(), maxOffset = range();
  // y is 1 at the top, also when there is nothing to scroll.
  return {maxOffset.x > 0 ? at.x / maxOffset.x : 0, maxOffset.y > 0 ? 1 - at.y / maxOffset.y : 1};
}

void ScrollView::SetPosition(Vec2 to) {
  rect().LayOut();
  SetOffset({to.x * range().x, (1 - to.y) * range().y});
}

void ScrollView::Reveal(Rect& element) {
  constexpr float kSelectionMargin = 10;  // room for the selection's ring
  auto corners = element.corners();
  Vec3 min = transform().ToLocal(corners[0]), max = transform().ToLocal(corners[2]);
  Area seen = rect().area().Expanded(-kSelectionMargin);
  // The left or upper edge goes first, so an element larger than the view shows its beginning.
  auto scrollBy = [](float below, float above) { return below < 0 ? below : std::max(above, 0.0f); };
  SetOffset(m_offset +
            Vec2{scrollBy(min.x - seen.min.x, max.x - seen.max.x), scrollBy(seen.max.y - max.y, seen.min.y - min.y)});
}

std::optional<Area> ScrollView::track() const {
  // thumb() divides by this range and needs a track, so check track() before calling it.
  if (!_Thumb || range().y < 1) return {};
  Vec2 half = rect().sizeAtLastLayout() * 0.5f;
  return Area{{half.x - kBarWidth, -half.y}, half};
}

Area ScrollView::thumb() const {
  constexpr float kMinThumbLength = 48;  // units
  Area whole = *track();
  // The thumb is to the track as the view is to the content: 600 * 600 / 1000 = 360 for a range of
  // 400.
  float height = whole.size().y,
        length = std::clamp(height * height / (height + range().y), std::min(kMinThumbLength, height / 2), height);
  float top = whole.max.y - (height - length) * m_offset.y / range().y;
  return {{whole.min.x, top - length}, {whole.max.x, top}};
}

void ScrollView::OnBeginDrag(const PointerEvent& event) {
  std::optional<Vec2> at = rect().FromScreen(event.pressPosition);
  // Judged by where the press began, as the pointer has moved since.
  m_draggedByBar = at && track() && track()->Expanded(kBarWidth / 2).Contains(*at);
}

void ScrollView::OnDrag(const PointerEvent& event) {
  std::optional<Vec2> from = rect().FromScreen(event.position - event.step), to = rect().FromScreen(event.position);
  if (!from || !to) return;
  Vec2 step = *to - *from;
  // The thumb's free way stands for the whole range: with 240 for 400, dragging 24 down scrolls by
  // 40.
  if (m_draggedByBar && track()) step = {0, -step.y * range().y / (track()->size().y - thumb().size().y)};
  SetOffset(m_offset + Vec2{_Horizontal ? -step.x : 0, _Vertical ? step.y : 0});
}

void ScrollView::OnWheel(const PointerEvent& event) {
  constexpr float kUnitsPerNotch = 96;
  float distance = -event.step.y * kUnitsPerNotch;
  SetOffset(offset() + (_Vertical ? Vec2{0, distance} : Vec2{distance, 0}));
}

}  // namespace rt
