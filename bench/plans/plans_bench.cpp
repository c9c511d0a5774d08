#include <benchmark/benchmark.h>

#include "data/game_param_manager.h"
#include "runtime/core/peer.h"
#include "runtime/render/camera.h"
#include "runtime/render/gl/drawer.h"
#include "runtime/render/graphics.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/world.h"

using namespace rt;

namespace {

constexpr const char* kWoods = "Locations/level_woods";

// Part of the 0.3 s in which a location is to be ready: from nothing but its files, and once it has been derived.
void Derive(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    Peer peer;
    Peer::Scope scope(peer);
    rpg::GameParamManager::Init();
    state.ResumeTiming();
    if (!Resources::Load<SceneAsset>(kWoods)) return state.SkipWithError("no scene");
  }
}
BENCHMARK(Derive)->Unit(benchmark::kMillisecond);

void Build(benchmark::State& state) {
  Peer peer;
  Peer::Scope scope(peer);
  World& world = World::current();
  SceneObject& scene = Resources::Load<SceneAsset>(kWoods)->root();
  for (auto _ : state) {
    SceneObject* made = world.Copy(scene);
    state.PauseTiming();
    state.counters["renderers"] = double(made->GetAllInChildren<Renderer>().size());
    world.DestroyImmediate(made);
    state.ResumeTiming();
  }
}
BENCHMARK(Build)->Unit(benchmark::kMillisecond);

// A frame at the edge of the wood, where there is most to see. "CPU" is the time of the game's thread.
void Frame(benchmark::State& state, bool drawn) {
  Peer peer;
  Peer::Scope scope(peer);
  World& world = World::current();
  world.Copy(Resources::Load<SceneAsset>(kWoods)->root());
  auto& camera = world.Create("camera").Add<Camera>();
  camera._FieldOfView = 36;
  camera.transform().SetPlace({53, 15.5f, 19}, Quat::Euler(48, 0, 0));
  if (drawn && !Graphics::Open({.vsync = false, .lowQuality = true, .offscreen = true}))
    return state.SkipWithError("no driver");

  Texture pixel(1, 1);
  auto frame = [&] {
    world.Frame(0.02f);
    if (drawn) Graphics::drawer()->Read(nullptr, 0, 0, pixel);  // waits for the card
  };
  frame();
  for (auto _ : state) frame();
  state.counters["calls"] = Graphics::counts().drawCalls;
  state.counters["triangles"] = Graphics::counts().triangles;
}
BENCHMARK_CAPTURE(Frame, Undrawn, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Frame, LowQuality, true)->Iterations(20)->Unit(benchmark::kMillisecond);

}  // namespace
