#include <benchmark/benchmark.h>

#include "runtime/anim/animator.h"
#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

// A frame of 64 walking figures, the crowd of a level; as the reference, one in which their joints are turned by hand.
static void WalkingFigures(benchmark::State& state, bool animated) {
  rt::Peer peer;
  rt::Peer::Scope scope(peer);
  rt::World& world = rt::World::current();
  std::vector<rt::Transform*> joints;
  for (int i = 0; i < 64; ++i) {
    rt::Animator& figure = *world.Copy(*rt::Resources::Load<rt::Animator>("Figures/hero"));
    figure.SetTrigger("run");
    figure.SetEnabled(animated);
    for (auto& [path, track] : rt::Resources::Load<rt::AnimationClip>("Animations/Hero/run")->tracks)
      joints.push_back(&figure.object().Find(path)->transform());
  }
  float angle = 0;
  for (auto _ : state) {
    if (!animated)
      for (rt::Transform* joint : joints)
        joint->SetLocalRotation(rt::Quat::Euler(angle = std::fmod(angle + 1, 30.0f), 7, 2));
    world.Frame(1 / 60.0f);
  }
}
BENCHMARK_CAPTURE(WalkingFigures, animators, true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(WalkingFigures, by_hand, false)->Unit(benchmark::kMicrosecond);
