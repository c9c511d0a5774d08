#include <benchmark/benchmark.h>

#include "allocations.h"
#include "foundation/record_json.h"
#include "quests/script/script.h"
#include "runtime/core/peer.h"

// Promise: a step of a graph of 300 nodes, 30 of them current, takes under 10 microseconds and allocates nothing. The
// reference asks the game the same questions, without a graph.

namespace {

using namespace rpg::questsystem;

constexpr int kThreads = 30;

// Ten nodes or more in each thread. A third of them wait for a variable, a third for two tasks, a third for a talk.
std::string WaitingThreads() {
  constexpr const char* kWaits[] = {
      "  wait any(var forge = lit, dead wolf{0}, after 1e9)\n",
      "  quest smith\n    task \"Wood\": has item_wood 3\n    task \"Anvil\": use anvil{0}\n",
      "  talk npc{0}\n    npc: Hello.\n    hero: Hello.\n",
  };
  std::string script;
  for (int i = 0; i < kThreads; ++i)
    script += fmt::format("t{}:\n{}  show door\n  secret\n", i, fmt::format(fmt::runtime(kWaits[i % 3]), i));
  return script;
}

std::shared_ptr<QuestCallbacks> Answers() {
  auto callbacks = std::make_shared<QuestCallbacks>();
  callbacks->SetDummy();
  return callbacks;
}

void QuestStep(benchmark::State& state) {
  rt::Peer peer;
  rt::Peer::Scope scope(peer);
  std::shared_ptr<QuestSystem> graph = Script::Translate("bench", WaitingThreads()).graphs[""];
  graph->Init(nullptr, Answers());
  graph->Update(0);

  std::size_t before = allocationCount();
  for (auto _ : state) graph->Update(0.02f);
  double allocations = double(allocationCount() - before);
  state.counters["allocations"] = allocations;
  state.counters["nodes"] = double(graph->nodes().size());
  state.counters["current"] = graph->currentNodeCount();
}
BENCHMARK(QuestStep)->Unit(benchmark::kMicrosecond);

void QuestStep_QuestionsAlone(benchmark::State& state) {
  std::shared_ptr<QuestCallbacks> callbacks = Answers();
  for (auto _ : state)
    for (int i = 0; i < kThreads / 3; ++i) {
      benchmark::DoNotOptimize(callbacks->getVariable("forge") == "lit");
      benchmark::DoNotOptimize(callbacks->getItemAmount("item_wood") >= 3);
    }
}
BENCHMARK(QuestStep_QuestionsAlone)->Unit(benchmark::kMicrosecond);

// What a script adds to the first load of its location, beside reading the graph that it gives.
void TranslateScript(benchmark::State& state) {
  std::string script = WaitingThreads();
  for (auto _ : state) benchmark::DoNotOptimize(vald::ToJSON(*Script::Translate("bench", script).graphs[""]));
}
BENCHMARK(TranslateScript)->Unit(benchmark::kMicrosecond);

void ReadGraph(benchmark::State& state) {
  std::string stored = vald::ToJSON(*Script::Translate("bench", WaitingThreads()).graphs[""]);
  for (auto _ : state) benchmark::DoNotOptimize(vald::FromJSON<QuestSystem>(stored));
}
BENCHMARK(ReadGraph)->Unit(benchmark::kMicrosecond);

}  // namespace
