#include "runtime/physics/body.h"

#include <BulletCollision/CollisionShapes/btEmptyShape.h>
#include <BulletDynamics/Dynamics/btRigidBody.h>

#include "runtime/physics/bullet.h"
#include "runtime/scene/scene_object.h"

namespace rt::physics {

constexpr double kRestSpeed = 0.05;  // units and radians per second; a body that stays slower falls asleep

Shape ToLocalSpace(const Transform& transform, Shape shape) {
  Quat back = transform.rotation().Inverse();
  shape.center = back * (shape.center - transform.position());
  shape.rotation = back * shape.rotation;
  return shape;
}

static Vec3 SquaresAroundAxes(Vec3 v) {
  return {v.y * v.y + v.z * v.z, v.x * v.x + v.z * v.z, v.x * v.x + v.y * v.y};
}

// Each collider counts as the box around it, a round one as the ellipsoid in that box.
MassProperties ComputeMassProperties(const RigidBody& body) {
  MassProperties properties;
  float total = 0;
  Vec3 center, inertia;
  for (Collider* solid : body.object().GetAllInChildren<Collider>(false)) {
    if (!solid->enabled() || solid->isTrigger() || solid->body() != &body) continue;
    properties.solids.emplace_back(solid);
    Shape shape = ToLocalSpace(body.transform(), solid->shape());
    Vec3 half = shape.bounds().extents + kOne * 1e-3f;
    float volume = half.x * half.y * half.z * (shape.round() ? kPi / 6 : 1);
    total += volume;
    center += shape.center * volume;
    inertia += (SquaresAroundAxes(half) / (shape.round() ? 5 : 3) + SquaresAroundAxes(shape.center)) * volume;
  }
  if (!(total > 0)) return properties;
  properties.center = center / total;
  properties.inertia = inertia / total - SquaresAroundAxes(properties.center);
  return properties;
}

static int Depth(const Transform& transform) {
  return transform.parent() ? Depth(*transform.parent()) + 1 : 0;
}

Body::Body(RigidBody& owner) : m_owner(owner) {
  static btEmptyShape s_noShape;  // Space holds the colliders, each on its own
  m_bullet = std::make_unique<btRigidBody>(0, nullptr, &s_noShape);
  m_bullet->setFlags(BT_DISABLE_WORLD_GRAVITY);
  m_bullet->setSleepingThresholds(kRestSpeed, kRestSpeed);
  const Transform& transform = owner.transform();
  m_pose = m_previousPose = m_shownPose = {transform.position(), transform.rotation()};
  m_version = transform.version();
  m_depth = Depth(transform);
}

Body::~Body() = default;

bool Body::isAwake() const {
  return isDynamic() ? m_bullet->isActive() : m_teleported;
}

void Body::Wake() {
  m_bullet->activate(true);
}

// Compares exactly: Quat's own comparison ignores differences of up to a sixth of a degree.
static bool Same(Quat a, Quat b) {
  return Vec4{a.x, a.y, a.z, a.w} == Vec4{b.x, b.y, b.z, b.w};
}

// Compares position and rotation separately: turning an interpolated body must not set it back to its interpolated
// position.
void Body::ReadTransform() {
  const Transform& transform = m_owner.transform();
  if (std::exchange(m_version, transform.version()) == transform.version()) return;
  m_depth = Depth(transform);
  Pose now{transform.position(), transform.rotation()};
  if (!Shape{now.position, now.rotation}.isFinite()) return;
  if (now.position != m_shownPose.position) {
    m_pose.position = m_previousPose.position = m_shownPose.position = now.position;
    m_teleported = true;
  }
  if (!Same(now.rotation, m_shownPose.rotation)) {
    m_pose.rotation = m_previousPose.rotation = m_shownPose.rotation = now.rotation;
    m_teleported = true;
  }
}

void Body::BeginStep() {
  Pose last = m_pose;
  ReadTransform();
  // If other code has only turned the body, interpolates that. If it has moved the body, doesn't.
  m_previousPose = m_pose.position == last.position ? last : m_pose;

  Settings settings{m_owner.mass(), m_owner.m_constraints, m_owner.m_kinematic, m_owner._UseGravity};
  if (std::exchange(m_settings, settings) != settings || m_shapeDirty) Rebuild();
  if (m_teleported)
    m_bullet->setCenterOfMassTransform(ToBullet(m_pose.position, m_pose.rotation) *
                                       ToBullet(m_massProperties.center, {}));
  if (m_teleported || m_owner.m_acceleration != Vec3() ||
      m_owner.m_velocity != FromBullet(m_bullet->getLinearVelocity()) ||
      m_owner.m_angularVelocity != FromBullet(m_bullet->getAngularVelocity()))
    Wake();
}

void Body::Rebuild() {
  m_massProperties = ComputeMassProperties(m_owner);
  ++m_owner.m_rebuilds;
  m_shapeDirty = false;
  m_teleported = true;
  // Bullet treats a mass or an inertia of 0 as infinite.
  float mass = isDynamic() ? m_settings.mass : 0;
  m_bullet->setMassProps(mass, ToBullet(Scale(m_massProperties.inertia, m_owner.freeAxes(Freeze::RotationX)) * mass));
  m_bullet->setLinearFactor(ToBullet(m_owner.freeAxes(Freeze::PositionX)));
}

void Body::Accelerate(float seconds) {
  if (isAwake()) {
    Vec3 acceleration = std::exchange(m_owner.m_acceleration, {}) + (m_settings.gravity ? RigidBody::kGravity : Vec3());
    m_owner.SetVelocity((m_owner.m_velocity + acceleration * seconds) / (1 + m_owner._Drag * seconds));
    m_owner.SetAngularVelocity(m_owner.m_angularVelocity / (1 + m_owner._AngularDrag * seconds));
  }
  m_bullet->setLinearVelocity(ToBullet(m_owner.m_velocity));
  m_bullet->setAngularVelocity(ToBullet(m_owner.m_angularVelocity));
}

// Continuous collision detection: ends a long step where a copy of a collider first hits something. The copy is
// smaller, so that the ground on which the body slides doesn't stop it, but only slightly, so that it doesn't get into
// gaps that are too narrow for the body. The body is then a little inside the obstacle, where the next step finds the
// contact. Short steps need only the contacts, which push things more evenly.
void Body::StopAtObstacles(Space& space) {
  if (m_owner._CollisionMode == CollisionMode::Discrete || !isDynamic() || !isAwake() || !m_owner.m_detectsCollisions)
    return;
  constexpr float kCopySize = 0.98f;
  Vec3 offset = FromBullet(m_bullet->getWorldTransform() * ToBullet(-m_massProperties.center)) - m_pose.position;
  float free = offset.Length();
  for (const Ref<Collider>& solid : m_massProperties.solids) {
    if (!solid) continue;
    Shape shape = solid->shape();
    Vec3 half = shape.halfSize();
    if (free < std::min({half.x, half.y, half.z}) / 4) continue;
    shape.core *= kCopySize;
    shape.radius *= kCopySize;
    for (const CastHit& hit :
         space.Cast(shape, offset, free, LayerTable::CollisionMask(solid->object().layer()), Triggers::Ignore)) {
      RigidBody* other = hit.collider->body();
      bool flees = other && Dot(other->m_velocity, offset) > Dot(m_owner.m_velocity, offset) / 2;
      bool passes = other && (other == &m_owner || other->passedBy == &m_owner || m_owner.passedBy == other);
      if (!hit.inside && !passes && !flees) free = std::min(free, hit.distance);
    }
  }
  m_bullet->translate(ToBullet(offset.Normalized() * (free - offset.Length())));
}

// Writes only what has changed, so that a body that physics hasn't moved still follows its parent.
void Body::EndStep() {
  m_teleported = false;
  if (!isDynamic()) return;
  m_owner.m_velocity = FromBullet(m_bullet->getLinearVelocity());
  m_owner.m_angularVelocity = FromBullet(m_bullet->getAngularVelocity());
  if (!isAwake()) return;

  const btTransform& now = m_bullet->getWorldTransform();
  btMatrix3x3 turn = now.getBasis() - ToBullet({}, m_pose.rotation).getBasis();
  if (turn[0].length2() + turn[1].length2() + turn[2].length2() > 1e-11)
    WriteRotation(m_pose.rotation = FromBullet(now.getRotation()));
  if (Vec3 position = FromBullet(now * ToBullet(-m_massProperties.center)); position != m_pose.position)
    WritePosition(m_pose.position = position);
}

void Body::Interpolate(float share) {
  if (!Same(m_previousPose.rotation, m_pose.rotation))
    WriteRotation(share < 1 ? Quat::Slerp(m_previousPose.rotation, m_pose.rotation, share) : m_pose.rotation);
  if (m_previousPose.position != m_pose.position)
    WritePosition(Lerp(m_pose.position, m_previousPose.position, 1 - share));
}

void Body::WritePosition(Vec3 position) {
  m_owner.transform().SetPosition(position);
  m_shownPose.position = m_owner.transform().position();
}

void Body::WriteRotation(Quat rotation) {
  m_owner.transform().SetRotation(rotation);
  m_shownPose.rotation = m_owner.transform().rotation();
}

}  // namespace rt::physics
