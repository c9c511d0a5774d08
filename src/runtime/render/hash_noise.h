#pragma once

#include <cstdint>

namespace rt {

// Deterministic noise from 0 to 1: the same two numbers always give the same value. Cosmetic effects use it, so that
// they don't advance the game's random generator.
constexpr float HashNoise(std::uint32_t a, std::uint32_t b) {
  std::uint32_t bits = a * 374761393u + b * 668265263u + 0x9e3779b9u;
  bits = (bits ^ (bits >> 15)) * 2246822519u;
  bits = (bits ^ (bits >> 13)) * 3266489917u;
  return float((bits ^ (bits >> 16)) & 0xffff) / 65535;
}

// -1 to 1
constexpr float SignedHashNoise(std::uint32_t a, std::uint32_t b) {
  return HashNoise(a, b) * 2 - 1;
}

}  // namespace rt
