// Bodies and ways together, with the game's own settings: what one can do, the other agrees with.

#include "engine/space/game_object_nav_mesh_area_mask.h"
#include "nav/ground_test.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/physics/collider.h"
#include "runtime/physics/rigid_body.h"

namespace test {

class Walkers : public GroundTest {
 protected:
  Walkers() { Begin(); }

  // A floor, and a hero at the origin.
  void Begin() {
    rt::World& world = rt::World::current();
    while (!world.activeScene().roots().empty()) world.DestroyImmediate(world.activeScene().roots().back());
    settings = Navigation::Settings(0);
    sources.clear();
    Block({0, -0.5f, 0}, {30, 1, 30});
    hero = &Figure({}, 0.35f);
    hero->_Walks = true;
    hero->SetConstraints(rt::Freeze::Rotation);
  }

  rt::SceneObject& Block(Vec3 at, Vec3 size, Vec3 turn = {}) {
    sources.push_back(Source(Shape::Box, at, size, kWalkable, turn));
    rt::SceneObject& object = rt::World::current().Create("block");
    object.transform().SetPosition(at);
    object.transform().SetRotation(rt::Quat::Euler(turn));
    object.Add<rt::BoxCollider>().SetSize(size);
    return object;
  }

  // Unturned, it rises towards +x from x = 1.
  void Ramp(float degrees, float turn = 0) {
    Vec3 angles{0, turn, degrees};
    Block(rt::Quat::AxisAngle(rt::kUp, turn) * rt::kRight + rt::Quat::Euler(angles) * Vec3{10, -0.5f, 0}, {20, 1, 10},
          angles);
  }

  static rt::RigidBody& Figure(Vec3 feet, float radius) {
    rt::SceneObject& object = rt::World::current().Create("figure");
    object.transform().SetPosition(feet);
    auto& capsule = object.Add<rt::CapsuleCollider>();
    capsule.SetRadius(radius);
    capsule.SetCenter(rt::kUp);
    return object.Add<rt::RigidBody>();
  }

  // Gives the greatest height on the way.
  float Walk(Vec3 velocity, int steps) {
    float highest = -INFINITY;
    while (steps-- > 0) {
      hero->SetVelocity({velocity.x, std::min(hero->velocity().y, 1.0f), velocity.z});
      Step();
      highest = std::max(highest, at().y);
    }
    return highest;
  }

  Vec3 at() const { return hero->transform().position(); }

