#pragma once

#include <map>
#include <span>

#include "runtime/nav/navigation.h"

class dtNavMesh;
class dtNavMeshQuery;
class dtQueryFilter;

namespace rt {

constexpr Vec3 WithoutHeight(Vec3 v) {
  return {v.x, 0, v.z};
}

// The navigation mesh that one bake has made, and all queries on it. Immutable: the next bake replaces it, and spots
// and paths belong to the mesh that they were found on. The game uses Navigation and NavAgent.
class NavGround : public Object {
 public:
  struct Tile {
    std::vector<unsigned char> data;  // in the library's form
    int polygons = 0;
  };

  // Throws when there are too many tiles and polygons.
  NavGround(std::vector<Tile> tiles, const NavSettings& settings, const Bounds& bounds, std::vector<NavHole> holes);
  ~NavGround() override;

  double liveSince = 0;
  // Call it when another mesh has become live. References to this one then read as null, though FindRecentPath still
  // searches it.
  void Retire() { EndLife(); }

  const NavSettings& settings() const { return m_settings; }
  bool Has(const NavHole& hole) const;

  NavSpot FindNearest(Vec3 point, float radius, std::uint32_t areaMask) const;
  NavSpot FindGroundBelow(Vec3 point, std::uint32_t areaMask) const;  // on which somebody at this point stands
  std::uint32_t AreaMask(NavSpot spot) const;
  NavSpot MoveInward(NavSpot spot, float distance = kEdgeMargin) const;  // towards the middle of its polygon
  bool AreConnected(NavSpot a, NavSpot b, std::uint32_t areaMask);
  // The ground nearest to the goal, however far that is, to which a path leads; `from` if there is no other.
  NavSpot FindNearestReachable(NavSpot from, Vec3 goal, std::uint32_t areaMask);
  // Where a move ends that slides along the edges of the mesh.
  NavSpot Slide(NavSpot from, Vec3 offset, std::uint32_t areaMask) const;
  void FindWalls(NavSpot around, float radius, std::uint32_t areaMask, std::vector<NavWall>& walls) const;

  // Finds a complete path, or a partial one that ends as near to the goal as possible. False when either end has no
  // ground.
  bool FindPath(NavSpot from, NavSpot to, const NavFilter& filter, NavPath& path);
  bool FindPath(NavSpot from, Vec3 goal, const NavFilter& filter, NavPath& path);
  // Makes a path start at a spot on it or just beside it. False, without any change, for other spots and for paths of
  // another mesh.
  bool Advance(NavPath& path, NavSpot start);

 private:
  static constexpr int kMaxPolygons = 4096;  // limit for one path
  // Distance by which points are moved off an edge, where the library may take them for outside.
  static constexpr float kEdgeMargin = 0.002f;
  class Search;
  using Islands = std::vector<int>;  // the island of each polygon, by its number: connected polygons have the same
  NavSpot FindNearest(Search search, float radius, std::uint32_t areaMask) const;
  NavSpot StepTowards(NavSpot from, Vec3 goal, const dtQueryFilter& filter) const;
  const Islands& IslandsOf(std::uint32_t areaMask);
  int PolygonIndex(std::uint32_t polygon) const;
  bool FindPath(NavSpot from, NavSpot to, Vec3 goal, const NavFilter& filter, NavPath& path);
  bool ReturnToPath(NavPath& path, NavSpot from);
  bool FindCorridor(NavSpot from, NavSpot to, const NavFilter& filter);
  void Straighten(Vec3 from, Vec3 to, const dtQueryFilter& filter);
  bool ReplaceByShortcut(std::size_t at, std::size_t earliest, std::span<const std::uint32_t> shortcut);
  // The results of these two are valid until the next search.
  std::span<const std::uint32_t> CastRay(NavSpot from, Vec3 to, const dtQueryFilter& filter);
  std::span<const Vec3> FindCorners(Vec3 from, Vec3 to, std::span<const std::uint32_t> polygons,
                                    int maxCount = kMaxPolygons);

  NavSettings m_settings;
  Bounds m_bounds;
  std::vector<Tile> m_tiles;
  std::vector<NavHole> m_holes;                // sorted by x
  std::vector<int> m_firstPolygons;            // the number of each tile's first polygon, then the total
  std::map<std::uint32_t, Islands> m_islands;  // by area mask
  std::unique_ptr<dtNavMesh> m_mesh;
  std::unique_ptr<dtNavMeshQuery> m_query;

  // Buffers for searches
  std::vector<std::uint32_t> m_corridor;
  std::array<std::uint32_t, kMaxPolygons> m_found;
  std::array<Vec3, kMaxPolygons> m_corners;
  std::array<std::uint32_t, kMaxPolygons> m_cornerPolygons;  // the polygon that is entered at each corner
};

}  // namespace rt
