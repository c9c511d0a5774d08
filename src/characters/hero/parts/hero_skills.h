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

// Skills and potions. The game model has their rules, and the effects deal the damage; this part plays a skill's clip
// and creates its effect with the right numbers. On other peers, copies of the effects show it without doing damage.
class HeroSkills : public HeroPart {
 public:
  using BackpackType = gameitem::HeroKinds::BackpackType;
  using SkillType = gameitem::HeroKinds::SkillType;

  using HeroPart::HeroPart;

  void Init();
  void Update();

  void UseSkill(SkillType skillType);
  float speedSkillValue() const;  // 0 while the skill isn't active

  void OnUseItem(const ev::S2S_UseItem& e);  // tells the player why an item can't be used
  void OnUsePotion(const ev::S2S_UsePotion& e);
  // For another peer's hero
  void OnHeroSkillUsed(const ev::A2A_HeroSkillUsed& e);
  void OnPotionUsed(const ev::PotionUsed& e);

 private:
  using Skill = gameitem::Hero::ISkill;

  struct SkillParams {
    SkillType skill{};
    rt::NameHash animation = 0;
  };
  struct UsePotionParams {
    BackpackType backpack{};
    std::string itemID;  // not the slot, which may hold something else by the time he drinks
  };

  void Skill_Enter(SkillParams& p);
  void Skill_Update(float dt, SkillParams& p);
  void Skill_Leave(SkillParams& p);

  void CreateSkill(SkillType skillType);
  AutoEffect* CreateEffect(SkillType skillType) const;
  void SetUp(AutoEffect& effect, const Skill& skill);
  void AttachToHero(AutoEffect& effect);  // attaches it to the hero, on every peer
  void AimLightning(AutoEffect& effect, const Skill& skill);
  void ReleaseGhosts(AutoEffect& first, const Skill& skill) const;
  void CreatePets(SkillType skillType) const;
  void CreatePet(std::string_view itemID, rt::Vec3 position) const;

  bool IsSkillActive(SkillType skillType) const;
  void UpdateSpeedEffect();

  void UsePotion_Enter(UsePotionParams& p);
  void UsePotion_Update(float dt, UsePotionParams& p);
  void UsePotion_Leave(UsePotionParams& p);
  void Drink(const UsePotionParams& potion);

  rt::Ref<AutoEffect> m_auraEffect, m_speedEffect;
  std::map<SkillType, double> m_petCooldownEnds;  // on the master: when the pet cooldown of another peer's hero ends
};

}  // namespace rpg::gameobject
