/*
 * Builds the scenes for the physics tests and records which callbacks their objects receive. The
 * builders create an object in the current world, add a collider or body to it and return that
 * component for further changes. Listeners attached through Listen write to one list owned by the
 * test, so the order of callbacks across objects is kept until Heard hands it over.
 */
#include "physics/stage.h"

RT_DESCRIBE(physics_test::Listener) {}

namespace physics_test {

// Needs heard to be set, which Listen does; a listener added by other means has a null list here.
void Listener::Note(std::string_view what, const Collider& other) {
  heard->push_back(fmt::format("{} {} {}", name(), what, other.name()));
}
void Listener::OnTriggerEnter(Collider& other) {
  // Noted before the handler runs, so the entry stays even if the handler throws.
  Note("enter", other);
  if (onEnter) onEnter(other);
}
void Listener::OnTriggerStay(Collider& other) {
  if (stays) Note("stay", other);
}
void Listener::OnTriggerExit(Collider& other) {
  Note("exit", other);
}
void Listener::OnCollisionEnter(const Collision& collision) {
  Note("hits", collision.other);
  if (onBump) onBump(collision);
}
void Listener::OnCollisionExit(const Collision& collision) {
  Note("leaves", collision.other);
}
void Listener::OnFixedUpdate() {
  if (onFixedUpdate) onFixedUpdate();
}
void Listener::OnUpdate() {
  if (onUpdate) onUpdate();
}

// A NaN in either vector fails, because the comparison with the tolerance is then false.
testing::AssertionResult Near(Vec3 a, Vec3 b, float tolerance) {
  if (Distance(a, b) <= tolerance) return testing::AssertionSuccess();
  return testing::AssertionFailure() << fmt::format("({}, {}, {}) is not ({}, {}, {})", a.x, a.y, a.z, b.x, b.y, b.z);
}

// A pair listed on one side counts for both, so Shy meets Default through the entry of Default.
// Other meets Default alone, not even itself.
Stage::Stage() {
  AddFile("layers.json", R"({"layers": ["Default", "Shy", "Other"],
                             "collisions": {"Default": ["Default", "Shy", "Other"], "Shy": ["Shy"]}})");
}

SceneObject& Stage::Make(std::string name, Vec3 at, SceneObject* parent) {
  SceneObject& object = World::current().Create(std::move(name), parent ? &parent->transform() : nullptr);
  object.transform().SetLocalPosition(at);
  return object;
}

SphereCollider& Stage::Ball(std::string name, Vec3 at, float radius, SceneObject* parent) {
  auto& ball = Make(std::move(name), at, parent).Add<SphereCollider>();
  ball.SetRadius(radius);
  return ball;
}

BoxCollider& Stage::Box(std::string name, Vec3 at, Vec3 size, SceneObject* parent) {
  auto& box = Make(std::move(name), at, parent).Add<BoxCollider>();
  box.SetSize(size);
  return box;
}

CapsuleCollider& Stage::Capsule(std::string name, Vec3 at, SceneObject* parent) {
  return Make(std::move(name), at, parent).Add<CapsuleCollider>();
}

MeshCollider& Stage::Model(std::string name, Vec3 at, Part::Shape shape, Vec3 scale) {
  auto& model = Make(std::move(name), at).Add<MeshCollider>();
  model.SetMesh(&Mesh::Of(shape));
  model.transform().SetLocalScale(scale);
  return model;
}

// Grid(4) makes 5 * 5 vertices and 16 squares of two triangles. The count must be at least 1,
// since the uv are divided by it.
MeshCollider& Stage::Grid(int cells) {
  auto mesh = std::make_unique<Mesh>();
  auto& indices = mesh->submeshes.emplace_back().indices;
  std::uint32_t row = cells + 1;
  for (int z = 0; z <= cells; ++z)
    for (int x = 0; x <= cells; ++x) {
      std::uint32_t at = z * row + x;
      mesh->vertices.push_back({float(x), 0, float(z)});
      mesh->uv.push_back({float(x) / cells, float(z) / cells});
      // The last row and column start no square. With 5 vertices to a row, the first square gives
      // 0, 5, 1 and 1, 5, 6, wound to face up.
      if (x < cells && z < cells) indices.insert(indices.end(), {at, at + row, at + 1, at + 1, at + row, at + row + 1});
    }
  mesh->Changed();
  auto& grid = Make("grid", {}).Add<MeshCollider>();
  grid.SetMesh(mesh.get());
  // The collider was given a plain pointer, so the mesh has to outlive this function.
  Resources::TakeOwnership(std::move(mesh));
  return grid;
}

SphereCollider& Stage::Zone(std::string name, Vec3 at, float radius, SceneObject* parent) {
  SphereCollider& zone = Ball(std::move(name), at, radius, parent);
  zone.SetTrigger(true);
  return zone;
}

RigidBody& Stage::Floating(Collider& collider) {
  RigidBody& body = Falling(collider);
  body._UseGravity = false;
  return body;
}

RigidBody& Stage::Hero(Vec3 feet) {
  auto& hero = Make("hero", feet).Add<RigidBody>();
  hero.SetConstraints(Freeze::Rotation);
  hero._CollisionMode = CollisionMode::ContinuousDynamic;
  CapsuleCollider& capsule = Capsule("capsule", {}, &hero.object());
  capsule.SetRadius(0.35f);
  // The capsule is 2 high, so a centre 1 up puts its lowest point at the feet.
  capsule.SetCenter(kUp);
  capsule._Friction = 0;
  return hero;
}

void Stage::Walk(RigidBody& hero, Vec3 velocity, int steps) {
  while (steps-- > 0) {
    hero.transform().SetForward(hero.transform().forward());
    // Ignores the y of the argument: falling speed is kept and rising speed is capped at 1, so -5
    // stays and 3 becomes 1.
    hero.SetVelocity({velocity.x, std::min(hero.velocity().y, 1.0f), velocity.z});
    Step();
  }
}

// Reads the roots anew each round, as destroying one shortens the list. The loop ends only because
// the destruction is immediate. Notes already heard are kept.
void Stage::Clear() {
  World& world = World::current();
  while (!world.activeScene().roots().empty()) world.DestroyImmediate(world.activeScene().roots().back());
}

Listener& Stage::Listen(Component& on) {
  auto& listener = on.object().Add<Listener>();
  listener.heard = &m_heard;
  return listener;
}

// Empties the list as it returns it, so each call gives only what is new. Heard(0) collects
// without stepping.
Texts Stage::Heard(int steps) {
  Step(steps);
  return std::exchange(m_heard, {});
}

}  // namespace physics_test
