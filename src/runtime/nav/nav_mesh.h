#pragma once

#include <deque>

#include "runtime/core/type.h"

namespace rt {

class Mesh;
class NavGround;
struct NavLevel;

constexpr int kNavAreaCount = 16;   // areas are numbered 0 to 15
constexpr int kNavNotWalkable = 1;  // the area where nobody can walk

// The kind of walker that a mesh is for, and the resolution of its bake.
struct NavSettings {
  RT_STRUCT(NavSettings)
  float radius = 0.5f;     // of the walker: the mesh keeps this distance from walls and edges
  float height = 2;        // free height that the walker needs above the ground
  float slope = 45;        // steepest ground, in degrees
  float climb = 0.4f;      // highest step
  float voxelSize = 0.2f;  // side of a voxel, the resolution of the bake
  int tileSize = 48;       // voxels along the side of a tile, 1 to 1024
};

// One shape that goes into a bake; its surface becomes ground of its area.
//
// Where several mark the same ground, modifier boxes win over bodies. Within either kind, the lower area number wins,
// except that 0 is the weakest; the order of the list doesn't matter. So the core of a light isn't covered by the ring
// around it.
struct NavSource {
  enum class Shape {
    Mesh,         // a surface, walkable on its front; ignored unless it is readable
    Box,          // size: its sides
    Sphere,       // size.x: radius
    Capsule,      // size.x: width, size.y: height; stands along y
    ModifierBox,  // size: its sides; no body: only re-marks the ground inside
  };
  Shape shape = Shape::Box;
  Vec3 size;
  Matrix4 transform;  // local to world
  int area = 0;
  Ref<Mesh> mesh;
};

// A hole that a stationary obstacle cuts into the ground.
struct NavHole {
  Vec3 center;
  float radius = 0;
  bool operator==(const NavHole&) const = default;
};

// The navigation mesh for one kind of walker, baked from shapes. Navigation::SetMesh makes it live, until it is
// destroyed.
class NavMesh : public Object {
 public:
  NavMesh();
  ~NavMesh() override;  // cancels a bake

  // Bakes what lies inside `bounds` on another thread, from copies of the sources. The result replaces the old ground
  // at the start of a later frame; when a bake fails, that is logged and the old ground stays. While a bake is running,
  // returns false and doesn't start another.
  bool Bake(const std::vector<NavSource>& sources, const NavSettings& settings, const Bounds& bounds);
  bool isBaking() const { return m_baking; }
  void Cancel();

  NavGround* ground() const { return m_ground.get(); }  // null until the first bake is done
  // The current one, then those that it has replaced in the last seconds.
  std::vector<NavGround*> RecentGrounds() const;

  // When exact, the next frame waits for each bake of this peer, so that runs are deterministic.
  static void SetWaitForBakes(bool waitsForBakes);

 private:
  struct Job;
  struct BakedMeshes;
  struct OldGround {
    std::unique_ptr<NavGround> ground;
    double until = 0;  // when this ground is forgotten
  };
  void Start();
  void Poll(bool wait);

  std::shared_ptr<NavLevel> m_level;  // belongs to the job while there is one
  std::vector<NavHole> m_holes;       // the holes of the last job
  bool m_baking = false;              // the job was started by Bake, not only by obstacles that have moved
  std::unique_ptr<Job> m_job;
  std::unique_ptr<NavGround> m_ground;
  std::deque<OldGround> m_oldGrounds;  // the oldest first
};

}  // namespace rt
