#pragma once

#include <cstddef>
#include <string_view>

// Limits for JSON from strangers, which could otherwise exhaust the memory: a value takes a few bytes of text, but up
// to two hundred when it is read.
namespace rt {

constexpr std::size_t kMaxJsonValues = 250000;  // every reader rejects a text with more values

// Counts values as the readers do (an object is several, a tag many), without building them.
bool HoldsMoreValuesThan(std::size_t maxCount, std::string_view json);
bool IsReadable(std::string_view json);  // whether it is valid JSON within the limits of every reader

}  // namespace rt
