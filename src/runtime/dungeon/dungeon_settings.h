#pragma once

#include "runtime/core/peer.h"

namespace rt {

// What holds for every generated dungeon.
struct DungeonSettings {
  float doorwayTolerance = 0;  // two doorways no further apart meet
};
inline PerPeer<DungeonSettings> dungeonSettings;

}  // namespace rt
