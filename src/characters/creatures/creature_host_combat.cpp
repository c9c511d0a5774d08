// Damage that a creature takes, on every peer, and the attacks that it makes, on the master.
#include "characters/creatures/auto_behavior_tree.h"
#include "characters/creatures/boss_fight.h"
#include "characters/creatures/creature_host.h"
#include "characters/creatures/damage_point.h"
#include "characters/creatures/tree_events.h"
#include "data/global_params.h"
#include "engine/components/actions.h"
#include "engine/sound/sound.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/game.h"
#include "game/game_utils.h"
#include "game/location/targets.h"
#include "net/coop.h"
#include "runtime/anim/animator.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/tree/behavior_tree.h"
#include "shell/app.h"
#include "stage/helpers.h"
#include "stage/object_creator.h"
#include "stage/signs.h"
#include "stage/targets/target_point.h"
#include "world/effects/damage_triggers.h"
#include "world/interaction/hio_carried_item.h"

namespace rpg::gameobject {

using game::DamageType;
using rt::Vec3;

// --- damage taken

void CreatureHost::OnDamage(const ev::S2S_Damaged& e) {
  constexpr float kPushSpeed = 10;  // metres a second
  Sound::OnHitLanded(transform().position());
  if (m_healthBar && m_record->alive()) {
    if (!m_bossFight) ShowUI(true);
    UpdateHealthBar();
  }
  const SceneTarget attacker = GameHelpers::GetSceneTarget(e->attacker);
  if (behaviorTree() && attacker.target() && !attacker.target()->stationary())
    behaviorTree()->SendEvent(TreeEvents::onDamage, std::make_shared<bt::SceneTargetWrapper>(attacker));
  const Vec3 push = e->pushBackImpulse.asVector();
  if (!m_frozen) AddImpulse(push.Length() * _PushBackSensivity, kPushSpeed, push.Normalized());

  const GlobalParams::Game& tuning = GlobalParams::game();
  const TargetPoint* point = GetTargetPoint(e->targetPointID);
  if (point) AutoEffect::Create(point->damageEffect(), &point->damageEffectPoint());
  Highlight(point && point->useHighlightColor() ? point->highlightColor() : tuning.damageHighlightColor,
            tuning.damageHighlightDuration);
  if (DestroyBrokenProtection()) AutoEffect::Create(_ProtectionDestroyEffect, &transform());
  if (m_sounds && !m_sounds->Play(point ? point->damageSound() : nullptr)) m_sounds->Play(SoundType::Damage);
  AutoEffect::Create(damageEffect(e->receivedDamage), &transform());
}

AutoEffect* CreatureHost::damageEffect(float) const {
  return _DamageEffect.get();
}

TargetPoint* CreatureHost::GetTargetPoint(std::string_view pointID) const {
  for (const auto& point : _TargetPoints)
    if (point && !pointID.empty() && point->pointID() == pointID) return point.get();
  return nullptr;
}

// On guests this freezes the animator; on the master, the behaviour tree stops the creature.
void CreatureHost::OnFreeze(const ev::S2S_Frozen& e) {
  constexpr float kMeltingTime = 3, kMaxFreezeSeconds = 600;  // seconds
  const float duration = e.data();
  if (!(duration <= kMaxFreezeSeconds) || !m_record->alive()) return;
  m_frozen = true;
  if (m_agent) m_agent->_Priority = 0;
  if (!isMaster() && m_animator) m_animator->_Speed = 0;
  m_highlighter.SetDefaultColor({0, 0, 1, 1});
  m_freezeTimer.Reset(duration);
  if (behaviorTree()) behaviorTree()->SendEvent(TreeEvents::onFreeze, duration);

  if (m_ice) rt::Destroy(m_ice.get());
  m_ice = ObjectCreator::CreateEffect_Freeze(transform());
  if (!m_ice) return;
  if (auto* melting = m_ice->Get<TimedActions>()) melting->SetDelay(duration);
  rt::Destroy(m_ice.get(), duration + kMeltingTime);
}

void CreatureHost::OnDie(const ev::S2S_Dead& e) {
  if (m_agent) m_agent->_Priority = 100;
  if (!isMaster() && App::coop()) App::coop()->DeinitGameItemObject(*this);
  if (m_bossFight) m_bossFight->End();
  if (m_healthBar) ShowUI(false);
  if (behaviorTree()) {
    behaviorTree()->SendEvent(TreeEvents::onDie, e.data() == DamageType::Explosion);
    m_autoBehaviorTree->UpdateBehaviorExecution();
  }
  if (m_ice) rt::Destroy(m_ice.get());
}

void CreatureHost::ShowDeathEffect(const rt::Value& where) const {
  ObjectCreator::CoverWithInk(object());
  rt::Ref<rt::SceneObject> given;
  where.To(given);
  const rt::Transform& at = given ? given->transform() : _DeathEffectPoint ? *_DeathEffectPoint : transform();
  AutoEffect::Create(_DeathEffect, at.position(), {});
}

// --- called by animation clips

bool CreatureHost::hasAuthority() const {
  return isMaster() && behaviorTree() && m_record->alive();
}

void CreatureHost::OnAnimationEvent(std::string_view eventName) {
  if (!isMaster() || !behaviorTree()) return;
  if (eventName != "setInstantRangedAttackPos")
    return behaviorTree()->SendEvent(TreeEvents::onAnimationEvent, eventName);
  if (!target().target()) return;
  m_rangedAttackPos = target().GetPosition();
  m_hasRangedAttackPos = true;
}

void CreatureHost::OnAnimationDistanceAttack() {
  if (hasAuthority()) behaviorTree()->SendEvent(TreeEvents::onDistanceAttack);
}

void CreatureHost::OnAnimationSound(const rt::Ref<rt::Object>& sound) {
  if (m_sounds) m_sounds->Play(dynamic_cast<rt::AudioClip*>(sound.get()));
}

// Puts the ring of an area attack under the target, so that every way out of the ring is a way out of danger. On guests
// the tree doesn't decide about attacks: there the ring goes to the hero nearest to the point before the creature.
void CreatureHost::OnAnimationAim(std::string_view type) {
  constexpr float kDistanceAhead = 1.5f, kAimRange = 2;  // metres
  std::optional<Vec3> place;
  if (isMaster()) {
    if (enemyState() == bt::EnemyState::Melee && target().target()) place = target().GetPosition();
  } else if (App::game()) {
    const Vec3 before = transform().position() + transform().forward() * kDistanceAhead;
    float nearest = kAimRange;
    for (const auto& hero : App::game()->heroes())
      if (const auto* figure = hero->alive() ? GetByLOID(hero->instanceID()) : nullptr)
        if (float distance = Distance(before, figure->transform().position()); distance < nearest)
          nearest = distance, place = figure->transform().position();
  }
  for (const auto& point : _DamagePoints)
    if (point && point->pointID() == type) point->AimAt(point->baitPosition() ? point->baitPosition() : place);
}

void CreatureHost::OnAnimationDamage(std::string_view type) {
  if (!hasAuthority()) return;
  behaviorTree()->SendEvent(TreeEvents::onAnimationDamage);
  const SceneTarget victim = target();
  if (!victim.target()) return;
  for (const auto& point : _DamagePoints)
    if (point && !type.empty() && point->pointID() == type) return DamageAllAt(*point, victim);

  if (enemyState() == bt::EnemyState::Melee) Strike(victim);
  else if (enemyState() == bt::EnemyState::RangedAttack) Shoot(victim);
  else if (enemyState() == bt::EnemyState::InstantRangedAttack)
    if (auto* blast = AutoDamageTrigger::Create(_InstantRangeAttackPrefab, m_rangedAttackPos, {}))
      blast->Init(loid(), stats().damage, DamageType::Hit, stats().pushBack);
}

// Hits the target and everything else in the area, except things that are being carried: a keg explodes only where it
// has been put down.
void CreatureHost::DamageAllAt(const DamagePoint& point, const SceneTarget& target) const {
  if (point.HasTarget(target.loid())) DamageTarget(point, target);
  for (const auto& inside : point.triggedGameObjects()) {
    auto* other = inside ? inside->Get<GameItemObject>() : nullptr;
    auto* thing = dynamic_cast<const HIO_CarriedItem*>(other);
    if (!other || !other->sceneTarget() || other->loid() == target.loid()) continue;
    if (!thing || thing->state() != HIO_CarriedItem::State::Taken) DamageTarget(point, other->sceneTarget());
  }
}

void CreatureHost::DamageTarget(const DamagePoint& point, const SceneTarget& target) const {
  const Vec3 away = Helpers::GetDir3(point.transform().position(), target.GetPosition());
  const Stats own = stats();
  SendHit(loid(), target.loid(), own.damage * point._DamageMultiplier, point.damageType(),
          away * own.pushBack * point._PushBackMultiplier);
  point.ShowEffect();
}

// A plain melee hit. It misses a target that has stepped out of reach since the attack began.
void CreatureHost::Strike(const SceneTarget& target) {
  const Stats own = stats();
  const Vec3 here = transform().position();
  if (!game::GameUtils::IsAtMeleeDistance(here, own.radius, target, own.meleeAttackDistance)) return;
  SendHit(loid(), target.loid(), own.damage, DamageType::Hit,
          Helpers::GetDir3(here, target.GetPosition()) * own.pushBack);
  if (!target.alive()) PlayAndSendSound(SoundType::WinCry);
}

}  // namespace rpg::gameobject
