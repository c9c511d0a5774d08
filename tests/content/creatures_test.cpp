#include "engine/animation/animator_state.h"
#include "kit/kit.h"
#include "runtime/anim/animator.h"
#include "runtime/scene/world.h"

namespace creatures_test {

// Hears the calls of a creature's clips.
class Listener : public rt::Component {
  RT_CLASS(Listener, rt::Component)
 public:
  void OnAnimationEvent(const std::string& name) { heard.push_back(name); }
  void OnAnimationDamage(const std::string&) { heard.push_back("damage"); }

  std::vector<std::string> heard;
};

RT_DESCRIBE(creatures_test::Listener) {
  type.call("OnAnimationEvent", &Listener::OnAnimationEvent).call("OnAnimationDamage", &Listener::OnAnimationDamage);
}

class CreaturesTest : public kit::PeerTest {
 protected:
  static constexpr float kStep = 0.02f;

  static std::vector<std::string> creatures() {
    std::vector<std::string> paths = rt::Resources::List("Enemies", rt::TypeOf<rt::SceneObject>());
    for (const char* noCreature : {"Enemies/enemy_trap_", "Enemies/enemy_area_", "Enemies/enemy_tower_"})
      std::erase_if(paths, [&](const std::string& path) { return path.starts_with(noCreature); });
    EXPECT_FALSE(paths.empty());
    paths.push_back("Pets/pet_skill_kotopes");
    return paths;
  }
  // A fresh creature is asked for a state, as its tree would ask.
  void Ask(const std::string& path, const char* state) {
    if (animator) rt::World::current().DestroyImmediate(&animator->object());
    rt::SceneObject& creature = *rt::World::current().Copy(*rt::Resources::Load<rt::SceneObject>(path));
    animator = creature.Get<rt::Animator>();
    listener = &creature.Add<Listener>();
    rpg::AnimatorState::SetState(animator, rt::HashName(state), false);
  }
  void Play(float seconds) {
    for (float time = 0; time < seconds; time += kStep) {
      rpg::AnimatorState::Update();
      Step(1, kStep);
    }
  }
  bool IsIn(const char* state) const { return rpg::AnimatorState::GetStateHash(animator) == rt::HashName(state); }
  bool HasReached(const char* state) const { return animator->state().tagHash == rt::HashName(state); }
  auto Heard(const char* call) const { return std::ranges::count(listener->heard, call); }

  rt::Ref<rt::Animator> animator;
  rt::Ref<Listener> listener;
};

// A tree that waits for a state which never comes, or never goes, stands still for good.
TEST_F(CreaturesTest, EveryStateIsReachedAndOnlyLoopsAndDeathLast) {
  const std::pair<const char*, const char*> kStates[] = {
      {"idle", "idle"}, {"run", "run"},    {"attackIdle", "attackIdle"}, {"die", "dead"},
      {"cast", "idle"}, {"cast2", "idle"}, {"activation", "idle"},       {"spawn", "idle"}};
  for (const std::string& path : creatures())
    for (auto [asked, after] : kStates) {
      SCOPED_TRACE(path + " " + asked);
      Ask(path, asked);
      Play(0.1f);
      EXPECT_TRUE(HasReached(asked));
      Play(2.5f);
      EXPECT_TRUE(IsIn(after));
    }
}

TEST_F(CreaturesTest, EveryAttackGivesHalfASecondsWarningAndStrikesOnce) {
  for (const std::string& path : creatures())
    for (std::string attack : {"melee", "melee2", "rangedAttack", "rangedAttack2", "instantRangedAttack"}) {
      SCOPED_TRACE(path + " " + attack);
      Ask(path, attack.c_str());
      Play(0.5f);
      EXPECT_TRUE(HasReached(attack.c_str()));
      EXPECT_EQ(Heard("damage"), 0);
      EXPECT_TRUE(attack != "instantRangedAttack" || Heard("setInstantRangedAttackPos"));
      Play(2.3f / animator->_Speed);
      bool dashes = path == "Enemies/enemy_imp" && attack == "melee2";  // then its body hits, not its clip
      EXPECT_TRUE(IsIn(dashes ? "dash" : "attackIdle"));
      EXPECT_EQ(Heard("damage"), dashes ? 0 : 1);
    }
}

TEST_F(CreaturesTest, BossesCallForHelpOnceInACast) {
  for (auto [boss, call] : {std::pair{"enemy_toll_keeper", "onSummon"}, {"enemy_gf_stone_boss", "damage"}}) {
    Ask(std::string("Enemies/") + boss, "cast");
    Play(3);
    EXPECT_EQ(Heard(call), 1) << boss;
  }
}

}  // namespace creatures_test
