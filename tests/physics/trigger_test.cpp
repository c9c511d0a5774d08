/*
 * Checks when trigger callbacks fire, in what order and for which colliders, and then how the
 * layer table decides who may meet. The trigger tests place listeners on colliders, change the
 * scene, step it and compare the notes as text. Since Heard empties the list, each comparison
 * covers what happened after the one before. The layer tests use the plain fixture, so the table
 * of Stage does not get in their way.
 */
#include "physics/stage.h"

namespace physics_test {

using Trigger = Stage;

TEST_F(Trigger, ExitFiresWhenObjectIsMovedOutNotWhenDisabled) {
  using Change = void (*)(SphereCollider & zone, SphereCollider & ball);
  const Texts nothing, exit{"zone exit ball"}, enter{"zone enter ball"};
  // Each case makes a change, then undoes it, with three steps after both. The radii add up to 1 +
  // 0.5 = 1.5, so a ball at 1.6 is out and at 1.4 is in again. Moving, shrinking or changing
  // layers gives an exit; disabling gives none, yet enabling again gives a new enter.
  struct Case {
    const char* name;
    Change change;
    Texts heard;
    Change undo;
    Texts heardThen;
  };
  // clang-format off
  const Case cases[] = {
      {"moved out", [](auto&, auto& b) { b.transform().SetPosition({1.6f, 0, 0}); }, exit,
                    [](auto&, auto& b) { b.transform().SetPosition({1.4f, 0, 0}); }, enter},
      {"zone far away", [](auto& z, auto&) { z.transform().SetPosition({90, 0, 0}); }, exit,
                        [](auto& z, auto&) { z.transform().SetPosition({}); }, enter},
      {"radius", [](auto& z, auto&) { z.SetRadius(0.1f); }, exit, [](auto& z, auto&) { z.SetRadius(9); }, enter},
      {"scale", [](auto& z, auto&) { z.transform().SetLocalScale(kOne / 9); }, exit,
                [](auto& z, auto&) { z.transform().SetLocalScale(kOne); }, enter},
      {"layer", [](auto& z, auto& b) { z.object().SetLayer(1); b.object().SetLayer(2); }, exit,
                [](auto&, auto& b) { b.object().SetLayer(1); }, enter},
      {"disabled", [](auto&, auto& b) { b.SetEnabled(false); }, nothing, [](auto&, auto& b) { b.SetEnabled(true); }, enter},
      {"zone disabled", [](auto& z, auto&) { z.SetEnabled(false); }, nothing,
                        [](auto& z, auto&) { z.SetEnabled(true); }, enter},
      {"deactivated", [](auto&, auto& b) { b.object().SetActive(false); }, nothing,
                      [](auto&, auto& b) { b.object().SetActive(true); }, enter},
      {"off and on at once", [](auto&, auto& b) { b.SetEnabled(false); b.SetEnabled(true); }, enter,
                             [](auto&, auto&) {}, nothing},
      {"detection", [](auto&, auto& b) { b.body()->SetDetectCollisions(false); }, nothing,
                    [](auto&, auto& b) { b.body()->SetDetectCollisions(true); }, enter},
      {"kinematic", [](auto&, auto& b) { b.body()->SetKinematic(true); }, nothing,
                    [](auto&, auto& b) { b.body()->SetKinematic(false); }, nothing},
      {"destroyed", [](auto&, auto&) {}, nothing, [](auto&, auto& b) { Destroy(&b.object()); }, nothing},
  };
  // clang-format on
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    Clear();
    auto& ball = Ball("ball", {1, 0, 0});
    Floating(ball);
    // The ball is stepped before the zone exists, so the enter has to come from a zone that
    // appears around it.
    Step(2);
    auto& zone = Zone("zone", {});  // appears on top of it
    Listen(zone);
    // Three steps but one enter: a lasting overlap must not be announced again.
    ASSERT_EQ(Heard(3), enter);
    c.change(zone, ball);
    EXPECT_EQ(Heard(3), c.heard);
    c.undo(zone, ball);
    EXPECT_EQ(Heard(3), c.heardThen);
  }
}

