#pragma once

#include "stage/targets/damage.h"
#include "world/effects/timed_targets.h"
#include "world/hazards/hp_object.h"

namespace rpg::ev {
struct TowerTarget;
}

namespace vald::engine {
class TriggerActions;
}
namespace rpg::gameitem {
class Enemy;
}

namespace rpg::gameobject {

class Fireball;

// A turret. The master picks its targets and fires; on other peers it only turns to the target that the master
// announces.
class Tower : public HPObject {
  RT_CLASS(Tower, HPObject)
 public:
  static constexpr char TARGET_EVENT[] = "target";

  // Firing
  std::string _EnemyID;  // the row of the enemies' table with the tower's damage and attack interval
  std::string _ShellTemplate;
  rt::Ref<rt::Transform> _FirePoint;
  rt::Actions _FireActions;

  // Targets
  rt::Ref<vald::engine::TriggerActions> _TargetDetector;
  float _MinDistance = 0;
  TargetType _TargetTypes = TargetType::Enemy;

  // Aiming. The turret turns; a cannon on it also tilts. Either may be missing.
  rt::Ref<rt::Transform> _Turret, _Cannon;
  float _TurretRotSpeed = 180;  // degrees a second
  float _TurretFireDelta = 5;   // the tower fires when it points at most this many degrees off the target

  const SceneTarget& currentTarget() const { return m_currentTarget; }

  void OnUpdate() override;

 private:
  void Init() override;
  void OnDeactivated() override;
  void OnGameEvent(const game::IEvent& e) override;
  void OnTarget(const ev::TowerTarget& e);

  bool IsTarget(const SceneTarget& target) const;           // whether the tower shoots at targets of this type
  bool IsTarget(const TimedTargets::Target& target) const;  // inside the detector, and not too close
  SceneTarget GetTarget() const;
  void UpdateTargets();
  void AnnounceTarget() const;
  void Aim(float dt);
  bool IsAimed() const { return !_Turret || _TurretFireDelta >= m_targetAngleDelta; }
  void Fire();

  std::shared_ptr<gameitem::Enemy> m_enemy;
  float m_lastFireTime = 0;
  TimedTargets m_targets;
  SceneTarget m_currentTarget;
  float m_targetAngleDelta = 0;
  rt::Ref<Fireball> m_shell;  // never fired: the cannon takes its angle from it
};

}  // namespace rpg::gameobject
