#pragma once

#include <cstddef>
#include <string_view>

// So that a stranger's text can't take the memory: a value is a few bytes of JSON, and up to two hundred when read.
namespace rt {

constexpr std::size_t kMostJsonValues = 250000;  // no reader takes more

// Counts as the readers do (an object is several values, a tag many), and builds nothing.
bool HoldsMoreValuesThan(std::size_t most, std::string_view json);
bool IsReadable(std::string_view json);  // it is JSON, within the limits of every reader

}  // namespace rt
