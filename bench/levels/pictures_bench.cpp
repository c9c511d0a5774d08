#include <SDL2/SDL.h>
#include <benchmark/benchmark.h>

#include "runtime/input/device_events.h"
#include "runtime/render/graphics.h"
#include "started.h"

namespace {

void SendKey(SDL_Scancode key, bool down) {
  const std::uint32_t type = down ? SDL_KEYDOWN : SDL_KEYUP;
  rt::DeviceEvents::Send({.key = {.type = type, .state = down, .keysym = {key, SDL_GetKeyFromScancode(key), 0}}});
}

double MillisecondsOfThisThread() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

// 0 in earlier commits.
double SceneRows(auto graphics) {
  if constexpr (requires { graphics.sceneQuality(); }) return graphics.sceneQuality().rows;
  else return 0;
}

// Promise, without a graphics card on 8 cores, at 1280x720: 60 pictures a second, and 99 of 100 within 25 ms. Run it in
// a real window, as with xvfb-run; without one the pictures are only drawn. scripts/beside.sh runs it beside an earlier
// commit. "CPU" is the time of all threads together, "own_ms" that of the game's; "rows" is how high the scene was
// drawn to keep the pace.
void Pictures(benchmark::State& state, const std::string& place, int heroes = 1, int foes = 0) {
  Started game;
  auto show = [&](int frames) {
    while (frames-- > 0) game.world.Frame(kFrame);
  };
  if (place != "menu") game.Enter(heroes, place == "level_map" ? "level_camp" : place);
  if (place == "level_map") {
    App::LoadMap();
    do game.world.Frame(0.1f);
    while (App::isLoadingShown() || App::state() != App::State::Map);
  }
  if (foes > 0) game.Besiege(foes, 2);
  if (!game.OpenWindow()) return state.SkipWithError("no driver");
  show(300);  // until the scene has found its size

  std::vector<double> times;
  const SDL_Scancode ways[] = {SDL_SCANCODE_D, SDL_SCANCODE_S, SDL_SCANCODE_A, SDL_SCANCODE_W};
  double triangles = 0, calls = 0, rows = 0;
  const double own = MillisecondsOfThisThread();
  for (auto _ : state) {
    const std::size_t step = times.size();
    if (step % 60 == 0) {
      SendKey(ways[(step / 60 + 3) % 4], false);
      SendKey(ways[step / 60 % 4], true);
    }
    if (App::game())
      for (const auto& hero : App::game()->heroes()) hero->SetHealth(1e6f);
    times.push_back(MillisecondsOf([&] { game.world.Frame(kFrame); }));
    triangles += rt::Graphics::counts().triangles;
    calls += rt::Graphics::counts().drawCalls;
    rows += SceneRows(rt::Graphics());
  }
  state.counters["own_ms"] = (MillisecondsOfThisThread() - own) / double(times.size());
  std::ranges::sort(times);
  state.counters["pictures"] = benchmark::Counter(double(state.iterations()), benchmark::Counter::kIsRate);
  state.counters["median_ms"] = times[times.size() / 2];
  state.counters["99%_ms"] = times[times.size() * 99 / 100];
  state.counters["worst_ms"] = times.back();
  state.counters["triangles"] = triangles / double(times.size());
  state.counters["calls"] = calls / double(times.size());
  state.counters["rows"] = rows / double(times.size());
}

void InRealTime(benchmark::internal::Benchmark* run) {
  run->Iterations(300)->UseRealTime()->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
}

// What fills the screen, every place of the story in its order, roads and arenas.
const bool s_registered = [] {
  auto add = [](const char* name, auto... what) {
    InRealTime(benchmark::RegisterBenchmark(name, [=](benchmark::State& state) { Pictures(state, what...); }));
  };
  add("Pictures/Menu", "menu");
  add("Pictures/WorldMap", "level_map");
  add("Pictures/Fight", "level_woods", 1, 10);
  add("Pictures/Couch", "level_woods", 4);
  add("Pictures/Ditch", "level_tutorial_v2");
  add("Pictures/Camp", "level_camp");
  add("Pictures/Woods", "level_woods");
  add("Pictures/Archive", "level_random_dungeon");
  add("Pictures/TollYard", "level_c2_big_gate");
  add("Pictures/Inn", "level_c2_tavern_out");
  add("Pictures/InnInside", "level_c2_interior_tavern");
  add("Pictures/Bridge", "level_c2_road_encounter_first_warrior");
  add("Pictures/Graveyard", "level_c2_north_graveyard");
  add("Pictures/Mill", "level_c2_bandits_camp");
  add("Pictures/Mire", "level_c3_swamp_lord");
  add("Pictures/Stilts", "level_c3_bandits_camp");
  add("Pictures/Labyrinth", "level_c3_labyrinth");
  add("Pictures/Reeds", "level_gloamfen_01");
  add("Pictures/Village", "level_gloamfen_04");
  add("Pictures/Cellar", "level_gloamfen_04_dungeon1");
  add("Pictures/StoneRing", "level_gloamfen_06");
  add("Pictures/Spring", "level_gloamfen_07");
  add("Pictures/Wolves", "level_road_encounter_wolves");
  add("Pictures/Tollmen", "level_road_encounter_tollmen");
  add("Pictures/Cart", "level_road_treasure_cart");
  add("Pictures/Tombs", "level_survival_graveyard");
  add("Pictures/Pumpkins", "level_survival_halloween");
  add("Pictures/Keep", "level_citadel_keep");
  return true;
}();

}  // namespace
