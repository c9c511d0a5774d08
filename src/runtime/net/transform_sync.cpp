#include "runtime/net/transform_sync.h"

#include "runtime/net/view.h"
#include "runtime/physics/rigid_body.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rt::net::TransformSync) {}

namespace rt::net {

namespace {

constexpr float kArrivalDistance = 0.001f;  // metres

Quat TurnTowards(Quat from, Quat to, float degrees) {
  float cosine = std::abs(from.x * to.x + from.y * to.y + from.z * to.z + from.w * to.w);
  float angle = 2 * std::acos(std::min(cosine, 1.0f)) * kToDegrees;
  return angle <= degrees ? to : Quat::Slerp(from, to, degrees / angle);
}

}  // namespace

bool TransformSync::held() const {
  return object().parent() && object().parent()->GetInParents<View>();
}

Pose TransformSync::pose() const {
  Pose pose{transform().localPosition(), transform().localRotation(), held()};
  if (auto* body = syncsRigidBody ? Get<RigidBody>() : nullptr) {
    pose.velocity = body->velocity();
    pose.angularVelocity = body->angularVelocity();
  }
  return pose;
}

void TransformSync::Receive(const Pose& pose, float secondsSinceLast) {
  // An object that lags behind, after a late update or the first one, moves faster to catch up.
  Vec3 here = transform().localPosition();
  float movedDistance = m_goal ? Distance(m_goal->position, pose.position) : 0;
  m_speed = std::max(movedDistance, Distance(here, pose.position) / 2) / secondsSinceLast;
  m_goal = pose;

  if (auto* body = syncsRigidBody ? Get<RigidBody>() : nullptr; body && !body->kinematic()) {
    body->SetVelocity(pose.velocity);
    body->SetAngularVelocity(pose.angularVelocity);
  }
}

void TransformSync::Interpolate(float seconds) {
  // Peers see an object picked up or dropped at different moments. Waits until they agree, since a position relative to
  // a hand would be wrong on the ground.
  if (!m_goal || m_goal->held != held()) return;

  Transform& t = transform();
  Vec3 from = t.localPosition() + localShift;
  float distance = Distance(from, m_goal->position);
  float share = distance < kArrivalDistance
                    ? 1
                    : seconds * (interpolation == Interpolation::Lerp ? lerpSpeed : m_speed / distance);
  if (Vec3 next = Lerp(from, m_goal->position, share); next != t.localPosition()) t.SetLocalPosition(next);
  if (t.localRotation() != m_goal->rotation)
    t.SetLocalRotation(TurnTowards(t.localRotation(), m_goal->rotation, turnSpeed * seconds));
}

}  // namespace rt::net
