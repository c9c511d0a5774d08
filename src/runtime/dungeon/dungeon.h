#pragma once

#include <span>

#include "runtime/core/math.h"
#include "runtime/core/object.h"

namespace rt {

class DungeonFlow;
class SceneObject;

// A generated dungeon: rooms (dungeon_room.h) that are joined at their doorways, by the rules of a flow
// (dungeon_flow.h).
struct Dungeon {
  struct Tile {
    Ref<SceneObject> object;
    Bounds bounds;  // in the world; neighbours share a face
  };

  // Generates the dungeon in the active scene, before the call returns, with the first room at the origin. The same
  // flow and seed give the same rooms in the same order, on every machine and in every version. Doesn't use the peer's
  // random generator.
  //   1. Lays out the rooms, in numbers only: no room object is created in vain.
  //   2. Opens or shuts the doorways, and switches off unused props, before anything is activated.
  //   3. Activates the rooms, in their order.
  //   4. Along the main path, notifies each lock and then the place of its key.
  // Throws, and leaves nothing behind, when the flow or a room is invalid or the rooms don't fit.
  static Dungeon Generate(const DungeonFlow& flow, int seed);

  Ref<SceneObject> root;
  std::vector<Tile> tiles;  // children of the root: the main path from start to goal, then the rest
  std::size_t mainPathLength = 0;
  Bounds bounds;

  std::span<const Tile> mainPath() const { return {tiles.data(), mainPathLength}; }
};

}  // namespace rt
