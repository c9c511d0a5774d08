#include <benchmark/benchmark.h>

#include <ctime>

#include "runtime/core/peer.h"
#include "runtime/nav/nav_mesh.h"
#include "runtime/render/drawer.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/world.h"
#include "runtime/ui/rect.h"

using namespace rt;

namespace {

void Put(const char* path, Vec3 at, float turn = 0) {
  World::current().Copy(*Resources::Load<SceneObject>(path), at, Quat::Euler(0, turn, 0));
}

// Points that spread evenly over an ellipse around the middle of the yard.
Vec3 Spread(int number, int count, Vec2 half) {
  float angle = float(number) * 2.4f, out = std::sqrt((float(number) + 0.5f) / float(count));
  return {std::cos(angle) * out * half.x, 0, std::sin(angle) * out * half.y};
}

// Four heroes against forty, twelve lights, undergrowth, a wood around it all, and a HUD.
void AddFight() {
  constexpr const char* kFoes[] = {"Figures/imp", "Figures/spider", "Enemies/enemy_skeleton", "Enemies/enemy_wolf"};
  constexpr const char* kThings[] = {"HPs/hp_bush", "HPs/hp_barrel", "HPs/hp_stone", "Items/item_apple"};
  for (int i = 0; i < 43; ++i) Put(i < 3 ? "Figures/wanderer" : kFoes[i % 4], Spread(i, 43, {7, 5}), float(i) * 50);
  for (int i = 0; i < 8; ++i) Put("Figures/torch", Spread(i, 8, {11, 6}));
  for (int i = 20; i < 400; ++i) Put(i > 60 && i % 3 == 0 ? "Figures/tree" : kThings[i % 4], Spread(i, 400, {36, 28}));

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

// Promise, at 1280x720 without a graphics card: the courtyard has under 60,000 triangles, and in the light way a fight
// runs at 30 pictures a second on 8 cores. "CPU" is the time of all threads. Mesa shares out the pixels among the
// cores, but not the triangles: "own_ms" is what the game's thread takes, and no number of cores makes that less.
void Picture(benchmark::State& state, bool fight, bool lightWay) {
  Peer peer;
  Peer::Scope scope(peer);
  NavMesh::SetExact(true);
  World& world = World::current();
  world.LoadScene("courtyard");
  while (world.loading()) world.Frame(0.02f);
  if (fight) AddFight();
  for (int i = 0; i < 50; ++i) world.Frame(0.02f);  // the torches burn
  if (!Graphics::Open({.vsync = false, .lightWay = lightWay, .offscreen = true}))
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
BENCHMARK_CAPTURE(Picture, Courtyard_Full, false, false)->Apply(TwentyPictures);
BENCHMARK_CAPTURE(Picture, Courtyard_Light, false, true)->Apply(TwentyPictures);
BENCHMARK_CAPTURE(Picture, Fight_Full, true, false)->Apply(TwentyPictures);
BENCHMARK_CAPTURE(Picture, Fight_Light, true, true)->Apply(TwentyPictures);

}  // namespace
