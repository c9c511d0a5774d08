/*
 * Builds animator controllers from JSON, drives them with triggers and fixed steps, and reads back
 * the state, its time and the calls that clips make. Use loads a controller into the fixture's
 * animator and requires an error-free log, and UseFighter supplies the three-state machine that
 * many tests share. Clip events and state behaviours both end up as lines in the Receiver, and
 * Read empties that list, so each comparison covers the calls since the last one. The order of
 * those lines is part of what is checked.
 */
#include "anim/anim_kit.h"

namespace test {

// Tells the receiver of every entry and exit, with the number of calls that this copy has had.
class Herald : public rt::StateBehaviour {
  RT_CLASS(Herald, rt::StateBehaviour)
 public:
  std::string _Name;

  void OnStateEnter(rt::Animator& animator, const rt::StateInfo& info) override { Tell(animator, "enters", info); }
  void OnStateExit(rt::Animator& animator, const rt::StateInfo& info) override { Tell(animator, "leaves", info); }

 private:
  // A state not named a is reported as b, so this fits only controllers with these two states. The
  // line goes to the receiver on the animator's own object, which keeps the calls of copied
  // figures apart.
  void Tell(rt::Animator& animator, const char* what, const rt::StateInfo& info) {
    animator.Get<Receiver>()->Say(fmt::format("{}{} {} {}", _Name, ++m_calls, what, info.IsName("a") ? "a" : "b"));
  }
  // Starts at 0 in each copy. If animators shared one behaviour, their numbers would run on from
  // each other.
  int m_calls = 0;
};

}  // namespace test

RT_DESCRIBE(test::Herald) {
  RT_EDITOR(_Name);
}

RT_DESCRIBE(test::Receiver) {
  RT_CALL(Say);
  // Clips reach Hit by this name, which differs from the method's own.
  type.call("Animation_Damage", &Receiver::Hit);
  RT_CALL(Lunge, Count, Sound);
}

using namespace test;
using rt::HashName;

TEST(NameHash, NeverChanges) {
  // The hash 0 is kept for the empty name: a name whose sum comes out as 0 gets 1 instead. Upper
  // and lower case count as different.
  const std::pair<const char*, rt::NameHash> kHashes[]{
      {"", 0},
      {"a", -468965076},
      {"idle", -1023291501},
      {"attack", 1167440125},
      {"Attack", -1951845603},
      {"größe", -851905382},
      {"eSN.1", 1},  // its sum is 0
  };
  for (auto [name, hash] : kHashes) EXPECT_EQ(HashName(name), hash) << name;
}

class AnimatorTest : public FigureTest {
 protected:
  void Use(const std::string& controller) {
    animator.SetController(Make<rt::AnimatorController>(controller));
    ASSERT_EQ(log.errors(), Lines{});
  }
  // Stand comes first and is therefore the starting state. The transitions to swing and guard have
  // no "from" and can be taken from any state, while "lower" works only in guard. The events of
  // swing are listed out of order on purpose: they must still fire by time.
  void UseFighter() {
    Use(R"("states": [
      {"name": "stand", "clip": {"length": 1, "loop": true, "events": [{"time": 0, "call": "Say", "argument": "breath"}]}},
      {"name": "swing", "tag": "attack", "clip": {"length": 1, "events": [
        {"time": 1, "call": "Say", "argument": "end"}, {"time": 0, "call": "Say", "argument": "start"},
        {"time": 0.5, "call": "Animation_Damage"}]}},
      {"name": "guard", "tag": "block", "speed": 2, "clip": {"length": 1}}],
    "transitions": [
      {"to": "swing", "trigger": "attack", "name": "draw", "duration": 0.25},
      {"to": "guard", "trigger": "block", "restarts": false},
      {"from": "guard", "to": "stand", "trigger": "lower"},
      {"from": "swing", "to": "stand", "atEnd": true}])");
  }
  bool In(std::string_view state) { return animator.state().IsName(state); }
  // Whole loops are counted too, so a looping clip goes past 1. In the fighter's clips of length 1
  // this equals the seconds played times the state's speed.
  float time() { return animator.state().normalizedTime; }

  rt::Animator& animator = figure.Add<rt::Animator>();
};

