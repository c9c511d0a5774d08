#pragma once

#include "runtime/scene/component.h"

namespace rt {
class ScrollView;
}

namespace rpg::ui {

// Eases a list until the middle of an element lies between two lines: the selection, or one that is asked for. An
// element is given by any of its components.
class AutoScroll {
 public:
  static constexpr float SPEED = 10;  // of the way that is left, a second
  using Element = rt::Ref<rt::Component>;

  // The lines are shares of the viewport's height, from its top.
  void Init(const rt::Ref<rt::ScrollView>& view, float upBound, float downBound, bool autoScroll);
  void SetUpScrollBound(float bound);
  void SetDownScrollBound(float bound);
  void SetAutoScroll(bool follow) { m_enableAutoscroll = follow; }

  // These two stop following the selection; 1 is the top.
  void ScrollTo(const Element& element);
  void SetScrollPos(float pos);
  // These two don't.
  void ScrollToInt(const Element& element);
  void SetScrollPosInt(float pos);
  static void ScrollTo(const rt::Ref<rt::ScrollView>& view, const Element& element);  // at once, just into the viewport

  void Update(float dt);
  bool IsVisible(const Element& element) const;  // its middle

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
