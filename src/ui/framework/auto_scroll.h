#pragma once

#include "runtime/scene/component.h"

namespace rt {
class ScrollView;
}

namespace rpg::ui {

// Scrolls a list smoothly until the centre of an element is between two bounds. The element is the selection, or one
// that is passed to ScrollTo (any of its components will do).
class AutoScroll {
 public:
  static constexpr float SPEED = 10;  // the part of the remaining distance that it covers in a second
  using Element = rt::Ref<rt::Component>;

  // Bounds are fractions of the viewport's height, from its top.
  void Init(const rt::Ref<rt::ScrollView>& view, float upBound, float downBound, bool autoScroll);
  void SetUpScrollBound(float bound);
  void SetDownScrollBound(float bound);
  void SetAutoScroll(bool follow) { m_enableAutoscroll = follow; }

  // These two stop following the selection. Position 1 is the top.
  void ScrollTo(const Element& element);
  void SetScrollPos(float pos);
  // These two go on following the selection.
  void ScrollToInt(const Element& element);
  void SetScrollPosInt(float pos);
  // Scrolls at once, and only as far as needed to make the element visible.
  static void ScrollTo(const rt::Ref<rt::ScrollView>& view, const Element& element);

  void Update(float dt);
  bool IsVisible(const Element& element) const;  // whether the element's centre is visible

 private:
  void FollowSelection();

  rt::Ref<rt::ScrollView> m_scrollRect;
  float m_upBound = 1, m_downBound = 0;
  bool m_enableAutoscroll = false;
  Element m_currentAutoscroll;
  bool m_onScroll = false;
  float m_desiredAnchorPos = 0;
};

}  // namespace rpg::ui
