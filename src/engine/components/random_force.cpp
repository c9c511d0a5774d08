#include "engine/components/random_force.h"

#include "foundation/random.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(vald::engine::RandomForce) {
  RT_EDITOR(_Rigidbody, _ForceMode, _Direction, _ConeSize, _Amplitude);
}

namespace vald::engine {

void RandomForce::OnCreate() {
  rt::RigidBody* body = _Rigidbody ? _Rigidbody.get() : Get<rt::RigidBody>();
  if (!body) return;
  math::Random& random = math::Random::Default;
  float tilt = random.NextSym(_ConeSize);
  int yaw = random.NextSym(360);
  float factor = random.Next(_Amplitude.x, _Amplitude.y);
  body->AddForce(rt::Quat::Euler(tilt, float(yaw), 0) * (_Direction * factor), _ForceMode);
}

}  // namespace vald::engine
