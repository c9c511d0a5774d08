#pragma once

#include "characters/creatures/tree_variables.h"
#include "stage/behavior_tree_params.h"
#include "stage/game_item_object.h"
#include "stage/impulse_simulator.h"
#include "stage/lights/object_highlighter.h"

namespace rpg::ev {
struct M2A_GameItemDeleted;
struct M2O_EnemyPlaySound;
struct PlayParticles;
struct S2S_Damaged;
struct S2S_Dead;
struct S2S_Frozen;
}  // namespace rpg::ev

class AutoEffect;
namespace rt {
class Animator;
class BehaviorTree;
class Collider;
class NavAgent;
}  // namespace rt
namespace rt::net {
class TransformSync;
}
namespace vald::engine {
class TriggerDetector;
}
namespace rpg::location {
class Creature;
}
namespace rpg::ui {
class ProgressBar;
}

namespace rpg::gameobject {

class AutoBehaviorTree;
class BossFight;
class DamagePoint;
class TargetPoint;

// The scene component of a creature or a pet. On every peer it has a behaviour tree that decides what it does. The host
// sends events to the tree, shows what the game model announces, and on the master deals damage when the animation
// clips say so. It never changes health itself.
//
//   events of the game -> host -> "onDamage", "onFreeze", "onDie", "clearTarget" -> tree
//   tree -> a clip -> OnAnimationDamage -> host, by the tree's "sceneTarget" and "enemyState" -> A2A_Hit
class CreatureHost : public GameItemObject {
  RT_CLASS(CreatureHost, GameItemObject)
 public:
  using SoundType = EnemySounds::SoundType;
  static constexpr char PLAY_PARTICLES_EVENT[] = "playParticles";

  // The creature's row of the data tables, after difficulty.
  struct Stats {
    float radius = 0, speed = 0, pushBack = 0, damage = 0;
    float meleeAttackDistance = 0, rangedAttackDistance = 0, attackInterval = 0;
    float fullHealth = 0, protectionHealth = 0;

    static Stats Of(const auto& d) {
      return {d.radius(),
              d.speed(),
              d.pushBack(),
              d.damage(),
              d.meleeAttackDistance(),
              d.rangedAttackDistance(),
              d.attackInterval(),
              d.fullHealth(),
              d.protectionHealth()};
    }
  };

  // --- set in content
  int _OverrideAgentPriority = -1;  // -1: keeps the agent's own priority
  float _PushBackSensivity = 1;
  float _SightHeigh = 0.3f;  // height of the eyes above the ground; 0: needs no line of sight
  // Its sphere, if any, is the range in which the creature notices targets.
  rt::Ref<vald::engine::TriggerDetector> _TargetDetector;
  std::vector<rt::Ref<DamagePoint>> _DamagePoints;
  std::vector<rt::Ref<TargetPoint>> _TargetPoints;
  std::string _FireballPrefab, _InstantRangeAttackPrefab;
  rt::Ref<rt::Transform> _FireballPoint, _DeathEffectPoint;  // null: the creature's own transform
  std::vector<rt::Ref<rt::Renderer>> _HighlightRenderers;    // empty: all meshes of the creature
  rt::Ref<AutoEffect> _DamageEffect, _DeathEffect, _ProtectionDestroyEffect;
  std::vector<rt::Ref<rt::SceneObject>> _ProtectionObjects;  // destroyed when the protection is used up
  rt::Ref<rt::SceneObject> _DeadBody, _FrozenDeadBody;       // templates of corpses; null: plays the death clip instead

  // --- state, valid from Init on; the components may be null
  virtual Stats stats() const = 0;
  location::Creature* record() const { return m_record; }
  rt::BehaviorTree* behaviorTree() const;  // null until the frame after Init
  AutoBehaviorTree* runner() const;
  rt::NavAgent* agent() const;
  rt::Animator* animator() const;
  EnemySounds* sounds() const { return m_sounds.get(); }
  ui::ProgressBar* healthBar() const { return m_healthBar.get(); }
  float sightHeigh() const { return _SightHeigh; }
  bool hasTargetDetector() const;
  float GetTargetDetectorRadius() const;
  void SetTargetDetectorRadius(float radius);

  // --- what it is doing
  const SceneTarget& target() const;  // the behaviour tree's target; may be unset
  bt::EnemyState enemyState() const { return *m_enemyState; }
  bool frozen() const { return m_frozen; }
  bool onAttack() const;
  bool hasInkCloud() const override { return true; }

