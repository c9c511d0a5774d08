#include "input/touch/gestures.h"

#include "foundation/game_time.h"
#include "runtime/render/graphics.h"

namespace vald::ui {

using enum Gesture::Type;

static float ScreenWidth() {
  return float(rt::Graphics::display().width);
}

static Gesture::Type SwipeAlong(rt::Vec2 stroke) {
  if (std::abs(stroke.x) >= std::abs(stroke.y)) return stroke.x < 0 ? Swipe_Left : Swipe_Right;
  return stroke.y < 0 ? Swipe_Down : Swipe_Up;
}

Gestures::Gestures(float swipeLength, float maxTapDist, float maxTapTime)
    : m_swipeLength(ScreenWidth() * swipeLength), m_maxTapDist(ScreenWidth() * maxTapDist), m_maxTapTime(maxTapTime) {
  m_gestures.reserve(16);
}

void Gestures::AddTouch(const Touch& touch) {
  if (!touch.valid()) return;
  GestureData& finger = m_gestureDatas[std::size_t(touch.id)];
  switch (touch.phase) {
    case Touch::Phase::Begin: return Begin(finger, touch.pos);
    case Touch::Phase::Move: return Move(finger, touch.pos);
    case Touch::Phase::End: return End(finger, touch.pos);
    default: return Stop(finger, GestureData::Phase::Canceled);
  }
}

void Gestures::Reset() {
  m_gestures.clear();
  m_gestureDatas = {};
  m_numActiveTouches = 0;
}

void Gestures::CalculateActiveTouches() {
  m_numActiveTouches = int(std::ranges::count_if(m_gestureDatas, &GestureData::active));
}

void Gestures::Begin(GestureData& finger, rt::Vec2 pos) {
  if (finger.active()) Stop(finger, GestureData::Phase::Canceled);
  finger = {GestureData::Phase::Began, pos, pos, GameTime::realTime()};
  ++m_numActiveTouches;
}

void Gestures::Move(GestureData& finger, rt::Vec2 pos) {
  if (!finger.active()) return;
  finger.phase = GestureData::Phase::Move;
  if (const GestureData* other = PinchPartner(finger)) {
    float delta = (pos - other->currentPos).Length() - (finger.currentPos - other->currentPos).Length();
    Add(delta >= 0 ? ZoomIn : ZoomOut, finger, std::abs(delta) / ScreenWidth());
  } else if (rt::Vec2 stroke = pos - finger.startPos; stroke.Length() >= m_swipeLength) {
    finger.phase = GestureData::Phase::Recognized;
    Add(SwipeAlong(stroke.Normalized()), finger);
  }
  finger.currentPos = pos;
}

void Gestures::End(GestureData& finger, rt::Vec2 pos) {
  if (finger.active()) {
    if ((finger.startPos - pos).Length() <= m_maxTapDist && GameTime::realTime() - finger.begunTime <= m_maxTapTime)
      Add(Tap, finger);
    finger.phase = GestureData::Phase::Ended;
  } else if (finger.phase != GestureData::Phase::Recognized) {
    return Stop(finger, GestureData::Phase::Ended);
  }
  --m_numActiveTouches;
}

void Gestures::Stop(GestureData& finger, GestureData::Phase phase) {
  finger.phase = phase;
  CalculateActiveTouches();
}

// A pinch consists of the first two fingers that are down.
const Gestures::GestureData* Gestures::PinchPartner(const GestureData& finger) const {
  if (!onMultitouch()) return nullptr;
  auto first = std::ranges::find_if(m_gestureDatas, &GestureData::active);
  auto second = std::ranges::find_if(first + 1, m_gestureDatas.end(), &GestureData::active);
  if (second == m_gestureDatas.end()) return nullptr;
  return &finger == first ? second : &finger == second ? first : nullptr;
}

void Gestures::Add(Gesture::Type type, const GestureData& finger, float value) {
  m_gestures.push_back({type, int(finger.startPos.x), int(finger.startPos.y), value});
}

}  // namespace vald::ui
