#pragma once

#include "ai/generic/list_tasks.h"
#include "characters/creatures/creature_host.h"

namespace rpg::ev {
struct S2S_Dead;
struct S2S_Frozen;
struct S2S_SetTarget;
}  // namespace rpg::ev

namespace vald::engine {
class VisibleActions;
}

namespace rpg::gameobject {

// An enemy: a creature, a boss or a nest. In a solo game its behaviour tree pauses while it is off-screen, except for
// enemies in a group and under siege.
class Enemy_BT : public CreatureHost {
  RT_CLASS(Enemy_BT, CreatureHost)
 public:
  // The kind of name in `_FireballPrefab`: the template of a missile, the item id of a thing to throw, or the template
  // of a beam.
  enum class FireballType { NetObject, Interaction, Beam };
  RT_NESTED_ENUM(FireballType, NetObject, Interaction, Beam)
  using PatrolMode = vald::behaviortree::tasks::engine::helpers::SelectFromGameObjectList::Mode;

  std::string _EnemyGroup;  // see TargetGroups; the group of its location object overrides it
  rt::Ref<vald::engine::VisibleActions> _EnableByRenderer;
  rt::Ref<AutoEffect> _HugeDamageEffect;
  float _HugeDamageValue = 0;  // the least damage that plays _HugeDamageEffect
  FireballType _FireballType = FireballType::NetObject;
  std::vector<rt::Ref<rt::SceneObject>> _PatrolPoints;
  PatrolMode _PatrolMode = PatrolMode::Next;
  float _PatrolMinIdleTime = 1, _PatrolMaxIdleTime = 3;

  bool forceUpdate = false;  // runs its tree off-screen, too; call runner()->UpdateBehaviorExecution() after a change

  gameitem::Enemy* enemy() const;
  Stats stats() const override;
  const std::string& enemyGroupID() const { return _EnemyGroup; }
  void SetEnemyGroupID(std::string id) { _EnemyGroup = std::move(id); }

  void OnCreate() override;

 private:
  void Init() override;
  void OnActivated() override;
  void OnDeactivated() override;
  void OnDestruction() override;
  void OnGameEvent(const game::IEvent& e) override;
  bool hasHealthBar() const override;
  std::uint32_t areaMask() const override;
  bool mayExecute() const override { return isRunning() && (m_visible || forceUpdate || !sceneTarget()); }
  void DoInitBehavior() override;
  void OnTreeCreated() override;
  void SetStartVariables(rt::BehaviorTree& tree) override;
  void BeforeUpdate() override;
  void OnThawed() override { RegisterEnemy(); }

  void OnFreeze(const ev::S2S_Frozen& e) override;
  void OnDie(const ev::S2S_Dead& e) override;
  AutoEffect* damageEffect(float receivedDamage) const override;
  void OnAnimationEvent(std::string_view eventName) override;
  void Shoot(const SceneTarget& target) override;
  void ThrowThing(std::string_view itemID, const SceneTarget& target) const;

  void OnVisibleChanged(bool visible);
  void OnSetTarget(const ev::S2S_SetTarget& e);
  void RegisterEnemy();
  void UnregisterEnemy();

  bool m_visible = false;
  SceneTarget m_targetToSet;  // set in the next frame
  rt::tree::SharedText m_currentFireball;
  std::function<void()> m_joinHunt;
};

}  // namespace rpg::gameobject
