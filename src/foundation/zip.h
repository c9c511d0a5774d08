#pragma once

#include "foundation/conversions.h"

namespace vald {

// Compresses bytes in the gzip format, and decompresses them. Empty input returns false without a log line; other
// failures are logged after "Zip: ".
class Zip {
 public:
  // These write into the caller's buffer and allocate nothing. The size is 0 unless the whole result is there.
  static bool CompressInplace(ByteView data, ByteBuffer compressed, int& compressedSize);
  // A buffer shorter than `data` is refused like empty input.
  static bool DecompressInplace(ByteView data, ByteBuffer decompressed, int& decompressedSize);

  static bool Compress(ByteView data, Bytes& compressed);
  static std::optional<Bytes> Decompress(ByteView data);
};

}  // namespace vald
