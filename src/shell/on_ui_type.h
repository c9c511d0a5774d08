#pragma once

#include "runtime/core/type.h"

namespace rpg {

// What a player is looking at. The numbers are sent to the other players.
enum class OnUIType { None, OnMap, OnChest, OnShop, OnExit, OnPause, OnUI, OnDialog };
RT_ENUM(OnUIType, None, OnMap, OnChest, OnShop, OnExit, OnPause, OnUI, OnDialog)

}  // namespace rpg
