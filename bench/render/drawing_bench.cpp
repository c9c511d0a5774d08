#include <benchmark/benchmark.h>

#include "../../tests/render/crowd.h"
#include "runtime/core/peer.h"
#include "runtime/render/gl/drawer.h"
#include "runtime/render/graphics.h"

using namespace rt;

enum class Way { Batched, OneCallEach, NoScreen };

// Promise: 1,000 objects of 20 materials in at most 50 draw calls, shadows and outlines included. In the reference each
// object has a copy of its mesh, so that none are drawn together. The picture is small: pixels cost both the same.
// Without a graphics card the processor does the card's work too; GALLIUM_NOOP=1 in the environment leaves that out.
static void Crowd(benchmark::State& state, Way way) {
  Peer peer;
  Peer::Scope scope(peer);
  Display display{.width = 320, .height = 180, .vsync = false, .samples = 0, .offscreen = true};
  if (way != Way::NoScreen && !Graphics::Open(display)) return state.SkipWithError("no driver");
  World& world = World::current();
  for (MeshRenderer* thing : studio::MakeCrowd(world.Create("camera").Add<Camera>())) {
    if (way != Way::OneCallEach) break;
    auto own = std::make_unique<Mesh>(*thing->_Mesh);
    thing->_Mesh = own.get();
    Resources::TakeOwnership(std::move(own));
  }
  Texture pixel(1, 1);
  auto frame = [&] {
    world.Frame(0.016f);
    if (Drawer* drawer = Graphics::drawer()) drawer->Read(nullptr, 0, 0, pixel);  // waits for the card
  };
  frame();  // builds the programs
  for (auto _ : state) frame();
  state.counters["objects"] = Graphics::counts().objects;
  state.counters["calls"] = Graphics::counts().drawCalls;
}
BENCHMARK_CAPTURE(Crowd, Batched, Way::Batched)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(Crowd, OneCallEach, Way::OneCallEach)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(Crowd, NoScreen, Way::NoScreen)->Unit(benchmark::kMillisecond);

// What effects cost a frame without drawing: 100 burning torches.
static void Torches(benchmark::State& state) {
  Peer peer;
  Peer::Scope scope(peer);
  World& world = World::current();
  world.Create("camera").Add<Camera>();
  for (int i = 0; i < 100; ++i)
    world.Copy(*Resources::Load<SceneObject>("Figures/torch"), Vec3{float(i), 0, 10}, Quat());
  world.Frame(2);
  for (auto _ : state) world.Frame(0.016f);
}
BENCHMARK(Torches)->Unit(benchmark::kMillisecond);
