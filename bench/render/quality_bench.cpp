#include <benchmark/benchmark.h>

#include <ctime>

#include "runtime/core/peer.h"
#include "runtime/render/gl/drawer.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/world.h"
#include "runtime/ui/rect.h"
#include "stage/hero_camera.h"
#include "stage/terrain_areas.h"

using namespace rt;

namespace {

void Put(const char* path, Vec3 at, float turn = 0) {
  World::current().Copy(*Resources::Load<SceneObject>(path), at, Quat::Euler(0, turn, 0));
}

// Points that spread evenly over an ellipse around the middle of the camp.
Vec3 Spread(int number, int count, Vec2 half) {
  float angle = float(number) * 2.4f, out = std::sqrt((float(number) + 0.5f) / float(count));
  return {std::cos(angle) * out * half.x, 0, std::sin(angle) * out * half.y};
}

// With its middle at the origin, as a hero sees it who stands there.
void AddPlace(const char* path) {
  World& world = World::current();
  SceneObject& place = *world.Copy(Resources::Load<SceneAsset>(path)->root());
  Vec3 middle = place.GetInChildren<rpg::TerrainAreas>()->terrainBounds.center;
  place.transform().SetPosition({-middle.x, 0, -middle.z});
  world.Copy(*Resources::Load<SceneObject>("Core/HeroCamera"))->Get<rpg::HeroCamera>()->Reset({});
}

// Four heroes against forty, eight more lights, and a HUD.
void AddFight() {
  constexpr const char* kFoes[] = {"Figures/imp", "Figures/spider", "Enemies/enemy_skeleton", "Enemies/enemy_wolf"};
  for (int i = 0; i < 43; ++i) Put(i < 3 ? "Figures/wanderer" : kFoes[i % 4], Spread(i, 43, {7, 5}), float(i) * 50);
  for (int i = 0; i < 8; ++i) Put("Figures/torch", Spread(i, 8, {11, 6}));

  World& world = World::current();
  SceneObject& screen = *world.Copy(*Resources::Load<SceneObject>("UI/Kit/screen"));
  auto add = [](const char* path, SceneObject& parent) {
    return World::current().Copy(*Resources::Load<SceneObject>(path), &parent.transform());
  };
  for (Spot side : {Spot::Top, Spot::Bottom}) {
    SceneObject& row = *add("UI/Kit/row", screen);
    row.Get<Rect>()->_Place = side;
    for (int i = 0; i < 8; ++i) add(side == Spot::Top && i % 2 ? "UI/Kit/bar" : "UI/Kit/slot", row);
  }
}

double SecondsOfThisThread() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

// What drawing alone costs, without a game and a window: bench_levels has the whole of it, and the promise. "CPU" is
// the time of all threads. Mesa shares out the pixels among the cores, but not the triangles: "own_ms" is what the
// game's thread takes, and no number of cores makes that less.
void Picture(benchmark::State& state, const char* place, bool fight, bool lowQuality) {
  Peer peer;
  Peer::Scope scope(peer);
  World& world = World::current();
  AddPlace(place);
  if (fight) AddFight();
  for (int i = 0; i < 50; ++i) world.Frame(0.02f);  // the torches burn
  if (!Graphics::Open({.vsync = false, .lowQuality = lowQuality, .offscreen = true}))
    return state.SkipWithError("no driver");

  Texture pixel(1, 1);
  auto frame = [&] {
    world.Frame(0.02f);
    Graphics::drawer()->Read(nullptr, 0, 0, pixel);  // waits for the card
  };
  frame();  // builds the programs
  double start = SecondsOfThisThread();
  for (auto _ : state) frame();
  state.counters["own_ms"] = {(SecondsOfThisThread() - start) * 1000, benchmark::Counter::kAvgIterations};
  state.counters["calls"] = Graphics::counts().drawCalls;
  state.counters["triangles"] = Graphics::counts().triangles;
}

// Always the same pictures, so that the ways can be compared.
void TwentyPictures(benchmark::internal::Benchmark* run) {
  run->Iterations(20)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
}
constexpr const char *kCamp = "Locations/level_camp", *kWoods = "Locations/level_woods",
                     *kGraveyard = "Locations/level_c2_north_graveyard", *kLabyrinth = "Locations/level_c3_labyrinth";
BENCHMARK_CAPTURE(Picture, Camp_Full, kCamp, false, false)->Apply(TwentyPictures);
BENCHMARK_CAPTURE(Picture, Camp_LowQuality, kCamp, false, true)->Apply(TwentyPictures);
BENCHMARK_CAPTURE(Picture, Fight_Full, kCamp, true, false)->Apply(TwentyPictures);
BENCHMARK_CAPTURE(Picture, Fight_LowQuality, kCamp, true, true)->Apply(TwentyPictures);
BENCHMARK_CAPTURE(Picture, Woods_Full, kWoods, false, false)->Apply(TwentyPictures);
BENCHMARK_CAPTURE(Picture, Woods_LowQuality, kWoods, false, true)->Apply(TwentyPictures);
BENCHMARK_CAPTURE(Picture, Graveyard_Full, kGraveyard, false, false)->Apply(TwentyPictures);
BENCHMARK_CAPTURE(Picture, Graveyard_LowQuality, kGraveyard, false, true)->Apply(TwentyPictures);
BENCHMARK_CAPTURE(Picture, Labyrinth_Full, kLabyrinth, false, false)->Apply(TwentyPictures);
BENCHMARK_CAPTURE(Picture, Labyrinth_LowQuality, kLabyrinth, false, true)->Apply(TwentyPictures);

}  // namespace
