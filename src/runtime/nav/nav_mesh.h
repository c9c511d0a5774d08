#pragma once

#include <deque>

#include "runtime/core/type.h"

namespace rt {

class Mesh;
class NavGround;
struct NavLevel;

constexpr int kNavAreas = 16;     // areas are numbered 0 to 15
constexpr int kNavNoWalking = 1;  // the area that makes a hole
// The area of the ground that obstacles with `_LeavesGap` have taken. Only who names it in a mask finds paths there.
constexpr int kNavCramped = 15;

// Who is to walk on a mesh, and how finely it is made.
struct NavSettings {
  RT_STRUCT(NavSettings)
  float radius = 0.5f;     // of the walker: the mesh keeps so far from walls and edges
  float height = 2;        // free room that it needs above the ground
  float slope = 45;        // steepest ground, in degrees
  float climb = 0.4f;      // highest step
  float voxelSize = 0.2f;  // side of the smallest cell that a bake tells apart
  int tileSize = 48;       // voxels along the side of a tile, 1 to 1024
};

// One shape that counts for a bake; its surface is ground of its area.
//
// Where several mark the same ground, modifier boxes win over bodies. Among either, area 0 is the weakest, and of the
// others the lower number wins, in whatever order they come: the core of a light stays inside its ring.
struct NavSource {
  enum class Shape {
    Mesh,         // a surface, walked on from its front; passed over unless readable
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

// Where a resting obstacle takes the ground away.
struct NavHole {
  Vec3 center;
  float radius = 0;
  bool leavesGap = false;
  bool operator==(const NavHole&) const = default;
};

// Ground for one kind of walker, baked from shapes. Navigation::SetMesh makes it live; it leaves when it ends.
class NavMesh : public Object {
 public:
  NavMesh();
  ~NavMesh() override;  // cancels a bake

  // Bakes what lies inside `bounds` on another thread, from copies of the sources. The old ground serves until the
  // start of a later frame brings the new one; a bake that fails is logged and leaves the old. False, and nothing
  // starts, while a bake is under way.
  bool Bake(const std::vector<NavSource>& sources, const NavSettings& settings, const Bounds& bounds);
  bool baking() const { return m_baking; }
  void Cancel();

  NavGround* ground() const { return m_ground.get(); }  // null until the first bake is done
  std::vector<NavGround*> RecentGrounds() const;        // that one, then those of the last seconds

  // Every bake of this peer is done with the next frame, which waits for it: runs repeat exactly.
  static void SetExact(bool exact);

 private:
  struct Job;
  struct Bakes;
  struct Past {
    std::unique_ptr<NavGround> ground;
    double until = 0;  // then it is forgotten
  };
  void Start();
  void Poll(bool wait);

  std::shared_ptr<NavLevel> m_level;  // belongs to the job while there is one
  std::vector<NavHole> m_holes;       // of the last job
  bool m_baking = false;              // the job does more than move holes
  std::unique_ptr<Job> m_job;
  std::unique_ptr<NavGround> m_ground;
  std::deque<Past> m_past;  // the oldest first
};

}  // namespace rt
