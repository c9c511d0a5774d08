#include "physics/stage.h"

namespace physics_test {

using Bodies = Stage;

TEST_F(Bodies, FallenBodiesComeToRestAndSleep) {
  struct Case {
    const char* name;
    Collider& (*make)();
    float restsAt;
  };
  static constexpr Vec3 kStart{2.3f, 2, 2.6f};
  const Case cases[] = {
      {"ball", []() -> Collider& { return Ball("it", kStart); }, 0.5f},
      {"box",
       []() -> Collider& {
         return Box("it", kStart, {1, 0.4f, 1});
       },
       0.2f},
      {"lying capsule",
       []() -> Collider& {
         auto& capsule = Capsule("it", kStart);
         capsule.SetAxis(CapsuleCollider::Axis::X);
         return capsule;
       },
       0.5f},
      {"hull",
       []() -> Collider& {
         auto& hull = Model("it", kStart, Part::Shape::Cylinder, {1, 0.4f, 1});
         hull.SetConvex(true);
         return hull;
       },
       0.2f},
  };
  for (bool onMesh : {false, true})
    for (const Case& c : cases) {
      SCOPED_TRACE(fmt::format("{} on a {}", c.name, onMesh ? "mesh" : "box"));
      Clear();
      std::string ground = onMesh ? Grid(6).name() : Floor().name();
      RigidBody& body = Falling(c.make());
      Listen(body);
      EXPECT_EQ(Heard(400), Texts{"it hits " + ground});
      EXPECT_NEAR(body.transform().position().y, c.restsAt, 0.005f);
      EXPECT_TRUE(Near(body.transform().position(), {kStart.x, c.restsAt, kStart.z}, 0.1f));
      EXPECT_TRUE(body.isSleeping());
    }
}

TEST_F(Bodies, SleepingBodyWakesWhenItsSupportChanges) {
  // clang-format off
  const std::pair<const char*, void (*)(BoxCollider& shelf, RigidBody& lower)> cases[] = {
      {"shelf destroyed", [](auto& shelf, auto&) { Destroy(&shelf.object()); }},
      {"shelf lowered", [](auto& shelf, auto&) { shelf.transform().SetPosition({0, -9, 0}); }},
      {"shelf shrunk", [](auto& shelf, auto&) { shelf.SetSize({0.1f, 0.1f, 0.1f}); }},
      {"layers part", [](auto& shelf, auto& lower) { shelf.object().SetLayer(1); lower.object().SetLayer(2); }},
      {"lower destroyed", [](auto&, auto& lower) { Destroy(&lower.object()); }},
      {"lower taken away", [](auto&, auto& lower) { lower.transform().SetPosition({9, 0, 0}); }},
      {"lower goes and comes back smaller", [](auto&, auto& lower) {
         SceneObject& object = lower.object();
         World::current().DestroyImmediate(&lower);
         Step();
         object.Get<BoxCollider>()->SetSize({1, 0.2f, 1});
         object.Add<RigidBody>();
       }},
      {"lower undetected", [](auto&, auto& lower) { lower.SetDetectCollisions(false); }},
      {"lower renewed and kicked", [](auto&, auto& lower) {
         lower.SetEnabled(false);
         lower.SetEnabled(true);
         lower.AddForce({20, 0, 0}, ForceMode::Impulse);
       }},
  };
  // clang-format on
  for (auto [name, disturb] : cases) {
    SCOPED_TRACE(name);
    Clear();
    auto& shelf = Box("shelf", {0, -0.5f, 0}, {3, 1, 3});
    RigidBody &lower = Falling(Box("lower", {0, 0.5f, 0})), &upper = Falling(Box("upper", {0.1f, 1.6f, 0}));
    Step(200);
    ASSERT_TRUE(upper.isSleeping());
    ASSERT_TRUE(Near(upper.transform().position(), {0.1f, 1.5f, 0}, 0.01f));
    disturb(shelf, lower);
    Step(30);
    EXPECT_LT(upper.transform().position().y, 1.2f);
  }
}

TEST_F(Bodies, ObeyForcesGravityAndDrag) {
  const std::pair<ForceMode, float> modes[] = {{ForceMode::Force, 0.05f},
                                               {ForceMode::Acceleration, 0.2f},
                                               {ForceMode::Impulse, 2.5f},
                                               {ForceMode::VelocityChange, 10}};
  for (auto [mode, speed] : modes) {
    SceneObject& object = Make("debris", {});
    object.SetActive(false);  // creation callbacks push bodies that do not run yet
    auto& body = object.Add<RigidBody>();
    body._Mass = 4;
    body.AddForce({10, 0, 0}, mode);
    object.SetActive(true);
    Step(50);
    EXPECT_TRUE(Near(body.velocity(), {speed, -9.81f, 0})) << EnumName(mode);
    EXPECT_NEAR(body.transform().position().x, speed, 1e-3f);
  }

  RigidBody& feather = Falling(Ball("feather", {}));
  feather._Drag = 10;
  feather._AngularDrag = 0;
  feather.SetAngularVelocity({0, kPi / 2, 0});
  feather.SetVelocity({NAN, 0, 0});
  EXPECT_EQ(log.errors().size(), 1u);
  Step(50);
  EXPECT_TRUE(Near(feather.velocity(), {0, -0.981f, 0}));
  EXPECT_TRUE(Near(feather.transform().forward(), kRight));
}

TEST_F(Bodies, ExplosionsPushBodies) {
  struct Case {
    Vec3 center;
    float radius, upwards;
    Vec3 velocity;
  };
  for (Case c : {Case{{-40, 1, 0}, 0, 0, {10, 0, 0}}, Case{{0, 1, 3}, 4, 0, {0, 0, -2.5f}}, Case{{0, 1, 5}, 4, 0, {}},
                 Case{{-3, 1, 0}, 0, 4, {6, 8, 0}}, Case{{0, 1, 0}, 0, 0, {0, 10, 0}}}) {
    auto& ball = Ball("ball", {});
    ball.SetCenter(kUp);
    Falling(ball).AddExplosionForce(10, c.center, c.radius, c.upwards, ForceMode::Impulse);
    EXPECT_TRUE(Near(ball.body()->velocity(), c.velocity));
  }
}

TEST_F(Bodies, DoNotMoveAlongFrozenAxesOrWhileKinematic) {
  RigidBody& body = Falling(Box("box", {}));
  body.SetVelocity({1, 0, 1});
  body.SetAngularVelocity({1, 1, 1});
  body.SetConstraints(Freeze::PositionX | Freeze::PositionY | Freeze::RotationX | Freeze::RotationZ);
  Step(50);
  EXPECT_TRUE(Near(body.transform().position(), {0, 0, 1}));
  EXPECT_TRUE(Near(body.transform().up(), kUp));
  EXPECT_GT(body.transform().forward().x, 0.7f);

  body.SetConstraints(Freeze::None);
  body.SetKinematic(true);
  body.SetVelocity({5, 0, 0});
  Step(10);
  EXPECT_TRUE(Near(body.transform().position(), {0, 0, 1}));
  body.transform().SetPosition({7, 7, 7});
  Step();
  body.SetKinematic(false);
  Step(50);
  EXPECT_TRUE(Near(body.transform().position(), {7, 2, 7}, 0.01f));
}

TEST_F(Bodies, HeroIsStoppedByImmovableBodies) {
  const std::pair<const char*, void (*)(BoxCollider&)> cases[] = {
      {"scenery", [](auto&) {}},
      {"kinematic", [](auto& box) { Falling(box).SetKinematic(true); }},
      {"light and frozen",
       [](auto& box) { Falling(box).SetConstraints(Freeze::PositionX | Freeze::PositionZ | Freeze::Rotation); }},
  };
  for (auto [name, prepare] : cases) {
    SCOPED_TRACE(name);
    Clear();
    Floor();
    auto& crate = Box("crate", {3, 0.5f, 0});
    prepare(crate);
    RigidBody& hero = Hero({});
    hero._Mass = 80;
    Walk(hero, {5, 0, 0}, 80);
    EXPECT_TRUE(Near(hero.transform().position(), {2.15f, 0, 0}, 0.01f));
    EXPECT_TRUE(Near(crate.transform().position(), {3, 0.5f, 0}, 0.01f));
  }
}

TEST_F(Bodies, HeroRunsOverSeamsWithoutTripping) {
  for (bool onMesh : {false, true}) {
    Clear();
    if (onMesh) Grid(20);
    for (int i = 0; i < 20; ++i) {
      if (!onMesh) Box("tile", {i + 0.5f, -0.5f, 2}, {1, 1, 9});
      Box("wall", {i + 0.5f, 1, 3.5f}, {1, 2, 1});
    }
    RigidBody& hero = Hero({1, 0, 1.2f});
    for (int i = 0; i < 150; ++i) {
      Walk(hero, {5.3f, 0, 1});
      ASSERT_NEAR(hero.transform().position().y, 0, 0.001f) << "step " << i << ", mesh " << onMesh;
    }
    EXPECT_TRUE(Near(hero.transform().position(), {16.9f, 0, 2.65f}, 0.01f));
  }
}

TEST_F(Bodies, CrateSlidesOverSeamsUntilFrictionOrWallStopsIt) {
  for (bool onMesh : {false, true}) {
    SCOPED_TRACE(onMesh);
    Clear();
    if (onMesh) Grid(20);
    for (int i = 0; i < 20 && !onMesh; ++i) Box("tile", {i + 0.5f, -0.5f, 5}, {1, 1, 10});
    Model("wall", {5, 1, 6}, Part::Shape::Quad, kOne * 3).transform().SetRotation(Quat::Euler(0, 90, 0));
    RigidBody& free = Falling(Box("free", {1, 0.2f, 2.2f}, {1, 0.4f, 1}));
    RigidBody& stopped = Falling(Box("stopped", {1, 0.2f, 6}, {1, 0.4f, 1}));
    Step(5);
    free.SetVelocity({10, 0, 0});
    stopped.SetVelocity({8, 0, 0});
    Step(300);
    EXPECT_TRUE(Near(free.transform().position(), {1 + 100 / (2 * 0.6f * 9.81f), 0.2f, 2.2f}, 0.3f));
    EXPECT_TRUE(Near(stopped.transform().position(), {4.5f, 0.2f, 6}, 0.2f));
    EXPECT_TRUE(free.isSleeping() && stopped.isSleeping());
  }
}

TEST_F(Bodies, FastBodiesCannotPassThroughMeshWalls) {
  Model("room", {0, 2, 0}, Part::Shape::Box, {6, 4, 6});
  RigidBody& hero = Hero({0, 0.5f, 0});
  std::vector<RigidBody*> bodies{&hero};
  for (int i = 0; i < 4; ++i) {
    Vec3 at{i - 1.5f, 2, 1.5f};
    bodies.push_back(i % 2 ? &Falling(Box("box", at, kOne * 0.6f)) : &Falling(Ball("ball", at, 0.3f)));
  }
  for (int round = 0; round < 12; ++round) {
    for (RigidBody* body : bodies) {
      body->_CollisionMode = CollisionMode::ContinuousDynamic;
      if (body != &hero) body->SetVelocity(Quat::Euler(0, float(randomEngine()() % 360), 0) * Vec3{0, 3, 15});
    }
    Walk(hero, Quat::Euler(0, round * 45.0f, 0) * kForward * 6, 40);
    for (RigidBody* body : bodies)
      ASSERT_TRUE((Bounds{{0, 1.9f, 0}, {2.9f, 2, 2.9f}}.Contains(body->transform().position()))) << body->name();
  }
}

// Two potions make a hero as fast as this one. If he got into the gap, he would be stuck there once they wear off.
TEST_F(Bodies, FastHeroStaysOutOfGapNarrowerThanHimself) {
  Floor();
  Box("west", {-0.83f, 1, 3}, {1, 2, 0.2f});
  Box("east", {0.83f, 1, 3}, {1, 2, 0.2f});
  RigidBody& hero = Hero({});
  for (float start = 0; start < 0.3f; start += 0.02f) {
    hero.transform().SetPosition({0, 0, start});
    Walk(hero, {0, 0, 7}, 40);
    EXPECT_LT(hero.transform().position().z, 3) << "from " << start;
  }
}

TEST_F(Bodies, HeroPushesHeavyCrateWithoutStopping) {
  Floor();
  RigidBody &hero = Hero({}), &crate = Falling(Box("crate", {0, 0.5f, 1}));
  crate._Mass = 3;
  crate.SetConstraints(Freeze::Rotation);
  Walk(hero, {0, 0, 4}, 50);
  EXPECT_GT(hero.transform().position().z, 3);
}

TEST_F(Bodies, FastHeroWalksThroughHeroWhoGivesWay) {
  Floor();
  RigidBody &hero = Hero({}), &friendly = Hero({0, 0, 2});
  friendly.SetKinematic(true);
  friendly.passedBy = &hero;
  Walk(hero, {0, 0, 7}, 40);
  EXPECT_NEAR(hero.transform().position().z, 5.6f, 0.1f);
}

TEST_F(Bodies, HeroClimbsRampAndIsLiftedByPlatform) {
  Floor();
  Model("ramp", {0, 0.5f, 4}, Part::Shape::Wedge, {4, 1, 4});
  auto& pan = Box("pan", {0, 0.5f, 8}, {4, 1, 4});
  RigidBody& hero = Hero({});
  Walk(hero, {0, 0, 4}, 105);
  Walk(hero, {}, 10);
  EXPECT_NEAR(hero.transform().position().y, 1, 0.01f);
  EXPECT_GT(hero.transform().position().z, 7);
  for (int i = 0; i < 60; ++i) {
    if (i < 50) pan.transform().SetPosition(pan.transform().position() + kUp * 0.02f);
    Walk(hero, {});
  }
  EXPECT_NEAR(hero.transform().position().y, 2, 0.01f);
}

TEST_F(Bodies, HeroSinksWhileHisColliderIsRaised) {
  Floor();
  RigidBody& hero = Hero({});
  Listen(hero);
  Transform& capsule = hero.transform().child(0);
  for (int i = 0; i < 250; ++i) {
    capsule.SetLocalPosition(kUp * (i * 0.002f));
    Walk(hero, {1, 0, 0});
  }
  EXPECT_TRUE(Near(hero.transform().position(), {5, -0.5f, 0}, 0.01f));
  EXPECT_EQ(Heard(0), Texts{"hero hits floor"});

  hero.transform().SetPosition(capsule.position());
  capsule.SetLocalPosition({});
  Walk(hero, {}, 2);
  EXPECT_TRUE(Near(hero.transform().position(), {5, 0, 0}, 0.01f));
}

TEST_F(Bodies, EachColliderKeepsItsLayerInCollisions) {
  Floor().object().SetLayer(1);
  auto& body = Make("body", {4, 2, 0}).Add<RigidBody>();
  auto& foot = Ball("foot", {0, -1, 0}, 0.5f, &body.object());
  foot.object().SetLayer(2);
  Ball("belly", {}, 0.5f, &body.object());
  Listen(body).onBump = [](const Collision& collision) {
    EXPECT_TRUE(Near(collision.point, {4, 0, 0}, 0.01f));
    EXPECT_TRUE(Near(collision.normal, kUp));
    EXPECT_EQ(collision.other.object().layer(), 1);
  };
  Listen(*World::current().Find("floor")->Get<Collider>());
  EXPECT_EQ(Heard(60), (Texts{"floor hits belly", "body hits floor"}));
  EXPECT_NEAR(body.transform().position().y, 0.5f, 0.005f);

  body.transform().SetPosition({4, 2, 0});
  foot.object().SetLayer(0);
  EXPECT_EQ(Heard(60), (Texts{"floor leaves belly", "body leaves floor", "floor hits foot", "body hits floor"}));
  EXPECT_NEAR(body.transform().position().y, 1.5f, 0.005f);
}

TEST_F(Bodies, FastBodyFallsThroughFloorOnlyInDiscreteMode) {
  Grid(4);
  for (CollisionMode mode : {CollisionMode::Discrete, CollisionMode::ContinuousDynamic}) {
    RigidBody& body = Falling(Box("box", {2, 3.5f, 2}, kOne * 0.3f));
    body._CollisionMode = mode;
    body.SetConstraints(Freeze::Rotation);
    body.SetVelocity({0, -50, 0});
    Step(30);
    if (mode == CollisionMode::Discrete) EXPECT_LT(body.transform().position().y, -9);
    else EXPECT_TRUE(Near(body.transform().position(), {2, 0.15f, 2}, 0.01f));
  }
}

TEST_F(Bodies, CarriedBodyStaysInHandAndFallsWhenDropped) {
  for (bool kinematic : {false, true}) {
    Clear();
    Floor();
    auto& box = Box("item", {9, 0.5f, 9});
    RigidBody &item = Falling(box), &hero = Hero({});
    item._Interpolate = hero._Interpolate = true;
    Listen(hero).onFixedUpdate = [&] {
      hero.SetVelocity({3, 0, 0});
      hero.transform().SetRotation(hero.transform().rotation() * Quat::Euler(0, 2, 0));
    };
    Step(9, 0.013f);
    box.SetEnabled(false);
    item.SetKinematic(kinematic);
    item.SetConstraints(Freeze::All);
    item.transform().SetParent(&hero.transform());
    item.transform().SetLocalPosition({0, 2, 1});
    for (int i = 0; i < 60; ++i) {
      Step(1, 0.013f);
      ASSERT_TRUE(Near(item.transform().localPosition(), {0, 2, 1})) << i;
    }
    Vec3 released = item.transform().position();
    EXPECT_GT(released.x, 2);
    item.transform().SetParent(nullptr);
    hero.SetKinematic(true);
    item.SetKinematic(false);
    item.SetConstraints(Freeze::Rotation);
    box.SetEnabled(true);
    Step(60);
    EXPECT_TRUE(Near(item.transform().position(), {released.x, 0.5f, released.z}, 0.01f));
  }
}

TEST_F(Bodies, ChildOfFallingBodyFallsNoFasterThanParent) {
  RigidBody &child = Falling(Ball("child", {3, 0, 0})), &parent = Falling(Ball("parent", {}));
  child.transform().SetParent(&parent.transform());
  Step(50);
  EXPECT_TRUE(Near(child.transform().position(), {3, -5, 0}, 0.01f));
  parent.transform().SetPosition({20, 0, 0});
  Step();
  EXPECT_TRUE(Near(child.transform().position(), {23, -0.2f, 0}, 0.01f));
}

TEST_F(Bodies, InterpolationIsSmoothAndDoesNotChangePhysics) {
  RigidBody &smooth = Floating(Ball("smooth", {})), &plain = Floating(Ball("plain", {0, 0, 5}));
  smooth._Interpolate = true;
  smooth.SetVelocity({6, 0, 0});
  plain.SetVelocity({6, 0, 0});
  Listener& listener = Listen(smooth);
  listener.onFixedUpdate = [&] { EXPECT_NEAR(smooth.transform().position().x, plain.transform().position().x, 1e-5f); };
  std::vector<float> seen;
  listener.onUpdate = [&] {
    seen.push_back(smooth.transform().position().x);
    smooth.transform().SetRotation(Quat::Euler(0, float(seen.size()), 0));
  };
  Step(60, 1 / 120.0f);
  for (std::size_t i = 3; i < seen.size(); ++i) ASSERT_NEAR(seen[i] - seen[i - 1], 0.05f, 1e-4f) << i;

  listener.onFixedUpdate = nullptr;
  smooth.transform().SetPosition({100, 0, 0});  // no sliding there
  Step(1, 1 / 120.0f);
  EXPECT_NEAR(seen.back(), 100, 0.13f);
}

using Joints = Stage;

TEST_F(Joints, HeroPushesAndPullsBlockOverTiles) {
  for (int i = -8; i < 8; ++i) Box("tile", {float(i), -0.5f, 0}, {1, 1, 20});
  RigidBody &hero = Hero({}), &block = Falling(Box("block", {1, 0.5f, 0}));
  const Freeze resting = Freeze::Rotation | Freeze::PositionX | Freeze::PositionZ;
  block.SetConstraints(resting);
  Step(150);
  Ref<FixedJoint> joint = &hero.object().Add<FixedJoint>();
  joint->_ConnectedBody = &block;
  joint->_EnableCollision = true;
  hero.transform().SetForward(kRight);

  for (Vec3 velocity : {Vec3{2, 0, 0}, Vec3{-2, 0, 0}, Vec3{0, 0, 2}}) {
    Vec3 from = block.transform().position();
    block.SetConstraints(Freeze::Rotation | Freeze::PositionY);
    Walk(hero, velocity, 100);
    block.SetConstraints(resting);
    Walk(hero, {}, 20);
    EXPECT_TRUE(Near(block.transform().position(), from + velocity * 2, 0.1f));
    EXPECT_TRUE(Near(block.transform().position() - hero.transform().position(), {1, 0.5f, 0}, 0.01f));
  }
  Vec3 held = block.transform().position();
  Walk(hero, {-2, 0, 0}, 20);
  EXPECT_TRUE(Near(hero.transform().position(), held - Vec3{1, 0.5f, 0}, 0.01f));

  Destroy(&block.object());
  Step(2);
  EXPECT_FALSE(joint);
}

TEST_F(Joints, KinematicHolderDragsSleepingBodyAndReleasesIt) {
  RigidBody &holder = Falling(Ball("holder", {})), &load = Falling(Ball("load", {0.5f, 0, 0}));
  holder.SetKinematic(true);
  auto& joint = holder.object().Add<FixedJoint>();
  joint._ConnectedBody = &load;
  Listen(load);
  EXPECT_EQ(Heard(150), Texts{});  // they overlap, but do not bump
  ASSERT_TRUE(load.isSleeping());
  holder.transform().SetPlace({0, 0, 1}, Quat::Euler(0, 60, 0));
  Step(150);
  EXPECT_TRUE(Near(load.transform().position(), holder.transform().ToWorld({0.5f, 0, 0}), 0.01f));

  Destroy(&joint);
  Step(50);
  EXPECT_LT(load.transform().position().y, -3);
}

TEST_F(Joints, SpringSwingsBackToItsPlace) {
  RigidBody& body = Falling(Ball("reaction", {5, 1, 0}));
  auto& spring = body.object().Add<SpringJoint>();
  spring._Spring = 100;
  spring._Damper = 4;
  body.SetVelocity({3, 0, 0});
  float least = 5, most = 5;
  for (int i = 0; i < 300; ++i) {
    Step();
    least = std::min(least, body.transform().position().x);
    most = std::max(most, body.transform().position().x);
  }
  EXPECT_NEAR(most, 5.22f, 0.04f);
  EXPECT_LT(least, 4.95f);
  EXPECT_TRUE(Near(body.transform().position(), {5, 1 - 0.0981f, 0}, 0.01f));
}

TEST_F(Bodies, SimulationIsDeterministic) {
  auto play = [&] {
    Floor();
    Listen(Zone("zone", {}, 2));
    std::vector<RigidBody*> heap;
    for (int i = 0; i < 40; ++i) {
      Vec3 at{i % 3 * 0.7f, 1 + i * 0.6f, i % 4 * 0.4f};
      std::string name = std::to_string(i);
      heap.push_back(i % 2 ? &Falling(Box(name, at)) : &Falling(Capsule(name, at)));
      Listen(*heap.back());
    }
    Texts story = Heard(200);
    for (RigidBody* body : heap) {
      Vec3 at = body->transform().position();
      EXPECT_GT(at.y, 0.45f);
      story.push_back(fmt::format("{:a} {:a} {:a}", at.x, at.y, at.z));
    }
    return story;
  };
  Texts first = play();
  Peer other;  // beside the first, so at other addresses
  Peer::Scope running(other);
  EXPECT_EQ(play(), first);
  EXPECT_GT(first.size(), 200u);
}

}  // namespace physics_test
