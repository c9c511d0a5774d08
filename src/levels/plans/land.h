#pragma once

#include "runtime/core/type.h"

namespace rt {
class Material;
class SceneObject;
}  // namespace rt

namespace rpg::plans {

constexpr float kCellSize = 2;  // metres. The south-western corner of a plan is the world's origin.

struct Cell {
  int x = 0, z = 0;  // counted from 0 to the east and to the north

  static Cell At(rt::Vec3 point) {
    return {int(std::floor(point.x / kCellSize)), int(std::floor(point.z / kCellSize))};
  }
  rt::Vec3 center() const { return {(float(x) + 0.5f) * kCellSize, 0, (float(z) + 0.5f) * kCellSize}; }
  bool operator==(const Cell&) const = default;
};

// Decoration that is scattered over a ground.
struct Scatter {
  RT_STRUCT(Scatter)
  std::vector<rt::Ref<rt::SceneObject>> of;  // templates, drawn at random
  float count = 1;                           // how many in a cell, on average
  float clumps = 0;                          // 0: evenly, 1: in thickets with nothing between
  rt::Vec2 size{0.8f, 1.25f};
  rt::Vec2 inside{0.5f, 1};      // from, to: 0 is a metre outside its ground, 0.5 the edge, 1 a metre inside or more
  rt::Vec2 clear{0, kCellSize};  // from, to: metres from walkable ground; 2 means 2 or more
  float lean = 4;                // degrees, at most
  bool far = false;              // also placed in the distance; too costly for small things
  bool tall = false;             // not placed where it would hide walkable ground from the camera
  bool floats = false;           // the decoration floats on the water instead of standing on the bed
};

struct Ground {
  RT_STRUCT(Ground)
  enum class Kind {
    Floor,
    Swamp,  // heroes wade through this ground
    Wall,   // can't be entered: bank, cliff, thicket, deep water
    Pit,    // heroes fall into this ground
  };
  RT_NESTED_ENUM(Kind, Floor, Swamp, Wall, Pit)

  Kind kind = Kind::Floor;
  rt::Color color, patches;  // the colour varies between the two
  float bare = 0;            // 0: blades of grass, 1: earth and grit
  float height = 0;          // approximate height of walls, or depth of pits (negative)
  bool wet = false;          // the ground lies under water
  bool laid = false;         // a carpet: the ground ends sharply, in a border
  std::vector<Scatter> scatter;

  bool isWalkable() const { return kind == Kind::Floor || kind == Kind::Swamp; }
};

// The visible ground of a location: the cells of its plan, bent and blended until no cell can be made out. Beyond the
// plan, the ground at the plan's edge goes on. Everything follows from the seed and the position: it is the same on
// every peer, and doesn't change when the plan grows to the north or east.
struct Land {
  RT_STRUCT(Land)
  static constexpr float kWaterLevel = -0.06f;  // metres

  // The grounds that meet at a point. A ground may be listed more than once; the shares add up to 1.
  struct Mix {
    std::array<const Ground*, 4> grounds;
    std::array<float, 4> shares;

    float ShareOf(auto isCounted) const {
      float sum = 0;
      for (std::size_t i = 0; i < grounds.size(); ++i) sum += isCounted(*grounds[i]) ? shares[i] : 0;
      return sum;
    }
    float WeightOf(const Ground& ground) const {
      return ShareOf([&](const Ground& one) { return &one == &ground; });
    }
  };

  int seed = 0;
  int width = 0;                    // in cells
  std::vector<std::uint8_t> cells;  // numbers of grounds, row by row from the south
  std::vector<Ground> grounds;
  std::vector<rt::Vec3> taken;  // nothing is scattered near these places
  rt::Ref<rt::Material> material, water;

  int depth() const { return width > 0 ? int(cells.size()) / width : 0; }
  bool isComplete() const;  // if false, don't call the functions below
  const Ground& GroundOf(Cell cell) const;

  Mix MixAt(rt::Vec3 point) const;
  float HeightAt(rt::Vec3 point) const;     // never above 0 on walkable cells
  rt::Color ColorAt(rt::Vec3 point) const;  // the alpha is how bare the ground is
  // Metres to the nearest cell for whose ground `isCounted` is true; kCellSize at most.
  float DistanceToNearest(rt::Vec3 point, bool (*isCounted)(const Ground&)) const;
  float DistanceToWalkable(rt::Vec3 point) const {
    return DistanceToNearest(point, [](auto& ground) { return ground.isWalkable(); });
  }
  float DistanceToPlan(rt::Vec3 point) const;  // 0 inside
  // How far the visible edges of grounds may deviate from the cells, from 0 to 1. Hardly at all near a ford: players
  // must see where they can walk.
  float EdgeVariationAt(rt::Vec3 point) const;

  // Deterministic noise from 0 to 1. Each `use` has a sequence of its own.
  float RandomAt(Cell cell, int use) const;
  float Noise(rt::Vec3 point, float wavelength, int use) const;
};

}  // namespace rpg::plans