  void SetAdditionalBTParams(BehaviorTreeParams::Params params) { m_additionalBTParams = std::move(params); }
  void SetTarget(const SceneTarget& target);  // sends the target to the behaviour tree at once, if there is one
  void Highlight(rt::Color color, float duration) { m_highlighter.Highlight(color, duration); }
  void AddImpulse(float distance, float startSpeed, rt::Vec3 direction);
  // Called on the master, these two take effect on all peers.
  void SendParticlesEvent(const rt::SceneObject* particles, bool play);
  void PlayAndSendSound(SoundType soundType, bool looped = false);

  void OnUpdate() override;

 protected:
  // --- lifecycle (creature_host.cpp)
  void Init() override;
  void OnDestruction() override;
  void OnGameEvent(const game::IEvent& e) override;
  virtual bool hasHealthBar() const = 0;
  virtual std::uint32_t areaMask() const = 0;
  virtual bool mayExecute() const { return isRunning(); }
  virtual void DoInitBehavior();
  virtual void OnTreeCreated() {}
  virtual void SetStartVariables(rt::BehaviorTree& tree) = 0;  // variables that creatures and pets don't share
  virtual void BeforeUpdate() {}                               // called also while the tree is paused
  virtual void OnThawed() {}

  // --- damage taken, and functions that animation clips call (creature_host_combat.cpp)
  virtual void OnFreeze(const ev::S2S_Frozen& e);
  virtual void OnDie(const ev::S2S_Dead& e);
  virtual AutoEffect* damageEffect(float receivedDamage) const;
  virtual void OnAnimationEvent(std::string_view eventName);
  virtual void Shoot(const SceneTarget& target) = 0;
  const rt::Transform& fireballPoint() const { return _FireballPoint ? *_FireballPoint : transform(); }

  rt::Vec3 m_rangedAttackPos;  // where the target was when the clip took aim
  bool m_hasRangedAttackPos = false;

 private:
  friend class BossFight;
  void InitHealthBar();
  void UpdateHealthBar() const;
  bool DestroyBrokenProtection();
  void ApplyStartVariables();
  void DisableBodyUnderground();
  void UpdatePushBack(float dt);
  void OnPlayParticles(const ev::PlayParticles& e);
  void OnPlaySound(const ev::M2O_EnemyPlaySound& e);
  void OnGameItemDeleted(const ev::M2A_GameItemDeleted& e);

  void OnDamage(const ev::S2S_Damaged& e);
  TargetPoint* GetTargetPoint(std::string_view pointID) const;
  void ShowDeathEffect(const rt::Value& where) const;
  bool hasAuthority() const;
  void OnAnimationAim(std::string_view type);
  void OnAnimationDamage(std::string_view type);
  void OnAnimationDistanceAttack();
  void OnAnimationSound(const rt::Ref<rt::Object>& sound);
  void DamageAllAt(const DamagePoint& point, const SceneTarget& target) const;
  void DamageTarget(const DamagePoint& point, const SceneTarget& target) const;
  void Strike(const SceneTarget& target);

  location::Creature* m_record = nullptr;  // behavior(), cast to its type
  rt::Ref<AutoBehaviorTree> m_autoBehaviorTree;
  rt::Ref<rt::NavAgent> m_agent;
  rt::Ref<rt::Animator> m_animator;
  rt::Ref<EnemySounds> m_sounds;
  rt::Ref<rt::Collider> m_body;
  rt::Ref<rt::SceneObject> m_solidParts;  // child object with the colliders that block others
  rt::Ref<rt::net::TransformSync> m_transformView;
  rt::Ref<ui::ProgressBar> m_healthBar;
  rt::Ref<BossFight> m_bossFight;  // null for ordinary creatures

  bool m_initBehaviour = false;  // the tree starts with the next frame
  bt::SharedSceneTarget m_targetVariable;
  rt::tree::SharedFloat m_damage;  // the tree's variable $damage, which its attacks use
  bt::SharedEnemyState m_enemyState;
  BehaviorTreeParams::Params m_additionalBTParams;

  ObjectHighlighter m_highlighter;
  bool m_frozen = false;
  float m_unfrozenAnimatorSpeed = 1;  // the animator's speed while the creature isn't frozen
  vald::WaitTimer m_freezeTimer;
  std::vector<ImpulseSimulator> m_impulses;
  rt::Ref<rt::SceneObject> m_ice;  // the ice around the creature while it is frozen
};

}  // namespace rpg::gameobject
