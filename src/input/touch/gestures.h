#pragma once

// Only touch screens use this file: strokes of a finger.

#include "input/touch/touch.h"

namespace vald::ui {

struct Gesture {
  enum class Type {
    None,
    Tap,
    Swipe_Left,
    Swipe_Right,
    Swipe_Up,
    Swipe_Down,
    Swipe_LeftDiagonal,  // the diagonals are never recognised
    Swipe_RightDiagonal,
    ZoomIn,
    ZoomOut,
  };

  Type type = Type::None;
  int x = 0, y = 0;  // the pixel where the finger came down
  float value = 0;   // only for zooms: the change, as a share of the screen's width
};

// Finds taps, swipes and pinches in touches.
class Gestures {
 public:
  // The two lengths are shares of the screen's width as it is now; the time is in seconds.
  Gestures(float swipeLength, float maxTapDist, float maxTapTime);

  void AddTouch(const Touch& touch);
  std::vector<Gesture> gestures() const { return m_gestures; }
  void ClearGestures() { m_gestures.clear(); }
  void Reset();  // also forgets the fingers that are down

  bool onMultitouch() const { return m_numActiveTouches > 1; }
  void CalculateActiveTouches();  // a finger whose swipe was recognised no longer counts

 private:
  struct GestureData {
    enum class Phase { None, Began, Move, Ended, Recognized, Canceled };
    Phase phase = Phase::None;
    rt::Vec2 startPos, currentPos;
    double begunTime = 0;

    bool active() const { return phase == Phase::Began || phase == Phase::Move; }
  };

  void Begin(GestureData& finger, rt::Vec2 pos);
  void Move(GestureData& finger, rt::Vec2 pos);
  void End(GestureData& finger, rt::Vec2 pos);
  void Stop(GestureData& finger, GestureData::Phase phase);
  const GestureData* PinchPartner(const GestureData& finger) const;
  void Add(Gesture::Type type, const GestureData& finger, float value = 0);

  std::array<GestureData, Touch::MAX_ID> m_gestureDatas;
  std::vector<Gesture> m_gestures;
  int m_numActiveTouches = 0;
  float m_swipeLength, m_maxTapDist;  // pixels
  float m_maxTapTime;
};

}  // namespace vald::ui
