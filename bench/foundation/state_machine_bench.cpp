#include <benchmark/benchmark.h>

#include "foundation/state_machine.h"

namespace bench {

enum class Gait { None, Idle, Move };
RT_ENUM(Gait, None, Idle, Move)

struct MoveParams {
  float lastStep = 0;
};

struct Walker {
  Walker() {
    machine.Bind<nullptr, &Walker::Move_Update>(Gait::Move);
    machine.AllowTransitionsFromAny(Gait::Move);
  }
  void Move_Update(float dt, MoveParams& p) { p.lastStep = dt; }
  vald::StateMachine<Gait, Walker> machine{*this, Gait::None};
};

// The same handler behind a virtual call. With two of them the compiler can't guess which one is meant.
struct IState {
  virtual ~IState() = default;
  virtual void Update(float dt, MoveParams& p) = 0;
};
struct MoveState : IState {
  [[gnu::noinline]] void Update(float dt, MoveParams& p) override { p.lastStep = dt; }
};
struct IdleState : IState {
  [[gnu::noinline]] void Update(float, MoveParams& p) override { p.lastStep = 0; }
};

// Promise: an update costs at most two plain virtual calls.
static void UpdateStateMachine(benchmark::State& state) {
  Walker walker;
  walker.machine.SetState(Gait::Move, MoveParams());
  benchmark::DoNotOptimize(&walker);
  for (auto _ : state) walker.machine.ManualUpdate(0.016f);
}
BENCHMARK(UpdateStateMachine);

static void TwoVirtualCalls(benchmark::State& state) {
  MoveState move;
  IdleState idle;
  MoveParams params;
  IState* states[] = {&move, &idle};
  benchmark::DoNotOptimize(states);
  for (auto _ : state) {
    states[0]->Update(0.016f, params);
    states[1]->Update(0.016f, params);
  }
}
BENCHMARK(TwoVirtualCalls);

static void ChangeState(benchmark::State& state) {
  Walker walker;
  for (auto _ : state) {
    walker.machine.SetState(Gait::Move, MoveParams());
    walker.machine.ManualUpdate(0.016f);
  }
}
BENCHMARK(ChangeState);

}  // namespace bench
