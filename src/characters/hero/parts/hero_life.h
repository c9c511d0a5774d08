#pragma once

#include "characters/hero/parts/hero_part.h"

namespace rpg::ev {
struct HeroAddedToLocation;
struct M2A_DecorationEvent;
struct M2A_Resurrected;
struct S2S_Damaged;
struct S2S_Dead;
struct S2S_ExperienceAdded;
struct S2S_Healed;
}  // namespace rpg::ev

namespace rpg::gameobject {

// Shows what the game model has decided about a hero: damage, healing, experience, death and resurrection.
class HeroLife : public HeroPart {
 public:
  using HeroPart::HeroPart;

  void Init();
  void Update();

  void ShowBlockedHit();
  void DestroyOnDie(rt::Component* effect);
  void DestroyEffects();

  void OnDamage(const ev::S2S_Damaged& e);
  void OnHealed(const ev::S2S_Healed& e);
  void OnExperienceAdded(const ev::S2S_ExperienceAdded& e);
  void OnDie(const ev::S2S_Dead& e);
  void OnResurrected(const ev::M2A_Resurrected&) { m_resurrected = true; }
  void OnAddedToLocation(const ev::HeroAddedToLocation& e);
  void OnDecorationEvent(const ev::M2A_DecorationEvent& e);

 private:
  struct DieParams {
    game::DamageType deathCause{};
  };
  struct DeadParams {
    bool eventSent = false;
  };

  void ShowWound(game::DamageType damageType);
  void FightBack(const SceneTarget& attacker);
  void UpdateHealingEffect();

  void Die_Enter(DieParams& p);
  void Die_Update(float dt, DieParams& p);
  void Dead_Update(float dt, DeadParams& p);
  void StepOutOfFriends();

  std::vector<rt::Ref<rt::Component>> m_toDestroyOnDie;
  rt::Ref<AutoEffect> m_healingEffect;
  std::int64_t m_experienceAdded = 0;  // the experience gained in this frame: it shows as one number
  bool m_resurrected = false;
};

}  // namespace rpg::gameobject
