#pragma once

#include <map>
#include <span>

#include "runtime/nav/navigation.h"

class dtNavMesh;
class dtNavMeshQuery;
class dtQueryFilter;

namespace rt {

constexpr Vec3 Flat(Vec3 v) {
  return {v.x, 0, v.z};
}

// The polygons that one bake has made, and all questions to them. Never changed, only replaced: spots and paths belong
// to the ground that they were found on. The game asks through Navigation and NavAgent.
class NavGround : public Object {
 public:
  struct Tile {
    std::vector<unsigned char> data;  // in the library's form
    int polygons = 0;
  };

  // Throws when it is too large.
  NavGround(std::vector<Tile> tiles, const NavSettings& settings, const Bounds& bounds, std::vector<NavHole> holes);
  ~NavGround() override;

  double liveSince = 0;
  // Another is live now, though this one is still asked how things were: references to it read as none.
  void Retire() { EndLife(); }

  const NavSettings& settings() const { return m_settings; }
  bool HasHole(Vec3 center, float radius) const;

  NavSpot Nearest(Vec3 point, float radius, std::uint32_t areaMask) const;
  NavSpot Under(Vec3 point, std::uint32_t areaMask) const;  // where somebody at this point is taken to stand
  std::uint32_t AreaMask(NavSpot spot) const;
  NavSpot Inward(NavSpot spot, float distance = kHair) const;  // towards the middle of its polygon
  bool Connected(NavSpot a, NavSpot b, std::uint32_t areaMask);
  // Where a move ends that slides along the edges of the ground.
  NavSpot Slide(NavSpot from, Vec3 offset, std::uint32_t areaMask) const;
  void FindWalls(NavSpot around, float radius, std::uint32_t areaMask, std::vector<NavWall>& walls) const;

  // Complete, or as near to the goal as one gets. False when either end has no ground.
  bool FindPath(NavSpot from, NavSpot to, const NavFilter& filter, NavPath& path);
  bool FindPath(NavSpot from, Vec3 goal, const NavFilter& filter, NavPath& path);
  // Lets a path start at a spot on it or just beside it. False, and nothing changed, for other spots and for a path of
  // other ground.
  bool Advance(NavPath& path, NavSpot start);

 private:
  static constexpr int kMostPolygons = 4096;  // of one way
  static constexpr float kHair = 0.002f;      // what lies on an edge may be taken for outside
  class Search;
  using Islands = std::vector<int>;  // by the number of a polygon; those that hang together have the same
  NavSpot Nearest(Search search, float radius, std::uint32_t areaMask) const;
  NavSpot StepTowards(NavSpot from, Vec3 goal, const dtQueryFilter& filter) const;
  const Islands& IslandsOf(std::uint32_t areaMask);
  int Number(std::uint32_t polygon) const;
  bool FindPath(NavSpot from, NavSpot to, Vec3 goal, const NavFilter& filter, NavPath& path);
  bool Rejoin(NavPath& path, NavSpot from);
  bool FindWay(NavSpot from, NavSpot to, const NavFilter& filter);
  void Straighten(Vec3 from, Vec3 to, const dtQueryFilter& filter);
  bool Cut(std::size_t at, std::size_t earliest, std::span<const std::uint32_t> shortcut);
  // What these two give lasts until the next search.
  std::span<const std::uint32_t> CastRay(NavSpot from, Vec3 to, const dtQueryFilter& filter);
  std::span<const Vec3> FindCorners(Vec3 from, Vec3 to, std::span<const std::uint32_t> polygons,
                                    int most = kMostPolygons);

  NavSettings m_settings;
  Bounds m_bounds;
  std::vector<Tile> m_tiles;
  std::vector<NavHole> m_holes;                // from left to right
  std::vector<int> m_firstPolygons;            // the number of each tile's first, and then their count
  std::map<std::uint32_t, Islands> m_islands;  // by the areas that may be walked
  std::unique_ptr<dtNavMesh> m_mesh;
  std::unique_ptr<dtNavMeshQuery> m_query;

  // Room for searches
  std::vector<std::uint32_t> m_way;
  std::array<std::uint32_t, kMostPolygons> m_found;
  std::array<Vec3, kMostPolygons> m_corners;
  std::array<std::uint32_t, kMostPolygons> m_cornerPolygons;  // the one that is entered at each corner
};

}  // namespace rt
