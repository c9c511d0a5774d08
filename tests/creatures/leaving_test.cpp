#include <random>

#include "characters/hero/parts/hero_parts.h"
#include "creatures_kit.h"
#include "data/plain_items.h"
#include "engine/space/layers.h"
#include "runtime/physics/physics.h"
#include "runtime/render/camera.h"
#include "stage/hero_camera.h"

namespace creatures_test {
namespace {

class LeavingFight : public CreatureTest, public testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(, LeavingFight,
                         testing::Values("toll_keeper", "sexton", "bailiff", "press", "aunt_bilge", "registrar",
                                         "gf_stone_boss"),
                         [](const auto& boss) { return std::string(boss.param); });

// Or so nearly that whoever breathes or lunges may be under the pointer by the time it clicks.
bool IsCovered(gameobject::Hero& hero, Vec3 point) {
  const rt::Camera& camera = hero.parts().body.camera->camera();
  const Vec3 pixel = camera.WorldToScreen(point);
  const rt::Ray ray = camera.ScreenRay({pixel.x, pixel.y});
  std::vector<rt::CastHit> hits;
  rt::Physics::CastAll(rt::Shape::Sphere(ray.origin, 0.4f), ray.direction, 100, hits,
                       Layers::ToMask(Layers::touchRaycast()));
  return !hits.empty();
}

// Neither the hero nor the boss dies. The long form, with its figures:
//   CLICKS=100 SEED=2 test_creatures --gtest_filter='*LeavingFight*'
TEST_P(LeavingFight, ClickOnGroundIsObeyedThroughoutFight) {
  auto setting = [](const char* name, int otherwise) {
    return std::getenv(name) ? std::atoi(std::getenv(name)) : otherwise;
  };
  const int clicks = setting("CLICKS", 12);
  std::mt19937 chance{std::uint32_t(setting("SEED", 1))};
  auto random = [&](float from, float to) { return from + (to - from) * float(chance() % 10000) / 10000; };

  Player& player = Play(Field(fmt::format("enemy_{}", GetParam())), kit::Hands::Mouse);
  Champion(player);
  App::settings().game.SetAutoAttack(true);
  player.fightsOnTheWay = false;
  unevenFrames = true;
  auto& hero = *rt::Ref(gameobject::GameItemObject::GetByLOID<gameobject::Hero>(player.heroID()));
  auto heal = [&] {
    auto* boss = App::game()->location()->GetBehavior<location::Enemy>("foe");
    if (boss && boss->alive()) boss->SetEnemyHealth(boss->enemy().enemyHealth());
  };

  int late = 0;
  float longest = 0, sum = 0;
  for (int click = 0; click < clicks; ++click) {
    hero.AttakTarget(Host()->sceneTarget());
    for (float left = random(0.3f, 3); left > 0; left -= 0.05f) heal(), Wait(0.05f);

    Vec3 goal;
    do {  // on the ground, within the walls, and past whatever else one could click on
      const float angle = random(0, 2 * rt::kPi);
      goal = player.position() + Vec3{std::sin(angle), 0, std::cos(angle)} * random(2, 3);
    } while (std::abs(goal.x - 15) > 12 || std::abs(goal.z - 7) > 4 || IsCovered(hero, goal));

    const double asked = vald::GameTime::gameTime();
    player.Click(goal);
    // Only a walk lets him forget the boss.
    auto obeys = [&] { return !hero.parts().targets.autoTarget; };
    while (!obeys() && vald::GameTime::gameTime() - asked < 3) Frames();
    const float took = float(vald::GameTime::gameTime() - asked);
    const std::string after = hero.parts().targets.autoTarget.loid();
    if (!after.empty() && after != "foe") continue;  // somebody had stepped under the pointer
    late += took > 0.6f;
    longest = std::max(longest, took);
    sum += took;
    Wait(random(0.1f, 0.8f));
  }
  EXPECT_EQ(late, 0) << "longest " << longest;
  if (clicks >= 100)
    fmt::print("{:14} {} of {} obeyed within 0.6 s, after {:.2f} s on average and {:.2f} s at most\n", GetParam(),
               clicks - late, clicks, sum / float(clicks), longest);
}

}  // namespace
}  // namespace creatures_test
