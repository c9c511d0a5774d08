#pragma once

#include "runtime/nav/navigation.h"

namespace rt {

// A complete way between the ground near two points, as it is now or was in the last seconds. News from elsewhere come
// late: somebody can have passed a gate there which has shut here meanwhile.
bool FindRecentPath(Vec3 from, Vec3 to, float radius, std::uint32_t areaMask, NavPath& path);

}  // namespace rt
