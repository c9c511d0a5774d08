#include "world/effects/damage_triggers.h"

#include "engine/components/trigger_actions.h"
#include "engine/random_extension.h"
#include "engine/space/layers.h"
#include "foundation/game_time.h"
#include "game/game.h"
#include "game/location/location.h"
#include "runtime/physics/collider.h"
#include "shell/app.h"
#include "stage/helpers.h"

RT_DESCRIBE(rpg::gameobject::AutoDamageTrigger) {
  RT_EDITOR(_TargetDetector, _DoNoDamageTargets, _DoNoDamageLayers);
}

RT_DESCRIBE(rpg::gameobject::AutoDamageRepeatTrigger) {
  RT_EDITOR(_RepeatInterval, _EnemyOnly, _DoNoDamageTargets, _TargetDetector);
}

RT_DESCRIBE(rpg::gameobject::RoamingTrigger) {
  RT_EDITOR(_Speed, _RotationSpeed, _FinishActions);
  type.call("OnStart", &RoamingTrigger::StayHere);
  RT_CALL(Finish);
}

RT_DESCRIBE(rpg::gameobject::FirePillar) {}

namespace rpg::gameobject {

using game::DamageType;
using vald::GameTime;

void AreaHit::Apply(const SceneTarget& target, rt::Vec3 from) const {
  rt::Vec3 away = Helpers::GetDir3(from, target.GetPosition());
  if (pushBack != 0 && away.Length() < 0.9f)
    away = Helpers::To3D(vald::engine::RandomExtension::NextDir2(vald::math::Random::Default));
  SendHit(attackerLOID, target.loid(), damage, damageType, away * pushBack);
}

// --- Once

void AutoDamageTrigger::Init(std::string_view loid, float damage, DamageType damageType, float pushBack) {
  m_areaHit = {std::string(loid), damage, damageType, pushBack};
  m_damaged.clear();
  if (std::exchange(m_initialized, true) || !_TargetDetector) return;
  _TargetDetector->onEnterActions.Add(this, [this](rt::Collider& other) { OnTriggerEnter(other); });
}

void AutoDamageTrigger::OnTriggerEnter(rt::Collider& other) {
  if (!m_initialized) return;
  SceneTarget target = GameHelpers::GetSceneTarget(other);
  if (!target.target()) return GameHelpers::DamageNonTargets(other);
  if (!target || (_DoNoDamageLayers & Layers::ToMask(target.layer())) != 0) return;
  if (GameHelpers::IsTarget(target, _DoNoDamageTargets) || std::ranges::count(m_damaged, target) > 0) return;
  m_areaHit.Apply(target, transform().position());
  m_damaged.push_back(target);
}

// --- Again and again

void AutoDamageRepeatTrigger::Init(std::string_view loid, float damage, DamageType damageType, float duration,
                                   float pushBack) {
  m_areaHit = {std::string(loid), damage, damageType, pushBack};
  m_duration = duration;
  if (std::exchange(m_initialized, true) || !_TargetDetector) return;
  _TargetDetector->onEnterActions.Add(this, [this](rt::Collider& other) { OnTriggerEnter(other); });
  _TargetDetector->onExitActions.Add(this, [this](rt::Collider& other) { OnTriggerExit(other); });
}

void AutoDamageRepeatTrigger::SetEnabled(bool enabled) {
  if (enabled == m_dealsDamage) return;
  DoSetEnable(enabled);
  SendNetMessage("enable", enabled);
}

void AutoDamageRepeatTrigger::DoSetEnable(bool enabled) {
  m_dealsDamage = enabled;
  if (enabled) m_targets.SetTimes(_RepeatInterval);
}

void AutoDamageRepeatTrigger::OnMessage(std::string_view message, const rt::Value& param) {
  NetObject::OnMessage(message, param);
  if (auto* enabled = param.GetIf<bool>(); enabled && message == "enable") DoSetEnable(*enabled);
}

void AutoDamageRepeatTrigger::OnTriggerEnter(rt::Collider& other) {
  if (!m_initialized || other.isTrigger()) return;
  SceneTarget target = GameHelpers::GetSceneTarget(other);
  if (GameHelpers::IsTarget(target, _DoNoDamageTargets)) return;
  if (_EnemyOnly && !GameHelpers::IsTarget(target, TargetType::Enemy)) return;
  m_targets.Enter(target, _RepeatInterval);
}

void AutoDamageRepeatTrigger::OnTriggerExit(rt::Collider& other) {
  if (m_initialized && !other.isTrigger()) m_targets.Exit(GameHelpers::GetSceneTarget(other));
}

void AutoDamageRepeatTrigger::OnUpdate() {
  if (!m_initialized || !m_dealsDamage) return;
  float dt = GameTime::gameDeltaTime();
  if (m_duration > 0 && (m_time += dt) >= m_duration) return;
  m_targets.HitDueTargets(dt, _RepeatInterval,
                          [&](const SceneTarget& target) { m_areaHit.Apply(target, transform().position()); });
}

// --- Roaming

void RoamingTrigger::InitRoaming(std::string_view loid, float damage, DamageType damageType, float duration) {
  constexpr float kFinishTime = 2;  // seconds
  Init(loid, damage, damageType, duration, 0);
  rt::Destroy(&object(), duration + kFinishTime);
}

void RoamingTrigger::StayHere() {
  m_positionSmoother.StayAt(transform().position());
}

void RoamingTrigger::Finish() {
  if (std::exchange(m_waitForDestroy, true)) return;
  _FinishActions.Invoke();
  if (!initialized()) return;
  SendNetMessage("finish");
  OnFinished();
}

void RoamingTrigger::OnMessage(std::string_view message, const rt::Value& param) {
  AutoDamageRepeatTrigger::OnMessage(message, param);
  m_positionSmoother.OnMessage(message, param);
  if (message == "finish") Finish();
}

void RoamingTrigger::OnUpdate() {
  AutoDamageRepeatTrigger::OnUpdate();
  float dt = GameTime::gameDeltaTime();
  if (!initialized()) return m_positionSmoother.Step(transform(), _Speed * dt);
  Roam(dt);
  SendPosition(dt);
}

void RoamingTrigger::SendPosition(float dt) {
  constexpr float kInterval = 0.065f;  // seconds; more often would exceed the other peers' rate limit
  const rt::Vec3 position = transform().position();
  if ((m_sinceSent += dt) < kInterval || position == m_sentPosition) return;
  m_sinceSent = 0;
  SendNetMessage(NetPositionSmoother::kMessage, m_sentPosition = position);
}

rt::Vec3 RoamingTrigger::StepTowards(rt::Vec3 direction, float dt) {
  rt::Transform& t = transform();
  t.SetForward(rt::RotateTowards(t.forward(), direction, _RotationSpeed * dt * rt::kToRadians, 0));
  return t.position() + t.forward() * (_Speed * dt);
}

void FirePillar::Init(std::string_view loid, std::string_view targetLoid, float damage, DamageType damageType,
                      float duration) {
  location::Location* location = App::game() ? App::game()->location() : nullptr;
  if (auto* found = location ? location->objects.Get(targetLoid) : nullptr) m_target = *found;
  InitRoaming(loid, damage, damageType, duration);
}

void FirePillar::Roam(float dt) {
  if (time() >= duration()) return Finish();
  if (!m_target) return;
  const rt::Vec3 way = m_target->transform().position.asVector() - transform().position();
  transform().SetPosition(StepTowards(way.Normalized(), dt));
}

}  // namespace rpg::gameobject
