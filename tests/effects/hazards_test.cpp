/*
 * Runs ground hazards, traps, towers and smashable objects on FieldTest's field and checks whom
 * they hit, when, and what comes out of them. Many checks are timelines: a wait, then the targets
 * hit during it. Targets are placed, moved, hidden or killed between two readings to change what
 * the later one may contain, so the order of the steps is part of the test.
 */
#include "world/hazards/hazards.h"
#include "game/events/custom.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"

#include "field.h"
#include "foundation/random.h"
#include "game/hero/hero.h"
#include "stage/signs.h"
#include "world/hazards/tower.h"

namespace effects_test {
namespace {

class Hazards : public FieldTest {
 protected:
  using FieldTest::FieldTest;

  // Whether anything comes out of it.
  bool Smash(const std::string& loid) {
    // Earlier events go first, so whatever is counted below was added by this blow, which at 1000
    // damage must also remove the object.
    sent->clear();
    SendHit(App::game()->firstHeroID(), loid, 1000, DamageType::Hit);
    Wait(0.1f);
    EXPECT_FALSE(location().GetObject(loid)) << loid;
    auto added = Take<TQEvents::GameItemAddedParams>(TQEventType::M2A_GameItemAdded);
    return std::ranges::any_of(added, [](auto& item) { return item.itemID.starts_with("enemy_"); });
  }
};

TEST_F(Hazards, HarmfulGroundHitsOnEntryThenAtIntervals) {
  Place("enemy_area_thorns", "thorns", {});
  GameItemObject& target = Dummy("a", {0.5f, 0, 0});
  Wait(0.1f);
  auto hits = TakeHits();
  ASSERT_EQ(hits.size(), 1u);
  EXPECT_EQ(hits[0].damageType, DamageType::HitNotBlockable);
  // The target is 0.5 from the middle but the push is 0.3 long, so the offset gives just the
  // direction.
  EXPECT_EQ(hits[0].pushBackImpulse, game::Position(0.3f, 0, 0));
  // Together with the hit on entry that makes three in 2.2 s, about one a second.
  EXPECT_EQ(WhoIsHit(2.1f), Lines(2, "a"));
  Move(target, {5, 0, 0});
  EXPECT_EQ(WhoIsHit(2), Lines{});
}

TEST_F(Hazards, HazardForgetsTargetThatLeavesWhileHidden) {
  float x = 0;
  for (std::string item : {"enemy_area_thorns", "enemy_trap_synchro", "hp_defense_crossbow"})
    for (bool hidesItself : {true, false}) {
      std::string hazard = fmt::format("{}_{}", item, hidesItself), victim = "in_" + hazard;
      SCOPED_TRACE(hazard);
      // Each round is 60 units further on, away from the hazards left by the earlier ones.
      Vec3 place{x -= 60, 0, 0};
      Place(item, hazard, place);
      GameItemObject& target = Dummy(victim, place + rt::kRight * (item.starts_with("hp_") ? 4 : 0.3f));
      ASSERT_NE(WhoIsHit(3), Lines{});

      const std::string& hidden = hidesItself ? hazard : victim;
      TQEvents::SendM2A_Activate(hidden, false);
      Wait(1);  // what is in the air has landed
      // The target moves away while one of the two is switched off. A hazard that relied on seeing
      // it leave would go on hitting it afterwards.
      Move(target, target.transform().position() + rt::kForward * 25);
      TQEvents::SendM2A_Activate(hidden, true);
      sent->clear();
      EXPECT_EQ(WhoIsHit(4), Lines{});
      if (auto* tower = GameItemObject::GetByLOID<Tower>(hazard)) {
        EXPECT_FALSE(tower->currentTarget());
      }
      Kill(victim);
    }
}

TEST_F(Hazards, TimedTrapHitsEachTargetOnceWhileSpikesAreUp) {
  Trap& trap = Place<Trap>("enemy_trap_synchro", "trap", {});
  Dummy("early", {});
  EXPECT_EQ(WhoIsHit(1.5f), Lines{});
  EXPECT_TRUE(trap.IsInTrap("early"));
  EXPECT_EQ(WhoIsHit(0.5f), Lines{"early"});
  EXPECT_TRUE(trap.object().Find("Spikes")->activeSelf());
  // Placed at 2 s with the spikes up, this one must still be hit, while the first is not hit again
  // until the next rise, between 4.5 and 5.5 s.
  Dummy("late", {0.3f, 0, 0});
  EXPECT_EQ(WhoIsHit(2.5f), Lines{"late"});
  EXPECT_FALSE(trap.object().Find("Spikes")->activeSelf());
  EXPECT_EQ(WhoIsHit(1), (Lines{"early", "late"}));
}

TEST_F(Hazards, EachTrapTypeHasItsOwnTrigger) {
  const std::pair<std::string, std::function<void(Trap&)>> kModes[] = {
      {"trigger", [](Trap& trap) { Dummy("hero", trap.transform().position(), "Hero"); }},
      {"event", [](Trap& trap) { TQEvents::SendM2A_CustomEvent(trap.loid(), "trap_on"); }},
      {"manual", [](Trap& trap) { trap.SwitchTrapOn(); }},
  };
  float x = 0;
  for (auto& [mode, cause] : kModes) {
    SCOPED_TRACE(mode);
    Trap& trap = Place<Trap>("enemy_trap_" + mode, mode, {x += 5, 0, 0});
    Dummy("on_" + mode, {x, 0, 0},
          mode == "event" ? "Hero" : "Enemy");  // whoever springs that one may stand there, too
    // Switching on is what springs a manual trap; the other two must not react to it, hence no
    // hits in the next 2 s.
    if (mode != "manual") trap.SwitchTrapOn();
    EXPECT_EQ(WhoIsHit(2), Lines{});
    cause(trap);
    // Counts just the dummy on the trap, since in the first mode the hero who springs it stands
    // there as well.
    EXPECT_EQ(std::ranges::count(WhoIsHit(2), "on_" + mode), 1);
    EXPECT_EQ(trap.state(), Trap::State::Down);
  }
}

TEST_F(Hazards, CannonTowerCannotHitNearTargets) {
  Tower& crossbow = Place<Tower>("hp_defense_crossbow", "crossbow", {});
  Dummy("a", {0, 0, -4});
  Dummy("b", {5, 0, 0});
  EXPECT_EQ(WhoIsHit(1.9f), Lines{}) << "the first shot takes two intervals";
  EXPECT_EQ(WhoIsHit(1.6f), Lines(2, "a"));
  Kill("a");
  EXPECT_EQ(WhoIsHit(1), Lines{"b"});
  EXPECT_LT(rt::DegreesBetween(crossbow._Turret->forward(), rt::kRight), 1);
  // Left alive, it would go on drawing bolts, whose hits would mix with the cannon's below.
  Kill("b");

  Tower& cannon = Place<Tower>("hp_defense_cannon", "cannon", {30, 0, 0});
  GameItemObject& target = Dummy("c", {32, 0, 0});
  EXPECT_EQ(WhoIsHit(6), Lines{});
  Move(target, {38, 0, 0});
  EXPECT_EQ(WhoIsHit(2.4f), Lines{"c"});
  EXPECT_GT(cannon._Cannon->forward().y, 0.2) << "it shoots in an arc";
}

TEST_F(Hazards, HealthBarAppearsWithFirstHit) {
  auto bars = [] { return rt::World::current().All<ui::ProgressBar>().size(); };
  std::size_t before = bars();
  Place("hp_defense_wall", "wall", {});
  Wait(0.1f);
  EXPECT_EQ(bars(), before);
  SendHit(App::game()->firstHeroID(), "wall", 100, DamageType::Hit);
  Wait(0.1f);
  EXPECT_EQ(bars(), before + 1);
  EXPECT_TRUE(rt::World::current().Find("hit_stone"));
}

TEST_F(Hazards, SmashedObjectsSpawnCreaturesOnlyIfConfigured) {
  // A fixed 0 makes the chances repeatable, and a probability of 0 must not be met even by that
  // roll.
  vald::math::Random::SetDefaultSource([] { return 0.0; });
  Place<Grave>("hp_grave_haunted", "never", {})._Probability = 0;
  EXPECT_FALSE(Smash("never"));

  Place<HPSpawnOnDead>("hp_crate_imp", "held", {})._DoNotSpawn = true;
  EXPECT_FALSE(Smash("held"));
  auto& freed = Place<HPSpawnOnDead>("hp_crate_imp", "freed", {});
  freed._DoNotSpawn = true;
  // The forced spawn must win over _DoNotSpawn.
  freed.UI_ForceSpawn();
  EXPECT_TRUE(Smash("freed"));

  Place("hp_grave_haunted", "grave", {5, 0, 0});
  EXPECT_TRUE(Smash("grave"));
}

// Runs the same field under the id of the tutorial level, where graves hold back until the hero
// has reached a certain level.
struct TutorialGraves : Hazards {
  TutorialGraves() : Hazards("level_tutorial_v2") {}
};

TEST_F(TutorialGraves, SpawnCreaturesOnceHeroReachesLevelThree) {
  for (int level : {2, 3}) {
    auto hero = App::game()->firstHero();
    // The index counts from 0, so level 3 is index 2. With the probability at 1, nothing but the
    // level decides.
    ASSERT_TRUE(hero->SetUpgradeIndex(hero->upgradeParameterName(), level - 1));
    std::string loid = fmt::format("grave{}", level);
    Place<Grave>("hp_grave_haunted", loid, {})._Probability = 1;
    EXPECT_EQ(Smash(loid), level == 3);
  }
}

}  // namespace
}  // namespace effects_test
