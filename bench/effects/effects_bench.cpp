#include <benchmark/benchmark.h>

#include "allocations.h"
#include "engine/space/layers.h"
#include "foundation/game_time.h"
#include "runtime/core/peer.h"
#include "world/effects/damage_triggers.h"
#include "world/effects/fireball.h"

namespace {

using namespace rpg::gameobject;
using rpg::game::DamageType;

// Three missiles to one cloud, each in a lane of its own.
NetObject* Make(int lane, bool running) {
  constexpr const char* kPaths[] = {"Effects/fireball", "Effects/spit", "Effects/cannonball", "Effects/poison_cloud"};
  rt::Vec3 start{float(lane) * 3, 1, 0};
  auto* effect = NetObject::Create<NetObject>(kPaths[lane % 4], start, {});
  if (!running) effect->SetEnabled(false);
  else if (auto* missile = effect->Get<Fireball>())
    missile->Init("a", "b", start + rt::kForward * 9, 1, DamageType::Hit);
  else effect->Get<AutoDamageRepeatTrigger>()->Init("a", 1, DamageType::Poison, 0, 0);
  return effect;
}

// Promise: a frame with 200 of the game's missiles and effects takes under 0.5 ms, undrawn. Each that ends bursts, and
// is replaced. The reference: the same templates, standing still.
void TwoHundredEffects(benchmark::State& state, bool running) {
  rt::Peer peer;
  rt::Peer::Scope scope{peer};
  rpg::Layers::Init();
  std::array<rt::Ref<NetObject>, 200> effects;
  auto frame = [&](int lanes) {
    for (int lane = 0; lane < lanes; ++lane)
      if (auto& effect = effects[std::size_t(lane)]; !effect) effect = Make(lane, running);
    vald::GameTime::Update(false);
    rt::World::current().Frame(1 / 60.0f);
  };
  for (int lanes = 1; lanes <= 200; ++lanes) frame(lanes);  // so that they don't all end in one frame

  std::size_t before = allocationCount();
  for (auto _ : state) frame(200);
  state.counters["allocations"] =
      benchmark::Counter(double(allocationCount() - before), benchmark::Counter::kAvgIterations);
}
BENCHMARK_CAPTURE(TwoHundredEffects, Standing, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(TwoHundredEffects, Flying, true)->Unit(benchmark::kMicrosecond);

}  // namespace
