/*
 * Packs and unpacks gzip data with two zlib streams per thread. An operation resets its stream and
 * attaches the input with Begin, lets Finish run zlib into an output buffer, and has HasEnded
 * judge the outcome. The functions that return Bytes size their own buffer, the others use the
 * caller's.
 */
#include "foundation/zip.h"

#define ZLIB_CONST
#include <zlib.h>

#include "foundation/log.h"

namespace vald {

namespace {

constexpr int kGzipWindowBits = 16 + MAX_WBITS;
// Added to compressBound, whose result allows for the smaller zlib wrapper and not for a gzip one.
constexpr std::size_t kHeaderAndTrailer = 18;  // header and trailer
constexpr std::size_t kChunkSize = 0x20000;

// Setting a stream up costs more than packing a batch of events, so each thread keeps its two.
struct Streams {
  z_stream packer{}, unpacker{};

  Streams() {
    deflateInit2(&packer, Z_DEFAULT_COMPRESSION, Z_DEFLATED, kGzipWindowBits, 8, Z_DEFAULT_STRATEGY);
    inflateInit2(&unpacker, kGzipWindowBits);
  }
  ~Streams() {
    deflateEnd(&packer);
    inflateEnd(&unpacker);
  }
};
thread_local Streams t_streams;

// The reset has to come first: it clears what an earlier, perhaps failed, run left behind and sets
// total_out back to 0, from which the callers read the size.
z_stream& Begin(z_stream& stream, int (*reset)(z_stream*), ByteView input) {
  reset(&stream);
  stream.next_in = input.data();
  stream.avail_in = uInt(input.size());
  return stream;
}

int Finish(z_stream& stream, int (*work)(z_stream*, int), ByteBuffer output) {
  stream.next_out = output.data();
  stream.avail_out = uInt(output.size());
  return work(&stream, Z_FINISH);
}

// Whether the stream has reached its end, which includes a correct checksum. If not, logs why.
bool HasEnded(const z_stream& stream, int result) {
  if (result == Z_STREAM_END) return true;
  if (result != Z_OK && result != Z_BUF_ERROR) LOG::ErrorF("Zip: {0}", stream.msg ? stream.msg : zError(result));
  else LOG::ErrorF("Zip: {0}", stream.avail_out ? "the data end too early" : "the buffer is too small");
  return false;
}

}  // namespace

bool Zip::CompressInplace(ByteView data, ByteBuffer compressed, int& compressedSize) {
  compressedSize = 0;
  if (data.empty() || compressed.empty()) return false;
  z_stream& stream = Begin(t_streams.packer, deflateReset, data);
  if (!HasEnded(stream, Finish(stream, deflate, compressed))) return false;
  compressedSize = int(stream.total_out);
  return true;
}

bool Zip::DecompressInplace(ByteView data, ByteBuffer decompressed, int& decompressedSize) {
  decompressedSize = 0;
  if (data.empty() || decompressed.size() < data.size()) return false;
  z_stream& stream = Begin(t_streams.unpacker, inflateReset, data);
  if (!HasEnded(stream, Finish(stream, inflate, decompressed))) return false;
  decompressedSize = int(stream.total_out);
  // A valid stream that unpacks to nothing also gives false, though nothing is logged.
  return decompressedSize > 0;
}

// Builds the result apart and moves it over at the end, so `data` may be a view of `compressed`.
// After a failure the size is 0 and `compressed` ends up empty.
bool Zip::Compress(ByteView data, Bytes& compressed) {
  Bytes result(compressBound(data.size()) + kHeaderAndTrailer);
  int size = 0;
  bool done = CompressInplace(data, result, size);
  result.resize(size);
  compressed = std::move(result);
  return done;
}

std::optional<Bytes> Zip::Decompress(ByteView data) {
  if (data.empty()) return {};
  z_stream& stream = Begin(t_streams.unpacker, inflateReset, data);
  Bytes bytes;
  int result;
  // Adds a chunk for as long as zlib stops for lack of room. The input position stays in the
  // stream between rounds, while Finish sets the output anew because resize may move the bytes.
  // 300000 bytes take three chunks, 393216 bytes, which are cut to total_out at the end.
  do {
    bytes.resize(bytes.size() + kChunkSize);
    result = Finish(stream, inflate, ByteBuffer(bytes).last(kChunkSize));
  } while (result == Z_BUF_ERROR && stream.avail_out == 0);
  if (!HasEnded(stream, result)) return {};
  bytes.resize(stream.total_out);
  return bytes;
}

}  // namespace vald
