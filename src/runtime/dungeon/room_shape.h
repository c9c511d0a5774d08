#pragma once

#include <algorithm>
#include <vector>

namespace rt {

class DungeonRoom;

// A room as the generator sees it: from above, in whole metres.
struct RoomShape {
  static constexpr std::size_t kMaxDoors = 32;

  struct Point {
    int x = 0, z = 0;

    Point operator+(Point b) const { return {x + b.x, z + b.z}; }
    Point operator-(Point b) const { return {x - b.x, z - b.z}; }
    bool operator==(const Point&) const = default;
    Point Rotated(int quarterTurns) const {  // clockwise, seen from above
      Point turned = quarterTurns & 1 ? Point{z, -x} : *this;
      return quarterTurns & 2 ? Point{} - turned : turned;
    }
  };

  struct Box {
    Point min, max;

    static Box Between(Point a, Point b) {
      return {{std::min(a.x, b.x), std::min(a.z, b.z)}, {std::max(a.x, b.x), std::max(a.z, b.z)}};
    }
    Box MergedWith(const Box& b) const { return {Between(min, b.min).min, Between(max, b.max).max}; }
    bool Overlaps(const Box& b) const {
      return min.x < b.max.x && b.min.x < max.x && min.z < b.max.z && b.min.z < max.z;
    }
  };

  struct Door {
    Point at;
    int side = 0;  // north, east, south, west
    int width = 0;
    bool lockable = false;
  };

  explicit RoomShape(const DungeonRoom& room);  // throws when the room is invalid, or not in whole metres

  const DungeonRoom* source;
  Box box;
  std::vector<Door> doors;  // in the order of the room's doorways
  std::size_t keyPlaces;
};

}  // namespace rt
