#include <benchmark/benchmark.h>

#include "allocations.h"
#include "engine/effects/auto_effect.h"
#include "engine/objects_pool.h"
#include "runtime/render/particle_system.h"
#include "runtime/scene/resources.h"

namespace {

struct PeerRun {
  rt::Peer peer;
  rt::Peer::Scope scope{peer};
  rt::World& world = rt::World::current();

  // A flame of some twenty particles.
  static rt::SceneObject& Flame(const std::string& more) {
    rt::Resources::AddFile("flame.object.json", R"({"ParticleSystem": {"_Loop": true, "_Rate": 20})" + more + "}");
    return *rt::Resources::Load<rt::SceneObject>("flame");
  }
};

void Measure(benchmark::State& state, const auto& round) {
  for (int i = 0; i < 200; ++i) round();
  std::size_t allocations = 0;
  for (auto _ : state) {
    std::size_t before = allocationCount();
    round();
    allocations += allocationCount() - before;
  }
  state.counters["allocations"] = benchmark::Counter(double(allocations), benchmark::Counter::kAvgIterations);
}

// Promise: a frame of 1,000 effects takes under 0.5 ms and allocates nothing. The reference: their particles alone.
void RunningEffects(benchmark::State& state, const char* component) {
  PeerRun run;
  rt::SceneObject& flame = run.Flame(component);
  for (int i = 0; i < 1000; ++i) run.world.Copy(flame);
  Measure(state, [&] { run.world.Frame(0.016f); });
}
BENCHMARK_CAPTURE(RunningEffects, ParticlesAlone, "")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(RunningEffects, Timed, R"(, "AutoEffect": {"_DestroyDelay": 1e6})")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(RunningEffects, ByRealTime, R"(, "AutoEffect": {"_DestroyDelay": 1e6, "_AutoUpdate": true})")
    ->Unit(benchmark::kMicrosecond);

// The same promise of time while they come and go: eight a frame, each for two seconds. Making one allocates.
void PassingEffects(benchmark::State& state) {
  PeerRun run;
  rt::Ref<AutoEffect> flame = run.Flame(R"(, "AutoEffect": {})").Get<AutoEffect>();
  Measure(state, [&] {
    for (int i = 0; i < 8; ++i) AutoEffect::Create(flame);
    run.world.Frame(0.016f);
  });
  state.counters["effects"] = double(run.world.All<AutoEffect>().size());
}
BENCHMARK(PassingEffects)->Unit(benchmark::kMicrosecond);

// Promise: a list that is filled from a pool allocates nothing. The reference: new copies.
void FillList(benchmark::State& state, bool pooled) {
  PeerRun run;
  auto& row = *run.Flame(R"(, "children": [{}, {}, {}, {}])").Get<rt::ParticleSystem>();
  rt::Transform& list = run.world.Create("list").transform();
  rpg::ObjectsPool<rt::ParticleSystem> pool("Rows", 0, [&] { return run.world.Copy(row); });
  Measure(state, [&] {
    for (int i = 0; i < 100; ++i) {
      rt::SceneObject& object = (pooled ? pool.GetObject() : *run.world.Copy(row)).object();
      object.transform().SetParent(&list, false);
      object.SetActive(true);
    }
    pool.RecycleAll();
    for (rt::Transform* copy : list.children()) rt::Destroy(copy);
    run.world.Frame(0.016f);
  });
}
BENCHMARK_CAPTURE(FillList, FromPool, true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(FillList, WithCopies, false)->Unit(benchmark::kMicrosecond);

}  // namespace
