#pragma once

#include "characters/hero/parts/hero_part.h"
#include "game/events/tq_event_records.h"
#include "game/hero/hero.h"
#include "runtime/anim/name_hash.h"

namespace rpg::ev {
struct A2A_HeroSkillUsed;
struct PotionUsed;
struct S2S_UseItem;
struct S2S_UsePotion;
}  // namespace rpg::ev

namespace rpg::gameobject {

// Skills and potions. The rules are the model's and the damage is the effects' own: here a skill gets its clip, its
// effect and its numbers. Other peers see copies of the effects, which hurt nobody.
class HeroSkills : public HeroPart {
 public:
  using SkillType = gameitem::HeroKinds::SkillType;

  using HeroPart::HeroPart;

  void Init();
  void Update();

  void UseSkill(SkillType skillType);
  float speedSkillValue() const;  // 0 while it doesn't run

  void OnUseItem(const ev::S2S_UseItem& e);  // says why nothing happens
  void OnUsePotion(const ev::S2S_UsePotion& e);
  // Of another peer's hero
  void OnHeroSkillUsed(const ev::A2A_HeroSkillUsed& e);
  void OnPotionUsed(const ev::PotionUsed& e);

 private:
  using Skill = gameitem::Hero::ISkill;

  struct SkillParams {
    SkillType skill{};
    rt::NameHash animation = 0;
  };
  struct UsePotionParams {
    game::TQEvents::UseItemParams eventParams;
  };

  void Skill_Enter(SkillParams& p);
  void Skill_Update(float dt, SkillParams& p);
  void Skill_Leave(SkillParams& p);

  void CreateSkill(SkillType skillType);
  AutoEffect* CreateEffect(SkillType skillType) const;
  void SetUp(AutoEffect& effect, const Skill& skill);
  void Attach(AutoEffect& effect);  // to the hero, on every peer
  void AimLightning(AutoEffect& effect, const Skill& skill);
  void ReleaseGhosts(AutoEffect& first, const Skill& skill) const;
  void CreatePets(SkillType skillType) const;
  void CreatePet(std::string_view itemID, rt::Vec3 position) const;

  bool IsRunning(SkillType skillType) const;
  void UpdateSpeedEffect();

  void UsePotion_Enter(UsePotionParams& p);
  void UsePotion_Update(float dt, UsePotionParams& p);
  void UsePotion_Leave(UsePotionParams& p);
  void Drink(gameitem::HeroKinds::BackpackType backpack, int slot);

  rt::Ref<AutoEffect> m_auraEffect, m_speedEffect;
  std::map<SkillType, double> m_petsDue;  // on the master: when another peer's hero may have its next ones
};

}  // namespace rpg::gameobject
