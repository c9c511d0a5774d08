#pragma once

#include "foundation/conversions.h"

namespace vald {

// The gzip form of bytes. Empty input is refused without a line in the log; what fails is logged after "Zip: ".
class Zip {
 public:
  // Into the caller's buffer, allocating nothing. The size is 0 unless the whole result is there.
  static bool CompressInplace(ByteView data, ByteBuffer compressed, int& compressedSize);
  // A buffer shorter than `data` is refused like empty input.
  static bool DecompressInplace(ByteView data, ByteBuffer decompressed, int& decompressedSize);

  static bool Compress(ByteView data, Bytes& compressed);
  static std::optional<Bytes> Decompress(ByteView data);
};

}  // namespace vald
