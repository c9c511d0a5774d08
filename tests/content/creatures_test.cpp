#include "characters/creatures/boss_fight.h"
#include "characters/creatures/damage_point.h"
#include "data/game_param_manager.h"
#include "data/plain_items.h"
#include "engine/animation/animator_state.h"
#include "kit/game_data.h"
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
  RT_CALL(OnAnimationEvent, OnAnimationDamage);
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
TEST_F(CreaturesTest, EveryAnimationIsReachedAndEndsUnlessLooped) {
  const std::pair<const char*, const char*> kStates[] = {
      {"idle", "idle"}, {"run", "run"},    {"attackIdle", "attackIdle"}, {"die", "dead"},
      {"cast", "idle"}, {"cast2", "idle"}, {"activation", "idle"},       {"spawn", "idle"}};
  for (const std::string& path : creatures())
    for (auto [asked, after] : kStates) {
      SCOPED_TRACE(path + " " + asked);
      Ask(path, asked);
      Play(0.1f);
      EXPECT_TRUE(HasReached(asked));
      Play(7.5f);  // some are stunned for a while
      EXPECT_TRUE(IsIn(after));
    }
}

TEST_F(CreaturesTest, NoAttackHitsWithinItsFirstHalfSecond) {
  struct Move {
    std::string_view creature, attack, after;
    int blows;
  };
  constexpr Move kOthers[] = {
      {"imp", "melee2", "dash", 0},  // its body hits, not its clip
      {"toll_keeper", "rangedAttack2", "dash", 0},
      {"sexton", "instantRangedAttack", "attackIdle", 0},         // he comes up from below
      {"aunt_bilge", "instantRangedAttack", "attackIdle", 0},     // she is upset
      {"bailiff", "melee2", "attackIdle", 9},                     // page by page
      {"gf_stone_boss", "instantRangedAttack", "attackIdle", 2},  // a stone on either side of where he lands
  };
  for (const std::string& path : creatures())
    for (std::string attack : {"melee", "melee2", "rangedAttack", "rangedAttack2", "instantRangedAttack"}) {
      SCOPED_TRACE(path + " " + attack);
      Ask(path, attack.c_str());
      Play(0.5f);
      EXPECT_TRUE(HasReached(attack.c_str()));
      EXPECT_EQ(Heard("damage"), 0);
      auto isThis = [&](const Move& move) { return path.ends_with(move.creature) && attack == move.attack; };
      const Move* other = std::ranges::find_if(kOthers, isThis);
      const Move move = other == std::end(kOthers) ? Move{{}, {}, "attackIdle", 1} : *other;
      EXPECT_TRUE(attack != "instantRangedAttack" || Heard("setInstantRangedAttackPos") || other != std::end(kOthers));
      Play((move.blows > 1 ? 3.2f : 2.3f) / animator->_Speed);
      EXPECT_TRUE(IsIn(move.after.data()));
      EXPECT_EQ(Heard("damage"), move.blows);
    }
}

// The foot that is on the ground may slide, but at most a fifth of the distance that the creature walks.
TEST_F(CreaturesTest, FeetStayOnGroundWhileWalking) {
  using rpg::GameParamManager;
  constexpr std::string_view kLegs[] = {"LeftLeg", "RightLeg", "ForeLeft", "ForeRight", "HindLeft", "HindRight"};
  constexpr float kSeconds = 4, kMaxSlide = 0.2f;
  struct Foot {
    rt::Transform* leg;
    rt::Vec3 sole;  // in the leg's space
    rt::Vec3 place() const { return leg->ToWorld(sole); }
  };
  kit::StartGameData();
  int walkers = 0;
  for (const std::string& path : creatures()) {
    const std::string id = path.substr(path.rfind('/') + 1);
    const float speed =
        id.starts_with("pet_") ? GameParamManager::GetPet(id)->speed : GameParamManager::GetEnemy(id)->speed;
    Ask(path, "run");
    std::vector<Foot> feet;
    for (rt::Transform* part : animator->object().GetAllInChildren<rt::Transform>())
      if (std::ranges::count(kLegs, part->object().name()))
        feet.push_back({part, part->ToLocal({part->position().x, 0, part->position().z})});
    if (speed <= 0 || feet.empty()) continue;
    ++walkers;
    Play(1);
    const float way = speed * kSeconds;
    float slide = 0;
    for (float time = 0; time < kSeconds; time += kStep) {
      std::vector<float> before;
      for (const Foot& foot : feet) before.push_back(foot.place().z);
      animator->transform().SetPosition(animator->transform().position() + rt::kForward * (speed * kStep));
      Play(kStep / 2);  // one step
      const auto lowest = std::ranges::min_element(feet, {}, [](const Foot& foot) { return foot.place().y; });
      slide += lowest->place().z - before[std::size_t(lowest - feet.begin())];
    }
    EXPECT_LT(std::abs(slide / way), kMaxSlide) << path;
  }
  EXPECT_GT(walkers, 10);
}

// Or it isn't worth its key. Who meets a boss at a level has what was on sale before it.
TEST_F(CreaturesTest, BestShieldBlocksAboutHalfOfBossDamage) {
  using rpg::GameParamManager;
  kit::StartGameData();
  auto damage = [](const char* id) { return float(GameParamManager::GetEnemy(id)->damage); };
  auto blockAt = [](int level) {
    int best = 0;
    for (const std::string& id : GameParamManager::GetShields()) {
      const auto shield = GameParamManager::GetShield(id);
      for (int i = 0; const auto* upgrade = shield->GetUpgrade(i); ++i)
        if (upgrade->heroLevel() < level) best = std::max(best, upgrade->block());
    }
    return float(best + 1);  // the arm counts, too
  };
  EXPECT_GE(blockAt(1), damage("enemy_wolf"));
  for (auto [boss, level] : {std::pair{"enemy_toll_keeper", 5},
                             {"enemy_bailiff", 6},
                             {"enemy_sexton", 7},
                             {"enemy_press", 8},
                             {"enemy_aunt_bilge", 10},
                             {"enemy_registrar", 12},
                             {"enemy_gf_stone_boss", 12}}) {
    float blow = 0;
    for (auto* point : rt::Resources::Load<rt::SceneObject>(std::string("Enemies/") + boss)
                           ->GetAllInChildren<rpg::gameobject::DamagePoint>())
      if (point->pointID() == "slam") blow = damage(boss) * point->_DamageMultiplier;
    EXPECT_NEAR(blockAt(level) / blow, 0.5f, 0.16f) << boss << " strikes with " << blow;
  }
}

// The enemies' table decides which creatures are bosses; the template has to add the health bar and the music.
TEST_F(CreaturesTest, EveryBossHasBossFightComponent) {
  kit::StartGameData();
  int bosses = 0;
  for (const std::string& path : creatures()) {
    const bool isBoss = rpg::gameitem::Enemy(path.substr(path.rfind('/') + 1)).isBoss();
    const bool hasFight = rt::Resources::Load<rt::SceneObject>(path)->Get<rpg::gameobject::BossFight>() != nullptr;
    EXPECT_EQ(hasFight, isBoss) << path;
    bosses += isBoss;
  }
  EXPECT_EQ(bosses, 8);
}

TEST_F(CreaturesTest, BossCastTakesEffectOnlyOnce) {
  for (auto [boss, call] : {std::pair{"enemy_toll_keeper", "onSummon"}, {"enemy_gf_stone_boss", "damage"}}) {
    Ask(std::string("Enemies/") + boss, "cast");
    Play(3);
    EXPECT_EQ(Heard(call), 1) << boss;
  }
}

}  // namespace creatures_test