  Sources sources;
  rt::RigidBody* hero = nullptr;
};

TEST_F(Walkers, ClimbSlopesUpTo45Degrees) {
  for (float degrees : {15.0f, 30.0f, 44.0f, 50.0f, 60.0f, 75.0f}) {
    SCOPED_TRACE(degrees);
    Begin();
    Ramp(degrees);
    float highest = Walk({5, 0, 0}, 70);
    if (degrees > 45) {
      EXPECT_LT(highest, 0.15f);
      continue;
    }
    EXPECT_GT(highest, 1);
    Walk({}, 30);
    Vec3 stood = at();
    Walk({}, 90);
    EXPECT_TRUE(Near(at(), stood, 0.01f));
  }
}

TEST_F(Walkers, CannotClimbGullyBetweenSteepFaces) {
  for (float degrees : {60.0f, 75.0f})
    for (float aside : {0.0f, 2.0f}) {
      Begin();
      Ramp(degrees, -50);
      Ramp(degrees, 50);
      EXPECT_LT(Walk({8, 0, aside}, 100), 0.15f) << degrees << " degrees, " << aside;
    }
}

TEST_F(Walkers, PathReachesHeroOnStairsAndSteepRamps) {
  for (float rise : {0.0f, 0.2f, 0.3f}) {
    SCOPED_TRACE(rise);
    Begin();
    if (rise == 0) Ramp(44);
    for (float i = 0; rise > 0 && i < 8; ++i) Block({6 + 0.4f * i, rise * (i + 0.5f), 0}, {10, rise, 10});
    Bake(sources, {{}, {9, 9, 4}});
    EXPECT_GT(Walk({5, 0, 0}, 70), 1.5f);
    Navigation::FindPath({}, at(), rt::kAllNavAreas, path);
    EXPECT_EQ(path.status(), Status::Complete);
  }
}

TEST_F(Walkers, SlideAlongWallsAndDownThem) {
  Block({1, 5, 0}, {1, 10, 30});
  hero->transform().SetPosition({0.1f, 3, 0});
  Walk({4, 0, 3}, 50);
  EXPECT_TRUE(Near(at(), {0.15f, 0, 3}, 0.05f));
}

TEST_F(Walkers, ClimbEveryStepThatPathLeadsOver) {
  for (float height : {0.1f, 0.2f, 0.3f, 0.32f, 0.36f, 0.4f, 0.6f})
    for (Vec3 velocity : {Vec3{5, 0, 0}, {1, 0, 0}, {2, 0, 3}}) {
      SCOPED_TRACE(testing::Message() << height << " high, at " << velocity.x);
      Begin();
      Block({6, height / 2, 0}, {10, height, 30});
      Bake(sources, {{}, {5, 5, 5}});
      ASSERT_TRUE(Navigation::FindPath({}, {3, height, 0}, rt::kAllNavAreas, path));
      EXPECT_LT(Walk(velocity, 100), height + 0.15f) << "a step is no jump";
      if (height <= 0.3f) {
        EXPECT_EQ(path.status(), Status::Complete);
      }
      if (path.status() == Status::Complete || height > 0.5f) {
        EXPECT_EQ(at().x > 1.2f, height < 0.5f);
      }
    }
}

TEST_F(Walkers, CannotClimbWallOfLowStones) {
  for (int row = 0; row < 8; ++row) Block({1.5f, 0.15f + 0.3f * float(row), 0}, {1, 0.3f, 4});
  EXPECT_LT(Walk({5, 0, 0}, 60), 0.05f);
}

TEST_F(Walkers, AreNeverPushedThroughWallsByDashingCreature) {
  for (int degrees = 0; degrees <= 90; degrees += 15)
    for (auto [room, gate] : {std::pair(0.0f, false), {0.4f, false}, {0.0f, true}}) {
      Begin();
      for (rt::SceneObject* wall :
           {&Block({0.45f + room, 2, 0}, {0.2f, 4, 20}), &Block({0, 2, 0.45f + room}, {20, 4, 0.2f})})
        if (gate) wall->Add<rt::RigidBody>().SetKinematic(true);
      Vec3 way = rt::Quat::AxisAngle(rt::kUp, float(degrees)) * rt::kForward;
      rt::RigidBody& wolf = Figure(way * -3, 0.6f);
      wolf.SetKinematic(true);
      for (int step = 1; step < 60; ++step) {
        wolf.transform().SetPosition(way * std::min(0.2f * float(step) - 3, room + 1));
        Walk({}, 1);
        ASSERT_LT(std::max(at().x, at().z), room + 0.2f) << degrees << " degrees";
      }
    }
}

TEST_F(Walkers, StayNearNavMeshWhenPressedAgainstWalls) {
  for (float turn : {0.0f, 10.0f, 30.0f, 45.0f})
    for (float shift : {0.0f, 0.07f, 0.15f}) {
      Begin();
      Block({2 + shift, 2, 0}, {1, 4, 12}, {0, turn, 0});
      Bake(sources, {{}, {8, 5, 8}});
      Walk(rt::Quat::AxisAngle(rt::kUp, turn) * Vec3{3, 0, 0}, 50);
      rt::NavHit hit;
      EXPECT_TRUE(Navigation::FindGround(at(), 0.15f, rt::kAllNavAreas, hit)) << turn << " degrees, " << shift;
    }
}

TEST_F(Walkers, KeepTheirNavAreaAtEdgeOfLedge) {
  Block({0, 1, 0}, {4, 2, 4}, {0, 20, 0});
  Bake(sources, {{}, {5, 5, 5}});
  rpg::GameObjectNavMeshAreaMask::SetLocator([&](const std::string&) { return at(); });
  for (Vec3 brink : {Vec3{2, 2, 0}, {0, 2, -2}, {1.95f, 2, 1.95f}}) {
    hero->transform().SetPosition(rt::Quat::AxisAngle(rt::kUp, 20) * brink);
    Walk({}, 20);
    ASSERT_GT(at().y, 1.9f);
    EXPECT_EQ(rpg::GameObjectNavMeshAreaMask::GetMask("hero"), Bit(kWalkable));
  }
}

TEST_F(Walkers, NearestNavMeshPointLiesInRequestedArea) {
  Bake({Floor(), Source(Shape::ModifierBox, {}, {6, 2, 6}, kLight, {0, 20, 0})});
  for (int degrees = 0; degrees < 360; degrees += 10) {
    rt::NavHit hit;
    ASSERT_TRUE(
        Navigation::FindGround(rt::Quat::AxisAngle(rt::kUp, float(degrees)) * rt::kForward, 5, Bit(kWalkable), hit));
    EXPECT_EQ(MaskAt(hit.position), Bit(kWalkable)) << degrees;
  }
}

TEST_F(Walkers, KeepPaceWithAgentsThroughLongFrame) {
  Bake(sources);
  auto& agent = rt::World::current().Create("wolf").Add<rt::NavAgent>();
  agent.SetDestination({14, 0, 0});
  hero->SetVelocity({agent._Speed, 0, 0});
  Step(1, 3);
  EXPECT_NEAR(agent.position().x, at().x, 0.1f);
  EXPECT_GT(at().x, 1);
  EXPECT_EQ(rt::Clock::current().delta(), 3);
}

}  // namespace test
