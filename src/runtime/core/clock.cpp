#include "runtime/core/clock.h"

#include "runtime/core/peer.h"

namespace rt {

static PerPeer<Clock> s_clock;

Clock& Clock::current() {
  return *s_clock;
}

// Seeded with eight numbers, because ids are drawn from it, too: with one number as the seed, two of 100,000 players
// would probably get the same ids.
struct RandomState {
  RandomState() {
    std::random_device device;
    std::seed_seq seed{device(), device(), device(), device(), device(), device(), device(), device()};
    engine.seed(seed);
  }
  RandomEngine engine;
};
static PerPeer<RandomState> s_random;

RandomEngine& randomEngine() {
  return s_random->engine;
}
void SeedRandom(std::uint32_t seed) {
  s_random->engine.seed(seed);
}

}  // namespace rt
