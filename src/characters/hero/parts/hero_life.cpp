#include "characters/hero/parts/hero_life.h"

#include "characters/hero/parts/hero_parts.h"
#include "engine/effects/auto_effect.h"
#include "engine/object_helper.h"
#include "engine/sound/sound.h"
#include "game/events/custom.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/behavior.h"
#include "input/vibration.h"
#include "net/coop.h"
#include "runtime/physics/physics.h"
#include "shell/add_hero_point.h"
#include "shell/app.h"
#include "stage/auto_effect_rpg.h"
#include "stage/object_creator.h"
#include "stage/targets/damage.h"

namespace rpg::gameobject {

using game::DamageType;
using vald::engine::ObjectHelper;
using SoundType = HeroSounds::SoundType;

constexpr float kPushSpeed = 10;           // metres a second
constexpr float kMinVibratingPush = 0.8f;  // metres from which the gamepad vibrates
constexpr float kDeathReportDelay = 3;     // from the end of the clip to the report that the death has been shown

void HeroLife::Init() {
  m_parts.states.Bind<&HeroLife::Die_Enter, &HeroLife::Die_Update>(State::Die, this);
  m_parts.states.Bind<nullptr, &HeroLife::Dead_Update>(State::Dead, this);
}

void HeroLife::Update() {
  UpdateHealingEffect();
  int experience = int(std::min<std::int64_t>(std::exchange(m_experienceAdded, 0), std::numeric_limits<int>::max()));
  if (experience > 0) ExperienceEffect::Create(experience, m_hero._ExperienceEffect, &m_hero.transform());
}

void HeroLife::DestroyOnDie(rt::Component* effect) {
  std::erase(m_toDestroyOnDie, nullptr);
  m_toDestroyOnDie.emplace_back(effect);
}

void HeroLife::DestroyEffects() {
  for (const auto& effect : std::exchange(m_toDestroyOnDie, {})) ObjectHelper::Destroy(effect);
}

// --- Damage

void HeroLife::OnDamage(const ev::S2S_Damaged& e) {
  Sound::OnHitLanded(m_hero.transform().position());
  rt::Vec3 push = e->pushBackImpulse.asVector();
  if (e->blockedDamage > 0) {
    ShowBlockedHit();
    game::ITransformation* attacker = App::game()->GetHeroTransform(e->attacker);
    // A blocked hit hardly pushes the hero back.
    push = attacker ? DirectionTo(attacker->position.asVector()) * -0.05f : rt::Vec3{};
  } else if (e->receivedDamage > 0) {
    ShowWound(e->damageType);
  }
  if (!m_hero.alive() || !m_parts.isOwned) return;

  m_parts.body.AddImpulse(push.Length(), kPushSpeed, push.Normalized());
  if (push.Length() >= kMinVibratingPush) Vibration::PlayVibration(Vibrations::PushBack, loid());
  const SceneTarget attacker = GameHelpers::GetSceneTarget(e->attacker);
  m_parts.targets.NoteFoe(attacker);
  if (m_parts.IsIn(State::Dig)) m_parts.idling.Idle();
  else if (App::autoAttack() && IsFoe(attacker)) FightBack(attacker);
}

void HeroLife::ShowBlockedHit() {
  m_parts.sounds.PlaySound(SoundType::DamageBlocked);
  m_parts.look.FlashShield(m_hero._DamageHighlightColor);
  AutoEffect::Create(m_hero._BlockEffect, m_hero._ShieldPoint);
}

void HeroLife::ShowWound(DamageType damageType) {
  if (damageType == DamageType::Fire) m_parts.sounds.PlaySound(SoundType::FireDamage);
  else if (damageType != DamageType::Drown) m_parts.sounds.PlaySound(SoundType::Damage);
  else if (m_hero.alive()) m_parts.sounds.PlaySound(SoundType::DrownDamage);
  m_parts.look.Flash(m_hero._DamageHighlightColor);
}

void HeroLife::FightBack(const SceneTarget& attacker) {
  if (m_parts.IsIn(State::Block) && !m_parts.targets.autoTarget) m_parts.targets.autoTarget = attacker;

  float gap = rt::Distance(attacker.GetPosition(), position()) - m_hero.radius() - attacker.radius();
  // the hero stands still, and isn't about to start something
  const bool idle = m_parts.IsIn(State::Idle) && !m_parts.states.hasNewState();
  if (idle && !attacker.target()->stationary() && gap <= m_parts.item->meleeAttackDistance())
    m_parts.movement.MoveAutoTarget(attacker);
}

// --- Healing and experience

void HeroLife::OnHealed(const ev::S2S_Healed& e) {
  if (m_parts.social.onUI() || e->value <= 0 || e->healer.empty()) return;
  // A healing point shows a lasting effect instead.
  if (BehaviorTypeOf(e->healer) == location::BehaviorType::iHealingPoint) return;
  bool food = e->healer.starts_with("item_") && !e->healer.starts_with("item_potion_");
  AutoEffect::Create(food ? m_hero._HealEffectItems : m_hero._HealEffect, &m_hero.transform());
}

void HeroLife::UpdateHealingEffect() {
  const gameitem::Hero& hero = *m_parts.item;
  bool healing = m_parts.interactions.isOnHealingPoint() ||
                 (hero.HasPowerUp(game::PowerUpType::Heal) && hero.health() < float(hero.maxHealth()));
  if (!healing) return ObjectHelper::Destroy(std::exchange(m_healingEffect, nullptr));
  if (m_healingEffect || !hero.alive()) return;
  m_healingEffect = AutoEffect::Create(m_hero._HealingEffect, &m_hero.transform(), &m_hero.transform());
  DestroyOnDie(m_healingEffect.get());
}

void HeroLife::OnExperienceAdded(const ev::S2S_ExperienceAdded& e) {
  m_experienceAdded += e.data();
}

void HeroLife::OnDecorationEvent(const ev::M2A_DecorationEvent& e) {
  constexpr std::string_view kPrefix = "hero_effect_";
  if (!e.data().starts_with(kPrefix) || !IsSafeFileName(e.data())) return;
  if (AutoEffect* effect = ObjectCreator::CreateEffect(e.data().substr(kPrefix.size()), m_hero.transform()))
    effect->transform().SetParent(&m_hero.transform());
}

// --- Death

static bool IsAnybodyAlive() {  // of those who play here
  return std::ranges::any_of(App::game()->localHeroes(), &gameitem::Hero::alive);
}

void HeroLife::OnDie(const ev::S2S_Dead& e) {
  // Skips the death animation after a fall: the hero just goes on falling.
  if (e.data() == DamageType::Fall) return m_parts.hands.GiveBackHeldItem();
  m_parts.hands.DropCarriedItem();
  if (Coop* coop = App::coop()) coop->DeinitGameItemObject(m_hero);
  m_parts.states.SetState(State::Die, DieParams{e.data()});
}

void HeroLife::Die_Enter(DieParams& p) {
  m_parts.body.SetKinematic(true);
  m_parts.animation.PlayAnim(AnimationType::die);
  m_parts.sounds.PlaySound(p.deathCause == DamageType::Drown ? SoundType::DrownDeath : SoundType::Death);
  DestroyEffects();
  m_parts.social.DestroySigns();
  m_parts.interactions.LeaveCameraZones();
  if (m_parts.isOwned) {
    // While another hero on the couch is alive, the fight's music goes on.
    if (!IsAnybodyAlive()) Sound::PlayFanfare(m_hero._DeathMusic.get(), m_hero._DeathMusicDelay);
    Vibration::PlayVibration(Vibrations::HeroDeath, loid());
  }
  rt::Physics::DisableColliders(m_hero.object());
  m_parts.look.ShowShadow(false);
}

// For another peer's hero, waits a second: an animation that its owner requested before the death may still arrive.
void HeroLife::Die_Update(float, DieParams&) {
  bool settled = m_parts.isOwned || m_parts.states.stateTime() > 1;
  if (settled && !m_parts.animation.IsInAnimState(AnimationType::die))
    m_parts.states.SetState(State::Dead, DeadParams{});
}

void HeroLife::Dead_Update(float, DeadParams& p) {
  if (m_parts.states.stateTime() <= kDeathReportDelay || std::exchange(p.eventSent, true)) return;
  game::TQEvents::SendS2S_DeathShown(loid(), DamageType::Unknown);
  // When all have fallen, a window pauses the game. It would also pause the cloud of ink that covers a hero who
  // disappears, so the last ones stay.
  if (App::isCouch() && IsAnybodyAlive()) m_hero.Activate(false);
}

void HeroLife::OnAddedToLocation(const ev::HeroAddedToLocation&) {
  if (!std::exchange(m_resurrected, false)) return;
  if (App::isMaster() && !App::isCouch()) StepOutOfFriends();
  ObjectCreator::CreateEffect_HeroResurrected(m_hero.transform());
}

// Online, all heroes respawn in the same place. Moves this one to free ground beside it if somebody stands there.
void HeroLife::StepOutOfFriends() {
  const bool isInside = std::ranges::any_of(App::game()->heroes(), [this](const auto& item) {
    const auto* other = GameItemObject::GetByLOID<Hero>(item->instanceID());
    return other && other != &m_hero && OffsetTo(other->transform().position()).Length() < 2 * m_hero.radius();
  });
  if (!isInside) return;
  const game::Transformation place = GameHelpers::FindAddHeroPoint(loid());
  m_hero.transform().SetPosition(place.position.asVector());
  m_hero.UpdatePosition();
  game::TQEvents::SendM2A_Transform(loid(), place);
}

}  // namespace rpg::gameobject
