#pragma once

#include "runtime/core/signal.h"
#include "runtime/ui/pointer.h"
#include "runtime/ui/rect.h"
#include "runtime/ui/skin.h"

namespace rt {

// Shows a part of its child `_Content`, whose position it sets. Its own rectangle is the viewport. Wheel and drag
// scroll it; it doesn't follow the selection by itself, for that the window calls Reveal.
class ScrollView : public Widget, public IDragHandler, public IWheelHandler {
  RT_CLASS(ScrollView, Widget)
 public:
  static constexpr float kBarWidth = 12;  // units

  Ref<Rect> _Content;
  bool _Horizontal = false, _Vertical = true;  // the axes along which the content may be larger, and scrolls
  float _Sensitivity = 200;                    // for scrolling with a stick: hundredths of a viewport a second
  Ref<Skin> _Track, _Thumb;  // of the scroll bar at the right edge, which shows while there is something to scroll
  Signal<> onScrolled;

  Rect& viewport() const { return rect(); }
  Rect& content() const { return *_Content; }

  // 0 to 1; y 1 is the top, also when there is nothing to scroll.
  Vec2 position();
  void SetPosition(Vec2 position);
  void SetVerticalPosition(float y) { SetPosition({position().x, y}); }
  // How many units of the content stick out to the left and above.
  Vec2 offset();
  void SetOffset(Vec2 offset);  // at once; limited to the content
  void Reveal(Rect& element);   // scrolls no further than it must to show the element

  std::optional<Area> track() const;  // the scroll bar's place in the view's own space, as of the last layout
  Area thumb() const;

  void OnLaidOut() override;
  void OnBeginDrag(const PointerEvent& event) override;
  void OnDrag(const PointerEvent& event) override;
  void OnWheel(const PointerEvent& event) override;

 private:
  Vec2 range() const;
  Vec2 m_offset;
  bool m_draggedByBar = false;
};

}  // namespace rt
