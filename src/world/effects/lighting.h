#pragma once

#include "engine/effects/auto_effect.h"
#include "stage/targets/damage.h"
#include "world/effects/net_object.h"

namespace rpg::gameobject {

// Chain lightning: jumps from a first target to others near it. Each further hit is weaker by a quarter of the full
// damage.
class Lighting : public NetObject {
  RT_CLASS(Lighting, NetObject)
 public:
  static constexpr float CHAIN_RADIUS = 3;  // around the first target
  static constexpr int MAX_CHAIN = 4;       // targets, including the first

  rt::Ref<AutoEffect> _ChainLighting;  // the template of a link; it is one unit long, along its x axis
  float _ChainDelay = 0.1f;            // seconds between two hits
  TargetType _DoNoDamageTargets{};

  void Init(std::string_view loid, const SceneTarget& target, float damage, game::DamageType damageType);

  void OnMessage(std::string_view message, const rt::Value& param) override;
  void OnUpdate() override;

 private:
  struct Target {
    SceneTarget target;
    float height = 0;
    rt::Vec3 lightingPos() const { return target.GetPosition() + rt::kUp * (height - 0.2f); }
  };

  bool AddTarget(std::string_view loid);  // false: no living target has this loid
  void ChooseChain();
  void Hit(const SceneTarget& target, float share) const;
  void ShowLink(rt::Vec3 from, rt::Vec3 to) const;

  std::string m_attackerLOID;  // empty on the other peers, whose copies do no damage
  float m_damage = 0;
  game::DamageType m_damageType{};
  std::vector<Target> m_damagedTargets;
  std::size_t m_hitTargetCount = 0;  // how many of these have been hit
  float m_chaingTime = 0;
};

}  // namespace rpg::gameobject
