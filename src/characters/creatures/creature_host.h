#pragma once

#include "ai/tasks/variables.h"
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

// The body of a creature or a pet. Its tree decides, on every peer; the host tells the tree what happens, shows what
// the model announces, and on the master deals the blows when the clips say so. It never changes a health itself.
//
//   events of the game -> host -> "onDamage", "onFreeze", "onDie", "clearTarget" -> tree
//   tree -> a clip -> OnAnimationDamage -> host, by the tree's "sceneTarget" and "enemyState" -> A2A_Hit
class CreatureHost : public GameItemObject {
  RT_CLASS(CreatureHost, GameItemObject)
 public:
  using SoundType = EnemySounds::SoundType;
  static constexpr char PLAY_PARTICLES_EVENT[] = "playParticles";

  // Its row of the tables, with the difficulty in it.
  struct Numbers {
    float radius = 0, speed = 0, pushBack = 0, damage = 0;
    float meleeAttackDistance = 0, rangedAttackDistance = 0, attackInterval = 0;
    float fullHealth = 0, protectionHealth = 0;

    static Numbers Of(const auto& d) {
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
  int _OverrideAgentPriority = -1;  // -1: its agent keeps its own
  float _PushBackSensivity = 1;
  float _SightHeigh = 0.3f;                                // of its eyes; 0: it needs to see nobody
  rt::Ref<vald::engine::TriggerDetector> _TargetDetector;  // with a sphere: how far it notices
  std::vector<rt::Ref<DamagePoint>> _DamagePoints;
  std::vector<rt::Ref<TargetPoint>> _TargetPoints;
  std::string _FireballPrefab, _InstantRangeAttackPrefab;
  rt::Ref<rt::Transform> _FireballPoint, _DeathEffectPoint;  // none: its own place
  std::vector<rt::Ref<rt::Renderer>> _HighlightRenderers;    // none: all its meshes
  rt::Ref<AutoEffect> _DamageEffect, _DeathEffect, _ProtectionDestroyEffect;
  std::vector<rt::Ref<rt::SceneObject>> _ProtectionObjects;  // go when its protection is used up
  rt::Ref<rt::SceneObject> _DeadBody, _FrozenDeadBody;       // templates; none: it dies by its clip

  // --- what it is, from Init on; its components may be missing
  virtual Numbers numbers() const = 0;
  location::Creature* record() const { return m_record; }
  rt::BehaviorTree* behaviorTree() const;  // from the frame after Init on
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
  const SceneTarget& target() const;  // its tree's; may be unset
  bt::EnemyState enemyState() const { return *m_enemyState; }
  bool frozen() const { return m_frozen; }
  bool onAttack() const;

  void SetAdditionalBTParams(BehaviorTreeParams::Params params) { m_additionalBTParams = std::move(params); }
  void SetTarget(const SceneTarget& target);  // tells its tree now, if it has one
  void Highlight(rt::Color color, float duration) { m_highlighter.Highlight(color, duration); }
  void AddImpulse(float distance, float startSpeed, rt::Vec3 direction);
  // These two on all peers, when the master calls them.
  void SendParticlesEvent(const rt::SceneObject* particles, bool play);
  void PlayAndSendSound(SoundType soundType, bool looped = false);

  void OnUpdate() override;

 protected:
  // --- its life (creature_host.cpp)
  void Init() override;
  void OnDestruction() override;
  void OnGameEvent(const game::IEvent& e) override;
  virtual bool hasHealthBar() const = 0;
  virtual std::uint32_t areaMask() const = 0;
  virtual bool mayExecute() const { return running(); }
  virtual void DoInitBehavior();
  virtual void OnTreeCreated() {}
  virtual void SetStartVariables(rt::BehaviorTree& tree) = 0;  // besides those that both kinds have
  virtual void BeforeUpdate() {}                               // also while the tree is paused
  virtual void OnThawed() {}

  // --- what is done to it, and what its clips call (creature_host_combat.cpp)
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
  bool DropBrokenProtection();
  void ApplyStartVariables();
  void FollowClipBelow();
  void UpdatePushBack(float dt);
  void OnPlayParticles(const ev::PlayParticles& e);
  void OnPlaySound(const ev::M2O_EnemyPlaySound& e);
  void OnGameItemDeleted(const ev::M2A_GameItemDeleted& e);

  void OnDamage(const ev::S2S_Damaged& e);
  TargetPoint* GetTargetPoint(std::string_view pointID) const;
  void ShowDeathEffect(const rt::Value& where) const;
  bool deciding() const;
  void OnAnimationAim(std::string_view type);
  void OnAnimationDamage(std::string_view type);
  void OnAnimationDistanceAttack();
  void OnAnimationSound(const rt::Ref<rt::Object>& sound);
  void DamageAllAt(const DamagePoint& point, const SceneTarget& target) const;
  void DamageTarget(const DamagePoint& point, const SceneTarget& target) const;
  void Strike(const SceneTarget& target);

  location::Creature* m_record = nullptr;  // the behaviour, which the base keeps
  rt::Ref<AutoBehaviorTree> m_autoBehaviorTree;
  rt::Ref<rt::NavAgent> m_agent;
  rt::Ref<rt::Animator> m_animator;
  rt::Ref<EnemySounds> m_sounds;
  rt::Ref<rt::Collider> m_body;
  rt::Ref<rt::SceneObject> m_solid;  // what stops others at it
  rt::Ref<rt::net::TransformSync> m_transformView;
  rt::Ref<ui::ProgressBar> m_healthBar;
  rt::Ref<BossFight> m_bossFight;  // null for ordinary creatures

  bool m_initBehaviour = false;  // the tree starts with the next frame
  bt::SharedSceneTarget m_targetVariable;
  rt::tree::SharedFloat m_damage;  // what its moves do, from $damage
  bt::SharedEnemyState m_enemyState;
  BehaviorTreeParams::Params m_additionalBTParams;

  ObjectHighlighter m_highlighter;
  bool m_frozen = false;
  float m_thawedSpeed = 1;  // of its animator
  vald::WaitTimer m_freezeTimer;
  std::vector<ImpulseSimulator> m_impulses;
  rt::Ref<rt::SceneObject> m_ice;  // around it while it is frozen
};

}  // namespace rpg::gameobject
