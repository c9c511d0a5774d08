#pragma once

#include <span>

#include "runtime/core/math.h"
#include "runtime/core/object.h"

namespace rt {

class DungeonFlow;
class SceneObject;

// Rooms (dungeon_room.h), joined at their doorways as a flow asks (dungeon_flow.h).
struct Dungeon {
  struct Tile {
    Ref<SceneObject> object;
    Bounds bounds;  // in the world; neighbours share a face
  };

  // Makes it in the active scene, within the call, the first room at the origin. One flow and one seed give the same
  // rooms in the same order, on every machine and in every version; the peer's chance is left alone.
  //   1. The rooms are laid out, in numbers only: no room is ever made and taken back.
  //   2. Doorways are opened or shut, and unused props are switched off, before anything wakes up.
  //   3. The rooms wake up, in their order.
  //   4. Along the main path, each lock and then the place of its key is told.
  // Throws, and leaves nothing behind, when the flow or a room is wrong or the rooms don't fit.
  static Dungeon Generate(const DungeonFlow& flow, int seed);

  Ref<SceneObject> root;
  std::vector<Tile> tiles;  // its children: the main path from start to goal, then the rest
  std::size_t mainPathLength = 0;
  Bounds bounds;

  std::span<const Tile> mainPath() const { return {tiles.data(), mainPathLength}; }
};

}  // namespace rt
