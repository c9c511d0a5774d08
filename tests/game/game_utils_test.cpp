/*
 * Pins down the numbers behind the combat rules: damage after armour, explosion falloff, blocking
 * angle, melee reach and the items that fit the quick panel. The checks pass plain values to
 * GameUtils and, where a rule has a limit, probe both sides of it. The quick panel test also has
 * to load an item table before it creates items.
 */
#include "game/game_utils.h"

#include "data/game_item_manager.h"
#include "data/plain_items.h"
#include "kit/game_data.h"
#include "kit/kit.h"
#include "runtime/scene/world.h"

namespace {

using namespace rpg::game;
using GameUtilsTest = kit::PeerTest;

TEST_F(GameUtilsTest, ArmourReducesAllDamageButPoisonAndDrowning) {
  using enum DamageType;
  // Armour 100 leaves a seventh of the damage. With the last check, 40 * 2 / 4 = 20 at armour 50,
  // this fits damage * multiplier / (1 + 0.06 * armour).
  for (DamageType type : {Unknown, Hit, HitNotBlockable, Explosion, Fall, Fire})
    EXPECT_FLOAT_EQ(GameUtils::CalculateDamage(10, type, 100, 1), 10.f / 7) << int(type);
  // Armour is ignored here but the multiplier still counts: 10 * 0.5 = 5.
  for (DamageType type : {Poison, PoisonOnlyHero, Drown})
    EXPECT_EQ(GameUtils::CalculateDamage(10, type, 100, 0.5f), 5) << int(type);
  EXPECT_FLOAT_EQ(GameUtils::CalculateDamage(40, 50, 2), 20);
}

TEST_F(GameUtilsTest, EveryHitDoesAtLeastOneDamage) {
  EXPECT_EQ(GameUtils::CalculateDamage(0.5f, DamageType::Hit, 0, 1), 1);
  EXPECT_EQ(GameUtils::CalculateDamage(0, 0, 1), 1);
  EXPECT_EQ(GameUtils::CalculateDamage(10, 10000, 1), 1);
}

TEST_F(GameUtilsTest, ExplosionDamageFallsOffToZeroAtItsRadius) {
  struct Case {
    float distance, radius, damage, pushback;
  };
  // The falloff is linear: at 2 of 4 half is left. A radius of zero or less must give 0 even at
  // distance 0, where a division would yield NaN.
  const Case cases[] = {{0, 4, 100, 0.5f}, {2, 4, 50, 0.25f}, {4, 4, 0, 0}, {9, 4, 0, 0},
                        {0, 0, 0, 0},      {1, 0, 0, 0},      {1, -2, 0, 0}};
  for (const Case& c : cases) {
    SCOPED_TRACE(fmt::format("{} of {}", c.distance, c.radius));
    EXPECT_FLOAT_EQ(GameUtils::CalculateExplosionDamage(c.distance, 100, c.radius), c.damage);
    EXPECT_FLOAT_EQ(GameUtils::CalculateExplosionPushback(c.distance, 100, c.radius), c.pushback);
  }
  EXPECT_EQ(GameUtils::CalculateExplosionPushback(1, -100, 4), 0);
}

TEST_F(GameUtilsTest, OnlyFrontalHitsAreBlocked) {
  const rt::Vec3 at{5, 1, -3};
  const Transformation hero(at, rt::Quat::Euler(0, 90, 0));
  struct Case {
    float up, round;  // degrees from where the hero faces
    bool blocked;
  };
  const Case cases[] = {{0, 0, true},    {0, 79.9f, true}, {0, -79.9f, true}, {0, 80.1f, false},
                        {0, 180, false}, {79.9f, 0, true}, {80.1f, 0, false}};
  for (const Case& c : cases) {
    // The 90 is the hero's own yaw, so the angles count from where he faces; the cases bracket a
    // limit of 80 degrees.
    Position attacker(at + rt::Quat::Euler(-c.up, 90 + c.round, 0) * rt::kForward * 3);
    EXPECT_EQ(GameUtils::IsDamageBlocked(hero, attacker), c.blocked) << c.up << " " << c.round;
  }
  // An attacker at the hero's very position gives no direction and counts as blocked.
  EXPECT_TRUE(GameUtils::IsDamageBlocked(hero, hero.position));
}

TEST_F(GameUtilsTest, MeleeReachIsMeasuredEdgeToEdgeIgnoringHeight) {
  struct Target {
    Position GetPosition() const { return {4, 50, 5}; }
    float radius() const { return 1.5f; }
  };
  // Horizontally the centres are 3 and 4 apart, so the distance is 5; less the radii 0.5 and 1.5
  // that leaves 3, which is still in reach.
  EXPECT_TRUE(GameUtils::IsAtMeleeDistance({1, 0, 1}, 0.5f, Target(), 3));
  EXPECT_FALSE(GameUtils::IsAtMeleeDistance({1, 0, 1}, 0.5f, Target(), 2.99f));
}

TEST_F(GameUtilsTest, QuickPanelAcceptsOnlyCombatItems) {
  kit::SetTable(
      "items",
      "id, type, value\n"
      "item_heal, heal, 5\n item_empty, heal, 0\n item_poison, heal, -5\n item_healing, healing, 5\n item_wood\n"
      "item_defence, defence\n item_attack, attack\n item_heroic, heroic\n item_speed, speed\n"
      "item_bomb, explode\n item_trap, trap");
  kit::StartGameData();
  rpg::gameitem::Item::SetHealMultiplier(1);
  auto fits = [](const char* id) {
    auto item = rpg::gameitem::GameItemManager::CreateGameItem(id);
    EXPECT_TRUE(item) << id;
    return GameUtils::IsQuickPanelItem(item.get());
  };
  for (const char* id :
       {"item_heal", "item_defence", "item_attack", "item_heroic", "item_speed", "item_bomb", "item_trap"})
    EXPECT_TRUE(fits(id)) << id;
  // item_empty and item_poison have the heal type but no positive value; item_healing has a
  // positive value but another type.
  for (const char* id : {"item_empty", "item_poison", "item_healing", "item_wood", "locobj_drop"})
    EXPECT_FALSE(fits(id)) << id;
  EXPECT_FALSE(GameUtils::IsQuickPanelItem(nullptr));
}

TEST_F(GameUtilsTest, YawIsInRadians) {
  rt::Transform& transform = rt::World::current().Create("hero").transform();
  transform.SetRotation(rt::Quat::Euler(20, -90, 0));
  // -90 degrees comes back as 270, which is 4.712389 radians, and the pitch of 20 doesn't disturb
  // it.
  EXPECT_NEAR(GameUtils::RotationY(transform), 4.712389f, 1e-4f);
}

}  // namespace
