#pragma once

#include "runtime/core/ordered_map.h"
#include "runtime/core/peer.h"
#include "runtime/core/value.h"

namespace rt {

// What all behaviour trees may know: a variable of such a name starts with this value.
inline PerPeer<OrderedMap<std::string, Value>> treeGlobals;

}  // namespace rt
