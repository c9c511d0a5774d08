#include "world/effects/beam.h"

#include "engine/space/layers.h"
#include "runtime/physics/physics.h"
#include "runtime/render/particle_system.h"
#include "stage/helpers.h"
#include "stage/targets/damage.h"
#include "world/effects/timed_targets.h"

RT_DESCRIBE(rpg::gameobject::Beam) {
  RT_EDITOR(_ParticlesRenderer, _DamageEffect);
}

namespace rpg::gameobject {

void Beam::Damage(std::string_view loid, float damage, game::DamageType damageType, float pushBack) {
  constexpr float kRadius = 0.1f, kReach = 100;  // metres
  rt::Vec3 forward = transform().forward();
  float length = NO_TARGET_BEAM_LENGTH;
  std::vector<rt::CastHit> hits;
  for (rt::CastHit& hit : rt::Physics::CastAll(rt::Shape::Sphere(transform().position(), kRadius), forward, kReach,
                                               hits, ~Layers::decorationPhysicsMask(), rt::Triggers::Ignore)) {
    if (SceneTarget target = GameHelpers::GetSceneTarget(*hit.collider)) {
      if (target.loid() == loid) continue;
      SendHit(loid, target.loid(), damage, damageType, forward * pushBack);
    }
    length = hit.distance;
    break;
  }
  SetLength(length);
  SendNetMessage("set_length", length);
}

void Beam::SetLength(float length) {
  if (_ParticlesRenderer) _ParticlesRenderer->_LengthScale = length;
  if (!Helpers::IsDistEquals(length, NO_TARGET_BEAM_LENGTH))
    AutoEffect::Create(_DamageEffect, transform().position() + transform().forward() * length, {});
}

void Beam::OnMessage(std::string_view message, const rt::Value& param) {
  NetObject::OnMessage(message, param);
  if (auto* length = param.GetIf<float>(); length && message == "set_length") SetLength(*length);
}

}  // namespace rpg::gameobject
