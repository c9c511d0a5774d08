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

// Promise: an update costs at most two plain virtual calls. A frame updates each machine once; one machine alone, in a
// tight loop, mostly waits for its own last sum of the state time.
static void UpdateStateMachines(benchmark::State& state) {
  std::vector<Walker> walkers(state.range(0));
  for (Walker& walker : walkers) walker.machine.SetState(Gait::Move, MoveParams());
  for (auto _ : state)
    for (Walker& walker : walkers) walker.machine.ManualUpdate(0.016f);
}
BENCHMARK(UpdateStateMachines)->Arg(1)->Arg(8);

static void TwoVirtualCalls(benchmark::State& state) {
  MoveState move;
  IdleState idle;
  struct Owner {
    IState* first;
    IState* second;
    MoveParams params;
  };
  std::vector<Owner> owners(state.range(0), {&move, &idle});
  for (auto _ : state) {
    for (Owner& owner : owners) {
      owner.first->Update(0.016f, owner.params);
      owner.second->Update(0.016f, owner.params);
    }
  }
}
BENCHMARK(TwoVirtualCalls)->Arg(1)->Arg(8);

static void ChangeState(benchmark::State& state) {
  Walker walker;
  for (auto _ : state) {
    walker.machine.SetState(Gait::Move, MoveParams());
    walker.machine.ManualUpdate(0.016f);
  }
}
BENCHMARK(ChangeState);

}  // namespace bench
