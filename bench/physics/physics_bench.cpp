#include <benchmark/benchmark.h>
#include <btBulletCollisionCommon.h>

#include "runtime/core/peer.h"
#include "runtime/physics/physics.h"
#include "runtime/physics/rigid_body.h"
#include "runtime/scene/world.h"

namespace bench {
class Counter : public rt::Component {
  RT_CLASS(Counter, rt::Component)
 public:
  int* stays = nullptr;
  void OnTriggerStay(rt::Collider&) override { ++*stays; }
};
}  // namespace bench
RT_DESCRIBE(bench::Counter) {}

using rt::Vec3;

struct Level {
  rt::Peer peer;
  rt::Peer::Scope scope{peer};
  rt::World& world = rt::World::current();

  template <class T>
  T& Put(Vec3 at) {
    rt::SceneObject& object = world.Create("object");
    object.transform().SetPosition(at);
    return object.Add<T>();
  }
};

constexpr int kPairs = 500;

static Vec3 Spot(int i) {
  return {float(i % 25) * 4, 1, float(i / 25) * 4};
}

// Round and round inside its trigger, at 2.5 units a second.
static Vec3 Stroll(int step) {
  return Vec3{std::cos(float(step) / 16), 0, std::sin(float(step) / 16)} * 0.8f;
}

// Promise: 500 trigger pairs in under 0.3 ms a fixed step. Spheres and boxes, a capsule in each; the argument says how
// many of the capsules move. Moving them and the stay callbacks are part of the time.
static void TriggerPairs(benchmark::State& state) {
  Level level;
  int stays = 0, step = 0;
  std::vector<rt::Transform*> walkers;
  for (int i = 0; i < kPairs; ++i) {
    rt::Collider* zone;
    if (i % 2) zone = &level.Put<rt::SphereCollider>(Spot(i));
    else zone = &level.Put<rt::BoxCollider>(Spot(i));
    zone->transform().SetLocalScale(rt::kOne * 2);
    zone->SetTrigger(true);
    zone->object().Add<bench::Counter>().stays = &stays;
    walkers.push_back(&level.Put<rt::CapsuleCollider>(Spot(i)).transform());
  }
  level.world.Frame(0.02f);
  for (auto _ : state) {
    Vec3 stroll = Stroll(++step);
    for (int i = 0; i < state.range(0); ++i) walkers[i]->SetPosition(Spot(i) + stroll);
    level.world.Frame(0.02f);
  }
  state.counters["pairs"] = benchmark::Counter(stays, benchmark::Counter::kAvgIterations);
}
BENCHMARK(TriggerPairs)->Arg(60)->Arg(kPairs)->Unit(benchmark::kMicrosecond);

// The same scene in Bullet alone, which finds the pairs that touch and tells nobody.
static void TriggerPairsInBullet(benchmark::State& state) {
  btSphereShape sphere(1);
  btBoxShape box({1, 1, 1});
  btCapsuleShape capsule(0.5, 1);
  std::vector<btCollisionObject> zones(kPairs), walkers(kPairs);
  btDefaultCollisionConfiguration configuration;
  btCollisionDispatcher dispatcher(&configuration);
  btDbvtBroadphase broadPhase;
  btCollisionWorld world(&dispatcher, &broadPhase, &configuration);
  auto place = [](btCollisionObject& object, Vec3 at) { object.getWorldTransform().setOrigin({at.x, at.y, at.z}); };
  for (int i = 0; i < kPairs; ++i) {
    zones[i].setCollisionShape(i % 2 ? static_cast<btCollisionShape*>(&sphere) : &box);
    walkers[i].setCollisionShape(&capsule);
    for (btCollisionObject* object : {&zones[i], &walkers[i]}) {
      place(*object, Spot(i));
      world.addCollisionObject(object);
    }
  }
  int touching = 0, step = 0;
  for (auto _ : state) {
    Vec3 stroll = Stroll(++step);
    for (int i = 0; i < state.range(0); ++i) place(walkers[i], Spot(i) + stroll);
    world.performDiscreteCollisionDetection();
    for (int i = 0; i < dispatcher.getNumManifolds(); ++i)
      touching += dispatcher.getManifoldByIndexInternal(i)->getNumContacts() > 0;
  }
  state.counters["pairs"] = benchmark::Counter(touching, benchmark::Counter::kAvgIterations);
}
BENCHMARK(TriggerPairsInBullet)->Arg(60)->Arg(kPairs)->Unit(benchmark::kMicrosecond);

// A floor and 500 crates: bodies that have come to rest, among them four heroes who run.
struct BusyLevel : Level {
  std::vector<rt::RigidBody*> heroes;

  BusyLevel() {
    Put<rt::BoxCollider>({50, 0, 50}).SetSize({200, 1, 200});
    for (int i = 0; i < 500; ++i) Put<rt::BoxCollider>(Spot(i)).object().Add<rt::RigidBody>();
    for (int i = 0; i < 4; ++i) {
      heroes.push_back(&Put<rt::CapsuleCollider>(Spot(i * 60) + Vec3{2, 0.5f, 2}).object().Add<rt::RigidBody>());
      heroes.back()->SetConstraints(rt::Freeze::Rotation);
    }
    for (int i = 0; i < 200; ++i) world.Frame(0.02f);
  }
};

static void StepOfALevel(benchmark::State& state) {
  BusyLevel level;
  int step = 0;
  for (auto _ : state) {
    Vec3 velocity = Stroll(step += 4) * 5;
    for (rt::RigidBody* hero : level.heroes) hero->SetVelocity(velocity);
    level.world.Frame(0.02f);
  }
}
BENCHMARK(StepOfALevel)->Unit(benchmark::kMicrosecond);

// From inside the one who looks, ten units far, right after he has moved.
static void LineOfSight(benchmark::State& state) {
  BusyLevel level;
  rt::Transform& looker = level.heroes[1]->transform();
  int step = 0;
  for (auto _ : state) {
    looker.SetForward(Stroll(++step));
    rt::Shape eye = rt::Shape::Sphere(looker.position(), 0.2f);
    benchmark::DoNotOptimize(rt::Physics::Cast(eye, looker.forward(), 10));
  }
}
BENCHMARK(LineOfSight)->Unit(benchmark::kMicrosecond);