TEST_F(AnimatorTest, SettingParameterOfOtherTypeIsIgnored) {
  animator.SetTrigger("go");  // harmless without a controller
  Step();
  EXPECT_EQ(animator.state().nameHash, 0);

  Use(R"("parameters": [{"name": "pace", "type": "Float", "value": 1.5}, {"name": "stop"},
                        {"name": "back", "type": "Bool"}, {"name": "kind", "type": "Int"}],
         "states": [{"name": "a"}], "transitions": [{"to": "a", "trigger": "go"}, {"to": "a", "trigger": "stop"}])");
  Lines listed;
  for (auto& parameter : animator.parameters()) {
    listed.push_back(fmt::format("{} {}", parameter.type, parameter.name));
    EXPECT_EQ(parameter.nameHash, HashName(parameter.name));
  }
  // Declared parameters keep their order, and one without a type is a trigger. The undeclared "go"
  // is appended because a transition uses it.
  EXPECT_EQ(listed, (Lines{"Float pace", "Trigger stop", "Bool back", "Int kind", "Trigger go"}));

  // The largest int must come back unchanged, which it would not if it were kept as a float with
  // its 24 bits of precision.
  animator.SetInt("kind", 2147483647);
  animator.SetInt("pace", 7);
  animator.SetTrigger("back");
  animator.SetTrigger("unknown");
  animator.SetTrigger(0);
  EXPECT_EQ(animator.GetInt("kind"), 2147483647);
  EXPECT_EQ(animator.GetFloat("pace"), 1.5f);
  EXPECT_FALSE(animator.GetBool("back"));
  EXPECT_EQ(log.lines(), Lines{});
}

TEST_F(AnimatorTest, TriggerStaysSetUntilConsumed) {
  UseFighter();
  // No transition from stand uses "lower", so it stays pending. Once "block" has led to guard, the
  // next step consumes it and returns to stand.
  animator.SetTrigger("lower");
  Step(3);
  EXPECT_TRUE(animator.IsTriggerSet(HashName("lower")));

  animator.SetTrigger(HashName("block"));
  EXPECT_EQ(animator.state().tagHash, 0);
  Step();
  EXPECT_EQ(animator.state().tagHash, HashName("block"));
  EXPECT_FALSE(animator.IsTriggerSet(HashName("block")));
  Step();
  EXPECT_TRUE(In("stand"));
  EXPECT_FALSE(animator.IsTriggerSet(HashName("lower")));

  animator.SetTrigger("attack");
  animator.ResetTrigger(HashName("attack"));
  Step();
  EXPECT_TRUE(In("stand"));
}

TEST_F(AnimatorTest, RepeatedTriggerRestartsStateUnlessForbidden) {
  UseFighter();
  // Each "attack" restarts swing, which leaves just the last step of 0.125. Guard is not restarted
  // and runs at speed 2: 3 * 0.125 * 2 = 0.75.
  for (auto [trigger, expected] : {std::pair("attack", 0.125f), std::pair("block", 0.75f)}) {
    for (int i = 0; i < 3; ++i) {
      animator.SetTrigger(trigger);
      Step(1, 0.125f);
    }
    EXPECT_EQ(time(), expected) << trigger;
  }
}

TEST_F(AnimatorTest, TransitionCanBeQueriedByNameWhileItFades) {
  UseFighter();
  animator.SetTrigger("attack");
  // Half of the 0.25 fade has passed here, and the second step completes it.
  Step(1, 0.125f);
  EXPECT_TRUE(In("swing") && animator.inTransition() && animator.InTransition("draw"));
  EXPECT_FALSE(animator.InTransition("other") || animator.InTransition(""));
  Step(1, 0.125f);
  EXPECT_FALSE(animator.inTransition() || animator.InTransition("draw"));
}

