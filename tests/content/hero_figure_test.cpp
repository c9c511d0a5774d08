#include <map>

#include "data/global_params.h"
#include "engine/animation/animator_state.h"
#include "kit/kit.h"
#include "runtime/anim/animator.h"
#include "runtime/render/material.h"
#include "runtime/scene/world.h"

namespace test {

// Stands where the hero's class does, and notes the moments that its rules wait for.
class Moments : public rt::Component {
  RT_CLASS(Moments, rt::Component)
 public:
  std::string heard;

  void Damage() { heard += "damage "; }
  void Action() { heard += "action "; }
  void Dirt() { heard += "dirt "; }
  void Lunge(float) { heard += "lunge "; }
};

}  // namespace test

RT_DESCRIBE(test::Moments) {
  type.call("Animation_Damage", &Moments::Damage)
      .call("Animation_Action", &Moments::Action)
      .call("Animation_DigParticles", &Moments::Dirt)
      .call("Animation_AttackMove", &Moments::Lunge);
}

namespace {

using rpg::AnimatorState;
using rt::HashName;

class HeroFigureTest : public kit::PeerTest {
 protected:
  void Ask(const char* state) { AnimatorState::SetState(&hero, HashName(state), false); }
  bool Shows(const char* state) { return AnimatorState::GetStateHash(&hero) == HashName(state); }
  void Play(float seconds) {
    for (double end = rt::Clock::current().unscaledTime + seconds; rt::Clock::current().unscaledTime < end; Step())
      AnimatorState::Update();
  }

  rt::Animator& hero = *rt::World::current().Copy(*rt::Resources::Load<rt::Animator>("Figures/hero"));
  std::string& heard = hero.object().Add<test::Moments>().heard;
};

TEST_F(HeroFigureTest, OneShotAnimationsEndByThemselves) {
  const std::tuple<const char*, const char*, const char*> kCases[]{
      {"attack", "lunge damage ", "attackIdle"},
      {"kick", "damage ", "attackIdle"},
      {"attackRound", "", "attackIdle"},
      {"attackPower", "", "attackIdle"},
      {"castAura", "", "attackIdle"},
      {"waving", "", "idle"},
      {"getUp", "", "idle"},
      {"die", "", "dead"},
  };
  for (int swing : {0, 1})
    for (auto [state, moments, next] : kCases) {
      SCOPED_TRACE(state);
      hero.SetInt("nextSwing", swing);
      Ask(state);
      Play(0.4f);
      EXPECT_TRUE(Shows(state));
      Play(2);
      EXPECT_TRUE(Shows(next));
      EXPECT_EQ(std::exchange(heard, {}), moments);
    }
  EXPECT_LT(hero.object().Find("Hips/Body/Head")->transform().position().y, 0.3f) << "the dead lie";
  EXPECT_EQ(log.errors(), std::vector<std::string>());
}

TEST_F(HeroFigureTest, ContinuousAnimationsLastUntilNextRequest) {
  const std::map<std::string, std::string> kFirstMoments{{"action", "action"}, {"talk", "action"}, {"dig", "dirt"}};
  for (bool flags : {false, true})
    for (const char* state : {"idle",         "idleCarry",     "idlePushPull",
                              "attackIdle",   "run",           "runNoWeapon",
                              "runBlock",     "runCarry",      "runPush",
                              "runPull",      "block",         "action",
                              "talk",         "dig",           "lie",
                              "sitting",      "dance_chicken", "dance_gangman",
                              "dance_hiphop", "dance_hihop2",  "dance_shuffling",
                              "dance_silly",  "runBlockBack"}) {
      SCOPED_TRACE(state);
      hero.SetBool("hasShield", flags);
      heard.clear();
      Ask(state);
      Play(0.4f);
      EXPECT_EQ(heard, kFirstMoments.contains(state) ? kFirstMoments.at(state) + " " : "");
      Play(5);
      EXPECT_EQ(hero.state().tagHash, HashName(state));
    }
}

TEST_F(HeroFigureTest, RunningAnimationDependsOnShield) {
  Ask("run");
  for (bool on : {false, true, false}) {
    hero.SetBool("hasShield", on);
    Step(2);
    EXPECT_TRUE(hero.state().IsName(on ? "runShield" : "run")) << on;
  }
}

TEST_F(HeroFigureTest, EveryAnimationTrackFindsItsJoint) {
  for (auto& state : hero.controller()->states)
    for (auto& [path, track] : state.clip->tracks) EXPECT_TRUE(hero.object().Find(path)) << state.name << ": " << path;
}

TEST_F(HeroFigureTest, EverySelectableLookExists) {
  rpg::GlobalParams::Init();
  auto& shop = rpg::GlobalParams::shop();
  for (auto [start, count] : {std::pair{"Customise/Hair/hair_", shop.hairCount},
                              {"Customise/Glasses/glasses_", shop.glassesCount},
                              {"Customise/Face/face_", shop.maskCount},
                              {"Materials/hero_", shop.bodyCount}}) {
    EXPECT_GT(count, 1) << start;
    for (int number = 1; number <= count; ++number) {
      std::string path = start + std::to_string(number);
      EXPECT_TRUE(rt::Resources::Load<rt::SceneObject>(path) || rt::Resources::Load<rt::Material>(path)) << path;
    }
  }
}

}  // namespace
