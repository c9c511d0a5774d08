#pragma once

#include "runtime/core/ordered_map.h"
#include "runtime/core/peer.h"
#include "runtime/core/value.h"

namespace rt {

// Global values for all behaviour trees: a variable with one of these names starts with its value.
inline PerPeer<OrderedMap<std::string, Value>> treeGlobals;

}  // namespace rt
