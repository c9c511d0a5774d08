#include "runtime/core/clock.h"

#include "runtime/core/peer.h"

namespace rt {

static PerPeer<Clock> s_clock;

Clock& Clock::current() {
  return *s_clock;
}

struct RandomState {
  RandomEngine engine{std::random_device{}()};
};
static PerPeer<RandomState> s_random;

RandomEngine& randomEngine() {
  return s_random->engine;
}
void SeedRandom(std::uint32_t seed) {
  s_random->engine.seed(seed);
}

}  // namespace rt
