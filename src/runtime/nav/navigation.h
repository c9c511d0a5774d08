#pragma once

#include <array>
#include <string_view>

#include "runtime/nav/nav_mesh.h"

namespace rt {

constexpr std::uint32_t kAllNavAreas = ~0u;

// Which areas a query may use, and what they cost.
struct NavFilter {
  int agentType = 0;
  std::uint32_t areaMask = kAllNavAreas;  // bit n: area n
  // By area: the factor on the distance walked there, 1 or more.
  std::array<float, kNavAreaCount> costs = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
};

struct NavHit {
  Vec3 position;
  std::uint32_t areaMask = 0;  // the bit of the ground's area
  float distance = 0;          // from the point that was asked about
};

// A point on one navigation mesh; converts to false when there is none.
struct NavSpot {
  std::uint32_t polygon = 0;
  Vec3 position;

  explicit operator bool() const { return polygon != 0; }
};

// An edge of the mesh.
struct NavWall {
  Vec3 from, to;
};

// A path over the navigation mesh. Reuse it: it keeps its memory.
class NavPath {
 public:
  enum class Status {
    Invalid,
    Partial,  // ends as near to the goal as one can get
    Complete,
  };

  NavPath();  // reserves enough memory for nearly any path

  Status status() const { return m_status; }
  const std::vector<Vec3>& corners() const { return m_corners; }  // from start to end; none when invalid
  float Length() const;
  void Clear();

 private:
  friend class NavAgent;
  friend class NavGround;
  Status m_status = Status::Invalid;
  std::vector<Vec3> m_corners;
  // For following the path, and for finding it again on a new mesh
  std::vector<std::uint32_t> m_polygons;
  Ref<NavGround> m_ground;
  NavFilter m_filter;
};

// The live navigation meshes, and the tables of "navigation.json": the names of the areas and the kinds of walkers
// (agent types), both in the order of their numbers.
//   {"areas": ["Walkable", "Not Walkable", ...], "agents": [{"radius": 0.5, "height": 2, "climb": 0.4}, ...]}
class Navigation {
 public:
  static int AreaNumber(std::string_view name);  // -1 when unknown
  static NavSettings Settings(int agentType);    // an unknown type is logged and gets the standard ones

  static void SetMesh(int agentType, NavMesh* mesh);  // each kind of walker has one live mesh, or none
  static NavGround* ground(int agentType);            // null while there is none

  // Finds the nearest ground within a distance: a point inside its area, never on the border. With only a mask it uses
  // agent type 0.
  static bool FindGround(Vec3 point, float radius, const NavFilter& filter, NavHit& hit);
  static bool FindGround(Vec3 point, float radius, std::uint32_t areaMask, NavHit& hit);
  // True when there is a path, complete or partial; false when either end isn't near ground of the mask. Near means
  // within the walker's height, and at most its width, or 1 unit if that is more, to the side.
  static bool FindPath(Vec3 from, Vec3 to, const NavFilter& filter, NavPath& path);
  static bool FindPath(Vec3 from, Vec3 to, std::uint32_t areaMask, NavPath& path);
};

}  // namespace rt
