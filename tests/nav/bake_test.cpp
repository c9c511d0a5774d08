/*
 * Bakes small levels from hand-placed shapes and asks Navigation what ground came out, to pin down
 * which surfaces can be walked on and under which area. The fixture's Bake fills the mesh
 * registered for agent type 0 and steps once so that the result goes live. Tests that need other
 * settings, or that look at a bake in progress, call mesh.Bake themselves and have to Step on
 * their own. A finished bake replaces the old ground as a whole, while a cancelled or refused one
 * leaves it as it was.
 */
#include <chrono>
#include <thread>

#include "nav/ground_test.h"
#include "runtime/render/mesh.h"

namespace test {

using NavBake = GroundTest;

// The mask is compared for equality with MaskAt, so 0 demands that no ground lies within 0.1 of
// the point, and 1 is the bit of kWalkable.
struct Probe {
  const char* what;
  Vec3 point;
  std::uint32_t mask;
};

TEST_F(NavBake, AreasAndAgentTypesComeFromContent) {
  const std::pair<const char*, int> areas[] = {
      {"Walkable", 0}, {"Not Walkable", 1}, {"LightArea", 3}, {"LightAreaExtension", 4},
      {"Wall", 5},     {"Lava", -1},        {"", -1}};
  for (auto [name, number] : areas) EXPECT_EQ(Navigation::AreaNumber(name), number) << name;
  EXPECT_LT(Navigation::Settings(0).radius, Navigation::Settings(1).radius);
  EXPECT_TRUE(log.errors().empty());
  EXPECT_LT(Navigation::Settings(0).radius, Navigation::Settings(2).radius) << "a hero has more body than a rat";
  // Has to come before Settings(3), which puts a message in the log.
  EXPECT_TRUE(log.errors().empty());
  EXPECT_GT(Navigation::Settings(3).voxelSize, 0);
  EXPECT_TRUE(log.Has("no agent type 3"));
}

TEST_F(NavBake, CollidersBlockFloorAndKeepTheirAreaType) {
  // The plate at z -10 has its top at 0, level with the floor, and there the unwalkable source
  // wins. The pillar runs from -1 to 299, past the top of kLevel, and must still block the floor
  // it passes through.
  Bake({Source(Shape::Box, {-10, 2, -10}, {4, 4, 4}), Source(Shape::Box, {-10, 2, 0}, {4, 4, 4}, kHole),
        Source(Shape::Box, {-10, 2, 10}, {8, 4, 1}, kHole, {0, 45, 0}), Source(Shape::Sphere, {0, 2, -10}, {3, 0, 0}),
        Source(Shape::Capsule, {0, 4, 0}, {2, 8, 0}), Source(Shape::Capsule, {0, 1, 10}, {2, 8, 0}, kHole, {0, 0, 90}),
        Source(Shape::Box, {10, -0.05f, -10}, {3, 0.1f, 3}, kHole),
        Source(Shape::Box, {10, 0.1f, -4}, {3, 0.2f, 3}, kWall), Source(Shape::Box, {10, 1.7f, 2}, {3, 0.2f, 3}),
        Source(Shape::Box, {10, 2.5f, 7}, {3, 0.2f, 3}, kWall), Source(Shape::Box, {10, 149, 12}, {3, 300, 3}),
        Floor()});
  // The agent radius of 0.4 sets the distances: the box at x -10 ends at -8, so ground begins near
  // -7.6, which leaves -7.85 out even with the 0.1 reach of MaskAt. The roofs have their
  // undersides at 1.6 and 2.4, one too low for the agent and one high enough.
  const Probe probes[] = {
      {"floor", {5, 0, 5}, 1},
      {"too near the edge", {14.9f, 0, -7}, 0},
      {"inside a box", {-10, 0, -10}, 0},
      {"too near a box", {-7.85f, 0, -10}, 0},
      {"beside a box", {-7.2f, 0, -10}, 1},
      {"on a box", {-10, 4, -10}, 1},
      {"on a box that is not walkable", {-10, 4, 0}, 0},
      {"in a turned box", {-8, 0, 8}, 0},
      {"where it would be if turned the other way", {-8, 0, 12}, 1},
      {"inside a sphere", {2, 0, -10}, 0},
      {"beside a sphere", {4, 0, -10}, 1},
      {"inside a capsule", {0.8f, 0, 0}, 0},
      {"beside a capsule", {1.9f, 0, 0}, 1},
      {"in a lying capsule", {3.5f, 0, 10}, 0},
      {"beside a lying capsule", {0, 0, 12}, 1},
      {"a plate in the floor that is not walkable", {10, 0, -10}, 0},
      {"a step of another area", {10, 0.2f, -4}, Bit(kWall)},
      {"under a low roof", {10, 0, 2}, 0},
      {"under a high roof of another area", {10, 0, 7}, 1},
      {"inside a pillar higher than the bounds", {10, 0, 12}, 0},
  };
  for (const Probe& probe : probes) EXPECT_EQ(MaskAt(probe.point), probe.mask) << probe.what;
}

// The bridge has its top at 0.2 and the unwalkable box at 0, so that small a step must be enough
// for the upper surface to keep its own area.
TEST_F(NavBake, LowBridgeOverUnwalkableAreaIsWalkable) {
  Bake({Source(Shape::Box, {0, -0.3f, 0}, {10, 1, 3}), Source(Shape::Box, {0, -0.5f, 0}, {30, 1, 30}, kHole)});
  EXPECT_EQ(MaskAt({0, 0.2f, 0}), 1u);
  EXPECT_EQ(MaskAt({0, 0, 5}), 0u);
}

TEST_F(NavBake, OnlyFrontOfMeshIsWalkable) {
  rt::Mesh& plane = rt::Mesh::Of(rt::Part::Shape::Plane);
  // Copies, because Of returns a reference and the changes below must not reach the plane that the
  // other cases use.
  rt::Mesh unreadable = plane, broken = plane;
  unreadable.readable = false;
  // Adds a triangle with a corner far out of range and one index left over; the bake must skip
  // these and keep the good triangles.
  broken.submeshes[0].indices.insert(broken.submeshes[0].indices.end(), {0, 1, 4000, 2});
  struct Case {
    const char* what;
    rt::Mesh* mesh;
    Vec3 turn, scale;
    bool ground;
  };
  const Case cases[] = {
      {"as it is drawn", &plane, {}, {8, 1, 8}, true},
      {"upside down", &plane, {180, 0, 0}, {8, 1, 8}, false},
      {"mirrored", &plane, {}, {-8, 1, 8}, true},
      {"a slope", &plane, {30, 0, 0}, {8, 1, 8}, true},
      {"too steep", &plane, {50, 0, 0}, {8, 1, 8}, false},
      {"not readable", &unreadable, {}, {8, 1, 8}, false},
      {"with corners that it lacks", &broken, {}, {8, 1, 8}, true},
      {"gone", nullptr, {}, {8, 1, 8}, false},
  };
  for (const Case& c : cases) {
    // Built by hand because Source takes neither a scale nor a mesh. The plane turns about its own
    // centre, so {3, 1, 3} stays on it at any angle.
    Bake({{Shape::Mesh, {}, rt::Matrix4::Compose({3, 1, 3}, rt::Quat::Euler(c.turn), c.scale), kWalkable, c.mesh}});
    rt::NavHit hit;
    EXPECT_EQ(Navigation::FindGround({3, 1, 3}, 0.15f, rt::kAllNavAreas, hit), c.ground) << c.what;
  }
  EXPECT_TRUE(log.errors().empty());
}

// The tilted top passes the origin at 2 / cos 30 = 2.31. The floor is 2.3 below the probe, out of
// its reach of 1, so only the slope itself can answer.
TEST_F(NavBake, SteepSlopeStaysUnwalkableAboveFloor) {
  for (auto [slope, walkable] : {std::pair(40.0f, true), std::pair(20.0f, false)}) {
    mesh.Bake({Source(Shape::Box, {}, {8, 4, 12}, kWalkable, {30, 0, 0}), Floor()}, {.slope = slope}, kLevel);
    Step();
    rt::NavHit hit;
    EXPECT_EQ(Navigation::FindGround({0, 2.3f, 0}, 1, rt::kAllNavAreas, hit), walkable) << slope;
  }
}

TEST_F(NavBake, NavMeshLiesAtFloorHeight) {
  for (float height : {0.0f, 0.33f, -7.01f, 12.049f}) {
    Bake({Source(Shape::Box, {0, height - 0.5f, 0}, {6, 1, 6})});
    rt::NavHit hit;
    ASSERT_TRUE(Navigation::FindGround({1, height, 1}, 0.1f, rt::kAllNavAreas, hit)) << height;
    // The box top is exactly at height. Only 0 has to come back almost exact; the other heights
    // may be off by a little.
    EXPECT_NEAR(hit.position.y, height, height == 0 ? 0.001f : 0.026f);
  }
}

TEST_F(NavBake, NavMeshEndsAtItsBounds) {
  Bake({Floor(), Source(Shape::Box, {0, 9, 0}, {6, 1, 6})}, rt::Bounds::MinMax({-5, -1, -5}, {7, 5, 3}));
  // Ground is cut at the bounds without the margin it keeps from real edges: 6.7 is only 0.3 from
  // the limit at 7, less than the agent radius, and still counts.
  const Probe probes[] = {{"inside", {6.7f, 0, 2.7f}, 1}, {"inside", {-4.7f, 0, -4.7f}, 1}, {"left", {-5.4f, 0, 0}, 0},
                          {"right", {7.4f, 0, 0}, 0},     {"behind", {0, 0, 3.4f}, 0},      {"above", {0, 9.5f, 0}, 0}};
  for (const Probe& probe : probes) EXPECT_EQ(MaskAt(probe.point), probe.mask) << probe.what;
}

TEST_F(NavBake, ModifierBoxesMarkOnlyGroundInside) {
  Bake({Source(Shape::ModifierBox, {-8, 1, -8}, {8, 2, 2}, kWall, {0, 45, 0}),
        Source(Shape::ModifierBox, {8, 0, -8}, {12, 1, 3}, kWall, {0, 0, 30}),
        Source(Shape::ModifierBox, {-8, 3, 8}, {3, 2, 3}, kWall),
        Source(Shape::ModifierBox, {8, 0, 8}, {3, 2, 3}, kHole),
        Source(Shape::ModifierBox, {15, 0, 0}, {6, 2, 3}, kWall), Floor()});
  // Boxes mark by their true shape, not by their bounds: {-6, 0, -6} is 2.83 across the turned
  // box, whose half width is 1. At x 11 the tilted box has risen 3 * tan 30 = 1.73, clear of the
  // floor.
  const Probe probes[] = {
      {"in a turned box that stands on the floor", {-6, 0, -10}, Bit(kWall)},
      {"in the corner of its bounds", {-6, 0, -6}, 1},
      {"where a tilted box cuts the floor", {8, 0, -8}, Bit(kWall)},
      {"under its high end", {11, 0, -8}, 1},
      {"under a box in the air", {-8, 0, 8}, 1},
      {"on that box", {-8, 4, 8}, 0},
      {"marked as not walkable", {8, 0, 8}, 0},
      {"inside a box, beyond the floor", {17, 0, 0}, 0},
  };
  for (const Probe& probe : probes) EXPECT_EQ(MaskAt(probe.point), probe.mask) << probe.what;
}

TEST_F(NavBake, InnerLightAreaOverridesOuterRingInAnyOrder) {
  Sources sources{Floor(), Source(Shape::ModifierBox, {}, {20, 2, 2}, kWall)};
  // Sixteen squares turned by 5 degrees each nearly make a disc. The light squares reach between
  // 2.5 and 2.83 from the centre and the ring squares between 3.15 and 3.54, hence the probes at
  // 2.2, 3.1 and 4.
  for (auto [area, side] : {std::pair(kLight, 4.0f), std::pair(kRing, 5.0f)})
    for (int i = 0; i < 16; ++i)
      sources.push_back(Source(Shape::ModifierBox, {}, {side, 4, side}, area, {0, 5.0f * float(i), 0}));
  for (int order = 0; order < 2; ++order) {
    Bake(sources);
    for (float degrees = 0; degrees < 360; degrees += 30) {
      Vec3 out = rt::Quat::AxisAngle(rt::kUp, degrees) * rt::kForward;
      EXPECT_EQ(MaskAt(out * 2.2f), Bit(kLight)) << degrees;
      EXPECT_EQ(MaskAt(out * 3.1f), Bit(kRing)) << degrees;
      // Only the two light areas are ruled out, since the kWall strip along x also passes through
      // this distance.
      EXPECT_EQ(MaskAt(out * 4) & (Bit(kLight) | Bit(kRing)), 0u) << degrees;
    }
    std::ranges::reverse(sources);
  }
}

TEST_F(NavBake, TwoAgentSizesHaveTheirOwnNavMeshes) {
  Sources sources{Floor(), Wall(-15, -0.9f), Wall(0.9f, 15)};
  auto large = std::make_unique<rt::NavMesh>();
  // Started before the fixture's Bake, whose Step then finishes both.
  large->Bake(sources, Navigation::Settings(1), kLevel);
  Bake(sources);
  // The door is 1.8 wide, which leaves about 1 for the small agent's centre and nothing for the
  // large one.
  auto throughTheDoor = [&](int agentType) {
    Navigation::FindPath({-5, 0, 0}, {5, 0, 0}, rt::NavFilter{.agentType = agentType}, path);
    return path.status();
  };
  EXPECT_FALSE(large->isBaking());
  EXPECT_EQ(throughTheDoor(1), Status::Invalid) << "not live yet";
  Navigation::SetMesh(1, large.get());
  EXPECT_EQ(throughTheDoor(0), Status::Complete);
  EXPECT_EQ(throughTheDoor(1), Status::Partial);
  // Destroying a mesh that is still set must also take it out of Navigation.
  large.reset();
  EXPECT_EQ(throughTheDoor(1), Status::Invalid);
  Navigation::SetMesh(0, nullptr);
  EXPECT_EQ(throughTheDoor(0), Status::Invalid);
}

TEST_F(NavBake, OldNavMeshIsUsedUntilNewOneIsReady) {
  Bake({Floor()});
  // Lets frames go on during the bake. The constructor of GroundTest turns waiting on again for
  // the next test. The stopped clock shows that a new mesh goes live even while the game is
  // paused.
  rt::NavMesh::SetWaitForBakes(false);
  rt::Clock::current().timeScale = 0;
  auto roof = std::make_unique<rt::Mesh>(rt::Mesh::Of(rt::Part::Shape::Plane));
  Sources sources{{Shape::Mesh, {}, rt::Matrix4::Compose({0, 5, 0}, {}, {50, 1, 50}), kWall, roof.get()}};
  ASSERT_TRUE(mesh.Bake(sources, {.voxelSize = 0.1f}, kLevel));
  // Refused while the first bake runs; its empty source list would otherwise leave no ground.
  EXPECT_FALSE(mesh.Bake({}, {}, kLevel));
  roof.reset();  // the worker has its own copy
  int frames = 0;
  // The condition is checked again after each Step, so the old ground is probed only while the new
  // one is pending.
  for (; mesh.isBaking(); ++frames) {
    ASSERT_EQ(MaskAt({}), 1u);
    ASSERT_EQ(MaskAt({0, 5, 0}), 0u);
    Step();
    std::this_thread::yield();
  }
  EXPECT_GT(frames, 1) << "a frame has waited for the bake";
  EXPECT_EQ(MaskAt({}), 0u);
  EXPECT_EQ(MaskAt({0, 5, 0}), Bit(kWall));
}

TEST_F(NavBake, CancelledBakeStopsEarlyAndChangesNothing) {
  Bake({Floor()});
  Sources minutesOfWork{Source(Shape::Box, {0, 5, 0}, {4000, 1, 4000})};
  rt::Bounds wide{{}, {2000, 10, 2000}};
  auto start = std::chrono::steady_clock::now();
  ASSERT_TRUE(mesh.Bake(minutesOfWork, {.tileSize = 128}, wide));
  mesh.Cancel();
  EXPECT_FALSE(mesh.isBaking());
  // The temporary pointer dies at the end of this statement, so the mesh is destroyed with its
  // bake just begun, which must stop the work as Cancel does.
  std::make_unique<rt::NavMesh>()->Bake(minutesOfWork, {.tileSize = 128}, wide);
  Step();
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20));
  EXPECT_EQ(MaskAt({}), 1u);
  // A cancelled mesh can bake again, and a bake without sources succeeds and clears the ground.
  Bake({});
  EXPECT_EQ(MaskAt({}), 0u);
  EXPECT_TRUE(log.errors().empty());
}

TEST_F(NavBake, FailedBakeLogsOneLine) {
  // The box with the unknown area covers the origin, yet ground is expected there below, so such a
  // source is left out instead of blocking the floor.
  Bake({Floor(), Source(Shape::Box, {}, {4, 4, 4}, -1)});
  EXPECT_TRUE(log.Has("no area -1"));
  const std::pair<rt::NavSettings, rt::Bounds> cases[] = {{{.voxelSize = 0}, kLevel},
                                                          {{.tileSize = 0}, kLevel},
                                                          {{}, {{}, {1e9f, 1, 1e9f}}},
                                                          {{}, {{NAN, 0, 0}, {1, 1, 1}}}};
  // The source list is empty, so a bake that went through would wipe the floor; finding it shows
  // that nothing was replaced.
  for (auto& [settings, bounds] : cases) {
    log.Clear();
    mesh.Bake({}, settings, bounds);
    Step();
    EXPECT_FALSE(mesh.isBaking());
    EXPECT_EQ(log.errors().size(), 1u);
    EXPECT_EQ(MaskAt({}), 1u) << "the old ground stays";
  }
}

}  // namespace test
