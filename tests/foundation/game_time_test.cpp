/*
 * Steps the clock by hand and checks game time, real time and the timer that runs on them. Frame
 * must set the scale and advance the runtime clock before GameTime::Update, which takes its step
 * from there.
 */
#include "foundation/game_time.h"

#include "kit/kit.h"

namespace {

using vald::GameTime;
using vald::WaitTimer;

struct GameTimeTest : kit::PeerTest {
  static void Frame(float seconds, float timeScale = 1, bool paused = false) {
    rt::Clock::current().timeScale = timeScale;
    rt::Clock::current().Advance(seconds);
    GameTime::Update(paused);
  }
};

TEST_F(GameTimeTest, GameClockIsScaledAndRealClockIsNot) {
  struct Case {
    float seconds, timeScale;
    bool paused;
    float gameStep;
  };
  double game = 0, real = 0;
  // The pause flag alone doesn't stop game time: the third case is paused at scale 1 and still
  // moves by 0.25. The values are sums of powers of two, so the totals can be compared exactly.
  for (Case c : {Case{0.25f, 1, false, 0.25f},
                 {0.25f, 0, true, 0},
                 {0.25f, 1, true, 0.25f},
                 {0.125f, 2, false, 0.25f},
                 {0.5f, 0.5f, false, 0.25f}}) {
    Frame(c.seconds, c.timeScale, c.paused);
    EXPECT_EQ(GameTime::gameDeltaTime(), c.gameStep);
    EXPECT_EQ(GameTime::realDeltaTime(), c.seconds);
    EXPECT_EQ(GameTime::gameTime(), game += c.gameStep);
    EXPECT_EQ(GameTime::realTime(), real += c.seconds);
  }
}

TEST_F(GameTimeTest, GameTimeKeepsPaceWithPhysicsAfterLongFrame) {
  for (float seconds : {0.4f, 0.6f, 5.0f}) {
    Frame(seconds);
    EXPECT_EQ(GameTime::gameDeltaTime(), rt::Clock::current().step());
    EXPECT_GT(GameTime::gameDeltaTime(), 0.3f);
  }
}

TEST_F(GameTimeTest, TimerFiresOnceWhenDue) {
  // Without a limit on the step, half-second frames count in full.
  rt::Clock::current().maxStep = INFINITY;
  WaitTimer timer;
  EXPECT_FALSE(bool(timer) || timer.waiting());
  EXPECT_TRUE(timer.fired());
  EXPECT_EQ(timer.timeLeft(), -INFINITY);

  Frame(0.5f);
  timer.Reset(1);
  Frame(0.5f);
  EXPECT_TRUE(timer.waiting());
  EXPECT_EQ(timer.timeLeft(), 0.5f);
  EXPECT_FALSE(bool(timer));
  Frame(0.5f);
  EXPECT_FALSE(timer.waiting() || timer.fired());
  // Set at 0.5 for one second, the timer is due at 1.5. The first conversion to bool uses it up,
  // so the second gives false; checking fired() has to come before both.
  EXPECT_TRUE(bool(timer));
  EXPECT_FALSE(bool(timer));
  EXPECT_TRUE(bool(WaitTimer(0)) && bool(WaitTimer(-1)));
}

}  // namespace