TEST_F(AnimatorTest, ConditionsChooseTransition) {
  struct Case {
    const char* when;
    bool taken;
  };
  // All conditions in a list must hold. The case "pace > 0.1" needs a comparison as floats: 0.1f
  // widened to double is slightly above 0.1 and would pass.
  for (Case c : {Case{R"("on")", true},
                 {R"("!on")", false},
                 {R"("!off")", true},
                 {R"("kind == 2")", true},
                 {R"("kind != 2")", false},
                 {R"("kind < 2")", false},
                 {R"("kind > -1")", true},
                 {R"("pace > 0.1")", false},
                 {R"("pace < 0.2", "on")", true},
                 {R"("pace < 0.2", "off")", false}}) {
    Use(R"("parameters": [["on", "Bool", 0], ["off", "Bool", 0], ["kind", "Int", 0], ["pace", "Float", 0]],
           "states": [{"name": "a"}, {"name": "b", "clip": {"length": 1}}],
           "transitions": [{"to": "b", "when": [)" +
        std::string(c.when) + "]}]");
    animator.SetBool("on", true);
    animator.SetInt("kind", 2);
    animator.SetFloat("pace", 0.1f);
    Step(2, 0.5f);
    EXPECT_EQ(In("b"), c.taken) << c.when;
    // Both outcomes give 1 after two steps of 0.5, since state a has no clip and still counts time
    // in seconds. A restart of b in the second step would leave 0.5.
    EXPECT_EQ(time(), 1) << "a condition that goes on holding restarts nothing";
  }
}

TEST_F(AnimatorTest, ClipEventsFireOnceAtAnyFrameRate) {
  for (int frames : {4, 7, 14, 333}) {  // 7 and 14: frames that end on the events
    UseFighter();
    animator.SetTrigger("attack");
    Step(frames, 3.5f / float(frames));
    // Swing takes 1 of the 3.5 seconds, and stand fires at 0, 1 and 2 of the remaining 2.5. No
    // breath comes before "start", because the trigger is consumed before stand gets to play.
    EXPECT_EQ(Read(), (Lines{"start", "hit", "end", "breath", "breath", "breath"})) << frames;
  }
  UseFighter();
  Step(1, 4.5f);
  // One frame of 4.5 seconds passes the loop's event at 0, 1, 2, 3 and 4.
  EXPECT_EQ(Read().size(), 5u);
  EXPECT_EQ(time(), 4.5f);
}

TEST_F(AnimatorTest, SkipsNoStateInVeryLongFrame) {
  UseFighter();
  animator.SetTrigger("attack");
  Step(1, 10);
  // Swing ended 9 seconds before the frame did, but a state entered in this frame is kept until
  // the next one, so it can be seen at least once.
  EXPECT_TRUE(In("swing"));
  EXPECT_EQ(Read(), (Lines{"start", "hit", "end"}));
  Step();
  EXPECT_TRUE(In("stand"));
}

TEST_F(AnimatorTest, TransitionAtEndWaitsForLoopToFinish) {
  Use(R"("states": [{"name": "a", "clip": {"length": 1, "loop": true, "events": [{"time": 0, "call": "Say"}]}},
                    {"name": "b", "clip": {"length": 4}}],
         "transitions": [{"from": "a", "to": "b", "trigger": "go", "atEnd": true}])");
  Step(1, 1.25f);
  animator.SetTrigger("go");
  Step(1, 0.25f);
  EXPECT_TRUE(In("a"));
  // State a stands at 1.5 and needs 0.5 more to finish its loop. The other 2 seconds go to b,
  // which is 4 long, so its time is 0.5. The event of a fires at 0 and 1, but not at 2, where b
  // takes over.
  Step(1, 2.5f);
  EXPECT_TRUE(In("b"));
  EXPECT_EQ(time(), 0.5f);
  EXPECT_EQ(Read().size(), 2u);
}

TEST_F(AnimatorTest, InterruptedAttackFiresNoHitEvent) {
  UseFighter();
  animator.SetTrigger("attack");
  // The hit lies at 0.5, just after this step. Guard has no events and nothing leads out of it
  // here, so the receiver stays silent.
  Step(1, 0.49f);
  animator.SetTrigger("block");
  Step(50);
  EXPECT_EQ(Read(), Lines{"start"});
}

TEST_F(AnimatorTest, EventsPassArgumentsOfMatchingType) {
  Use(R"("states": [{"name": "a", "clip": {"events": [
    {"call": "Say", "argument": "onCast"}, {"call": "Say"}, {"call": "Lunge", "argument": 1.5},
    {"call": "Nobody"}, {"call": "Lunge", "argument": "far"}, {"call": "Lunge"}, {"call": "Count", "argument": 1.5},
    {"call": "Animation_Damage", "argument": 1}, {"call": "Sound", "argument": "Sounds/hit"},
    {"call": "Count", "argument": 3}, {"call": "Sound", "argument": {"class": "rt.AudioClip", "path": "Sounds/hit"}}]}}])");
  Step(2);
  // Events are dropped silently if no method has the name or the argument does not fit: text or
  // nothing for a float, 1.5 for an int, a number for a method without parameters, plain text for
  // an asset. Only Say accepts a missing argument and gets an empty text.
  EXPECT_EQ(Read(), (Lines{"onCast", "", "lunge 1.5", "count 3", "sound Sounds/hit"}));
  EXPECT_EQ(log.lines(), Lines{});
}

