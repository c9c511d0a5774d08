#pragma once

#include <stop_token>

#include "runtime/nav/nav_ground.h"

namespace rt {

// All that a bake needs, as plain data: made on the peer's thread, then handed to the worker.
struct NavLevel {
  using Triangles = std::vector<Vec3>;  // three corners each, clockwise seen from the front
  struct Body {
    std::shared_ptr<const Triangles> triangles;  // one copy for all bodies of a mesh
    Matrix4 transform;
    int area = 0;
    bool solid = false;  // convex, and nobody stands inside
  };
  struct Modifier {
    Vec3 size;
    Matrix4 transform;
    int area = 0;
  };

  NavLevel(const std::vector<NavSource>& sources, const NavSettings& settings, const Bounds& bounds);

  NavSettings settings;
  Bounds bounds;
  std::vector<Body> bodies;
  std::vector<Modifier> modifiers;

  // The results of earlier bakes, by tile: only tiles whose holes have changed are baked again.
  struct Baked {
    std::vector<NavHole> holes;
    NavGround::Tile tile;
  };
  std::vector<std::optional<Baked>> baked;
};

// Runs on any thread. Null when it was stopped; throws std::runtime_error for what can't be baked.
std::unique_ptr<NavGround> BakeGround(NavLevel& level, const std::vector<NavHole>& holes, std::stop_token stop);

}  // namespace rt
