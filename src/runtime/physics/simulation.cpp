#include "runtime/physics/simulation.h"

#include "runtime/core/clock.h"
#include "runtime/physics/body.h"
#include "runtime/scene/world.h"

namespace rt::physics {

static PerPeer<Simulation> s_simulation;
Simulation& Simulation::current() {
  return *s_simulation;
}

Simulation::Simulation() {
  World& world = World::current();
  world.RegisterStep(World::Stage::Devices, [this] { Interpolate(1); });
  world.RegisterStep(World::Stage::Simulate, [this] { Step(); });
  world.RegisterStep(World::Stage::Contacts, [this] { ReportPairs(); });
  world.RegisterStep(World::Stage::AfterSteps, [this, &world] { Interpolate(world.interpolationFactor()); });
}

// --- bodies

void Simulation::Add(Body& body) {
  m_bodies.push_back(&body);
}

void Simulation::Remove(Body& body) {
  std::erase(m_bodies, &body);
  m_dynamics.Remove(body);
}

void Simulation::SortBodies() {
  if (!std::ranges::is_sorted(m_bodies, {}, &Body::depth)) std::ranges::stable_sort(m_bodies, {}, &Body::depth);
}

void Simulation::Step() {
  float seconds = Clock::current().fixedDelta;
  space.FindPairs();
  for (Body* body : m_bodies) {
    body->BeginStep();
    m_dynamics.Update(*body);
  }
  for (Joint* joint : joints) m_dynamics.AddJoint(*joint);
  for (Pair& pair : space.pairs())
    if (!pair.trigger()) m_dynamics.UpdateContact(pair);
  for (Body* body : m_bodies) body->Accelerate(seconds);

  m_dynamics.Step(seconds);

  space.DropPairs();
  for (Body* body : m_bodies) body->StopAtObstacles(space);
  SortBodies();
  for (Body* body : m_bodies) body->EndStep();
}

void Simulation::Interpolate(float share) {
  for (Body* body : m_bodies)
    if (body->interpolates()) body->ReadTransform();
  SortBodies();
  for (Body* body : m_bodies)
    if (body->interpolates()) body->Interpolate(share);
}

// --- callbacks

static bool AreTouching(Pair& pair) {
  if (!pair.trigger()) return Dynamics::AreTouching(pair);
  std::uint32_t updates = pair.a->updates + pair.b->updates;
  if (std::exchange(pair.seen, updates) == updates) return pair.touching;
  return Interact(*pair.a, *pair.b) && Overlaps(pair.a->geometry, pair.b->geometry);
}

void Simulation::ReportPairs() {
  space.FindPairs();
  for (Pair& pair : space.pairs()) {
    if (pair.isOutdated()) continue;
    bool touched = std::exchange(pair.touching, AreTouching(pair));
    if (pair.touching != touched) (touched ? m_exits : m_enters).push_back(&pair);
    else if (touched && pair.trigger()) m_stays.push_back(&pair);
  }

  for (auto [pairs, callback] :
       {std::pair(&m_exits, kTriggerExit), std::pair(&m_enters, kTriggerEnter), std::pair(&m_stays, kTriggerStay)}) {
    for (const Pair* pair : *pairs) {
      SendCallbacks(*pair, callback, true);
      SendCallbacks(*pair, callback, false);
    }
    pairs->clear();
  }
}

void Simulation::DisableColliders(SceneObject& object) {
  std::vector<Ref<Collider>> leaving;
  for (Collider* collider : object.GetAllInChildren<Collider>()) leaving.emplace_back(collider);
  auto leaves = [&](const Proxy& proxy) {
    return std::ranges::count(leaving, proxy.collider, &Ref<Collider>::get) > 0;
  };
  for (Pair& pair : space.pairs()) {
    if (!pair.trigger() || !pair.touching || pair.isOutdated() || leaves(*pair.a) == leaves(*pair.b)) continue;
    pair.touching = false;
    SendCallbacks(pair, kTriggerExit, leaves(*pair.b));
  }
  for (const Ref<Collider>& collider : leaving)
    if (collider) collider->SetEnabled(false);
}

// `callback` is always a trigger's. For a solid pair it stands for the matching collision callback.
static void Call(Component& listener, const Pair& pair, Callback callback, bool toA) {
  Collider& other = *(toA ? pair.b : pair.a)->collider;
  if (!pair.trigger() && callback == kTriggerEnter) listener.OnCollisionEnter(Dynamics::MakeCollision(pair, toA));
  else if (!pair.trigger()) listener.OnCollisionExit(Dynamics::MakeCollision(pair, toA));
  else if (callback == kTriggerEnter) listener.OnTriggerEnter(other);
  else if (callback == kTriggerStay) listener.OnTriggerStay(other);
  else listener.OnTriggerExit(other);
}

// Calls the listeners on one side of the pair. Any of them may disable or destroy anything, also the next listener, and
// may call Physics::DisableColliders, which calls this function again.
void Simulation::SendCallbacks(const Pair& pair, Callback callback, bool toA) {
  if (pair.isOutdated()) return;
  auto gather = [&, wanted = pair.trigger() ? callback : kCollisionEnter](const SceneObject& object) {
    for (auto& component : object.components())
      if (component->type().callbacks & wanted) m_listeners.emplace_back(component.get());
  };
  const Proxy& own = toA ? *pair.a : *pair.b;
  gather(own.collider->object());
  if (!own.trigger && own.body && &own.body->object() != &own.collider->object()) gather(own.body->object());

  std::vector<Ref<Component>> listeners = std::exchange(m_listeners, {});
  for (const Ref<Component>& listener : listeners)
    if (listener && listener->isRunning() && !pair.isOutdated())
      CatchAndLog(listener->type().name, [&] { Call(*listener, pair, callback, toA); });
  listeners.clear();
  m_listeners = std::move(listeners);  // keeps its memory
}

}  // namespace rt::physics
