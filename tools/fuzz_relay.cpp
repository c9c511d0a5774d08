// Damages what a relay and its clients say to each other:
//
//   ninja -C build/sanitize fuzz_relay && build/sanitize/fuzz_relay [seconds [first seed]]

#include <chrono>

#include "net/relay_fuzz.h"
#include "runtime/core/log.h"

// No message here is long: whoever asks for more has believed a claimed count.
extern "C" const char* __asan_default_options() {
  return "max_allocation_size_mb=1";
}

int main(int argc, char** argv) {
  constexpr int kSteps = 5000;
  rt::LogSink::SetQuiet(true);
  static bool thrown = false;
  rt::LogSink::Listen([](rt::Severity severity, auto, auto) { thrown |= severity == rt::Severity::Error; });
  auto end = std::chrono::steady_clock::now() + std::chrono::seconds(argc > 1 ? std::atoi(argv[1]) : 60);
  unsigned first = argc > 2 ? unsigned(std::atoi(argv[2])) : 1, seed = first;
  do {
    fmt::print(stderr, "\rseed {} ", seed);
    if (!strangers::FuzzRelay(seed++, kSteps) || thrown) {
      fmt::print("failed.\n");
      return 1;
    }
  } while (std::chrono::steady_clock::now() < end);
  fmt::print("{} steps, no fault.\n", (seed - first) * kSteps);
}
