/*
 * Drives damaging effects, from shockwaves and missiles to a beam and an explosion, on FieldTest's
 * bare field, along with effect copies that are built and steered by messages. A test places
 * dummies, makes an effect, lets time run in fixed steps and reads the hits from the recorded
 * events rather than from health. Reading the hits empties the record, so an expectation covers
 * just the time since the reading before it, and waits, moves and readings can't be reordered
 * freely.
 */
#include "field.h"
#include "game/events/fights.h"
#include "game/events/tq_event_names.h"
#include "runtime/physics/collider.h"
#include "runtime/render/particle_system.h"
#include "world/effects/axe.h"
#include "world/effects/beam.h"
#include "world/effects/damage_triggers.h"
#include "world/effects/explosion.h"
#include "world/effects/fireball.h"

namespace effects_test {
namespace {

using Attacks = FieldTest;

bool Shows(std::string_view effect) {
  return rt::World::current().Find(effect) != nullptr;
}

TEST_F(Attacks, ShockwaveHitsEachTargetOnceAndKnocksItBack) {
  Dummy("beside", {2, 0, 0}, "Hero");
  Dummy("centre", {}, "Hero");
  Dummy("dead", {0, 0, 2}, "Hero");
  Dummy("far", {5, 0, 0}, "Hero");
  Kill("dead");
  Make<AutoDamageTrigger>("shockwave");  // as a copy is: never initialised
  Make<AutoDamageTrigger>("shockwave").Init("boss", 7, DamageType::Hit, 2);
  Wait(0.2f);
  auto hits = TakeHits();
  // Four dummies but two hits: one was dead beforehand, one stands 5 away, and the uninitialised
  // trigger must add none of its own.
  ASSERT_EQ(hits.size(), 2u);
  EXPECT_EQ(hits[0].target, "beside");
  EXPECT_EQ(hits[0].damage, 7);
  EXPECT_EQ(hits[0].pushBackImpulse, game::Position(2, 0, 0));
  // This target stands on the very spot the wave starts from, so no direction can be expected,
  // just the length 2 that was given to Init.
  EXPECT_NEAR(hits[1].pushBackImpulse.length(), 2, 1e-4);

  Wait(0.2f);
  Dummy("late", {1, 0, 0}, "Hero");  // only the dust is left
  EXPECT_EQ(WhoIsHit(0.3f), Lines{});
}

TEST_F(Attacks, DamageAreaHitsEachTargetAtItsOwnIntervals) {
  GameItemObject& target = Dummy("a", {}, "Hero");
  rt::Ref cloud = &Make<AutoDamageRepeatTrigger>("poison_cloud");
  cloud->Init("imp", 1, DamageType::Poison, 3, 0);
  EXPECT_EQ(WhoIsHit(0.2f), Lines{"a"});
  Move(target, {9, 0, 0});
  Wait(0.2f);
  Move(target, {});
  // The first hit falls in the first 0.2 s. The target is back at 0.4 s, must still be spared
  // until 0.9 s and is hit by 1.2 s, so the interval of about a second runs on while it is away.
  EXPECT_EQ(WhoIsHit(0.5f), Lines{}) << "coming back brings no early hit";
  EXPECT_EQ(WhoIsHit(0.3f), Lines{"a"});

  cloud->SetEnabled(false);
  EXPECT_EQ(WhoIsHit(1.2f), Lines{});
  cloud->SetEnabled(true);
  EXPECT_EQ(WhoIsHit(0.02f), Lines{"a"});
  // By now the cloud has been enabled for 1.2 + 0.02 s, so its three seconds end about 1.8 s into
  // this wait, which leaves room for one more hit. Had the pause counted, they would end after 0.6
  // s, before that hit was due.
  EXPECT_EQ(WhoIsHit(2.5f), Lines{"a"}) << "its three seconds don't count the pause";
  EXPECT_TRUE(cloud);
}

TEST_F(Attacks, FirePillarVanishesTwoSecondsAfterChaseEnds) {
  Dummy("a", {4, 0, 0}, "Hero");
  rt::Ref pillar = &Make<FirePillar>("fire_pillar");
  pillar->Init("boss", "a", 5, DamageType::Fire, 4);
  EXPECT_FALSE(WhoIsHit(4.1f).empty());
  EXPECT_FALSE(pillar->object().Find("Flames")->Get<rt::ParticleSystem>()->isPlaying());
  Vec3 finishedAt = pillar->transform().position();
  // The chase lasts 4 s. This wait ends at 5.8 s and the next at 6.2 s, on either side of the 6 s
  // at which the pillar goes.
  EXPECT_EQ(WhoIsHit(1.7f), Lines{});
  EXPECT_EQ(pillar->transform().position(), finishedAt);
  Wait(0.4f);
  EXPECT_FALSE(pillar);
}

TEST_F(Attacks, OwnersMessagesMoveRemoteCopyOfEffect) {
  const Vec3 start{5, 0, 5};
  for (const char* path : {"Effects/fire_pillar", "Effects/HeroSkill_Ghosts", "Effects/fireball"}) {
    SCOPED_TRACE(path);
    NetObject* copy = NetObject::CreateFromNet(path, start, {});
    copy->OnMessage("pos", "no position");
    Wait(0.5f);
    EXPECT_EQ(copy->transform().position(), start);
    copy->OnMessage("pos", Vec3{9, 0, 5});
    copy->OnMessage("target", Vec3{9, 0, 5});
    Wait(0.5f);
    EXPECT_GT(copy->transform().position().x, 7);
  }

  GameItemObject& hero = Dummy("hero", {3, 0, 0});
  NetObject* aura = NetObject::CreateFromNet("Effects/HeroSkill_Aura", start, {});
  aura->OnMessage("setParent", "hero");
  aura->OnMessage("setLocalT", std::make_shared<game::Transformation>(game::Position(0, 1, 0)));
  // No time is stepped after this move, so the aura must follow as a child of the hero: its local
  // (0, 1, 0) on (4, 0, 0) gives (4, 1, 0).
  Move(hero, {4, 0, 0});
  EXPECT_EQ(aura->transform().position(), (Vec3{4, 1, 0}));
}

TEST_F(Attacks, RemotePeersCannotCreateObjectsExceptEffects) {
  for (const char* path : {"Core/Main", "HPs/hp_barrel", "Effects/../Core/Main", "Effects/fire", "Effects/none", ""}) {
    EXPECT_FALSE(INetObjectCopy::Create(path, {}, {})) << path;
    EXPECT_EQ(log.errors().size(), 1u) << path;
    // The end of the test expects an empty error log, so the one error due for each refusal is
    // dropped here.
    log.Clear();
  }
  for (auto& [skill, number] : rt::TypeOf<gameitem::HeroKinds::SkillType>().enumerators) {
    if (number == 0) continue;
    EXPECT_TRUE(INetObjectCopy::Create("Effects/HeroSkill_" + skill, {}, {})) << skill;
  }
}

TEST_F(Attacks, FireballHitsFirstLivingTargetExceptOwner) {
  for (auto [loid, z] : {std::pair{"owner", 0.f}, {"dead", 2.f}, {"first", 4.f}, {"second", 6.f}})
    Dummy(loid, {0, 0, z}, "Hero");
  Kill("dead");
  rt::Ref ball = &Make<FireballBase>("fireball", {0, 0.5f, 0});
  // Aimed at the farthest dummy from inside its owner, the ball passes the dead one at 2 and must
  // end at 4.
  ball->Init("owner", "second", {0, 0.5f, 6}, 9, DamageType::Hit);
  EXPECT_EQ(WhoIsHit(0.6f), Lines{"first"});
  EXPECT_FALSE(ball);
  EXPECT_TRUE(Shows("fireball_burst"));

  Place("hp_barrel", "barrel", {10, 0, 3});
  ball = &Make<FireballBase>("arrow", {10, 0.5f, 0});  // which spares what can be smashed
  ball->Init("owner", {}, {10, 0.5f, 6}, 9, DamageType::Hit);
  EXPECT_EQ(WhoIsHit(0.4f), Lines{});
  EXPECT_FALSE(ball);
}

TEST_F(Attacks, CannonballFliesInArcOntoItsTarget) {
  Fireball& ball = Make<Fireball>("cannonball");
  ball._Speed = 5;
  ball.InitMoving({0, 0, 10});
  EXPECT_NEAR(ball.CalculateParabolickPos(1).y, 4.55, 1e-3);
  ball.Move(2);
  EXPECT_LT(rt::Distance(ball.transform().position(), {0, 0, 10}), 1e-3);
  EXPECT_LT(ball.transform().forward().y, -0.5);
}

TEST_F(Attacks, BossIsHurtIfHisMissileExplodesBeforeLaunch) {
  Dummy("boss", {0, 0, -9});
  Dummy("hero", {0, 0, 8}, "Hero");
  auto& early = Make<StoneBossFireball>("stone_boss_fireball", {0, 1, 0});
  early.Init("boss", "hero", {}, 30, DamageType::Hit);
  early.Explode();
  // A second explosion must do nothing, or the boss would be listed twice.
  early.Explode();
  EXPECT_EQ(WhoIsHit(0.1f), Lines{"boss"});

  rt::Resources::AddFile("rock.object.json", R"({"layer": "Wall", "position": [1.05, 1, 0], "BoxCollider": {}})");
  rt::World::current().Copy(*rt::Resources::Load<rt::SceneObject>("rock"));
  Make<FireballBase>("stone_boss_fireball", {0, 1, 0}).Init("boss", "hero", {}, 30, DamageType::Hit);
  // The wall beside the missile must not set it off; the hit on the hero is due between 3.9 and
  // 5.1 s.
  EXPECT_EQ(WhoIsHit(3.9f), Lines{});
  EXPECT_EQ(WhoIsHit(1.2f), Lines{"hero"});

  rt::Ref orphan = &Make<FireballBase>("stone_boss_fireball", {0, 1, 0});
  orphan->Init("boss", "hero", {}, 30, DamageType::Hit);
  Kill("boss");
  Wait(0.1f);
  EXPECT_FALSE(orphan);
}

TEST_F(Attacks, BeamStopsAtFirstObjectExceptItsOwner) {
  rt::Resources::AddFile("Effects/beam.object.json", R"({"name": "beam", "AutoEffect": {},
    "rpg.gameobject.Beam": {"_DamageEffect": "Effects/beam_burst"},
    "children": [{"name": "_ParticlesRenderer", "ParticleSystem": {}}]})");
  rt::Resources::AddFile("Effects/beam_burst.object.json", R"({"name": "beam_burst", "AutoEffect": {}})");
  auto fire = [] {
    Beam& beam = Make<Beam>("beam", {0, 0.75f, 0});
    beam.Init("owner", 4, DamageType::Hit, 0);
    return beam._ParticlesRenderer->_LengthScale;
  };
  Dummy("owner", {});
  EXPECT_EQ(fire(), Beam::NO_TARGET_BEAM_LENGTH);
  EXPECT_FALSE(Shows("beam_burst"));

