#pragma once

#include "runtime/core/peer.h"

namespace rt {

// What holds for every generated dungeon.
struct DungeonSettings {
  float doorwayTolerance = 0;  // how many metres a doorway may stand beside its place, and still meet another
};
inline PerPeer<DungeonSettings> dungeonSettings;

}  // namespace rt
