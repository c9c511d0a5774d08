#include "characters/hero/parts/hero_skills.h"

#include "characters/hero/parts/hero_parts.h"
#include "data/game_item_manager.h"
#include "data/global_params.h"
#include "data/localization.h"
#include "data/plain_items.h"
#include "engine/effects/auto_effect.h"
#include "engine/object_helper.h"
#include "engine/space/layers.h"
#include "game/events/custom.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/targets.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "stage/object_creator.h"
#include "stage/targets/damage.h"
#include "world/effects/damage_triggers.h"
#include "world/effects/ghost.h"
#include "world/effects/lighting.h"
#include "world/effects/skill_areas.h"

namespace rpg::gameobject {

using game::DamageType;
namespace TQEvents = game::TQEvents;
using gameitem::GameItemManager;
using rt::Vec3;
using vald::engine::ObjectHelper;
using enum gameitem::HeroKinds::SkillType;

constexpr float kMinDrinkSeconds = 0.3f;

void HeroSkills::Init() {
  using Self = HeroSkills;
  for (State state : {State::AttackSkill, State::CastSkill})
    m_parts.states.Bind<&Self::Skill_Enter, &Self::Skill_Update, &Self::Skill_Leave>(state, this);
  m_parts.states.Bind<&Self::UsePotion_Enter, &Self::UsePotion_Update, &Self::UsePotion_Leave>(State::UsePotion, this);

  AutoDamageTrigger& blade = *m_hero._SpecialMeleeTrigger;
  blade.object().SetActive(false);
  blade.transform().SetParent(m_hero._WeaponPoint.get(), false);
  blade.transform().SetLocalPosition(rt::kUp * 0.5f);
}

// --- Using one

void HeroSkills::UseSkill(SkillType skillType) {
  State state = skillType == RoundAttack ? State::AttackSkill : State::CastSkill;
  const bool isFree = m_parts.IsIn(State::PushPull) || m_parts.states.CanSetNewStateTo(state);
  if (m_hero.isCarrying() || !m_parts.item->weapon() || !isFree || !m_parts.item->UseSkill(skillType)) return;

  rt::NameHash animation = AnimationType::castAura;
  if (skillType == RoundAttack) animation = AnimationType::attackRound;
  if (skillType == PowerAttack || skillType == FireAttack) animation = AnimationType::attackPower;
  m_parts.ChangeNowTo(state, SkillParams{skillType, animation});
}

void HeroSkills::Skill_Enter(SkillParams& p) {
  CreateSkill(p.skill);
  m_parts.animation.PlayAnim(p.animation);
  m_parts.look.SetOnAttackWeapon(true);
  if (App::isCoop()) TQEvents::SendA2A_HeroSkillUsed(loid(), p.skill);
}

void HeroSkills::Skill_Update(float, SkillParams& p) {
  if (!m_parts.animation.IsInAnimState(p.animation)) m_parts.combat.ResumeFight();
}

void HeroSkills::Skill_Leave(SkillParams&) {
  m_hero._SpecialMeleeTrigger->object().SetActive(false);
  m_parts.look.SetOnAttackWeapon(false);
}

void HeroSkills::OnHeroSkillUsed(const ev::A2A_HeroSkillUsed& e) {
  if (m_parts.isOwned) return;
  m_parts.item->UseSkill(e.data());

  // Limits the pets of another peer's hero by the cooldown alone: this copy of the hero doesn't know which skills it
  // has learned since it joined. The limit is a quarter shorter, since the last use may have been delayed longer by the
  // network than this one.
  auto skill = m_parts.item->GetSkill(e.data());
  double now = vald::GameTime::gameTime();
  if (!skill || !m_hero.alive() || now < m_petCooldownEnds[e.data()]) return;
  m_petCooldownEnds[e.data()] = now + skill->cooldownDuration() * 0.75;
  CreatePets(e.data());
}

// --- Skill effects

void HeroSkills::CreateSkill(SkillType skillType) {
  if (skillType == Speed && m_speedEffect) return;
  AutoEffect* effect = CreateEffect(skillType);
  if (!effect) return;
  SetUp(*effect, *m_parts.item->GetSkill(skillType));
  ObjectCreator::CreateEffect_HeroSkillCast(skillType, m_hero.transform());
}

AutoEffect* HeroSkills::CreateEffect(SkillType skillType) const {
  return ObjectCreator::CreateEffect_HeroSkill<NetObject>(skillType, m_hero.transform());
}

void HeroSkills::SetUp(AutoEffect& effect, const Skill& skill) {
  switch (skill.skillType()) {
    case RoundAttack:
      m_hero._SpecialMeleeTrigger->Init(loid(), skill.value(), DamageType::Hit, skill.pushBack());
      m_hero._SpecialMeleeTrigger->object().SetActive(true);
      return m_parts.life.DestroyOnDie(&effect);
    case Aura: ObjectHelper::Destroy(std::exchange(m_auraEffect, &effect)); return AttachToHero(effect);
    case Speed: m_speedEffect = &effect; return AttachToHero(effect);
    case LightingAttack: return AimLightning(effect, skill);
    case Ghosts: return ReleaseGhosts(effect, skill);
    case UnleashHounds:
    case Duplicate: return CreatePets(skill.skillType());
    default: break;
  }
  // The components of the effect's template decide what it does.
  if (auto* blow = effect.Get<AutoDamageTrigger>())
    blow->Init(loid(), skill.value(), DamageType::Hit, skill.pushBack());
  if (auto* cloud = effect.Get<AutoDamageRepeatTrigger>())
    cloud->Init(loid(), skill.value(), DamageType::Poison, skill.duration(), 0);
  if (auto* tornado = effect.Get<Tornado>())
    tornado->Init(loid(), skill.value(), DamageType::HitNotBlockable, skill.duration());
  if (auto* frost = effect.Get<FreezeTrigger>()) frost->Init(loid(), skill.duration());
  if (auto* area = effect.Get<PowerUpArea>()) area->Init(skill.value());
}

void HeroSkills::AttachToHero(AutoEffect& effect) {
  effect.Get<NetObject>()->SetParent(loid());
  m_parts.life.DestroyOnDie(&effect);
}

void HeroSkills::AimLightning(AutoEffect& effect, const Skill& skill) {
  float reach = GlobalParams::game().skillLightingMaxDistance;
  SceneTarget target = m_parts.actionButton.FindFoe();  // the foe that the target marker shows
  if (!target) target = m_parts.targets.autoTarget;
  if (!target || rt::Distance(target.GetPosition(), position()) > reach)
    target = m_parts.targets.GetTarget(
        GameHelpers::FindSceneTargets(position(), reach, Layers::ToMask({Layers::enemy(), Layers::hp()})), false);

  effect.transform().SetPosition(target ? target.GetPosition() : position() + forward() * reach);
  m_parts.life.DestroyOnDie(&effect);
  auto* lightning = effect.Get<Lighting>();
  if (lightning && target) lightning->Init(loid(), target, skill.value(), DamageType::HitNotBlockable);
}

void HeroSkills::ReleaseGhosts(AutoEffect& first, const Skill& skill) const {
  for (int i = 0, count = int(skill.value2()); i < count; ++i) {
    AutoEffect* effect = i == 0 ? &first : CreateEffect(Ghosts);
    if (auto* ghost = effect ? effect->Get<Ghost>() : nullptr)
      ghost->Init(loid(), skill.value(), DamageType::Hit, skill.duration(), i, count);
  }
}

// Only the master spawns pets, also for other peers' heroes. Those of the previous cast are killed first.
void HeroSkills::CreatePets(SkillType skillType) const {
  if (!App::isMaster() || (skillType != Duplicate && skillType != UnleashHounds)) return;
  const std::string_view itemID = skillType == Duplicate ? "pet_skill_hero_incognito" : "pet_skill_kotopes";
  App::game()->location()->ForEach([&](location::ILocationObject& object) {
    const location::Pet* pet = object.behavior() ? object.behavior()->asPet() : nullptr;
    if (pet && pet->alive() && pet->owner == loid() && object.gameItem()->itemID() == itemID)
      TQEvents::SendA2A_Die(object.loid(), DamageType::Unknown);
  });

  Vec3 ahead = position() + forward(), aside = m_hero.transform().right() * 0.1f;
  CreatePet(itemID, ahead + aside);
  if (skillType == UnleashHounds) CreatePet(itemID, ahead - aside);
}

void HeroSkills::CreatePet(std::string_view itemID, Vec3 position) const {
  auto item = GameItemManager::CreateGameItem(itemID);
  if (auto* pet = item ? App::game()->AddToLocation(item, game::Position(position),
                                                    game::Rotation(m_hero.transform().rotation()))
                       : nullptr) {
    pet->behaviorAs<location::Pet>()->owner = loid();
    TQEvents::SendM2A_CustomEvent(pet->loid(), TQEvents::PetOwnerParams{{ev::PetOwner::kName}, loid()});
  }
}

// --- Lasting effects

bool HeroSkills::IsSkillActive(SkillType skillType) const {
  auto skill = m_parts.item->GetSkill(skillType);
  return skill && skill->onSkill();
}

float HeroSkills::speedSkillValue() const {
  return IsSkillActive(Speed) ? m_parts.item->GetSkill(Speed)->value() : 0;
}

// The effects of other peers' heroes are synced by the network.
void HeroSkills::Update() {
  if (!m_parts.isOwned) return;
  if (m_auraEffect && !IsSkillActive(Aura)) ObjectHelper::Destroy(std::exchange(m_auraEffect, nullptr));
  UpdateSpeedEffect();
}

void HeroSkills::UpdateSpeedEffect() {
  if (!m_parts.item->HasPowerUp(game::PowerUpType::Speed) && !IsSkillActive(Speed))
    return ObjectHelper::Destroy(std::exchange(m_speedEffect, nullptr));
  if (m_speedEffect || !m_hero.alive()) return;
  m_speedEffect = CreateEffect(Speed);
  if (m_speedEffect) AttachToHero(*m_speedEffect);
}

// --- Potions

// Tells the player why an item can't be used: he is at full health, or has built enough walls and towers.
void HeroSkills::OnUseItem(const ev::S2S_UseItem& e) {
  if (!m_parts.isOwned) return;
  game::IBackpack* slots = e->quickPanel ? nullptr : m_parts.item->GetBackpack(e->backpack);
  const game::IBackpackSlot* slot = slots ? slots->GetSlot(e->slot) : nullptr;
  const std::shared_ptr<gameitem::GameItem> item =
      e->quickPanel ? GameItemManager::CreateGameItem(m_parts.item->quickPanel().GetItem(e->slot))
      : slot        ? slot->item()
                    : nullptr;
  const gameitem::Item* used = item ? item->asItem() : nullptr;
  if (!used) return;
  const bool isUnhurt = m_parts.item->health() >= float(m_parts.item->maxHealth());
  if (used->heals() && isUnhurt) ClientEvents::SendEvent("answer", Localization::GetUIText("notif_unhurt"));
  if (used->itemType() == gameitem::Item::ItemType::Trap && !App::game()->CanBuild(loid()))
    ClientEvents::SendEvent("answer", Localization::GetUIText("notif_built_enough"));
}

void HeroSkills::OnUsePotion(const ev::S2S_UsePotion& e) {
  const game::IBackpack* slots = m_parts.item->GetBackpack(e->backpack);
  const game::IBackpackSlot* bottle = slots ? slots->GetSlot(e->slot) : nullptr;
  if (!bottle || bottle->empty()) return;
  const UsePotionParams potion{e->backpack, bottle->item()->itemID()};
  const auto* sip = m_parts.states.GetCurrentStateParam<UsePotionParams>(State::UsePotion);
  if (sip && sip->itemID == potion.itemID && sip->backpack == potion.backpack) return;  // a double tap
  auto drink = [this, potion] { m_parts.ChangeNowTo(State::UsePotion, potion); };
  if (m_parts.isOwned && !m_parts.canTakeCommands()) m_parts.inputBuffer.BufferPotion(potion.itemID, drink);
  else drink();
}

void HeroSkills::UsePotion_Enter(UsePotionParams&) {
  m_parts.animation.PlayAnim(AnimationType::action);
  m_parts.look.ShowWeapon(false);
}

void HeroSkills::UsePotion_Update(float, UsePotionParams& p) {
  if (m_parts.states.stateTime() < kMinDrinkSeconds) return;
  Drink(p);
  m_parts.idling.Idle();
}

void HeroSkills::UsePotion_Leave(UsePotionParams&) {
  m_parts.look.ShowWeapon(true);
}

void HeroSkills::Drink(const UsePotionParams& potion) {
  auto drinksFrom = [&](BackpackType type) {
    const game::IBackpack* slots = m_parts.item->GetBackpack(type);
    return slots && m_parts.item->UseBackpackPotion(type, slots->GetSlotIndex(potion.itemID));
  };
  // Since he chose the potion in his chest, the player may have moved it into the backpack.
  if (!drinksFrom(potion.backpack) && !drinksFrom(BackpackType::Backpack)) return;
  App::game()->RecordPotionUsedAtBoss(loid(), potion.itemID);

  m_parts.life.DestroyOnDie(AutoEffect::Create(m_hero._PotionEffect, &m_hero.transform()));
  if (App::isCoop())
    TQEvents::SendA2A_CustomEvent(loid(), TQEvents::CustomEventStringParams{{ev::PotionUsed::kName}, potion.itemID});
}

void HeroSkills::OnPotionUsed(const ev::PotionUsed& e) {
  if (!m_parts.isOwned) m_parts.item->UsePotion(GameItemManager::CreateGameItem(e->param));
}

}  // namespace rpg::gameobject
