#pragma once

#include <fmt/ranges.h>

#include "foundation/conversions.h"

namespace kit {

// Bytes as a test spells them: "07 FA".
inline std::string Hex(vald::ByteView bytes) {
  return fmt::format("{:02X}", fmt::join(bytes, " "));
}

inline vald::Bytes FromHex(std::string hex) {
  std::erase(hex, ' ');
  return vald::utils::String::HexStringToByteArray(hex).value();
}

}  // namespace kit