  Dummy("a", {0, 0, 7});
  // The dummy's near side is at 7 - 0.5 = 6.5, and the beam's length comes out 0.1 shorter.
  EXPECT_NEAR(fire(), 6.4, 0.05);
  // Zero seconds means no step at all, so the hit has to come from Init itself.
  EXPECT_EQ(WhoIsHit(0), Lines{"a"});
  EXPECT_TRUE(Shows("beam_burst"));

  rt::World::current().Create("wall").Add<rt::BoxCollider>().SetCenter({0, 0.75f, 4});
  EXPECT_NEAR(fire(), 3.4, 0.05);
  EXPECT_EQ(WhoIsHit(0), Lines{});
}

TEST_F(Attacks, ThrownAxeFliesInStraightLine) {
  GameItemObject& target = Dummy("a", {0, 0, 10});
  rt::Ref axe = vald::engine::ResourceHelper::Create<Axe>("Effects/axe");
  axe->Throw({0, 1, 0}, target.sceneTarget());
  Wait(0.5f);
  EXPECT_LT(rt::Distance(axe->transform().position(), {0, 1, 5}), 0.01);
  Wait(0.6f);
  EXPECT_FALSE(axe);

  Explosion* explosion = Explosion::Create("Effects/explosion", {0, 0, 9}, {});
  explosion->Explode(20, 3, "imp");
  explosion->Explode(20, 3, "imp");
  // The record has not been emptied since the start, so the list also shows that the axe sent no
  // event and that the second Explode added nothing.
  EXPECT_EQ(sent->types(), (std::vector{TQEventType::A2A_Hit, TQEventType::M2A_Exploded}));
}

}  // namespace
}  // namespace effects_test
