#include "world/interaction/hio_carried_item.h"

#include "engine/effects/auto_effect.h"
#include "engine/physics_helper.h"
#include "engine/sound/sound.h"
#include "engine/space/layers.h"
#include "game/game.h"
#include "runtime/audio/audio_source.h"
#include "runtime/nav/nav_obstacle.h"
#include "runtime/net/view.h"
#include "runtime/physics/physics.h"
#include "shell/app.h"

RT_DESCRIBE(rpg::gameobject::HIO_CarriedItem) {
  RT_EDITOR(_TakePoint, _TakeSound, _DropImpulse, _DropLandingSound, _DropLandingEffect, _RestoringEffect);
}

RT_DESCRIBE(rpg::gameobject::HIO_PlatformItem) {
  RT_EDITOR(_PlatformItemType, _PlatformEffect, _PlatformSound);
}

namespace rpg::gameobject {

using rt::Freeze;
using rt::Vec3;

namespace {

constexpr float kMaxGroundDistance = 0.05f;  // metres
constexpr float kMinGroundNormalY = 0.9f;    // the least y of a ground's normal: steeper faces don't count as ground
constexpr float kMaxSpeed = 10, kMaxFallSpeed = 20;  // metres a second

// The shape that is cast down to find the ground below a collider. It ignores the object's scale; spheres and capsules
// are 5 % slimmer.
std::optional<rt::Shape> GroundCastShape(const rt::Collider& collider, rt::Quat rotation) {
  auto* primitive = dynamic_cast<const rt::PrimitiveCollider*>(&collider);
  if (!primitive) return {};
  Vec3 center = collider.transform().ToWorld(primitive->center());
  if (auto* sphere = dynamic_cast<const rt::SphereCollider*>(primitive))
    return rt::Shape::Sphere(center, sphere->radius() * 0.95f);
  if (auto* capsule = dynamic_cast<const rt::CapsuleCollider*>(primitive)) {
    float radius = capsule->radius() * 0.95f;
    Vec3 half = rt::kUp * (capsule->height() / 2 - radius);
    return rt::Shape::Capsule(center - half, center + half, radius);
  }
  return rt::Shape::Box(center, static_cast<const rt::BoxCollider*>(primitive)->size() / 2, rotation);
}

}  // namespace

void HIO_CarriedItem::Init() {
  HeroInteractionObject::Init();
  m_rigidbody = Get<rt::RigidBody>();
  for (rt::Collider* collider : object().GetAllInChildren<rt::Collider>()) {
    if (collider->isTrigger()) continue;
    collider->_Friction = 0;  // with friction, the thing would stick in the air between a hero and a wall
    m_colliders.emplace_back(collider);
  }

  m_initialPos = transform().position();
  m_initialRot = transform().rotation();
  if (m_rigidbody) m_initialConstraints = m_rigidbody->constraints();
  else LogMistake("it has no body");
  if (_TakePoint) m_takePointShift = -transform().ToLocal(_TakePoint->position());

  SetState(State::Dropped);
  m_onInitialDrop = true;
}

rt::NavObstacle* HIO_CarriedItem::obstacle() const {
  return Get<rt::NavObstacle>();
}

rt::net::View* HIO_CarriedItem::netView() const {
  return Get<rt::net::View>();
}

// --- Its states

bool HIO_CarriedItem::SetState(State state) {
  if (state == m_state) return false;

  if (state != State::None) {
    bool inTheWorld = state == State::Laying || state == State::Dropped;
    SetKinematic(state != State::Dropped, state == State::Laying);
    EnableObstacle(inTheWorld);
    EnableColliders(inTheWorld);
    LockInteraction(!inTheWorld);  // only the master knows what is in others' hands
    // Syncs the thing's position while it isn't carried: the peer that dropped it simulates where it lands.
    if (rt::net::View* view = netView()) view->SetEnabled(inTheWorld);
    if (!inTheWorld) ShowUI(false);
  }

  if (state == State::Taken) Sound::PlaySoundAtPoint(_TakeSound.get(), transform().position());
  if (state == State::Laying) {
    if (m_state == State::Dropped && !m_onInitialDrop) {
      Sound::PlaySoundAtPoint(_DropLandingSound.get(), transform().position(), Sound3DRange::Near);
      AutoEffect::Create(_DropLandingEffect, &transform());
    }
    UpdatePosition();
  }

  m_onInitialDrop = false;
  m_state = state;
  OnNewState(state);
  return true;
}

void HIO_CarriedItem::OnTake() {
  if (initialized()) SetState(State::Taken);
}

void HIO_CarriedItem::OnDrop(Vec3 force) {
  if (initialized() && SetState(State::Dropped) && m_rigidbody) m_rigidbody->AddForce(force, rt::ForceMode::Impulse);
}

void HIO_CarriedItem::OnLay() {
  if (initialized()) SetState(State::Laying);
}

void HIO_CarriedItem::OnControlled() {
  if (initialized()) SetState(State::Controlled);
}

void HIO_CarriedItem::SetKinematic(bool kinematic, bool laying) {
  if (!m_rigidbody) return;
  if (useGravityWhenLaying()) {
    Freeze held = laying ? Freeze::PositionX | Freeze::PositionZ : Freeze::Position;
    m_rigidbody->SetConstraints(kinematic ? m_initialConstraints | held : m_initialConstraints);
    kinematic = false;
  }
  vald::engine::PhysicsHelper::SetKinematic(kinematic, rt::CollisionMode::ContinuousDynamic, m_rigidbody);
}

void HIO_CarriedItem::EnableColliders(bool enable) {
  for (auto& collider : m_colliders)
    if (collider) collider->SetEnabled(enable);
}

void HIO_CarriedItem::EnableObstacle(bool enable) {
  if (rt::NavObstacle* own = obstacle()) own->SetEnabled(enable);
}

// --- Falling

bool HIO_CarriedItem::IsGrounded() const {
  rt::LayerMask mask = Layers::groundMask() | Layers::ToMask({Layers::hp(), Layers::gameItem()});
  rt::CastHit hits[8];
  for (auto& collider : m_colliders) {
    auto feeler = collider ? GroundCastShape(*collider, transform().rotation()) : std::nullopt;
    if (!feeler) continue;
    for (rt::CastHit& hit :
         rt::Physics::CastAll(*feeler, -rt::kUp, kMaxGroundDistance, hits, mask, rt::Triggers::Ignore))
      if (hit.normal.y > kMinGroundNormalY &&
          std::ranges::count(m_colliders, hit.collider, &rt::Ref<rt::Collider>::get) == 0)
        return true;
  }
  return false;
}

void HIO_CarriedItem::OnUpdate() {
  if (m_state == State::Dropped && IsGrounded()) OnLay();
  rt::net::View* view = netView();
  if (m_state != State::Laying || !view) return;
  view->SetEnabled(true);  // on a guest the view may only just have been added
  if (!view->isMine()) UpdatePosition();
}

void HIO_CarriedItem::OnCollisionEnter(const rt::Collision& collision) {
  if (m_state == State::Dropped && collision.other.object().layer() == Layers::terrain()) OnLay();
}

void HIO_CarriedItem::OnFixedUpdate() {
  if (m_state == State::Taken) transform().SetLocalPosition(m_takePointShift);
  if (m_state != State::Dropped || !m_rigidbody) return;

  if (transform().position().y < kLostHeight && App::game()->currentLocationGF() &&
      App::game()->currentLocationDungeon())
    return OnFallenOut();
  Vec3 v = m_rigidbody->velocity();
  m_rigidbody->SetVelocity({std::clamp(v.x, -kMaxSpeed, kMaxSpeed), std::clamp(v.y, -kMaxFallSpeed, 0.0f),
                            std::clamp(v.z, -kMaxSpeed, kMaxSpeed)});
}

void HIO_CarriedItem::OnFallenOut() {
  if (consumable()) {
    m_state = State::None;  // further physics steps may run before its object is destroyed
    return App::game()->RemoveFromLocation(loid());
  }
  m_rigidbody->SetVelocity({});
  SetState(State::Controlled);
  transform().SetPlace(m_initialPos, m_initialRot);
  SetState(State::Laying);
  AutoEffect::Create(_RestoringEffect, m_initialPos, m_initialRot);
}

// --- HIO_PlatformItem

void HIO_PlatformItem::EnablePlatformEffect(bool enable) {
  if (_PlatformEffect) _PlatformEffect->SetActive(enable);
}

void HIO_PlatformItem::PlayOnPlatformSound() {
  if (_PlatformSound) _PlatformSound->Play();
}

}  // namespace rpg::gameobject
