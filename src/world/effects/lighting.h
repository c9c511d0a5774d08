#pragma once

#include "engine/effects/auto_effect.h"
#include "stage/targets/damage.h"
#include "world/effects/net_object.h"

namespace rpg::gameobject {

// Chain lightning: from a first target on to others near it, link by link, each hit a quarter weaker.
class Lighting : public NetObject {
  RT_CLASS(Lighting, NetObject)
 public:
  static constexpr float CHAIN_RADIUS = 3;  // around the first target
  static constexpr int MAX_CHAIN = 4;       // with the first

  rt::Ref<AutoEffect> _ChainLighting;  // the template of a link, which reaches one unit along its x axis
  float _ChainDelay = 0.1f;            // seconds from link to link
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

  bool AddTarget(std::string_view loid);  // false: no living target has it
  void ChooseChain();
  void Hit(const SceneTarget& target, float share) const;
  void ShowLink(rt::Vec3 from, rt::Vec3 to) const;

  std::string m_attackerLOID;  // none on a copy
  float m_damage = 0;
  game::DamageType m_damageType{};
  std::vector<Target> m_damagedTargets;
  std::size_t m_processed = 0;  // of them
  float m_chaingTime = 0;
};

}  // namespace rpg::gameobject
