#pragma once

#include <deque>

#include "runtime/scene/scene_object.h"

namespace rt {
class ScrollView;
}

namespace rpg::ui {

// Scrolls the world map automatically: to a queue of elements, with a pause at each, or after a moving one.
class MapAutoScroll {
 public:
  enum class State { Default, ScrollToPoint, WaitPoint, Following };

  float yScrollShift = 1;  // added to every vertical position

  void Init(rt::ScrollView& view);
  void Update(float dt);

  void AddScrollPoint(rt::SceneObject* element, float scrollTime, float waitForNext);
  void ScrollImmediately();  // to the last element of the queue
  void ClearScrollPoints() { SetState(State::Default); }

  void Follow(rt::SceneObject* element, float damping);
  void StopFollowing();
  bool onFollowing() const { return m_state == State::Following; }

  // The scroll position that centres the element, as far as the map's edges allow. The map lies in the x-z plane.
  rt::Vec2 CalculateScrollPos(const rt::SceneObject& element) const;
  static rt::Vec2 To2(rt::Vec3 v) { return {v.x, v.z}; }

 private:
  struct ScrollPoint {
    rt::Ref<rt::SceneObject> element;
    float scrollTime, waitTime;
    rt::Vec2 fromPoint, point;
  };
  void SetState(State state);

  rt::Ref<rt::ScrollView> m_scrollRect;
  std::deque<ScrollPoint> m_scrollPoints;
  State m_state = State::Default;
  float m_stateTime = 0;
  rt::Ref<rt::SceneObject> m_followTo;
  float m_followDamping = 0;
};

}  // namespace rpg::ui
