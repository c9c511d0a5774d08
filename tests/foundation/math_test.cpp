/*
 * Checks integer wrapping, clamping, easing and bit listing, then the objects that move a float, a
 * vector or a rotation to a target over time. An interpolation test sets target and pace, passes
 * seconds to Update and reads value() and onEnd(). Value and target carry over from step to step,
 * so the order of the steps matters.
 */
#include "foundation/math.h"

#include <gtest/gtest.h>

#include <climits>

namespace {

using namespace vald::math;
using rt::Quat;
using rt::Vec3;

TEST(MathTest, RepeatWrapsNegativeAndLargeNumbers) {
  // A row is {a, length, wrapped}: -7 into 5 is 3, since -7 + 2 * 5 = 3. In the last row a +
  // length would overflow an int.
  const int cases[][3] = {
      {-1, 5, 4}, {5, 5, 0}, {-5, 5, 0}, {-3, 1, 0}, {7, 5, 2}, {-7, 5, 3}, {INT_MAX - 1, INT_MAX, INT_MAX - 1}};
  for (auto [a, length, wrapped] : cases) EXPECT_EQ(Math::Repeat(a, length), wrapped) << a << " into " << length;
}

TEST(MathTest, ClampsValuesAndListsSetBits) {
  EXPECT_EQ(Extensions::Clamp(7, 1, 5), 5);
  EXPECT_EQ(Extensions::Clamp(3, 1, 5), 3);
  EXPECT_EQ(Extensions::Clamp(-2, 0, -1), 0);  // an index into an empty list
  EXPECT_EQ(Extensions::Clamp(0, 0, -1), -1);

  EXPECT_NEAR(Math::SinDamping(0), 0, 1e-7);
  EXPECT_NEAR(Math::SinDamping(1 / 3.0f), 0.25, 1e-6);
  EXPECT_EQ(Math::SinDamping(1), 1);

  EXPECT_EQ(Bits::GetBitIndices(0), std::vector<int>{});
  EXPECT_EQ(Bits::GetBitIndices(INT_MIN | 0b1001), (std::vector{0, 3, 31}));
}

TEST(LerpFloatTest, MovesAtItsSpeedAndEndsExactlyAtTarget) {
  LerpFloat lerp;
  EXPECT_TRUE(lerp.onEnd());
  // From 10 to 0.1 is 9.9, or 2 seconds at 4.95 a second. The updates add up to 2.5 seconds, so
  // the value has to stop at the target itself.
  lerp.ResetSpeed(10, 0.1f, 4.95f);
  lerp.Update(1);
  EXPECT_FLOAT_EQ(lerp.value(), 5.05f);
  EXPECT_FALSE(lerp.onEnd());
  lerp.Update(1.5f);
  EXPECT_EQ(lerp.value(), 0.1f);
  EXPECT_TRUE(lerp.onEnd());
}

TEST(LerpFloatTest, AdvanceAddsDistanceToPreviousTarget) {
  LerpFloat lerp;
  lerp.SetTo(10, 2);
  lerp.Update(1);
  // The target becomes 10 + 15 = 25, counted from the old target and not from the current value 5.
  // The 20 left take 4 seconds, so one second leads to 10.
  lerp.AdvanceTo(15, 4);
  lerp.Update(1);
  EXPECT_EQ(lerp.value(), 10);
  lerp.AdvanceToSpeed(-23, 4);
  lerp.Update(1);
  EXPECT_EQ(lerp.value(), 6);

  lerp.SetValue(100);
  lerp.Update(1);
  lerp.AdvanceTo(1, 0);
  EXPECT_EQ(lerp.value(), 101);
}

TEST(LerpFloatTest, ZeroDistanceDurationOrSpeedEndsImmediately) {
  const float cases[][3] = {{3, 3, 1}, {0, 3, 0}, {0, 3, -1}, {0, 3, NAN}};
  for (auto reset : {&LerpFloat::Reset, &LerpFloat::ResetSpeed}) {
    for (auto [from, to, pace] : cases) {
      LerpFloat lerp;
      // Leaves a motion under way, so that onEnd() has to come from the call under test.
      lerp.Reset(7, 9, 1);
      (lerp.*reset)(from, to, pace);
      EXPECT_TRUE(lerp.onEnd() && lerp.value() == 3) << from << " at " << pace;
    }
  }
}

TEST(LerpVector3Test, InterpolatesUnlessDurationIsZero) {
  LerpVector3 lerp;
  lerp.Reset({1, 0, 0}, {3, 4, 0}, 2);
  lerp.Update(1);
  EXPECT_EQ(lerp.value(), (Vec3{2, 2, 0}));
  EXPECT_FALSE(lerp.onEnd());
  lerp.Update(5);
  EXPECT_EQ(lerp.value(), (Vec3{3, 4, 0}));
  EXPECT_TRUE(lerp.onEnd());

  lerp.Reset({1, 0, 0}, {3, 4, 0}, 0);
  EXPECT_TRUE(lerp.onEnd());
  // A zero duration keeps the vector at its start, whereas a LerpFloat jumps to its target.
  lerp.Update(1);
  EXPECT_EQ(lerp.value(), (Vec3{1, 0, 0}));
}

TEST(SlerpQuaternionTest, TurnsAlongShorterArc) {
  SlerpQuaternion slerp;
  auto yaw = [&] { return slerp.value().EulerAngles().y; };
  // From no rotation to 270 is 90 degrees the short way, or 2 seconds at 45 a second; after 1.99
  // seconds 0.45 degrees are left.
  slerp.SetTo(Quat::Euler(0, 270, 0), 45);
  slerp.Update(1.99f);
  EXPECT_NEAR(yaw(), 270.45, 0.01);
  EXPECT_FALSE(slerp.onEnd());
  slerp.Update(0.02f);
  EXPECT_NEAR(yaw(), 270, 0.01);
  EXPECT_TRUE(slerp.onEnd());

  slerp.SetTo(slerp.value(), 45);
  EXPECT_TRUE(slerp.onEnd());
  slerp.SetTo(Quat::Euler(0, 280, 0), 0);  // one degree a second
  slerp.Update(4);
  EXPECT_NEAR(yaw(), 274, 0.01);
  slerp.Reset({}, Quat::Euler(0, 90, 0), 0);  // one second
  slerp.Update(0.5f);
  EXPECT_NEAR(yaw(), 45, 0.01);
  EXPECT_FALSE(slerp.onEnd());
}

}  // namespace
