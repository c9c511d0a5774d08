/*
 * Checks the poses that clips give to a small figure, through ClipPlayer and through an Animator.
 * Tracks are found by object name and applied on top of the rest pose, in which the arm stands at
 * height 1. The tests sample or step to chosen times and compare the arm's position with values
 * worked out from the keys.
 */
#include "anim/anim_kit.h"
#include "runtime/anim/clip_player.h"

using namespace test;
using rt::AnimationClip;
using rt::Vec3;

class PoseTest : public FigureTest {
 protected:
  // The arm goes from its rest to x = 4 in a second.
  AnimationClip* Slide() {
    // Nothing in the figure is called Tail, so tests with this clip also show that a track without
    // an object does no harm.
    return Make<AnimationClip>(R"("length": 1, "events": [{"time": 0.25, "call": "Say", "argument": "sliding"}],
      "tracks": {"Arm": {"linear": true, "position": [[0, 0, 0, 0], [1, 4, 0, 0]]}, "Tail": {"scale": [[0, 2, 2, 2]]}})");
  }

  rt::ClipPlayer& player = figure.Add<rt::ClipPlayer>();
};

TEST_F(PoseTest, SamplesAreRelativeToRestPose) {
  arm.SetLocalRotation(rt::Quat::Euler(90, 0, 0));
  arm.SetLocalScale({2, 2, 2});
  // Keys may be listed out of order. Position, rotation and scale add to, turn and multiply the
  // rest values, and "active" holds each key's value until the next one.
  player._Clip = Make<AnimationClip>(R"("length": 2, "events": [{"call": "Say"}], "tracks": {"Arm": {
    "position": [[1, 4, 0, 0], [0, 0, 0, 0]], "rotation": [[0, 0, 0, 0], [1, 0, 540, 0]], "scale": [[0, 1, 3, 1]],
    "active": [[0.4, false], [1.5, true]]}})");
  figure.SetActive(false);
  player.Sample(0.25f);
  // Easing gives 3 * 0.25² - 2 * 0.25³ = 0.15625 of the way, and 4 times that is 0.625. The first
  // "active" key at 0.4 is still ahead, so the arm stays active.
  EXPECT_EQ(arm.localPosition(), (Vec3{0.625f, 1, 0})) << "eased";
  EXPECT_TRUE(arm.object().activeSelf());
  player.Sample(0.5f);
  EXPECT_EQ(arm.localPosition(), (Vec3{2, 1, 0}));
  EXPECT_EQ(arm.up(), (Vec3{-1, 0, 0})) << "three quarters of a turn about the parent's y";
  EXPECT_EQ(arm.localScale(), (Vec3{2, 6, 2}));
  EXPECT_FALSE(arm.object().activeSelf());
  // A time past the end gives the last keys.
  player.Sample(9);
  EXPECT_EQ(arm.localPosition(), (Vec3{4, 1, 0}));
  EXPECT_TRUE(arm.object().activeSelf());
  EXPECT_EQ(Read(), Lines{});
}

TEST_F(PoseTest, LoopInterpolatesFromLastKeyToFirst) {
  player.AddClip(Make<AnimationClip>(R"("length": 2, "loop": true,
    "tracks": {"Arm": {"linear": true, "position": [[0.5, 0, 0, 0], [1.5, 4, 0, 0]]}})"),
                 "wave");
  player.CrossFade("wave", 0);
  // Each round adds 4.5 seconds, which shifts the place in the 2 second loop by 0.5: 0.75, 1.25,
  // 1.75 and 0.25. The last two lie on the way back from x = 4 to 0, which runs across the loop's
  // end.
  for (float x : {1.0f, 3.0f, 3.0f, 1.0f}) {
    Step(1, 0.75f);
    EXPECT_EQ(arm.localPosition().x, x);
    Step(1, 1.75f);
    Step(1, 2);
  }
}

TEST_F(PoseTest, PlaysAutomaticallyAndKeepsLastPose) {
  player._Clip = Slide();
  // This copy is made while automatic play is still on, the next one after it was switched off.
  rt::ClipPlayer& automatic = *world.Copy(player);
  player._PlayAutomatically = false;
  rt::ClipPlayer& waiting = *world.Copy(player);
  Step(3, 0.25f);
  EXPECT_TRUE(automatic.isPlaying());
  Step(3, 0.25f);
  EXPECT_FALSE(automatic.isPlaying());
  EXPECT_EQ(automatic.transform().child(0).localPosition().x, 4);
  EXPECT_EQ(automatic.Get<Receiver>()->lines, Lines{"sliding"});
  EXPECT_EQ(waiting.transform().child(0).localPosition().x, 0);
}

