// Compiled once for all files of the game: what nearly every one of them includes.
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
