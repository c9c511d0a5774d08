#pragma once

#include "runtime/core/ordered_map.h"
#include "runtime/core/peer.h"
#include "runtime/core/value.h"

namespace rt {

// The variables that all behaviour trees share, by name.
inline PerPeer<OrderedMap<std::string, Value>> treeGlobals;

}  // namespace rt