TEST_F(Trigger, DetectsEveryKindOfBodyAndOtherTriggers) {
  Listen(Box("door", {3, 0, 0}));
  Falling(Ball("creature", {-3, 0, 0})).SetKinematic(true);
  RigidBody& sleeper = Floating(Capsule("sleeper", {0, 0, 3}));
  Listen(Zone("other", {0, 0, -3}));
  Model("rock", {0, 3, 0}, Part::Shape::Cone);
  // Long enough for the capsule to fall asleep; the check after it makes sure, as the test is
  // about a sleeping body.
  Step(150);
  ASSERT_TRUE(sleeper.isSleeping());

  Listen(Zone("zone", {}, 3));
  // Both sides of a pair are told, but creature, sleeper and rock have no listener and so leave
  // one line each. Pairs follow the order of creation.
  EXPECT_EQ(Heard(), (Texts{"door enter zone", "zone enter door", "zone enter creature", "zone enter sleeper",
                            "other enter zone", "zone enter other", "zone enter rock"}));
  EXPECT_TRUE(sleeper.isSleeping());
}

TEST_F(Trigger, IgnoresOwnBodyButDetectsEachOtherCollider) {
  RigidBody& hero = Hero({});
  hero._UseGravity = false;
  Ball("shield", {0, 1, 0}, 0.5f, &hero.object());
  Listen(Zone("reach", {}, 2, &hero.object()));
  Listen(hero);
  // Capsule, shield and reach overlap but belong to one body, so they do not trigger each other.
  EXPECT_EQ(Heard(), Texts{});

  Listen(Zone("plant", {0, 1, 0}));
  // The listener on the body hears plant twice, once for the capsule and once for the shield. For
  // reach, the listener on its own object is told.
  EXPECT_EQ(Heard(), (Texts{"hero enter plant", "plant enter capsule", "hero enter plant", "plant enter shield",
                            "reach enter plant", "plant enter reach"}));
}

TEST_F(Trigger, ReportsExitEnterAndStayInOrderUnlessPaused) {
  auto &staying = Ball("staying", {}), &coming = Ball("coming", {9, 0, 0}), &going = Ball("going", {});
  Listen(Zone("zone", {})).stays = true;
  EXPECT_EQ(Heard(), (Texts{"zone enter staying", "zone enter going"}));

  coming.transform().SetPosition({});
  going.transform().SetPosition({9, 0, 0});
  // With time stopped the moves go unreported, but they are not lost: the first step after it
  // resumes must report them.
  Clock::current().timeScale = 0;
  EXPECT_EQ(Heard(3), Texts{});
  Clock::current().timeScale = 1;
  // Exits come first, then enters, then stays. A collider gets no stay in the step in which it
  // entered.
  EXPECT_EQ(Heard(), (Texts{"zone exit going", "zone enter coming", "zone stay staying"}));

  staying.SetEnabled(false);
  // One call with 0.041 seconds runs the physics twice, hence two stays. The disabled ball leaves
  // without an exit.
  Step(1, 0.041f);
  EXPECT_EQ(Heard(0), (Texts{"zone stay coming", "zone stay coming"}));
}

TEST_F(Trigger, HandlersMayModifyScene) {
  auto& zone = Zone("zone", {});
  auto &a = Ball("a", {}), &b = Ball("b", {}), &c = Ball("c", {}), &d = Ball("d", {});
  Listen(zone).onEnter = [&](Collider& other) {
    // Destroys the zone while it is reporting, so newer, which is also inside, must never be
    // announced.
    if (other.name() == "new") return World::current().DestroyImmediate(&zone.object());
    if (&other != &a) return;
    World::current().DestroyImmediate(&b.object());
    c.SetEnabled(false);
    d.transform().SetParent(&a.transform());
    a.transform().SetPosition({9, 0, 0});
    Ball("new", {});
    Ball("newer", {});
    Collider* found[8];
    // Queries see the changes at once: zone, new and newer are left, while a and its child d are
    // away, b is destroyed and c disabled.
    EXPECT_EQ(Physics::Overlap(Shape::Sphere({}, 1), found).size(), 3u);
    throw std::runtime_error("handler failed");
  };
  // The pair with d was due already, so it is still announced although d has moved off. The
  // destroyed b and the disabled c are dropped, and the exception does not stop the rest.
  EXPECT_EQ(Heard(), (Texts{"zone enter a", "zone enter d"}));
  EXPECT_TRUE(log.Has("handler failed"));
  EXPECT_EQ(Heard(3), (Texts{"zone exit a", "zone exit d", "zone enter new"}));
}