TEST_F(AnimatorTest, FreezesWhenEventDeactivatesItsObject) {
  UseFighter();
  animator.SetTrigger("attack");
  receiver.afterCall = [&] { figure.SetActive(receiver.lines.back() != "hit"); };
  Step(3, 5);
  EXPECT_EQ(Read(), (Lines{"start", "hit"}));
  // The frame had 5 seconds to play, but time stops at the event that switched the object off.
  // After reactivation, 0.5 finishes swing and 0.25 goes to stand, which gives "end" and "breath".
  EXPECT_EQ(time(), 0.5f);
  figure.SetActive(true);
  Step(1, 0.75f);
  EXPECT_EQ(Read(), (Lines{"end", "breath"}));
}

TEST_F(AnimatorTest, PlaysAtSpeedTimesTimeScaleUnlessInRealTime) {
  struct Case {
    float speed, timeScale;
    bool realTime;
    float time;
  };
  for (Case c : {Case{0.4f, 1, false, 0.2f},
                 {0, 1, false, 0},
                 {1, 0.5f, false, 0.25f},
                 {1, 0, false, 0},
                 {1, 0, true, 0.5f},
                 {0.5f, 3, true, 0.25f}}) {
    UseFighter();
    animator._Speed = c.speed;
    animator._RealTime = c.realTime;
    rt::Clock::current().timeScale = c.timeScale;
    Step(2, 0.25f);
    // The two steps make 0.5 seconds, so speed 0.4 gives 0.2 and a time scale of 0.5 gives 0.25.
    // In real time the scale of 3 is ignored: 0.5 * 0.5 = 0.25.
    EXPECT_FLOAT_EQ(time(), c.time);
    // Even the event at time 0 waits until the clip has moved.
    EXPECT_EQ(Read().size(), c.time > 0 ? 1u : 0u);
  }
}

TEST_F(AnimatorTest, PlayStartsRequestedStateInNextFrame) {
  UseFighter();
  for (int i = 0; i < 2; ++i) {
    figure.Send("Play", "swing");
    // In the second round swing is already playing, and Play restarts it: the time is 0.25 again,
    // not 0.5.
    EXPECT_EQ(In("swing"), i == 1);
    Step(1, 0.25f);
    EXPECT_TRUE(In("swing") && !animator.inTransition());
    EXPECT_EQ(time(), 0.25f);
  }
  animator.Play("nowhere");
  Step(1, 0.25f);
  EXPECT_EQ(time(), 0.5f);
  EXPECT_TRUE(log.Has("has no state nowhere"));
}

// State a has a behaviour of its own besides the machine's, b has just the machine's. With "go"
// set, a run makes seven calls: two entries into a, two exits, one entry into b and two empty
// texts from the clip.
constexpr const char* kHeralded = R"(
  "behaviours": [{"class": "test.Herald", "_Name": "machine"}],
  "states": [{"name": "a", "behaviours": [{"class": "test.Herald", "_Name": "state"}]},
             {"name": "b", "clip": {"length": 1, "events": [{"call": "Say"}, {"call": "Say"}]}}],
  "transitions": [{"to": "b", "trigger": "go"}])";

