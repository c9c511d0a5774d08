#include <benchmark/benchmark.h>

#include "allocations.h"
#include "runtime/core/peer.h"
#include "runtime/scene/world.h"
#include "runtime/tree/behavior_tree.h"
#include "runtime/tree/tree_asset.h"

namespace {

// As deep and as wide as a creature's; its leaves do next to nothing, so what is measured is the runtime.
constexpr const char* kCreature = R"(
var target object
var distance float = 9
var dead bool
var frozen bool
var inLight bool
On setTarget $target
On onDie Set $dead true
Priority
  If $dead
    Forever
  Parallel
    Forever
    Forever
    Forever
    Repeat
      Priority
        While $frozen
          Forever
        If $inLight
          Forever
        While $target
          Priority
            While $distance < 1
              Forever
            While $distance < 2
              Forever
            Forever
        Forever
)";

struct Stage {
  Stage() { rt::Resources::AddFile("creature.tree", kCreature); }
  rt::BehaviorTree& Creature() {
    auto& tree = world.Create("wolf").Add<rt::BehaviorTree>();
    tree.Run(rt::Resources::Load<rt::TreeAsset>("creature"));
    return tree;
  }

  rt::Peer peer;
  rt::Peer::Scope scope{peer};
  rt::World& world = rt::World::current();
};

// A frame of 60 creatures that are told their target each frame and change their mind every tenth; as the reference,
// the same with their trees paused.
void SixtyCreatures(benchmark::State& state, bool paused) {
  Stage stage;
  const rt::Value hero = rt::Ref(&stage.world.Create("hero"));
  std::vector<std::pair<rt::BehaviorTree*, rt::tree::SharedFloat>> creatures;
  for (int i = 0; i < 60; ++i) {
    rt::BehaviorTree& tree = stage.Creature();
    tree.SetPaused(paused);
    creatures.emplace_back(&tree, tree.Find<rt::tree::SharedFloat>("distance"));
  }
  int frame = 0;
  auto step = [&] {
    for (auto& [tree, distance] : creatures) {
      tree->SendEvent("setTarget", hero);
      distance = float(frame / 10 % 3);
    }
    ++frame;
    stage.world.Frame(1 / 60.0f);
  };
  while (frame < 30) step();
  const std::size_t before = allocationCount();
  for (auto _ : state) step();
  state.counters["allocations"] = {double(allocationCount() - before), benchmark::Counter::kAvgIterations};
}
BENCHMARK_CAPTURE(SixtyCreatures, thinking, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(SixtyCreatures, paused, true)->Unit(benchmark::kMicrosecond);

// A creature comes and goes; as the reference, one whose file is read anew.
void StartingATree(benchmark::State& state, bool readAnew) {
  Stage stage;
  for (auto _ : state) {
    stage.world.Destroy(&stage.Creature().object());
    stage.world.Frame(1 / 60.0f);
    if (readAnew) rt::Resources::Unload(rt::Resources::Load<rt::TreeAsset>("creature"));
  }
}
BENCHMARK_CAPTURE(StartingATree, from_its_plan, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(StartingATree, from_its_text, true)->Unit(benchmark::kMicrosecond);

}  // namespace
