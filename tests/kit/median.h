#pragma once

#include <algorithm>
#include <vector>

namespace kit {

// For times: on a busy machine a single one can be half a second too long.
inline double Median(std::vector<double> times) {
  std::ranges::sort(times);
  return times.at(times.size() / 2);
}

}  // namespace kit
