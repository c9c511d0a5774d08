/*
 * Bakes small levels and checks what FindGround and FindPath answer on them: the nearest ground to
 * a point, and the corners, length and status of a route. The fixture's one path object goes from
 * search to search, so each FindPath overwrites the last answer, which has to be read before the
 * next call.
 */
#include <random>

#include "nav/ground_test.h"

namespace test {

using NavQuery = GroundTest;

TEST_F(NavQuery, NearestPointIsWithinRadiusAndReportsItsArea) {
  Bake({Floor(), Source(Shape::ModifierBox, {}, {10, 2, 10}, kLight),
        Source(Shape::Box, {10, 0.15f, 0}, {4, 0.3f, 4}, kWall)});
  struct Case {
    const char* what;
    Vec3 point;
    float radius;
    std::uint32_t mask, found;
    Vec3 at;
  };
  // The reach is a ball: the ground's corner near {14.6, 0, 14.6} is at most 1.5 from {16, 1.5,
  // 16} on any axis but 2.48 away in all, so radius 2 misses and 3 hits. From {-2, 0, 1} plain
  // floor starts 3 away, at x -5.
  const Case cases[] = {
      {"above", {1, 0.9f, 1}, 1, ~0u, Bit(kLight), {1, 0, 1}},
      {"too far above", {1, 1.1f, 1}, 1, ~0u, 0},
      {"below", {-8, -0.14f, 1}, 0.15f, ~0u, 1, {-8, 0, 1}},
      {"in the box of the radius, not in its ball", {16, 1.5f, 16}, 2, ~0u, 0},
      {"in its ball", {16, 1.5f, 16}, 3, ~0u, 1, {14.4f, 0, 14.4f}},
      {"the nearest of the mask", {-2, 0, 1}, 15, 1, 1, {-5, 0, 1}},
      {"none of the mask near", {-2, 0, 1}, 2, 1, 0},
      {"far away", {-14, 0, 0}, 25, Bit(kWall), Bit(kWall), {8, 0.3f, 0}},
      {"any radius", {1e6f, 0, 0}, INFINITY, Bit(kRing) | Bit(31), 0},
      {"no number", {NAN, 0, 0}, 1, ~0u, 0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    // Starts with a stale mask, so a miss has to set it to 0.
    rt::NavHit hit{.areaMask = 77};
    EXPECT_EQ(Navigation::FindGround(c.point, c.radius, c.mask, hit), c.found != 0);
    EXPECT_EQ(hit.areaMask, c.found);
    if (!c.found) continue;
    EXPECT_TRUE(Near(hit.position, c.at, 0.35f));
    EXPECT_FLOAT_EQ(hit.distance, rt::Distance(hit.position, c.point));
  }
}

TEST_F(NavQuery, ReusedPathReportsCompletePartialOrInvalid) {
  Bake({Floor(), Wall(-15, 5), Source(Shape::Box, {20, -0.5f, 3}, {4, 1, 4})});
  // The target is 1 above the floor and is pulled down to it, as the last corner shows.
  ASSERT_TRUE(Navigation::FindPath({-5, 0, 0}, {5, 1, 0}, rt::kAllNavAreas, path));
  EXPECT_EQ(path.status(), Status::Complete);
  EXPECT_TRUE(Near(path.corners().front(), {-5, 0, 0}));
  EXPECT_TRUE(Near(path.corners().back(), {5, 0, 0}));
  EXPECT_NEAR(path.Length(), 15.3f, 0.6f) << "round the end of the wall";

  ASSERT_TRUE(Navigation::FindPath({5, 0, -12}, {20, 0, 3}, rt::kAllNavAreas, path));
  EXPECT_EQ(path.status(), Status::Partial);
  EXPECT_TRUE(Near(path.corners().back(), {14.4f, 0, 3}, 0.3f)) << "on the shore across from the island";

  // {-17, 0, 0} is 2.4 beyond the ground's edge and {6, 3, 0} is 3 above it, both too far to be
  // pulled in. A failed search must also drop the corners of the one before.
  const std::pair<Vec3, Vec3> offTheGround[] = {{{}, {-17, 0, 0}}, {{-17, 0, 0}, {5, 0, 0}}, {{5, 0, 0}, {6, 3, 0}}};
  for (auto [from, to] : offTheGround) {
    EXPECT_FALSE(Navigation::FindPath(from, to, rt::kAllNavAreas, path));
    EXPECT_EQ(path.status(), Status::Invalid);
    EXPECT_TRUE(path.corners().empty());
  }

  ASSERT_TRUE(Navigation::FindPath({5, 0, 0}, {5, 0, 0}, rt::kAllNavAreas, path));
  EXPECT_EQ(path.status(), Status::Complete);
  EXPECT_EQ(path.Length(), 0);
}

TEST_F(NavQuery, PathAvoidsForbiddenAndCostlyAreas) {
  auto lengthWith = [&](std::uint32_t mask, float cost) {
    rt::NavFilter filter{.areaMask = mask};
    filter.costs[kLight] = cost;
    Navigation::FindPath({-6, 0, 0}, {6, 0, 0}, filter, path);
    return path.status() == Status::Complete ? path.Length() : -1;
  };
  // The way round the corners at x 2 and z 6 is 2 * sqrt(16 + 36) + 4 = 18.4. Straight across is
  // 12, but 4 of that at cost 1000 is dearer. Length stays the plain distance, whatever the costs.
  Bake({Floor(), Source(Shape::ModifierBox, {}, {4, 2, 12}, kLight)});
  EXPECT_NEAR(lengthWith(~0u, 1), 12, 0.01f);
  EXPECT_NEAR(lengthWith(~0u, 1000), 18.4f, 0.6f);
  EXPECT_NEAR(lengthWith(1, 1), 18.4f, 0.6f);

  // Now the strip is longer than the floor is wide, so there is no way round it.
  Bake({Floor(), Source(Shape::ModifierBox, {}, {4, 2, 40}, kLight)});
  EXPECT_GT(lengthWith(~0u, 1000), 0) << "dear, but the only way";
  EXPECT_EQ(lengthWith(1, 1), -1);
  EXPECT_EQ(path.status(), Status::Partial);
}

TEST_F(NavQuery, PathsBendOnlyAtWalls) {
  // Small tiles put many tile borders in the way, and a path must not bend at them.
  mesh.Bake({Floor(), Wall(-15, 5)}, {.radius = 0.4f, .tileSize = 16}, kLevel);
  Step();
  std::mt19937 chance(1);
  auto between = [&](float low, float high) { return low + (high - low) * float(chance() % 1000) / 1000; };
  for (int i = 0; i < 200; ++i) {
    Vec3 from{between(-14, -1), 0, between(-14, 0)}, seen{between(-14, -1), 0, between(-14, 14)};
    ASSERT_TRUE(Navigation::FindPath(from, seen, rt::kAllNavAreas, path));
    EXPECT_NEAR(path.Length(), rt::Distance(from, seen), 0.01f);
    Vec3 hidden{between(1, 14), 0, between(-14, 0)};
    ASSERT_TRUE(Navigation::FindPath(from, hidden, rt::kAllNavAreas, path));
    // Drops the corners between start and goal that are more than 1 from the wall's plane. If the
    // path had a needless bend out there, the rest would be shorter than path.Length().
    std::vector<Vec3> taut = path.corners();
    taut.erase(std::remove_if(taut.begin() + 1, taut.end() - 1, [](Vec3 corner) { return std::abs(corner.x) > 1; }),
               taut.end() - 1);
    float shortest = 0;
    for (std::size_t k = 1; k < taut.size(); ++k) shortest += rt::Distance(taut[k - 1], taut[k]);
    ASSERT_NEAR(path.Length(), shortest, 0.05f) << i;
  }
}

TEST_F(NavQuery, PathLeadsUpRampToFloorAbove) {
  // The ramp meets the floor near x 11 and the upper floor, whose top is at 3, near x 4. The path
  // has to go out from under the upper floor and come back on top, hence more than 20 for a goal 3
  // to the side.
  Bake({Floor(), Source(Shape::Box, {0, 2.9f, 0}, {8, 0.2f, 8}),
        Source(Shape::Box, {7.5f, 1.4f, 0}, {7.7f, 0.2f, 4}, kWalkable, {0, 0, -23.2f})});
  ASSERT_TRUE(Navigation::FindPath({-2, 0, 0}, {1, 3, 0}, rt::kAllNavAreas, path));
  EXPECT_EQ(path.status(), Status::Complete);
  EXPECT_TRUE(Near(path.corners().back(), {1, 3, 0}));
  EXPECT_GT(path.Length(), 20);
}

TEST_F(NavQuery, PathThroughLongMazeIsComplete) {
  Sources sources{Source(Shape::Box, {0, -0.5f, 0}, {50, 1, 50})};
  // Walls are shifted by 2 in turn, so the gaps alternate between z 21.5 and -21.5. That makes 18
  // crossings of 43 and two halves of 21.5, or 19 * 43 in all.
  for (int i = 0; i < 19; ++i)
    sources.push_back(Source(Shape::Box, {2.5f * float(i - 9), 2, i % 2 ? 2.0f : -2.0f}, {0.2f, 4, 47}, kHole));
  mesh.Bake(sources, {.radius = 0.4f, .tileSize = 12}, kLevel);
  Step();
  ASSERT_TRUE(Navigation::FindPath({-24, 0, 0}, {24, 0, 0}, rt::kAllNavAreas, path));
  EXPECT_EQ(path.status(), Status::Complete);
  EXPECT_GT(path.Length(), 19 * 43);
}

}  // namespace test
