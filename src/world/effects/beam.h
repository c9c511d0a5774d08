#pragma once

#include "data/kinds.h"
#include "engine/effects/auto_effect.h"
#include "world/effects/net_object.h"

namespace rpg::gameobject {

// A ray that damages the first thing ahead of it, once. Afterwards it only shows its length.
class Beam : public NetObject {
  RT_CLASS(Beam, NetObject)
 public:
  static constexpr float NO_TARGET_BEAM_LENGTH = 10;  // metres

  rt::Ref<rt::ParticleSystem> _ParticlesRenderer;
  rt::Ref<AutoEffect> _DamageEffect;  // a template, shown where the beam ends

  static Beam* Create(std::string_view path, rt::Vec3 position, rt::Quat rotation) {
    return NetObject::Create<Beam>(path, position, rotation);
  }
  void Init(std::string_view loid, float damage, game::DamageType damageType, float pushBack) {
    Damage(loid, damage, damageType, pushBack);
  }
  void Damage(std::string_view loid, float damage, game::DamageType damageType, float pushBack);
  void SetLength(float length);

  void OnMessage(std::string_view message, const rt::Value& param) override;
};

}  // namespace rpg::gameobject
