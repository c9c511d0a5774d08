#include <benchmark/benchmark.h>
#include <zlib.h>

#include <atomic>
#include <random>

#include "foundation/thread_helper.h"
#include "foundation/zip.h"

// Promise: a frame with nothing queued takes no lock and allocates nothing; it finds its peer's flag and reads it.
static void EmptyQueue(benchmark::State& state) {
  rt::Peer peer;
  rt::Peer::Scope running(peer);
  for (auto _ : state) vald::engine::ThreadHelper::Run();
}
BENCHMARK(EmptyQueue);

static void EmptyQueue_OneAtomicRead(benchmark::State& state) {
  static std::atomic<bool> flag;
  for (auto _ : state) benchmark::DoNotOptimize(flag.load());
}
BENCHMARK(EmptyQueue_OneAtomicRead);

// Like a batch of events: mostly small numbers.
static vald::Bytes Batch(std::size_t size) {
  std::mt19937 chance(1);
  vald::Bytes bytes(size);
  for (auto& byte : bytes) byte = chance() % 4 ? chance() % 4 : chance();
  return bytes;
}

// Promise: at least 0.95 of the speed of the bare library, which keeps its stream too.
static void CompressInplace(benchmark::State& state) {
  vald::Bytes batch = Batch(state.range()), packed(2 * batch.size());
  int size = 0;
  for (auto _ : state)
    if (!vald::Zip::CompressInplace(batch, packed, size)) state.SkipWithError("not packed");
  state.counters["packed"] = size;
}
BENCHMARK(CompressInplace)->Arg(512)->Arg(32768);

static void CompressInplace_BareZlib(benchmark::State& state) {
  vald::Bytes batch = Batch(state.range()), packed(2 * batch.size());
  z_stream stream{};
  deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, 16 + MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
  for (auto _ : state) {
    deflateReset(&stream);
    stream.next_in = batch.data();
    stream.avail_in = batch.size();
    stream.next_out = packed.data();
    stream.avail_out = packed.size();
    if (deflate(&stream, Z_FINISH) != Z_STREAM_END) state.SkipWithError("not packed");
  }
  state.counters["packed"] = stream.total_out;
  deflateEnd(&stream);
}
BENCHMARK(CompressInplace_BareZlib)->Arg(512)->Arg(32768);
