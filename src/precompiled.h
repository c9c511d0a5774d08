// The headers that nearly every file of the game includes. They are compiled only once.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <map>
#include <span>
#include <unordered_map>
#include <unordered_set>

#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/core/type.h"
