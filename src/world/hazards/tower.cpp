/*
 * Runs a tower that picks a target, turns towards it and shoots. The master collects targets from
 * the detector, chooses one in UpdateTargets and sends its loid, which the other peers take over
 * in OnTarget. Each peer turns its own turret in Aim, but only the master fires. An inactive shell
 * serves as a gun sight: it tells Aim the direction in which a real one would start.
 */
#include "world/hazards/tower.h"

#include "data/game_item_manager.h"
#include "data/plain_items.h"
#include "engine/components/trigger_actions.h"
#include "foundation/game_time.h"
#include "foundation/log.h"
#include "game/events/custom.h"
#include "game/events/game_events.h"
#include "game/events/tq_event_names.h"
#include "game/location/location_object.h"
#include "shell/app.h"
#include "stage/helpers.h"
#include "world/effects/fireball.h"
#include "world/late_guests.h"

RT_DESCRIBE(rpg::gameobject::Tower) {
  RT_EDITOR(_EnemyID, _ShellTemplate, _FirePoint, _FireActions, _TargetDetector, _MinDistance, _TargetTypes, _Turret,
            _Cannon, _TurretRotSpeed, _TurretFireDelta);
}

namespace rpg::gameobject {

using GameHelpers::GetSceneTarget;

void Tower::Init() {
  HPObject::Init();
  // The tower's own item only gives its health; damage and attack interval come from this second
  // item. m_enemy is set after the check, so in OnUpdate a set m_enemy also means that the fire
  // point and the detector were there.
  auto enemy = gameitem::GameItemManager::CreateGameItem<gameitem::Enemy>(_EnemyID);
  if (!enemy || !_FirePoint || !_TargetDetector)
    return vald::LOG::ErrorF("Tower {0}: it needs an _EnemyID, a _FirePoint and a _TargetDetector", loid());
  m_enemy = enemy;
  m_lastFireTime = -m_enemy->attackInterval();

  if (isMaster()) {
    _TargetDetector->onEnterActions.Add(this, [this](rt::Collider& other) {
      if (SceneTarget target = GetSceneTarget(other); IsTarget(target)) m_targets.Enter(target);
    });
    _TargetDetector->onExitActions.Add(this, [this](rt::Collider& other) { m_targets.Exit(GetSceneTarget(other)); });
    // Otherwise the target is announced only when it changes, so a peer that joins later would not
    // learn the current one.
    RepeatForLateGuests(this, [this] { AnnounceTarget(); });
  }

  // Without a cannon, or with a template that is no Fireball, there is no sight, and Aim uses the
  // straight line to the target.
  const auto* shell = _Cannon ? vald::engine::ResourceHelper::Load<Fireball>(_ShellTemplate) : nullptr;
  if (!shell) return;
  // A shell that is never active, so that it makes no sound and never expires.
  rt::SceneObject& sight = rt::World::current().Create("Sight", &transform());
  // The parent is switched off before the copy is made below it; in the other order the shell
  // would be active for a moment.
  sight.SetActive(false);
  m_shell = rt::World::current().Copy(*shell, &sight.transform());
  m_shell->Disable();
  m_shell->_TargetSpread = 0;  // a random spread in each frame would make the cannon shake
}

void Tower::OnDeactivated() {
  HPObject::OnDeactivated();
  m_targets.Clear();
}

void Tower::OnUpdate() {
  if (!m_enemy) return;
  float dt = vald::GameTime::gameDeltaTime();
  m_lastFireTime += dt;
  if (isMaster()) UpdateTargets();
  // Aim comes after the choice of a target and before the decision to fire, so that both work with
  // this update's target.
  Aim(dt);
  if (isMaster() && m_lastFireTime >= m_enemy->attackInterval() && m_currentTarget && IsAimed()) Fire();
}

// --- Targets

bool Tower::IsTarget(const SceneTarget& target) const {
  return target && target != sceneTarget() && !target.lo()->gameItem()->isDefense() &&
         GameHelpers::IsTarget(target, _TargetTypes);
}

bool Tower::IsTarget(const TimedTargets::Target& target) const {
  // A target that is too close stays listed and can be chosen once it steps back. With a minimum
  // distance of 3, one at a distance of 2 fails, as 4 < 9, and one at exactly 3 passes.
  return target.inTrigger && target.target &&
         (target.target.GetPosition() - transform().position()).LengthSquared() >= _MinDistance * _MinDistance;
}

SceneTarget Tower::GetTarget() const {
  // The list is in order of entry, so the target that came first wins, not the nearest one.
  for (const auto& candidate : m_targets.all())
    if (IsTarget(candidate)) return candidate.target;
  return {};
}

void Tower::UpdateTargets() {
  m_targets.RemoveGone();
  // A target that still qualifies is kept, so the turret doesn't swing to another one in between.
  // RemoveGone runs first, so a dead target isn't found here.
  if (auto* current = m_targets.Find(m_currentTarget.loid()); current && IsTarget(*current)) return;
  SceneTarget before = std::exchange(m_currentTarget, GetTarget());
  if (App::isCoop() && before != m_currentTarget) AnnounceTarget();
}

void Tower::AnnounceTarget() const {
  game::TQEvents::SendM2O_CustomEvent(loid(),
                                      game::TQEvents::CustomEventStringParams{{TARGET_EVENT}, m_currentTarget.loid()});
}

void Tower::OnGameEvent(const game::IEvent& e) {
  HPObject::OnGameEvent(e);
  if (e.eventType() == game::TQEventType::M2O_CustomEvent) game::GameEvents::Dispatch<&Tower::OnTarget>(e, this);
}

void Tower::OnTarget(const ev::TowerTarget& e) {
  const std::string& loid = e->param;
  // An empty loid means that the master has no target now.
  if (loid.empty()) m_currentTarget = {};
  else if (GameItemObject* gio = GetByLOID(loid)) m_currentTarget = gio->sceneTarget();
}

// --- Aiming and firing

void Tower::Aim(float dt) {
  if (!m_currentTarget.target() || !_Turret) return;
  rt::Vec3 aimPoint = m_currentTarget.GetTargetPosition();
  rt::Vec3 wanted = Helpers::GetDir3(transform().position(), aimPoint);
  if (m_shell) {
    m_shell->transform().SetPosition(_FirePoint->position());
    m_shell->transform().SetForward(wanted);
    m_shell->InitMoving(aimPoint);
    // A step of no time leaves the shell at the fire point but turns it into its direction of
    // flight, which may differ from the straight line.
    m_shell->Move(0);
    wanted = m_shell->transform().forward();
  }

  // Limits the turn for this frame: at 90 degrees per second and a frame of 0.02 seconds it is at
  // most 1.8 degrees.
  rt::Vec3 turned =
      rt::RotateTowards((_Cannon ? _Cannon : _Turret)->forward(), wanted, _TurretRotSpeed * dt * rt::kToRadians, 0);
  // The turret turns only about the vertical axis, and the cannon takes the full direction. The
  // cannon comes second, so that its direction holds even if it is a child of the turret.
  _Turret->SetForward({turned.x, 0, turned.z});
  if (_Cannon) _Cannon->SetForward(turned);
  m_targetAngleDelta = rt::DegreesBetween(turned, wanted);
}

void Tower::Fire() {
  // The wait starts anew even if no shell can be created.
  m_lastFireTime = 0;
  if (auto* shell = NetObject::Create<FireballBase>(_ShellTemplate, _FirePoint->position(), _FirePoint->rotation()))
    shell->Init(loid(), m_currentTarget.loid(), m_currentTarget.GetTargetPosition(), m_enemy->damage(),
                game::DamageType::Hit);
  _FireActions.Invoke();
}

}  // namespace rpg::gameobject
