#include "world/effects/fireball.h"

#include "engine/space/layers.h"
#include "foundation/game_time.h"
#include "foundation/random.h"
#include "game/events/custom.h"
#include "game/events/game_events.h"
#include "game/events/tq_event_names.h"
#include "game/location/behavior.h"
#include "game/location/location_object.h"
#include "runtime/physics/collider.h"
#include "runtime/tree/behavior_tree.h"
#include "stage/game_item_object.h"
#include "world/effects/timed_targets.h"

RT_DESCRIBE(rpg::gameobject::FireballBase) {
  RT_EDITOR(_Speed, _Explosion);
}

RT_DESCRIBE(rpg::gameobject::Fireball) {
  RT_EDITOR(_Trajectory, _Aim, _TargetSpread, _G, _DontDamageHps);
  RT_CALL(Explode, Disable);
}

RT_DESCRIBE(rpg::gameobject::StoneBossFireball) {
  RT_EDITOR(_StartDelay, _DamageRadius, _BossDamage);
}

namespace rpg::gameobject {

using game::DamageType;
using vald::GameTime;

void FireballBase::Arm(std::string_view loid, float damage, DamageType damageType) {
  m_attackerLOID = loid;
  m_damage = damage;
  m_damageType = damageType;
  m_initialized = true;
}

bool FireballBase::IsStoppedBy(const rt::Collider& other) const {
  if (!m_initialized || m_exploded || other.isTrigger()) return false;
  if (other.object().layer() == Layers::decorationPhysics()) return false;
  GameItemObject* gio = GameHelpers::GetGIO(other);
  return !gio || !gio->initialized() || gio->locationObject()->behaviorType() != location::BehaviorType::Drop;
}

void FireballBase::ShowExplosion() const {
  AutoEffect::Create(_Explosion, transform().position(), transform().rotation());
}

// --- Fireball

void Fireball::OnCreate() {
  m_startPos = transform().position();  // a copy waits here for the message "target"
}

void Fireball::Init(std::string_view loid, std::string_view, rt::Vec3 targetPos, float damage, DamageType damageType) {
  Arm(loid, damage, damageType);
  InitMoving(targetPos);
  SendNetMessage("target", targetPos);
}

void Fireball::OnMessage(std::string_view message, const rt::Value& param) {
  NetObject::OnMessage(message, param);
  if (auto* point = param.GetIf<rt::Vec3>(); point && message == "target") InitMoving(*point);
}

void Fireball::InitMoving(rt::Vec3 targetPos) {
  m_startPos = transform().position();
  if (_TargetSpread > 0) {
    targetPos.x += vald::math::Random::Default.NextSym(_TargetSpread);
    targetPos.z += vald::math::Random::Default.NextSym(_TargetSpread);
  }
  rt::Vec3 direction = _Aim == Aim::Target ? targetPos - m_startPos : transform().forward();
  if (_Aim == Aim::Initial_Horizontal) direction.y = 0;
  m_dir = direction.Normalized();
  m_startYSpeed = _Speed > 0 ? -0.5f * _G * (rt::Distance(m_startPos, targetPos) / _Speed) : 0;
  transform().SetForward(m_dir);
}

rt::Vec3 Fireball::CalculateParabolickPos(float time) const {
  return m_startPos + m_dir * _Speed * time + rt::kUp * (0.5f * _G * time * time + m_startYSpeed * time);
}

void Fireball::Move(float time) {
  if (_Trajectory == Trajectory::Line) return transform().SetPosition(m_startPos + m_dir * _Speed * time);
  transform().SetPosition(CalculateParabolickPos(time));
  transform().LookAt(CalculateParabolickPos(time + 0.01f));
}

void Fireball::OnUpdate() {
  if (!m_disabled) Move(m_time += GameTime::gameDeltaTime());
}

void Fireball::OnTriggerEnter(rt::Collider& other) {
  if (!IsStoppedBy(other)) return;
  if (SceneTarget target = GameHelpers::GetSceneTarget(other); target.target()) {
    if (!target || target.loid() == m_attackerLOID) return;
    if (!_DontDamageHps || !GameHelpers::IsTarget(target, TargetType::HP))
      SendHit(m_attackerLOID, target.loid(), m_damage, m_damageType);
  }
  Explode();
}

void Fireball::Explode() {
  if (!std::exchange(m_exploded, true)) rt::Destroy(&object());
}

void Fireball::OnDestroy() {
  if (!m_disabled) ShowExplosion();
  NetObject::OnDestroy();
}

// --- The stone boss's

void StoneBossFireball::Init(std::string_view loid, std::string_view targetLOID, rt::Vec3, float damage,
                             DamageType damageType) {
  Arm(loid, damage, damageType);
  if (GameItemObject* target = GameItemObject::GetByLOID(targetLOID)) m_target = target->sceneTarget();
  GameItemObject* boss = GameItemObject::GetByLOID(loid);
  if (boss && GameHelpers::IsTarget(boss->sceneTarget(), TargetType::Enemy)) m_boss = boss;
  // Explodes when a hero of another peer has hit that peer's copy.
  game::GameEvents::SubscribeForEvent(game::TQEventType::A2A_CustomEvent, this,
                                      [](StoneBossFireball& me, const game::IEvent& e) {
                                        if (ev::StoneSetOff::Is(e) && !me.m_flying) me.Explode();
                                      });
}

void StoneBossFireball::OnMessage(std::string_view message, const rt::Value& param) {
  NetObject::OnMessage(message, param);
  if (auto* point = param.GetIf<rt::Vec3>(); point && message == "fly") InitFlying(*point);
}

void StoneBossFireball::InitFlying(rt::Vec3 targetPos) {
  m_time = 0;
  m_flying = true;
  m_startPos = transform().position();
  m_dir = (targetPos - m_startPos).Normalized();
  transform().SetForward(m_dir);
  if (m_initialized) SendNetMessage("fly", targetPos);
}

void StoneBossFireball::OnUpdate() {
  m_time += GameTime::gameDeltaTime();
  if (m_boss && !m_boss->sceneTarget()) return Explode();
  if (m_initialized && !m_flying && m_time > _StartDelay)
    InitFlying(m_target ? m_target.GetTargetPosition() : transform().position() + transform().forward() * 100);
  if (m_flying) transform().SetPosition(m_startPos + m_dir * _Speed * m_time);
}

void StoneBossFireball::OnTriggerEnter(rt::Collider& other) {
  if (!m_flying && !GameHelpers::GetGIO(other)) return;  // the fireball may have spawned in contact with a rock
  if (IsStoppedBy(other)) Explode();
}

void StoneBossFireball::Explode() {
  constexpr float kCageBreakingDamage = 1'000'000;
  if (std::exchange(m_exploded, true)) return;
  if (!m_initialized) {  // A copy only reports the hit; it is destroyed together with the original.
    if (!m_flying) game::TQEvents::SendA2A_CustomEvent({}, ev::StoneSetOff::kName);
    return;
  }
  if (!m_flying) {
    SendHit(m_attackerLOID, m_attackerLOID, _BossDamage, m_damageType);
    if (auto* tree = m_boss ? m_boss->Get<rt::BehaviorTree>() : nullptr; tree && tree->Declares("cageLOID"))
      SendHit(m_attackerLOID, *tree->Find<rt::tree::Shared<std::string>>("cageLOID"), kCageBreakingDamage,
              m_damageType);
  }
  GameHelpers::Explode(m_damage, _DamageRadius, transform().position(), m_attackerLOID);
  rt::Destroy(&object());
}

void StoneBossFireball::OnDestroy() {
  ShowExplosion();
  NetObject::OnDestroy();
}

}  // namespace rpg::gameobject
