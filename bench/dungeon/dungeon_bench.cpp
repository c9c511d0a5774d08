/*
 * Measures how long a dungeon takes to generate, against its layout search alone and against plain
 * copies of thirty rooms. Sample opens the peer and adds the flow, so each benchmark builds it
 * first. The two that put rooms into the world hand their root to Clear after every round, so that
 * no round starts among the objects of an earlier one.
 */
#include <benchmark/benchmark.h>

#include "../../tests/dungeon/sample_dungeon.h"
#include "runtime/core/peer.h"
#include "runtime/dungeon/dungeon.h"
#include "runtime/dungeon/dungeon_layout.h"
#include "runtime/dungeon/dungeon_room.h"
#include "runtime/scene/world.h"

namespace dungeon_bench {

// Is both lock and key place and ignores the keys it gets, so that it adds no work of its own to
// the generator's.
class Slot : public rt::Component, public rt::DungeonLock, public rt::DungeonKeyPlace {
  RT_CLASS(Slot, rt::Component)
 public:
  void OnKeyAssigned(const std::string&) override {}
  void SpawnKey(const std::string&) override {}
};

}  // namespace dungeon_bench

RT_DESCRIBE(dungeon_bench::Slot) {}

namespace {

// Rooms of some sixty objects, forty of them with a collider.
struct Sample {
  rt::Peer peer;
  rt::Peer::Scope scope{peer};
  rt::DungeonFlow& flow = *sample::AddFlow("dungeon_bench.Slot", "dungeon_bench.Slot", 40);

  void Clear(benchmark::State& state, rt::SceneObject* root) {
    state.PauseTiming();
    rt::Destroy(root);
    rt::World::current().Frame(0);
    state.ResumeTiming();
  }
};

// The promise: under 20 ms. A new seed each time.
void GenerateDungeon(benchmark::State& state) {
  Sample sample;
  int seed = 0;
  double rooms = 0;
  for (auto _ : state) {
    rt::Dungeon dungeon = rt::Dungeon::Generate(sample.flow, seed++);
    rooms += double(dungeon.tiles.size());
    sample.Clear(state, dungeon.root.get());
  }
  // The seed goes up by one a round, so it is also the number of rounds: 10, 12 and 14 rooms give
  // 36 / 3 = 12.
  state.counters["rooms"] = rooms / seed;
}
BENCHMARK(GenerateDungeon)->Unit(benchmark::kMillisecond);

// Its search alone.
void LayOutDungeon(benchmark::State& state) {
  Sample sample;
  int seed = 0;
  for (auto _ : state) {
    rt::DungeonRandom chance(seed++);
    benchmark::DoNotOptimize(rt::DungeonLayout(sample.flow, chance).rooms.size());
  }
}
BENCHMARK(LayOutDungeon)->Unit(benchmark::kMillisecond);

// The reference: thirty copies of a room, side by side.
void CopyThirtyRooms(benchmark::State& state) {
  Sample sample;
  rt::World& world = rt::World::current();
  rt::SceneObject& room = *rt::Resources::Load<rt::SceneObject>("Sample/study");
  for (auto _ : state) {
    rt::SceneObject& root = world.Create("Rooms");
    // All thirty hang under one root, the last at x = 348, so that destroying the root removes
    // them together.
    for (int i = 0; i < 30; ++i) world.Copy(room, {12.0f * float(i), 0, 0}, {}, &root.transform());
    sample.Clear(state, &root);
  }
}
BENCHMARK(CopyThirtyRooms)->Unit(benchmark::kMillisecond);

}  // namespace
