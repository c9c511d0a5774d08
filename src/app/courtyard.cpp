#include "app/courtyard.h"

#include "foundation/random.h"
#include "runtime/anim/animator.h"
#include "runtime/audio/audio_source.h"
#include "runtime/physics/collider.h"
#include "runtime/physics/rigid_body.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(rpg::Courtyard) {
  type.editor("_Crate", &Courtyard::_Crate)
      .editor("_Spots", &Courtyard::_Spots)
      .editor("_Strollers", &Courtyard::_Strollers)
      .editor("_Haunts", &Courtyard::_Haunts)
      .editor("_Sparks", &Courtyard::_Sparks)
      .editor("_Blow", &Courtyard::_Blow)
      .call("Animation_Damage", &Courtyard::Animation_Damage);
}

namespace rpg {

constexpr rt::Bounds kYard{{}, {12, 5, 10}};
constexpr float kDropHeight = 6;
constexpr float kReach = 1.2f;  // of the hero's sword

void Courtyard::OnStart() {
  rt::Navigation::SetMesh(0, &m_ground);
  Start(Play());
}

rt::Routine Courtyard::Play() {
  auto& agent = *Get<rt::NavAgent>();
  auto& animator = *Get<rt::Animator>();
  Bake();
  co_await rt::Until([&] { return !m_ground.baking(); });

  for (std::size_t round = 0;; ++round) {
    rt::Vec3 spot = _Spots[round % _Spots.size()];
    _Crate->transform().SetPlace(spot + rt::kUp * kDropHeight, rt::Quat::Euler(4, float(round) * 50, 0));
    _Crate->SetVelocity({});
    _Crate->SetAngularVelocity({});
    Stroll();

    agent.SetDestination(spot + (transform().position() - spot).Normalized() * kReach);
    animator.SetTrigger("run");
    co_await rt::Seconds(1.5f);
    Bake();  // the crate has landed: from now on it is in the way
    co_await rt::Until([&] { return agent.remainingDistance() < 0.1f; });

    agent.ResetPath();
    transform().LookAt({spot.x, transform().position().y, spot.z});
    animator.SetTrigger("attack");
    co_await rt::Seconds(2);
  }
}

void Courtyard::Animation_Damage() {
  ++m_blows;
  _Crate->AddForce(transform().forward() * 4 + rt::kUp * 3, rt::ForceMode::VelocityChange);
  _Crate->SetAngularVelocity(transform().right() * 5);
  _Blow->Play();
  rt::Vec3 tip = transform().ToWorld({0, 0.6f, kReach * 0.7f});
  rt::Destroy(rt::World::current().Copy(*_Sparks, tip, transform().rotation()), 1);
}

// The terrain is walked on; every other box is walked around.
void Courtyard::Bake() {
  const int terrain = rt::World::LayerNumber("Terrain");
  std::vector<rt::NavSource> sources;
  for (rt::BoxCollider* box : rt::World::current().All<rt::BoxCollider>()) {
    rt::Shape shape = box->shape();
    sources.push_back({.size = shape.halfSize() * 2,
                       .transform = rt::Matrix4::Place(shape.center, shape.rotation, rt::kOne),
                       .area = box->object().layer() == terrain ? 0 : rt::kNavNoWalking});
  }
  m_ground.Bake(sources, rt::Navigation::Settings(0), kYard);
}

void Courtyard::Stroll() {
  for (auto& stroller : _Strollers)
    stroller->SetDestination(_Haunts[std::size_t(vald::math::Random::Default.Next(int(_Haunts.size())))]);
}

}  // namespace rpg
