#pragma once

#include "foundation/conversions.h"

namespace vald::crypto {

// Empty input gives an empty result. A text is hashed as UTF-16, the low byte first: peers must agree on the bytes.
class MD5 {
 public:
  static Bytes Compute(ByteView data);
  static std::string Compute_Hex(std::string_view data);
  static std::string Compute_Base64(std::string_view data);
};

}  // namespace vald::crypto
