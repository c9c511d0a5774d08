/*
 * Times the basic work of a scene: copying a template with its children, asking a reference for
 * its object, and running a frame over many components. The benchmarks that touch the world first
 * create a PeerRun and only then ask for World::current(). Part is the component that the copies
 * and the frame work on, with a number, a text and a reference as its described fields.
 */
#include <benchmark/benchmark.h>

#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"

namespace bench {
class Part : public rt::Component {
  RT_CLASS(Part, rt::Component)
 public:
  float _Speed = 1;
  std::string _Name;
  rt::Ref<Part> _Next;
  void OnUpdate() override { benchmark::DoNotOptimize(_Speed); }
};
}  // namespace bench
RT_DESCRIBE(bench::Part) {
  RT_EDITOR(_Speed, _Name, _Next);
}

struct PeerRun {
  // The peer must stand before the scope, which is built from it and has to end first.
  rt::Peer peer;
  rt::Peer::Scope scope{peer};
};

// Promise: 144 copies of a template of 25 objects in under 20 ms; one object in under 5 microseconds.
static void CopyTemplates(benchmark::State& state) {
  PeerRun run;
  std::string children;
  for (int i = 0; i < 24; ++i)
    children += std::string(i ? "," : "") + R"({"name": "part)" + std::to_string(i) +
                R"(", "bench.Part": {"_Speed": 2, "_Next": "."}})";
  // The root and its 24 children make the 25 objects of the promise.
  rt::Resources::AddFile("tile.object.json", R"({"name": "tile", "bench.Part": {}, "children": [)" + children + "]}");
  auto* tile = rt::Resources::Load<rt::SceneObject>("tile");
  rt::World& world = rt::World::current();
  for (auto _ : state) {
    for (int i = 0; i < 144; ++i) world.Copy(*tile, rt::Vec3{float(i), 0, 0}, rt::Quat());
    // Clearing up isn't timed. Without it, each iteration would leave 3600 more objects in the
    // world, and later copies would be made in an ever fuller scene.
    state.PauseTiming();
    while (!world.activeScene().roots().empty()) world.DestroyImmediate(world.activeScene().roots().back());
    world.Frame(0.01f);
    state.ResumeTiming();
  }
  // The inverted rate is the time for one object: 144 * 25 = 3600 copies in 18 ms show as 5
  // microseconds.
  state.counters["an object"] = benchmark::Counter(144 * 25 * double(state.iterations()),
                                                   benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK(CopyTemplates)->Unit(benchmark::kMillisecond);

// A reference asked whether its object lives, beside the standard weak pointer.
static void AskRef(benchmark::State& state) {
  PeerRun run;
  rt::Ref<rt::SceneObject> ref = &rt::World::current().Create("object");
  for (auto _ : state) {
    // Makes the compiler assume that the reference may have changed, so it can't ask once and
    // reuse the answer.
    benchmark::DoNotOptimize(ref);
    benchmark::DoNotOptimize(ref.get());
  }
}
BENCHMARK(AskRef);

static void AskWeakPtr(benchmark::State& state) {
  auto object = std::make_shared<int>(1);
  // `object` stays alive throughout, so lock() succeeds each time and pays for taking and
  // releasing a share.
  std::weak_ptr<int> weak = object;
  for (auto _ : state) {
    benchmark::DoNotOptimize(weak);
    benchmark::DoNotOptimize(weak.lock());
  }
}
BENCHMARK(AskWeakPtr);

static void Frame(benchmark::State& state) {
  PeerRun run;
  rt::World& world = rt::World::current();
  // With 1000 objects, the microseconds of a frame read as nanoseconds for one object with its
  // update.
  for (int i = 0; i < 1000; ++i) world.Create("object").Add<bench::Part>();
  for (auto _ : state) world.Frame(0.016f);
}
BENCHMARK(Frame)->Unit(benchmark::kMicrosecond);
