#include "runtime/physics/contact_adjustment.h"

#include <BulletCollision/NarrowPhaseCollision/btManifoldPoint.h>
#include <BulletDynamics/Dynamics/btRigidBody.h>

#include "runtime/physics/body.h"
#include "runtime/physics/bullet.h"
#include "runtime/physics/physics.h"

namespace rt::physics {

namespace {

constexpr float kMinGroundNormalY = 0.7f;  // 45 degrees: steeper faces are walls
constexpr float kMaxStepHeight = 0.45f;    // higher than any step that navigation leads over
constexpr float kStandingFriction = 1.5f;  // friction that holds on the steepest ground
constexpr float kStandingSpeed = 0.05f;    // units a second
// Up to this depth, one step pushes a body out of a kinematic one. More could push it through a wall before it touches
// that.
constexpr double kMaxPushDepth = 0.2;

Vec3 Normal(const BodyContact& contact) {  // towards the body
  return FromBullet(contact.point->m_normalWorldOnB) * (contact.first ? 1.0f : -1.0f);
}

// Kinematic bodies can't be stopped, so they would push others through walls. So they no longer push a body that has a
// wall behind it, or a gate, which is kinematic itself.
void LimitPushesIntoWalls(std::span<const BodyContact> contacts) {
  for (const BodyContact& shove : contacts) {
    if (!shove.other->body || shove.other->dynamic) continue;
    bool cornered = std::ranges::any_of(contacts, [&](const BodyContact& behind) {
      return !behind.other->dynamic && Dot(Normal(behind), Normal(shove)) < -0.3f;
    });
    shove.point->m_distance1 = std::max(shove.point->m_distance1, cornered ? 0 : -kMaxPushDepth);
  }
}

// Is there ground to stand on just behind this face, a little above the feet?
bool IsStep(const BodyContact& contact, Vec3 outward) {
  Vec3 at = FromBullet(contact.first ? contact.point->m_positionWorldOnB : contact.point->m_positionWorldOnA);
  at -= outward * 0.05f;
  at.y = contact.own->geometry.shape.bounds().min().y + kMaxStepHeight;
  CastHit buffer[4];
  for (const CastHit& hit : Physics::CastAll(Shape::Point(at), -kUp, kMaxStepHeight - 0.01f, buffer,
                                             contact.own->collisionMask, Triggers::Ignore))
    if (hit.collider->body() != contact.own->body.get()) return !hit.inside && hit.normal.y >= kMinGroundNormalY;
  return false;
}

void AdjustForWalking(std::span<const BodyContact> contacts) {
  btRigidBody& body = contacts[0].body->bulletBody();
  Vec3 velocity = FromBullet(body.getLinearVelocity());
  bool standing = std::hypot(velocity.x, velocity.z) < kStandingSpeed;
  Vec3 lastWall;
  for (const BodyContact& contact : contacts) {
    Vec3 normal = Normal(contact), outward = Vec3{normal.x, 0, normal.z}.Normalized();
    contact.point->m_combinedFriction = standing && normal.y >= kMinGroundNormalY ? kStandingFriction : 0;
    float inward = -Dot(velocity, outward);
    if (normal.y >= kMinGroundNormalY || normal.y < -0.01f || inward < kStandingSpeed || contact.other->dynamic)
      continue;
    if (IsStep(contact, outward)) {
      velocity.y = std::max(velocity.y, std::clamp(inward, 1.0f, 3.0f));
      continue;
    }
    velocity += outward * inward;  // otherwise the solver would turn it upwards
    // Stops the body between two steep faces: each would turn it into the other.
    if (Dot(velocity, std::exchange(lastWall, outward)) < -kStandingSpeed) velocity = {0, velocity.y, 0};
  }
  body.setLinearVelocity(ToBullet(velocity));
}

}  // namespace

void AdjustContacts(std::span<const BodyContact> contacts) {
  LimitPushesIntoWalls(contacts);
  if (contacts[0].own->body->_Walks) AdjustForWalking(contacts);
}

}  // namespace rt::physics
