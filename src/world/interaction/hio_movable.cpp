#include "world/interaction/hio_movable.h"

#include "engine/space/layers.h"
#include "runtime/core/clock.h"
#include "runtime/physics/physics.h"
#include "runtime/render/particle_system.h"
#include "world/interaction/hio_carried_item.h"

RT_DESCRIBE(rpg::gameobject::HIO_Movable) {
  RT_EDITOR(_Rigidbody, _BoxCollider, _MoveEffect, _MoveParitcles, _DeltaHeroPos);
}

namespace rpg::gameobject {

using rt::Freeze;

void HIO_Movable::Init() {
  HeroInteractionObject::Init();
  m_lastPos = m_restPos = transform().position();
}

rt::RigidBody* HIO_Movable::rigidbody() const {
  return _Rigidbody.get();
}

rt::Vec3 HIO_Movable::velocity() const {
  return _Rigidbody->velocity();
}

void HIO_Movable::SetVelocity(rt::Vec3 velocity) {
  _Rigidbody->SetVelocity(velocity);
}

void HIO_Movable::EnableMove(MoveType type) {
  constexpr Freeze kHorizontalAxes = Freeze::PositionX | Freeze::PositionZ;
  Freeze now = _Rigidbody->constraints();
  if (type == MoveType::None) return _Rigidbody->SetConstraints((now | kHorizontalAxes) & ~Freeze::PositionY);
  Freeze freed = type == MoveType::X ? Freeze::PositionX : type == MoveType::Z ? Freeze::PositionZ : kHorizontalAxes;
  _Rigidbody->SetConstraints((now & ~freed) | Freeze::PositionY);
}

void HIO_Movable::SetOnMove(bool onMove) {
  m_onMove = onMove;
  if (!onMove && IsGrounded()) UpdateOnEndMove();  // not in the air, or a position over a pit would be saved
}

void HIO_Movable::UpdateOnEndMove() {
  m_restPos = transform().position();
  UpdatePosition();
}

bool HIO_Movable::IsGrounded() const {
  rt::Vec3 center = _BoxCollider->transform().ToWorld(_BoxCollider->center() + rt::kUp * 0.1f);
  rt::Shape box = rt::Shape::Box(center, _BoxCollider->size() * 0.51f, {});
  return rt::Physics::Cast(box, -rt::kUp, 0.3f, Layers::groundMask(), rt::Triggers::Ignore).has_value();
}

void HIO_Movable::OnFixedUpdate() {
  if (!initialized()) return;
  if (transform().position().y < HIO_CarriedItem::kLostHeight) {
    SetVelocity({});
    transform().SetPosition(m_restPos);
  }

  rt::Vec3 position = transform().position();
  bool moving = rt::Distance(position, std::exchange(m_lastPos, position)) / rt::Clock::current().fixedDelta > 0.01f;
  ShowMoving(moving && m_onMove);
  if (std::exchange(m_moving, moving) && !moving && !m_onMove) UpdateOnEndMove();
}

void HIO_Movable::ShowMoving(bool show) {
  if (std::exchange(m_effectMoving, show) == show) return;
  if (_MoveEffect) _MoveEffect->SetActive(show);
  if (!_MoveParitcles) return;
  if (show) _MoveParitcles->Play();
  else _MoveParitcles->Stop();
}

}  // namespace rpg::gameobject
