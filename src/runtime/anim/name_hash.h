#pragma once

#include <cstdint>
#include <string_view>

namespace rt {

// Stands for the name of a parameter, a state or a tag. 0: none.
using NameHash = std::int32_t;

// FNV-1a over the bytes; 0 for the empty text only. Peers send these numbers to each other: it must never change.
constexpr NameHash HashName(std::string_view name) {
  if (name.empty()) return 0;
  std::uint32_t hash = 2166136261;
  for (char c : name) hash = (hash ^ std::uint8_t(c)) * 16777619;
  return hash ? NameHash(hash) : 1;
}

}  // namespace rt
