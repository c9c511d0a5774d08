#pragma once

#include "runtime/nav/navigation.h"

namespace rt {

// Finds a complete path between the ground near two points, on the current navigation mesh or on one of the last
// seconds. What other peers send arrives late: somebody can have passed a gate there that has shut here meanwhile.
bool FindRecentPath(Vec3 from, Vec3 to, float radius, std::uint32_t areaMask, NavPath& path);

}  // namespace rt
