#pragma once

#include "runtime/core/type.h"

namespace rpg {

// The region of a relay. The numbers are published with each room: never change one.
enum class CloudRegionCode : std::int32_t { eu, us, asia, jp, none, au, usw, sa, cae, kr, in, ru, rue, tr };
RT_ENUM(CloudRegionCode, eu, us, asia, jp, none, au, usw, sa, cae, kr, in, ru, rue, tr)

}  // namespace rpg