TEST_F(PoseTest, FirstFrameShowsPoseAlsoInPause) {
  player._Clip = Make<AnimationClip>(
      R"("length": 1, "events": [{"call": "Say"}], "tracks": {"Arm": {"position": [[0, 4, 0, 0]]}})");
  rt::ClipPlayer& maker = *world.Copy(player);
  rt::ClipPlayer* made = nullptr;
  // Only the maker's receiver copies. The new figure comes from player, whose receiver has no
  // callback, so its own event makes no more figures.
  maker.Get<Receiver>()->afterCall = [&] { made = world.Copy(player); };
  Step();
  ASSERT_TRUE(made);
  EXPECT_EQ(made->transform().child(0).localPosition().x, 4) << "made by a clip's event";

  rt::Clock::current().timeScale = 0;
  rt::ClipPlayer& paused = *world.Copy(player);
  Step();
  EXPECT_EQ(paused.transform().child(0).localPosition().x, 4) << "appeared in a pause";
}

TEST_F(PoseTest, CrossFadeStartsFromCurrentPose) {
  player.AddClip(Slide(), "slide");
  player.AddClip(
      Make<AnimationClip>(R"("length": 9, "tracks": {"Arm": {"position": [[0, 0, 8, 0]], "active": [[0, false]]}})"),
      "lift");
  player.AddClip(Make<AnimationClip>(R"("length": 0)"), "rest");
  EXPECT_TRUE(player.CrossFade("slide", 0));
  EXPECT_FALSE(player.CrossFade("unknown", 0));
  Step(1, 1);
  player.CrossFade("lift", 1);
  Step(1, 0.25f);
  // A quarter of the fade has passed: x goes from 4 towards 0 and reaches 3, y goes from 1 towards
  // 1 + 8 = 9 and reaches 3.
  EXPECT_EQ(arm.localPosition(), (Vec3{3, 3, 0}));
  // A clip without tracks fades everything back to rest, starting from the blended pose (3, 3, 0),
  // and also undoes the "active" track of lift.
  player.CrossFade("rest", 1);
  Step(1, 0.5f);
  EXPECT_EQ(arm.localPosition(), (Vec3{1.5f, 2, 0}));
  Step(1, 0.5f);
  EXPECT_EQ(arm.localPosition(), (Vec3{0, 1, 0}));
  EXPECT_TRUE(arm.object().activeSelf());

  // No clip moves the arm now, so the position set here becomes its new rest, and slide adds its 4
  // to that.
  arm.SetLocalPosition({0, 5, 0});
  player.CrossFade("slide", 0);
  Step(1, 1);
  EXPECT_EQ(arm.localPosition(), (Vec3{4, 5, 0}));
}

TEST_F(PoseTest, ClipLeavesUnanimatedPropertiesAlone) {
  // The empty name stands for the figure itself. Only its scale has a track, so the place set
  // during the fade must survive every frame.
  player.AddClip(Make<AnimationClip>(R"("length": 1, "tracks": {"": {"scale": [[0, 1, 1, 1], [1, 3, 3, 3]]}})"),
                 "grow");
  player.CrossFade("grow", 0.5f);
  figure.transform().SetPlace({7, 0, 0}, rt::Quat::Euler(0, 90, 0));
  for (int frame = 0; frame < 50; ++frame) {
    Step();
    ASSERT_EQ(figure.transform().position(), (Vec3{7, 0, 0}));
    ASSERT_EQ(figure.transform().forward(), rt::kRight);
  }
  EXPECT_EQ(figure.transform().localScale(), (Vec3{3, 3, 3}));
}

TEST_F(PoseTest, RebindFindsReparentedModel) {
  auto& avatar = world.Create("avatar").Add<rt::Animator>();
  avatar.SetController(
      Make<rt::AnimatorController>(R"("states": [{"name": "a", "clip": ")" + Slide()->path() + "\"}]"));
  Step(1, 0.25f);
  arm.SetParent(&avatar.transform(), false);
  avatar.Rebind();
  Step(1, 0.25f);
  // Rebinding keeps the clip's time: 0.25 passed before the arm was there, and at 0.5 x is 2.
  EXPECT_EQ(arm.localPosition(), (Vec3{2, 1, 0}));
  avatar.Rebind();
  Step(1, 0.25f);
  // Had the second Rebind taken x = 2 as the rest, this would be 5.
  EXPECT_EQ(arm.localPosition(), (Vec3{3, 1, 0})) << "a pose is not taken for the rest";

  // The clip goes on without its object and stops at its end, although 1.25 seconds have passed.
  world.DestroyImmediate(&arm.object());
  Step(2, 0.25f);
  EXPECT_EQ(avatar.state().normalizedTime, 1);
}
