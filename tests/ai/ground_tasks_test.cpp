/*
 * Checks navigation tasks on small meshes that each test bakes from flat boxes of ground. The
 * fixture registers its own mesh as mesh 0, and Bake replaces the content, so later tasks and
 * direct calls see the ground that was baked last. The tests then place the body or its agent and
 * compare success, distances and chosen points.
 */
#include "../nav/ground_test.h"
#include "ai/tasks/find_flee_point.h"
#include "engine/space/nav_mesh_areas.h"
#include "engine/space/nav_mesh_helpers.h"
#include "kit/tree_test.h"
#include "runtime/nav/nav_agent.h"

namespace {

using namespace test;
using rpg::bt::tasks::FindFleePoint;

struct GroundTasksTest : kit::TreeTest {
  GroundTasksTest() {
    rpg::NavMeshAreas::Init();
    rpg::NavMeshHelpers::Init();
    rt::NavMesh::SetWaitForBakes(true);
    Navigation::SetMesh(0, &mesh);
  }
  void Bake(const Sources& sources) {
    ASSERT_TRUE(mesh.Bake(sources, {.radius = 0.4f}, kLevel));
    Step();
  }
  // The box is 1 thick and centred at y = -0.5, so its top lies at height 0, where the body
  // stands. It spans from..to along x and 40 units along z.
  static NavSource Ground(float from, float to, int area) {
    return Source(Shape::Box, {(from + to) / 2, -0.5f, 0}, {to - from, 1, 40}, area);
  }

  rt::NavMesh mesh;
};

TEST_F(GroundTasksTest, PathAndRemainingDistanceCanBeRead) {
  const std::string variables = "var left float fills _RemainingDistance\nvar found anyObject fills _StoreResult";
  for (const char* line : {"HasPath", "GetRemainingDistance", "GetBehaviour _BehaviourType=NavMeshAgent"})
    EXPECT_FALSE(Succeeds(line, variables)) << line;
  EXPECT_EQ(log.lines(), Lines(2, "NavMeshAgent is null"));

  Bake({Floor()});
  auto& agent = body->Add<rt::NavAgent>();
  // Without speed the agent stays at the origin, so the steps below do not shorten the distances.
  agent._Speed = 0;
  EXPECT_FALSE(Succeeds("HasPath"));
  EXPECT_TRUE(Succeeds("GetRemainingDistance _DestinationPoint=[0 0 9]", variables));
  EXPECT_NEAR(Get<float>("left"), 9, 0.1f);
  agent.SetDestination({5, 0, 0});
  Step();
  EXPECT_TRUE(Succeeds("HasPath"));
  // Once the agent has a path, its remaining 5 units count and the given point, 9 away, is
  // ignored.
  EXPECT_TRUE(Succeeds("GetRemainingDistance _DestinationPoint=[0 0 9]", variables));
  EXPECT_NEAR(Get<float>("left"), 5, 0.1f);

  EXPECT_FALSE(Succeeds("GetBehaviour _BehaviourType=Renderer", variables));
  EXPECT_TRUE(Succeeds("GetBehaviour _BehaviourType=NavMeshAgent", variables));
  EXPECT_EQ(Get<rt::Ref<rt::Object>>("found").get(), &agent);

  Run("StandStill");
  Step();
  EXPECT_FALSE(agent.hasPath());
}

TEST_F(GroundTasksTest, LitGroundIsInvalidForCreaturesThatFearLight) {
  Bake({Ground(-10, 0, kLight), Ground(0, 10, kWalkable)});
  // The answers in the light, in the dark and off the ground.
  const std::pair<const char*, const char*> cases[] = {{"CheckEnemyNavMesh", "110"},
                                                       {"CheckEnemyNavMesh _FearLights=true", "010"},
                                                       {"CheckNavMeshAreas _Areas=[Wall $light]", "100"},
                                                       {"CheckNavMeshAreas", "000"}};
  for (auto [line, expected] : cases) {
    std::string answers;
    for (float x : {-5, 5, 20}) {
      body->transform().SetPosition({x, 0, 0});
      bool yes = Succeeds(std::string("Try GetAreasAtPoint $mask\n  ") + line,
                          "var mask int fills _AreaMask\nvar light NavMeshArea = LightArea");
      answers += yes ? '1' : '0';
    }
    EXPECT_EQ(answers, expected) << line;
  }
}

TEST_F(GroundTasksTest, FleePointIsNearestReachableDarkSpot) {
  // Gives the x of the point found, or 0 on failure. The two can be told apart because the body's
  // own spot at 0 is lit in each of these layouts.
  auto flee = [&](const Sources& ground) {
    Bake(ground);
    return Succeeds("FindFleePoint $point", "var point vector") ? Get<Vec3>("point").x : 0;
  };
  const NavSource light = Ground(-18, 3, kLight), island = Ground(6, 10, kWalkable);
  EXPECT_NEAR(flee({light, Ground(3, 10, kWalkable)}), 3, 0.5f);
  EXPECT_FALSE(Succeeds("FindFleePoint"));
  // The island from 6 to 10 is nearer, but the gap from 3 to 6 cuts it off, so the connected
  // ground beyond -18 wins. With no such ground the island is taken after all.
  EXPECT_LT(flee({light, island, Ground(-24, -18, kWalkable)}), -17);
  EXPECT_GT(flee({light, island}), 6);

  Vec3 point;
  // This uses the mesh of the last flee call, so it must come before the next bake. The result is
  // false, yet point is filled: the island's edge at 6 plus the agent radius of 0.4 gives 6.4.
  EXPECT_FALSE(FindFleePoint::SamplePoint({}, 15, point, false));
  EXPECT_NEAR(point.x, 6.4f, 0.5f);
  EXPECT_EQ(flee({light}), 0);
}

}  // namespace
