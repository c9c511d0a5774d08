// Effects and hazards against creatures that move and fight back.

#include "game/events/fights.h"
#include "game/events/tq_event_names.h"
#include "game/game.h"
#include "game/location/targets.h"
#include "kit/play_test.h"
#include "runtime/scene/world.h"
#include "stage/game_item_object.h"
#include "world/effects/damage_triggers.h"
#include "world/effects/fireball.h"
#include "world/effects/lighting.h"
#include "world/effects/skill_areas.h"

namespace {

using namespace rpg;
using namespace rpg::gameobject;
using game::DamageType;
using kit::Player;
using rt::Vec3;

// Sets creatures and hazards in a row and plays among them, so outcomes depend on walking, pushing
// and timing. That is why many checks wait for a condition with a time limit instead of reading it
// at a fixed moment.
class EffectsOnCreatures : public kit::PlayTest {
 protected:
  // One row of signs, with free ground around it.
  Player& PlayIn(std::string_view row, std::string_view legend, std::string_view id = kPlace) {
    // The wall is two signs wider than the row for the # at either end: six signs give eight # and
    // six dots. Two free rows lie on each side of the row itself.
    std::string wall(row.size() + 2, '#'), free(row.size(), '.');
    Player& player = Play(Place(fmt::format(R"("rows": ["{0}", "#{1}#", "#{1}#", "#{2}#", "#{1}#", "#{1}#", "{0}"],
                                               "legend": {{{3}}})",
                                            wall, free, row, legend),
                                {}, id));
    Wait(0.6f);  // who has just been loaded is immune
    return player;
  }
  static SceneTarget Target(std::string_view loid) { return GameHelpers::GetSceneTarget(loid); }
  // A creature that is gone counts as 0, so a drop in health shows even if the blow removed its
  // target.
  static float HealthOf(std::string_view loid) { return Target(loid) ? Target(loid).target()->health() : 0; }
  static bool Shows(std::string_view name) { return rt::World::current().Find(name) != nullptr; }
  template <class T>
  static T& Make(const std::string& effect, Vec3 at) {
    return *rt::Ref(NetObject::Create<T>("Effects/" + effect, at, {}));
  }
};

TEST_F(EffectsOnCreatures, TowersAndEmbersHurtEnemies) {
  PlayIn("x.@e.s", R"("x": {"id": "crossbow", "item": "hp_defense_crossbow"},
    "e": {"id": "embers", "item": "enemy_area_fire"},
    "s": {"id": "s", "item": "enemy_skeleton"})");
  // Asking for hits by attacker tells the two hazards apart, which the enemies' lost health would
  // not.
  for (const char* attacker : {"embers", "crossbow"})
    Until(
        attacker, [&] { return machine().Heard(game::TQEventType::A2A_Hit, attacker, 0) > 0; }, 8);
}

TEST_F(EffectsOnCreatures, TornadoPushesAndFreezeStopsSkeleton) {
  Player& player = PlayIn("@...s....", R"("s": {"id": "s", "item": "enemy_skeleton"})");
  // The tornado stands half a unit from the skeleton, on the player's side, so it pushes away from
  // the player. Passing 1.2 from the eye means 0.7 from where the skeleton stood.
  Vec3 eye = player.PlaceOf("s") - rt::kRight * 0.5f;
  Make<Tornado>("HeroSkill_TornadoAttack", eye).Init(player.heroID(), 1, DamageType::HitNotBlockable, 0.5f);
  Until(
      "the tornado to throw the skeleton back", [&] { return player.PlaceOf("s").x > eye.x + 1.2f; }, 1.5f);

  player.WalkTo("s", 3);
  Make<FreezeTrigger>("HeroSkill_Freeze", player.position()).Init(player.heroID(), 3);
  Wait(0.3f);
  Vec3 frozenAt = player.PlaceOf("s");
  // Running away gives the skeleton a reason to follow, so staying within 0.1 shows that it is
  // frozen and not merely content where it is.
  player.Run({-1, 0}, 1);
  EXPECT_LT(rt::Distance(player.PlaceOf("s"), frozenAt), 0.1f);
  Until(
      "the skeleton to thaw", [&] { return rt::Distance(player.PlaceOf("s"), frozenAt) > 1; }, 5);
}

TEST_F(EffectsOnCreatures, CannonballThatMissesBurstsOnGround) {
  Player& player = PlayIn("@.....", "");
  Vec3 from = player.position() + Vec3{2, 1, 0};
  // The aim is half a unit above the ground with nobody there, so the ball has to fly on and meet
  // the ground.
  Make<Fireball>("cannonball", from).Init("tower", {}, from + Vec3{3, -0.5f, 0}, 1, DamageType::Hit);
  Until(
      "the cannonball to burst", [] { return Shows("cannonball_burst"); }, 2);
  EXPECT_GT(rt::World::current().Find("cannonball_burst")->transform().position().y, -0.2f);
}

TEST_F(EffectsOnCreatures, LightningOrTornadoSendsMissileBackAtBoss) {
  AddFile("boss.tree", "var cageLOID text = cage\nStandStill\n");
  Player& player = PlayIn("@.....b...c", R"("c": {"id": "cage", "item": "hp_crate"},
    "b": {"id": "boss", "item": "enemy_gf_stone_boss", "rpg.gameobject.AutoBehaviorTree": {"_Behavior": "boss"}})",
                          "level_gloamfen_04_dungeon1");
  // The tree above keeps the boss where he is, so this place, worked out once, serves both rounds.
  Vec3 hovering = player.PlaceOf("boss") + Vec3{-4, 1.5f, 0};
  std::function<void()> skills[] = {
      [&] { Make<Lighting>("HeroSkill_LightingAttack", {}).Init(player.heroID(), Target("boss"), 1, DamageType::Hit); },
      [&] { Make<Tornado>("HeroSkill_TornadoAttack", hovering).Init(player.heroID(), 1, DamageType::Hit, 1); }};
  for (auto& skill : skills) {
    float health = HealthOf("boss");
    rt::Ref missile = &Make<StoneBossFireball>("stone_boss_fireball", hovering);
    // The missile's own damage is 0 and the skill's is 1, so a loss of more than 50 must come from
    // the missile being turned on the boss.
    missile->Init("boss", player.heroID(), {}, 0, DamageType::Hit);
    Wait(0.3f);
    ASSERT_TRUE(missile);
    skill();
    Wait(1);
    EXPECT_FALSE(missile);
    EXPECT_LT(HealthOf("boss"), health - 50);
    EXPECT_FALSE(Target("cage"));
  }
}

}  // namespace
