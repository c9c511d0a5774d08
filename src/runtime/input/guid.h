#pragma once

#include <fmt/format.h>

#include <cstdint>

namespace rt {

// 128 bits that name a device, or a family of devices. All zero: none.
struct Guid {
  std::uint64_t high = 0, low = 0;

  std::string text() const {
    return fmt::format("{:08x}-{:04x}-{:04x}-{:04x}-{:012x}", high >> 32, high >> 16 & 0xffff, high & 0xffff, low >> 48,
                       low & 0xffff'ffff'ffff);
  }
  bool operator==(const Guid&) const = default;
};

}  // namespace rt
