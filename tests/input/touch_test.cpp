#include "foundation/game_time.h"
#include "input/touch/gestures.h"
#include "input/touch/touch_processor.h"
#include "input/touch/touch_providers.h"
#include "kit/devices.h"
#include "kit/kit.h"
#include "runtime/render/graphics.h"

namespace vald::ui {

using enum Touch::Phase;
using Type = Gesture::Type;

class Touches : public kit::PeerTest {
 protected:
  Touches() { rt::Graphics::SetDisplay({.width = 1000, .height = 500}); }
};

TEST_F(Touches, TouchEventsBeforeTouchBeginsAreIgnored) {
  struct Case {
    int finger;
    std::vector<Touch::Phase> given, kept;
  };
  for (auto& [finger, given, kept] : {Case{0, {Move, End, Abort, Begin}, {Begin}},
                                      {7, {Begin, Begin, Move, End, End, Move}, {Begin, Begin, Move, End}},
                                      {1, {Begin, None, Touch::Phase(5), Abort, End}, {Begin, Abort}},
                                      {8, {Begin}, {}},
                                      {-1, {Begin}, {}}}) {
    TouchProcessor processor;
    std::vector<Touch::Phase> seen;
    for (Touch::Phase phase : given) {
      processor.ProcessTouch(finger, phase, {}, 0);
      for (const Touch& touch : processor.touches()) seen.push_back(touch.phase);
      processor.ClearTouches();
    }
    EXPECT_EQ(seen, kept) << finger;
  }
}

TEST_F(Touches, OneFingerTapsOrSwipes) {
  struct Case {
    rt::Vec2 stroke;
    float seconds;
    std::vector<Type> gestures;
  };
  for (auto& [stroke, seconds, expected] : {Case{{10, 0}, 0.1f, {Type::Tap}},
                                            {{10, 0}, 0.4f, {}},
                                            {{99, 0}, 0.1f, {}},
                                            {{-100, 0}, 0.1f, {Type::Swipe_Left}},
                                            {{80, 80}, 0.1f, {Type::Swipe_Right}},
                                            {{10, 100}, 0.1f, {Type::Swipe_Up}},
                                            {{10, -100}, 0.1f, {Type::Swipe_Down}}}) {
    const rt::Vec2 start{300.5f, 200.5f};
    Gestures gestures(0.1f, 0.02f, 0.3f);
    gestures.AddTouch({2, start, 0, Begin});
    Step(1, seconds);
    GameTime::Update(false);
    for (Touch::Phase phase : {Move, Move, End}) gestures.AddTouch({2, start + stroke, 0, phase});
    std::vector<Type> seen;
    for (const Gesture& gesture : gestures.gestures()) {
      seen.push_back(gesture.type);
      EXPECT_EQ(std::pair(gesture.x, gesture.y), std::pair(300, 200));
    }
    EXPECT_EQ(seen, expected) << stroke.x << ", " << stroke.y;
  }
}

TEST_F(Touches, FirstTwoFingersPinch) {
  Gestures gestures(0.1f, 0.02f, 0.3f);
  for (int id : {0, 1, 1, 2}) gestures.AddTouch({id, {float(id) * 100, 0}, 0, Begin});
  gestures.AddTouch({1, {130, 0}, 0, Move});
  gestures.AddTouch({0, {10, 0}, 0, Move});
  gestures.AddTouch({2, {400, 0}, 0, Move});
  std::vector<std::tuple<Type, int, float>> seen;
  for (const Gesture& gesture : gestures.gestures()) seen.emplace_back(gesture.type, gesture.x, gesture.value);
  EXPECT_EQ(seen, (decltype(seen){{Type::ZoomIn, 100, 0.03f}, {Type::ZoomOut, 0, 0.01f}, {Type::Swipe_Right, 200, 0}}));

  gestures.AddTouch({2, {}, 0, End});
  EXPECT_TRUE(gestures.onMultitouch());
  gestures.AddTouch({1, {}, 0, Abort});
  EXPECT_FALSE(gestures.onMultitouch());
}

TEST_F(Touches, FingersGetLowestFreeIds) {
  kit::TouchScreen screen;
  GlobalTouchProvider provider;
  rt::Object owner;
  std::string seen;
  provider.OnTouchEvent.Add(&owner, [&](int id, Touch::Phase phase, rt::Vec2 at, float) {
    seen += fmt::format("{} {} {:.0f},{:.0f}; ", id, phase, at.x, at.y);
  });
  auto frame = [&] {
    Step();
    provider.ProcessTouches();
    return std::exchange(seen, "");
  };

  screen.Press(700, {10, 20});
  screen.Press(701, {30, 40});
  EXPECT_EQ(frame(), "0 Begin 10,20; 1 Begin 30,40; ");
  screen.Release(700, {11, 20});
  EXPECT_EQ(frame(), "0 End 11,20; 1 None 30,40; ");
  screen.Press(702, {50, 60});
  screen.Move(701, {31, 40});
  EXPECT_EQ(frame(), "0 Begin 50,60; 1 Move 31,40; ");
  kit::Keyboard().LoseFocus();
  EXPECT_EQ(frame(), "0 Abort 50,60; 1 Abort 31,40; ");
  EXPECT_EQ(frame(), "");
}

}  // namespace vald::ui
