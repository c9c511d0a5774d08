#include <benchmark/benchmark.h>

#include <ctime>

#include "levels/gameplay/hero_camera.h"
#include "levels/terrain_areas.h"
#include "runtime/core/peer.h"
#include "runtime/render/gl/drawer.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/world.h"
#include "runtime/ui/rect.h"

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
void AddCamp() {
  World& world = World::current();
  SceneObject& camp = *world.Copy(Resources::Load<SceneAsset>("Locations/level_camp")->root());
  Vec3 middle = camp.GetInChildren<rpg::TerrainAreas>()->terrainBounds.center;
  camp.transform().SetPosition({-middle.x, 0, -middle.z});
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

// Promise, at 1280x720 without a graphics card: in the light way a fight runs at 30 pictures a second on 8 cores. "CPU"
// is the time of all threads. Mesa shares out the pixels among the cores, but not the triangles: "own_ms" is what the
// game's thread takes, and no number of cores makes that less.
void Picture(benchmark::State& state, bool fight, bool lightWay) {
  Peer peer;
  Peer::Scope scope(peer);
  World& world = World::current();
  AddCamp();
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
BENCHMARK_CAPTURE(Picture, Camp_Full, false, false)->Apply(TwentyPictures);
BENCHMARK_CAPTURE(Picture, Camp_Light, false, true)->Apply(TwentyPictures);
BENCHMARK_CAPTURE(Picture, Fight_Full, true, false)->Apply(TwentyPictures);
BENCHMARK_CAPTURE(Picture, Fight_Light, true, true)->Apply(TwentyPictures);

}  // namespace
