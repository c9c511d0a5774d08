/*
 * Three area skills that are driven by their detectors. Each Init stores the skill's values and
 * subscribes to the detector, so without it no target is registered. Tornado collects targets and
 * hits them from OnUpdate, while FreezeTrigger and PowerUpArea send an event at the moment of
 * entry. PowerUpArea also remembers who is inside, to send the missing exits when it is destroyed.
 */
#include "world/effects/skill_areas.h"

#include "engine/components/trigger_actions.h"
#include "engine/space/layers.h"
#include "foundation/game_time.h"
#include "game/events/fights.h"
#include "game/identifiers.h"
#include "game/location/behavior.h"
#include "game/location/location_object.h"
#include "runtime/physics/collider.h"
#include "stage/game_item_object.h"
#include "stage/targets/trigger_game_object_detector.h"

RT_DESCRIBE(rpg::gameobject::Tornado) {
  RT_EDITOR(_RepeatInterval, _AdditionalDist, _DoNoDamageTargets, _DoNoDamageLayers, _Trigger, _TargetDetector);
}

RT_DESCRIBE(rpg::gameobject::FreezeTrigger) {
  RT_EDITOR(_TargetDetector);
}

RT_DESCRIBE(rpg::gameobject::PowerUpArea) {
  RT_EDITOR(_TargetDetector, _PowerUpType);
}

namespace rpg::gameobject {

namespace TQEvents = game::TQEvents;
using GameHelpers::GetSceneTarget;

// --- Tornado

void Tornado::Init(std::string_view loid, float damage, game::DamageType damageType, float duration) {
  m_attackerLOID = loid;
  m_damage = damage;
  m_damageType = damageType;
  m_duration = duration;
  if (!_TargetDetector) return;
  _TargetDetector->onEnterActions.Add(this, [this](rt::Collider& other) { OnTargetEnter(other); });
  _TargetDetector->onExitActions.Add(this, [this](rt::Collider& other) { m_targets.Exit(GetSceneTarget(other)); });
}

void Tornado::OnTargetEnter(rt::Collider& other) {
  SceneTarget target = GetSceneTarget(other);
  // Heroes, and colliders without a living target, never get into m_targets.
  if (!target || target.lo()->behaviorType() == location::BehaviorType::Hero)
    return GameHelpers::DamageNonTargets(other);
  if ((_DoNoDamageLayers & Layers::ToMask(target.layer())) != 0) return;
  // A new target's timer starts at the full interval, so it is hit at the next update instead of
  // one interval later.
  if (!GameHelpers::IsTarget(target, _DoNoDamageTargets)) m_targets.Enter(target, _RepeatInterval);
}

void Tornado::OnUpdate() {
  float dt = vald::GameTime::gameDeltaTime();
  // The clock doesn't run before Init has set an attacker. Once the duration is reached the hits
  // stop, even if the object still exists.
  if (m_attackerLOID.empty() || (m_time += dt) >= m_duration) return;
  m_targets.HitDueTargets(dt, _RepeatInterval, [&](const SceneTarget& target) {
    SendHit(m_attackerLOID, target.loid(), m_damage, m_damageType, PushOf(target));
  });
}

rt::Vec3 Tornado::PushOf(const SceneTarget& target) const {
  if (!_Trigger || !GameHelpers::IsTarget(target, TargetType::Enemy)) return {};
  rt::Vec3 offset = target.GetPosition() - transform().position();
  // The push covers the rest of the way to the edge and the additional distance. With a radius of
  // 3, an additional distance of 1 and a creature 2 from the centre it is 3 - 2 + 1 = 2, which
  // takes the creature to 4 from the centre.
  return offset.Normalized() * (_Trigger->radius() - offset.Length() + _AdditionalDist);
}

// --- Freeze

void FreezeTrigger::Init(std::string_view loid, float duration) {
  m_freezerLOID = loid;
  m_freezeDuration = duration;
  if (_TargetDetector) _TargetDetector->onEnterActions.Add(this, [this](rt::Collider& other) { OnTargetEnter(other); });
}

void FreezeTrigger::OnTargetEnter(rt::Collider& other) {
  SceneTarget target = GetSceneTarget(other);
  // Entries are never removed, so leaving and coming back doesn't freeze a target again.
  if (!target || std::ranges::count(m_freezed, target) > 0) return;
  TQEvents::SendA2A_Freeze(m_freezerLOID, {.target = target.loid(), .duration = m_freezeDuration});
  m_freezed.push_back(target);
}

// --- Power-up

void PowerUpArea::OnCreate() {
  transform().SetRotation({});
}

void PowerUpArea::Init(float value) {
  m_value = value;
  // The id must exist before the subscription, because each entry and exit event carries it.
  m_id = game::UniqueIDGenerator::GenerateID();
  if (!_TargetDetector) return;
  _TargetDetector->onEnter.Add(this, [this](GameItemObject& gio) { _OnTriggerEnter(gio); });
  _TargetDetector->onExit.Add(this, [this](const rt::Ref<GameItemObject>& gio) { _OnTriggerExit(gio); });
}

void PowerUpArea::_OnTriggerEnter(GameItemObject& gio) {
  // The area may list the hero already, if he died and was revived inside.
  if (std::ranges::count(m_gios, gio.loid()) == 0) m_gios.push_back(gio.loid());
  // The event goes out at each entry, even for a listed hero; only the list is kept free of
  // duplicates, so that OnDestroy sends one exit for each loid.
  SendEvent(gio.loid(), true);
}

void PowerUpArea::_OnTriggerExit(const rt::Ref<GameItemObject>& gio) {
  if (!gio) return;  // destroyed inside: its loid stays in m_gios, so OnDestroy sends the exit
  std::erase(m_gios, gio->loid());
  SendEvent(gio->loid(), false);
}

void PowerUpArea::OnDestroy() {
  for (const std::string& loid : m_gios) SendEvent(loid, false);
}

void PowerUpArea::SendEvent(std::string_view loid, bool enter) const {
  // An exit carries the value 0 but the same id as the entry it ends.
  TQEvents::SendA2A_PowerUpArea(loid, {.type = _PowerUpType, .id = m_id, .value = enter ? m_value : 0, .enter = enter});
}

}  // namespace rpg::gameobject