TEST_F(Trigger, DisableCollidersFiresExitEventsImmediately) {
  Collider &ball = Ball("ball", {}), &stone = Ball("stone", {});
  Listen(Zone("zone", {}));
  Floating(ball);
  Listen(Zone("own", {}, 1, &ball.object()));
  EXPECT_EQ(Heard(),
            (Texts{"zone enter ball", "zone enter stone", "own enter stone", "zone enter own", "own enter zone"}));
  // Unlike SetEnabled(false), this fires the exits inside the call, for the colliders of children
  // too. Heard(0) proves that no step was needed, and the next line that they do not come twice.
  Physics::DisableColliders(ball.object());
  EXPECT_EQ(Heard(0), (Texts{"zone exit ball", "zone exit own"}));
  EXPECT_EQ(Heard(3), Texts{});
  ball.SetEnabled(true);
  // Only the ball was enabled again; own, on the child, stays off and silent.
  EXPECT_EQ(Heard(), Texts{"zone enter ball"});
  EXPECT_TRUE(stone.enabled());
}

TEST_F(Trigger, MeshTriggerDetectsBodiesInside) {
  auto& cloud = Model("cloud", {}, Part::Shape::Sphere, kOne * 6);
  cloud.SetTrigger(true);
  Listen(cloud);
  Falling(Ball("ball", {0, 4, 0}));
  // The ball starts above the mesh and is deep inside by now, away from its surface. Getting no
  // exit yet shows that the inside counts, not just the triangles.
  EXPECT_EQ(Heard(45), Texts{"cloud enter ball"});  // at its middle by now
  EXPECT_EQ(Heard(45), Texts{"cloud exit ball"});
}

using Layers = kit::PeerTest;

TEST_F(Layers, CollisionTableIsSymmetricAndReportsUnknownNames) {
  AddFile("layers.json", R"({"layers": ["A", "B", "C"], "collisions": {"A": ["B", "Typo"], "C": ["C"]}})");
  // Bit n stands for layer n. A lists B, so B gets A in return though it has no entry, and A does
  // not meet itself because it does not say so. The unknown name is skipped and logged.
  EXPECT_EQ(LayerTable::CollisionMask(0), 0b010u);
  EXPECT_EQ(LayerTable::CollisionMask(1), 0b001u);
  EXPECT_EQ(LayerTable::CollisionMask(2), 0b100u);
  // Numbers outside the table must give false, on either side of the pair.
  EXPECT_FALSE(LayerTable::CanCollide(-1, 0) || LayerTable::CanCollide(0, 33));
  EXPECT_EQ(log.errors(), Texts{R"(layers.json: there is no layer "Typo")"});
}

TEST_F(Layers, HeroCollidesWithExpectedLayersInShippedTable) {
  auto meet = [](const char* a, const char* b) {
    return LayerTable::CanCollide(World::LayerNumber(a), World::LayerNumber(b));
  };
  for (const char* layer : {"Default", "Terrain", "Wall", "MapRender", "GameItem", "Pet", "Hero", "Drop",
                            "TriggerLightArea", "TriggerHeroDetection", "TriggerEnemyAttack", "TriggerTargets"})
    EXPECT_TRUE(meet(layer, "Hero")) << layer;
  EXPECT_FALSE(meet("TouchRaycast", "Hero"));
  EXPECT_FALSE(meet("TriggerHeroMelee", "Hero"));
  EXPECT_FALSE(meet("TriggerHeroDetection", "Enemy"));
  // An empty log shows that neither loading the table nor looking up these names reported an
  // error.
  EXPECT_EQ(log.errors(), Texts{});
}

}  // namespace physics_test
