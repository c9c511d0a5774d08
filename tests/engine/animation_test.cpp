#include "engine/animation/animator_behaviours.h"
#include "engine/animation/animator_state.h"
#include "template_test.h"

namespace {

using rpg::AnimatorState;
using rt::HashName;

struct AnimationTest : test::TemplateTest {
  void Frames(int count) {
    for (int i = 0; i < count; ++i) AnimatorState::Update(), Step(1, 0.1f);
  }

  test::Diary& host = Make<test::Diary>(R"({"test.Diary": {},
    "vald.engine.AnimatorParameterOverride": {"_Parameters": [
      {"_Name": "pace", "_Type": "Float", "_Float": 1.5}, {"_Name": "armed", "_Bool": true},
      {"_Name": "variant", "_Type": "Int", "_Int": 7}, {"_Name": "variant", "_Type": "String", "_Int": 8}]},
    "children": [{"name": "Figure", "vald.engine.AnimationEventRouter": {},
      "vald.engine.AnimatorStateActions": {"_Actions": [{"_Name": "swing",
        "_EnterStateActions": [{"method": "Note", "argument": "begin"}],
        "_ExitStateActions": [{"method": "Note", "argument": "end"}]}]},
      "Animator": {"_Controller": {
        "parameters": [{"name": "pace", "type": "Float"}, {"name": "armed", "type": "Bool"},
                       {"name": "variant", "type": "Int"}],
        "behaviours": [{"class": "vald.engine.AnimatorStateMachineActions"}],
        "states": [{"name": "rest"}, {"name": "fall", "tag": "die"},
          {"name": "swing", "tag": "attack",
           "clip": {"length": 0.5, "events": [{"time": 0.2, "call": "OnAnimationEvent", "argument": "hit"}]},
           "behaviours": [{"class": "vald.engine.AnimatorRandomAnimation", "_AnimationCount": 3,
                           "_AnimationIndexParamName": "variant"}]}],
        "transitions": [{"to": "fall", "trigger": "die"}, {"to": "swing", "trigger": "attack"},
                        {"from": "swing", "to": "rest", "atEnd": true}]}}}]})");
  rt::Ref<rt::Animator> animator = host.object().GetInChildren<rt::Animator>();
  const rt::NameHash attack = HashName("attack"), die = HashName("die");
};

TEST_F(AnimationTest, RequestedAnimationCountsAsCurrentUntilItEnds) {
  std::vector<rt::NameHash> mirrored;
  AnimatorState::onCoopNewState().Add(&host, [&](rt::Animator&, rt::NameHash hash) { mirrored.push_back(hash); });
  EXPECT_EQ(AnimatorState::GetStateHash(animator), 0);
  AnimatorState::SetState(animator, die, false);
  AnimatorState::SetState(animator, attack, true);
  AnimatorState::SetState(animator, 0, true);
  EXPECT_EQ(mirrored, std::vector{attack});

  host.object().SetActive(false);
  Frames(10);
  EXPECT_EQ(AnimatorState::GetStateHash(animator), attack);
  host.object().SetActive(true);
  Frames(3);
  EXPECT_EQ(AnimatorState::GetStateHash(animator), attack);
  Frames(6);
  EXPECT_EQ(AnimatorState::GetStateHash(animator), 0);
  EXPECT_TRUE(animator->state().IsName("rest")) << "the first request was dropped";

  AnimatorState::SetState(animator, attack, false);
  EXPECT_EQ(AnimatorState::GetStateHash(animator), attack);
  AnimatorState::Clear();
  EXPECT_EQ(AnimatorState::GetStateHash(animator), 0);
  AnimatorState::SetState(animator, die, false);
  world.DestroyImmediate(&host.object());
  EXPECT_EQ(AnimatorState::GetStateHash(animator), 0);
  Frames(1);
}

TEST_F(AnimationTest, TemplatesSetAnimatorParametersAndReceiveEvents) {
  EXPECT_EQ(animator->GetFloat("pace"), 1.5f);
  EXPECT_TRUE(animator->GetBool("armed"));
  EXPECT_EQ(animator->GetInt("variant"), 7);
  EXPECT_EQ(*host.Get<vald::engine::AnimatorParameterOverride>()->_Parameters[2].value().GetIf<int>(), 7);

  std::set<int> variants;
  for (int i = 0; i < 20; ++i) {
    AnimatorState::SetState(animator, attack, false);
    Frames(9);
    EXPECT_EQ(host.Read(), "begin hit end");
    variants.insert(animator->GetInt("variant"));
  }
  EXPECT_EQ(variants, (std::set{0, 1, 2}));
}

}  // namespace
