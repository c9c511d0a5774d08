#pragma once

#include "runtime/core/peer.h"

namespace rt {

// Settings that apply to every generated dungeon.
struct DungeonSettings {
  // How many metres a doorway may be off its exact position, and still be joined to another.
  float doorwayTolerance = 0;
};
inline PerPeer<DungeonSettings> dungeonSettings;

}  // namespace rt
