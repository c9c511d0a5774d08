#pragma once

#include "kit/kit.h"
#include "runtime/physics/joint.h"
#include "runtime/physics/physics.h"
#include "runtime/render/mesh.h"
#include "runtime/scene/world.h"

namespace physics_test {

using namespace rt;
using Texts = std::vector<std::string>;

// Writes down what it is told, as "own callback other".
class Listener : public Component {
  RT_CLASS(Listener, Component)
 public:
  Texts* heard = nullptr;
  bool stays = false;
  std::function<void(Collider&)> onEnter;
  std::function<void(const Collision&)> onBump;
  std::function<void()> onFixedUpdate, onUpdate;

  void OnTriggerEnter(Collider& other) override;
  void OnTriggerStay(Collider& other) override;
  void OnTriggerExit(Collider& other) override;
  void OnCollisionEnter(const Collision& collision) override;
  void OnCollisionExit(const Collision& collision) override;
  void OnFixedUpdate() override;
  void OnUpdate() override;

 private:
  void Note(std::string_view what, const Collider& other);
};

testing::AssertionResult Near(Vec3 actual, Vec3 expected, float tolerance = 1e-3f);

// Things to build a scene from. Layer 1 meets only itself and layer 0.
class Stage : public kit::PeerTest {
 protected:
  Stage();

  static SceneObject& Make(std::string name, Vec3 at, SceneObject* parent = nullptr);
  static SphereCollider& Ball(std::string name, Vec3 at, float radius = 0.5f, SceneObject* parent = nullptr);
  static BoxCollider& Box(std::string name, Vec3 at, Vec3 size = kOne, SceneObject* parent = nullptr);
  static CapsuleCollider& Capsule(std::string name, Vec3 at, SceneObject* parent = nullptr);  // 0.5 by 2
  static MeshCollider& Model(std::string name, Vec3 at, Part::Shape shape, Vec3 scale = kOne);
  static BoxCollider& Floor() { return Box("floor", {0, -0.5f, 0}, {200, 1, 200}); }  // its top at 0
  static MeshCollider& Grid(int cells);  // squares of 1 at height 0, from the origin to +x and +z; uv 0 to 1
  static SphereCollider& Zone(std::string name, Vec3 at, float radius = 1, SceneObject* parent = nullptr);
  static RigidBody& Falling(Collider& collider) { return collider.object().Add<RigidBody>(); }
  static RigidBody& Floating(Collider& collider);
  static RigidBody& Hero(Vec3 feet);  // upright, with its capsule on the child "capsule"
  static void Walk(RigidBody& hero, Vec3 velocity, int steps = 1);
  static void Clear();

  Listener& Listen(Component& on);
  Texts Heard(int steps = 1);  // in so many more steps

 private:
  Texts m_heard;
};

}  // namespace physics_test
