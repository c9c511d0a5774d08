#include "runtime/physics/rigid_body.h"

#include "runtime/physics/body.h"
#include "runtime/physics/collider.h"
#include "runtime/physics/simulation.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rt::RigidBody) {
  RT_EDITOR(_Mass, _Drag, _AngularDrag, _UseGravity, _CollisionMode, _Interpolate, _Walks);
  type.editor("_IsKinematic", &RigidBody::m_kinematic)
      .editor("_DetectCollisions", &RigidBody::m_detectsCollisions)
      .editor("_Constraints", &RigidBody::m_constraints);
}

namespace rt {

RigidBody::RigidBody() = default;
RigidBody::~RigidBody() = default;

void RigidBody::SetKinematic(bool kinematic) {
  if (m_kinematic == kinematic) return;
  m_kinematic = kinematic;
  m_velocity = m_angularVelocity = m_acceleration = {};
  MarkCollidersOutdated();
}

void RigidBody::SetDetectCollisions(bool detect) {
  if (std::exchange(m_detectsCollisions, detect) != detect) MarkCollidersOutdated();
}

void RigidBody::SetConstraints(Freeze constraints) {
  m_constraints = constraints;
  SetVelocity(m_velocity);
  SetAngularVelocity(m_angularVelocity);
}

Vec3 RigidBody::freeAxes(Freeze x) const {
  auto free = [&](int axis) { return int(m_constraints) & int(x) << axis ? 0.0f : 1.0f; };
  return {free(0), free(1), free(2)};
}

bool RigidBody::Accepts(Vec3 change) const {
  if (std::isfinite(change.LengthSquared())) return !m_kinematic;
  LogError("{}: a velocity or force must be finite", object().path());
  return false;
}

void RigidBody::SetVelocity(Vec3 velocity) {
  if (Accepts(velocity)) m_velocity = Scale(velocity, freeAxes(Freeze::PositionX));
}

void RigidBody::SetAngularVelocity(Vec3 velocity) {
  if (!Accepts(velocity)) return;
  Quat rotation = transform().rotation();
  m_angularVelocity = rotation * Scale(rotation.Inverse() * velocity, freeAxes(Freeze::RotationX));
}

void RigidBody::AddForce(Vec3 force, ForceMode mode) {
  if (mode == ForceMode::Force || mode == ForceMode::Impulse) force = force / mass();
  if (mode == ForceMode::Impulse || mode == ForceMode::VelocityChange) SetVelocity(m_velocity + force);
  else if (Accepts(force)) m_acceleration += force;
}

void RigidBody::AddExplosionForce(float force, Vec3 center, float radius, float upwards, ForceMode mode) {
  Vec3 middle = transform().position() + transform().rotation() * physics::ComputeMassProperties(*this).center;
  if (radius > 0) force *= std::max(1 - Distance(middle, center) / radius, 0.0f);
  Vec3 away = (middle - center + kUp * upwards).Normalized();
  AddForce((away == Vec3() ? kUp : away) * force, mode);
}

bool RigidBody::isSleeping() const {
  return m_body && !m_kinematic && !m_body->isAwake();
}

void RigidBody::OnEnable() {
  m_body = std::make_unique<physics::Body>(*this);
  physics::Simulation::current().Add(*m_body);
  MarkCollidersOutdated();
}

void RigidBody::OnDisable() {
  physics::Simulation::current().Remove(*m_body);
  m_body = nullptr;
  m_velocity = m_angularVelocity = m_acceleration = {};
  MarkCollidersOutdated();
}

void RigidBody::OnDestroy() {
  MarkCollidersOutdated();
}

void RigidBody::MarkCollidersOutdated() {
  for (Collider* collider : object().GetAllInChildren<Collider>()) collider->OnObjectChanged();
}

}  // namespace rt
