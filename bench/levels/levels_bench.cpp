#include <benchmark/benchmark.h>
#include <malloc.h>
#include <sys/resource.h>

#include "allocations.h"
#include "characters/creatures/enemy_bt.h"
#include "levels/gameplay/gameplay.h"
#include "levels/level_base.h"
#include "runtime/core/clock.h"
#include "runtime/dungeon/dungeon.h"
#include "runtime/dungeon/dungeon_flow.h"
#include "runtime/render/graphics.h"
#include "started.h"

namespace {

// Promise: with 4 heroes, 60 fighting creatures and 500 location objects a frame without drawing takes under 2 ms, and
// never over 8; also when no hero can be reached.
void LevelFrame(benchmark::State& state, int creatures, bool walled) {
  Started game(CrowdedPlan(walled));
  game.Enter(4);
  game.Besiege(creatures, walled ? 6.5f : 3);
  double worst = 0;
  for (auto _ : state) worst = std::max(worst, MillisecondsOf([&] { game.Frame(); }));
  state.counters["worst_ms"] = worst;
  state.counters["hunting"] = double(std::ranges::count_if(game.world.All<gameobject::Enemy_BT>(),
                                                           [](auto* creature) { return creature->target().alive(); }));
}
BENCHMARK_CAPTURE(LevelFrame, Empty, 0, false)->Iterations(1200)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LevelFrame, Fight, 60, false)->Iterations(1200)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LevelFrame, OutOfReach, 60, true)->Iterations(1200)->Unit(benchmark::kMillisecond);

// Promise: while nothing happens, it allocates memory fewer than ten times.
void ControllerFrame(benchmark::State& state) {
  Started game(CrowdedPlan(false));
  game.Enter(4);
  game.Besiege(0, 0);
  const std::size_t before = allocationCount();
  for (auto _ : state) App::gameParams()->game->ManualUpdate(kFrame);
  state.counters["allocations"] = double(allocationCount() - before) / double(state.iterations());
}
BENCHMARK(ControllerFrame)->Unit(benchmark::kMicrosecond);

// Promise: 500 objects are loaded, bound and ready in under 0.3 s: from the end of the clean-up, the plan's making
// included.
void LoadLocation(benchmark::State& state) {
  for (auto _ : state) {
    Started game(CrowdedPlan(false));
    rt::NavMesh::SetWaitForBakes(true);
    game.Begin(1);
    while (App::state() != App::State::LoadScene) game.world.Frame(0.1f);
    state.SetIterationTime(MillisecondsOf([&] {
                             while (!App::gameParams() || !App::gameParams()->level->ready()) game.world.Frame(0.1f);
                           }) /
                           1000);
  }
}
BENCHMARK(LoadLocation)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);

// Promise: a dungeon of 30 rooms is made in under 20 ms. These are the archive's, with their masonry and scenery, on a
// longer path than the shipped one and without its lock, whose door would stay in the location. A new seed each time.
void GenerateThirtyArchiveRooms(benchmark::State& state) {
  Started game;
  game.Enter(1);
  rt::DungeonFlow& flow = *rt::Resources::Load<rt::DungeonFlow>("Dungeons/archive");
  flow.span = 300;
  flow.stretches[1].count = {10, 10};
  flow.stretches[1].branches = {3, 3};
  flow.stretches.back().lock.clear();
  flow.stretches.back().rooms = "nooks";
  int seed = 0;
  double rooms = 0;
  for (auto _ : state) {
    rt::Dungeon dungeon = rt::Dungeon::Generate(flow, seed++);
    state.PauseTiming();
    rooms += double(dungeon.tiles.size());
    game.world.DestroyImmediate(dungeon.root.get());
    game.Frame();
    state.ResumeTiming();
  }
  state.counters["rooms"] = rooms / seed;
}
BENCHMARK(GenerateThirtyArchiveRooms)->Iterations(100)->Unit(benchmark::kMillisecond);

// Promise: a bake holds up no frame for more than 2 ms. "longest_ms" is a whole frame; LevelFrame/Empty is one without.
void FramesOfABake(benchmark::State& state) {
  Started game(CrowdedPlan(false));
  game.Enter(4);
  game.Besiege(0, 0);
  LevelBase& level = *App::gameParams()->level;
  double longest = 0;
  for (auto _ : state) {
    level.UpdateNavMeshAsync();
    do longest = std::max(longest, MillisecondsOf([&] { game.Frame(); }));
    while (level.onRebakeNavmesh());
  }
  state.counters["longest_ms"] = longest;
}
BENCHMARK(FramesOfABake)->Iterations(5)->Unit(benchmark::kMillisecond);

// Promise: without a graphics card, on 8 cores, a fight in the woods with its HUD is drawn 30 times a second at
// 1280x720.
void FightInTheWoods(benchmark::State& state, bool lowQuality) {
  Started game;
  game.Enter(1);
  game.Besiege(6, 2);
  if (!rt::Graphics::Open({.vsync = false, .lowQuality = lowQuality, .offscreen = true}))
    return state.SkipWithError("no driver");
  for (int frame = 0; frame < 10; ++frame) game.Frame();
  for (auto _ : state) game.Frame();
  state.counters["pictures"] = benchmark::Counter(double(state.iterations()), benchmark::Counter::kIsRate);
  state.counters["triangles"] = rt::Graphics::counts().triangles;
}
BENCHMARK_CAPTURE(FightInTheWoods, Light, true)->Iterations(90)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FightInTheWoods, Full, false)->Iterations(30)->UseRealTime()->Unit(benchmark::kMillisecond);

// Promise: the game stays under 300 MB, and a round of places leaves it no larger than the round before. "peak_MB" is
// the whole process's, so run it alone; without a graphics card it includes the driver and all its pictures.
void ChangesOfLocation(benchmark::State& state, std::vector<std::string> round, bool drawn) {
  Started game;
  game.Enter(1);
  if (drawn && !game.OpenWindow()) return state.SkipWithError("no driver");
  std::vector<double> inUse;
  for (auto _ : state) {
    for (const std::string& place : round) {
      place == "level_map" ? App::LoadMap() : App::LoadLevel(place);
      do game.world.Frame(0.1f);
      while (App::isLoadingShown() || (App::state() != App::State::Game && App::state() != App::State::Map));
      for (int frame = 0; frame < 20; ++frame) game.Frame();
    }
    const auto heap = mallinfo2();
    inUse.push_back(double(heap.uordblks + heap.hblkhd) / 1e6);
  }
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  state.counters["first_MB"] = inUse.front();
  state.counters["last_MB"] = inUse.back();
  state.counters["peak_MB"] = double(usage.ru_maxrss) / 1e3;
  state.counters["end_MB"] = ResidentMegabytes();
}
const std::vector<std::string> kThereAndBack{"level_camp", "level_woods"},
    kEvening{"level_tutorial_v2",    "level_map",         "level_camp",
             "level_random_dungeon", "level_c2_big_gate", "level_woods"};
BENCHMARK_CAPTURE(ChangesOfLocation, ThereAndBack, kThereAndBack, false)->Iterations(10)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ChangesOfLocation, Evening, kEvening, false)->Iterations(4)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ChangesOfLocation, Drawn, kEvening, true)->Iterations(4)->Unit(benchmark::kMillisecond);

}  // namespace