TEST_F(AnimatorTest, AnimatorsDoNotShareStateBehaviours) {
  Use(kHeralded);
  rt::Animator& twin = *world.Copy(animator);
  Step();
  animator.SetTrigger("go");
  Step();
  EXPECT_EQ(Read(), (Lines{"state1 enters a", "machine1 enters a", "state2 leaves a", "machine2 leaves a",
                           "machine3 enters b", "", ""}));
  EXPECT_EQ(twin.Get<Receiver>()->lines, (Lines{"state1 enters a", "machine1 enters a"}));
}

TEST_F(AnimatorTest, EventHandlersMayDestroyAnimatorOrController) {
  const std::function<void(rt::Animator&)> kEndings[]{
      [&](rt::Animator& victim) { world.DestroyImmediate(&victim); },
      [](rt::Animator& victim) { victim.SetController(nullptr); },
      [](rt::Animator& victim) { rt::Resources::Unload(victim.controller()); },
  };
  for (auto& end : kEndings)
    for (std::size_t call = 1; call <= 7; ++call) {
      // Each round needs a new animator and a newly made controller, because the round before may
      // have destroyed or unloaded its own.
      auto& victim = figure.Add<rt::Animator>();
      victim.SetController(Make<rt::AnimatorController>(kHeralded));
      victim.SetTrigger("go");
      receiver.afterCall = [&] {
        if (receiver.lines.size() == call) end(victim);
      };
      Step(2);
      std::size_t calls = Read().size();
      EXPECT_TRUE(calls == call || (call == 6 && &end == &kEndings[2])) << call;  // a clip outlives its controller
    }
  EXPECT_EQ(log.errors(), Lines{});
}

TEST_F(AnimatorTest, InvalidControllerIsRejectedWithReason) {
  // A valid beginning for the cases about transitions, so that the transition is the only thing
  // left to reject.
  const std::string kState = R"("parameters": [["on", "Bool", 0]], "states": [{"name": "a"}], )";
  const std::pair<std::string, const char*> kCases[]{
      {R"("states": [])", "needs a state"},
      {R"("states": [{"name": "a"}, {"name": "a"}])", "\"a\" is empty or taken"},
      {R"("states": [{}])", "\"\" is empty or taken"},
      {R"("states": [{"name": "a", "speed": 0}])", "must be above 0"},
      {R"("states": [{"name": "a", "clip": {"loop": true}}])", "too short"},
      {R"("states": [{"name": "a", "clip": {"length": 1, "events": [{"time": 2}]}}])", "an event lies outside"},
      {R"("states": [{"name": "a", "clip": {"length": 2, "base": {"length": 1}}}])", "base has another length"},
      {kState + R"("transitions": [{"to": "b"}])", "no state \"b\""},
      {kState + R"("transitions": [{"to": "a", "trigger": "on"}])", "on is no trigger"},
      {kState + R"("transitions": [{"to": "a", "when": ["off"]}])", "no parameter \"off\""},
      {kState + R"("transitions": [{"to": "a", "when": ["on >= 1"]}])", "is no condition"},
      {kState + R"("transitions": [{"to": "a", "when": ["on == yes"]}])", "is no condition"},
  };
  for (auto& [members, reason] : kCases) {
    // Without this, a reason logged by an earlier case could satisfy the check.
    log.Clear();
    EXPECT_EQ(Make<rt::AnimatorController>(members), nullptr);
    EXPECT_TRUE(log.Has(reason)) << members;
  }
}

TEST_F(AnimatorTest, ClipInheritsMissingTracksFromItsBase) {
  auto* clip = Make<rt::AnimationClip>(R"("length": 1, "tracks": {"Arm": {"position": [[0, 5, 0, 0]]}},
    "base": {"length": 1, "loop": true, "events": [{"time": 0, "call": "Say"}],
             "tracks": {"Arm": {"position": [[0, 1, 0, 0]]}, "Leg": {"position": [[0, 0, 0, 0], [0.5, 2, 0, 0]]}}})");
  ASSERT_TRUE(clip);
  EXPECT_EQ(clip->tracks["Arm"].At(0).position.x, 5);
  // The last key is at 0.5 with x = 2, and halfway from there to the end x is 1. This shows that
  // the base's loop is inherited, since without it the last key would hold. Events are not
  // inherited.
  EXPECT_EQ(clip->tracks["Leg"].At(0.75f).position.x, 1);
  EXPECT_TRUE(clip->events.empty());
}
