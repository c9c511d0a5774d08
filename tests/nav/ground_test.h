#pragma once

#include "kit/kit.h"
#include "runtime/nav/navigation.h"
#include "runtime/scene/world.h"

namespace test {

using rt::Navigation;
using rt::NavSource;
using rt::Vec3;
using Shape = rt::NavSource::Shape;
using Status = rt::NavPath::Status;
using Sources = std::vector<NavSource>;

constexpr int kWalkable = 0, kHole = 1, kLight = 3, kRing = 4, kWall = 5;
constexpr rt::Bounds kLevel{{}, {25, 100, 25}};

constexpr std::uint32_t Bit(int area) {
  return 1u << area;
}

inline NavSource Source(Shape shape, Vec3 at, Vec3 size, int area = kWalkable, Vec3 turn = {}) {
  return {shape, size, rt::Matrix4::Compose(at, rt::Quat::Euler(turn), rt::kOne), area};
}

// 30 by 30 around the origin, its top at height 0.
inline NavSource Floor() {
  return Source(Shape::Box, {0, -0.5f, 0}, {30, 1, 30});
}

// Stands on the floor along x = 0, from one z to another.
inline NavSource Wall(float from, float to) {
  return Source(Shape::Box, {0, 2, (from + to) / 2}, {0.2f, 4, to - from}, kHole);
}

inline testing::AssertionResult Near(Vec3 is, Vec3 expected, float tolerance = 0.02f) {
  if (rt::Distance(is, expected) <= tolerance) return testing::AssertionSuccess();
  return testing::AssertionFailure() << "it is " << is.x << ", " << is.y << ", " << is.z;
}

// A live mesh for the small walker.
class GroundTest : public kit::PeerTest {
 protected:
  GroundTest() {
    rt::NavMesh::SetWaitForBakes(true);
    Navigation::SetMesh(0, &mesh);
  }

  void Bake(const Sources& sources, const rt::Bounds& bounds = kLevel) {
    ASSERT_TRUE(mesh.Bake(sources, settings, bounds));
    Step();
    ASSERT_FALSE(mesh.isBaking());
  }

  // The area mask under somebody's feet, 0 where there is no ground.
  static std::uint32_t MaskAt(Vec3 point) {
    rt::NavHit hit;
    Navigation::FindGround(point, 0.1f, rt::kAllNavAreas, hit);
    return hit.areaMask;
  }

  rt::NavSettings settings{.radius = 0.4f};
  rt::NavMesh mesh;
  rt::NavPath path;
};

}  // namespace test
