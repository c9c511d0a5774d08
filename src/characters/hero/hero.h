#pragma once

#include "data/kinds.h"
#include "stage/game_item_object.h"

class AutoEffect;
namespace rt {
class AudioClip;
class CapsuleCollider;
class NavAgent;
class ParticleSystem;
class Renderer;
class SphereCollider;
}  // namespace rt
namespace vald::engine {
class TriggerActions;
}
namespace rpg {
class ExperienceEffect;
class HeroCamera;
class SimpleLight;
}  // namespace rpg
namespace rpg::game {
class Backpack;
}

namespace rpg::gameobject {

class AutoDamageTrigger;
class HeroInteractionObject;
struct HeroParts;

// The scene component of a hero. A hero that is played on this device is owned: its controller gives it commands and
// updates it. Heroes of other peers update themselves, and only show what the network sends.
//
//   command -> a state is requested -> the state says where to go and where to look -> the fixed step moves the body
//
// A command that comes during an attack, a skill or a potion is buffered until its end (parts/hero_input_buffer.h); any
// other that the state doesn't allow does nothing. The work is done by the parts in hero_parts.h.
class Hero : public GameItemObject {
  RT_CLASS(Hero, GameItemObject)
 public:
  // clang-format off
  enum class State {
    None, Idle, Move, PushPull, Action, Attack, AttackSkill, Block, Approach, CastSkill,
    UsePotion, Dig, Taken, Die, Dead, Lie, GetUp, Fall, Gesture, Kick
  };
  // clang-format on
  RT_NESTED_ENUM(State, None, Idle, Move, PushPull, Action, Attack, AttackSkill, Block, Approach, CastSkill, UsePotion,
                 Dig, Taken, Die, Dead, Lie, GetUp, Fall, Gesture, Kick)

  struct WeaponEffect {  // an effect that clips start by name
    RT_STRUCT(WeaponEffect)
    std::string _Name;
    rt::Ref<AutoEffect> _Effect, _EffectLong;
  };

  // --- set in content
  float _Speed = 1;
  float _BlockSpeedMultiplier = 0.5f, _CarrySpeedMultiplier = 0.5f, _PushPullSpeedMultiplier = 0.5f;
  float _RotationVelocity = 10;  // radians a second
  float _AttackInterval = 1;     // seconds from the start of an attack that hits to the start of the next one
  // In metres. A thing can be placed only while its preview is no further than this from the last allowed place.
  float _MaxPlaceDistance = 0.3f;

  rt::Ref<rt::NavAgent> _Agent;  // only finds paths
  // On a child object, which stays on the ground while the hero's root sinks into a swamp.
  rt::Ref<rt::CapsuleCollider> _Collider;
  rt::Ref<rt::SphereCollider> _PickTrigger;
  rt::Ref<vald::engine::TriggerActions> _PickTriggerActions, _MeleeTriggerActions, _HeroesTriggerActions;
  rt::Ref<AutoDamageTrigger> _SpecialMeleeTrigger;  // damages enemies during the round attack

  rt::Ref<rt::SceneObject> _Shadow;
  rt::Ref<SimpleLight> _Light, _LightCoop, _LightCouch, _LightDungeon, _LightDungeonCoop, _LightDungeonCouch;
  std::vector<rt::Ref<rt::Renderer>> _HighlightRenderers;
  rt::Ref<rt::Renderer> _HeroRenderer;  // the body, in the colour that the player has chosen
  rt::Color _DamageHighlightColor{1, 0, 0, 1};
  rt::Ref<rt::Transform> _HatPoint, _WeaponPoint, _ShieldPoint, _GlassesPoint, _MaskPoint, _BackpackPoint;
  rt::Ref<rt::Transform> _DigShovelPoint, _CarriedItemPoint;

  rt::Ref<rt::AudioClip> _StepsSound, _SwampStepsSound, _TreasureStepsSound, _DiggingSound;  // loops
  std::vector<rt::Ref<rt::AudioClip>> _DamageSounds;
  rt::Ref<rt::AudioClip> _DrownDamageSound, _DamageBlockedSound, _FireDamageSound, _FallSound, _DropSound, _GetUpSound;
  rt::Ref<rt::AudioClip> _DeathSound, _DrownDeathSound, _DeathMusic;
  float _DeathMusicDelay = 0;

  rt::Ref<AutoEffect> _DiggingEffect, _SinkingEffect, _HealEffect, _HealEffectItems, _HealingEffect, _PotionEffect;
  rt::Ref<AutoEffect> _BlockEffect, _KickedEffect, _BackpackUpgradeEffect;
  rt::Ref<ExperienceEffect> _ExperienceEffect;
  rt::Ref<rt::ParticleSystem> _SwampWalkEffect;
  std::vector<WeaponEffect> _WeaponEffects;

  Hero();
  ~Hero() override;

  // --- state, valid from Init on
  gameitem::Hero& hero() const;
  const game::Backpack& backpack() const;
  gameitem::Weapon* weapon() const;  // the weapon in the hero's hand
  bool isOwned() const;
  bool alive() const;  // whether it has health left; to ask whether the object still exists, use an rt::Ref
  float radius() const;
  float maxSpeed() const { return _Speed; }
  rt::Transform* hatPoint() const { return _HatPoint.get(); }
  rt::Transform* weaponPoint() const { return _WeaponPoint.get(); }
  rt::Transform* shieldPoint() const { return _ShieldPoint.get(); }

  State state() const;  // for another peer's hero, only states that events cause: Idle, PushPull, Gesture, Die, ...
  bool stay() const { return state() == State::Idle; }
  bool fall() const { return state() == State::Fall; }
  bool isCarrying() const;
  bool canBeKicked() const;
  // Whether the player makes the hero walk in about this direction. Also true for other peers' heroes.
  bool IsWalkingTowards(rt::Vec3 direction) const override;
  bool hasInkCloud() const override { return true; }

  // --- called by the controller
  void FinishInit();
  void SetCamera(HeroCamera* camera);
  void ManualUpdate(float dt);  // every frame, after the hero's commands; also while paused

  // --- commands. A direction is (x, z) on the ground.
  void MoveTo(rt::Vec2 direction);           // call it every frame, and once with zero at the end
  void MoveTo(rt::Vec3 point, bool direct);  // direct: in a straight line
  void FaceTo(rt::Vec2 direction);           // has an effect only while blocking
  void Stop();
  void Idle();
  void GetUp();

  void OnAction(bool on, bool changed);       // the action button, every frame
  void DoAction(HeroInteractionObject* hio);  // null: does what a press of the button would do
  void MoveToAction(GameItemObject& gio);
  void Dig();
  bool IsPickable(rt::Vec3 position, float radius) const;  // whether a drop there would be picked up at once

  void AttakTarget(const SceneTarget& target);
  SceneTarget GetMeleeTarget(bool includeAutotarget) const;
  void Block(bool block, bool changed);  // the block button, every frame
  void UseSkill(gameitem::HeroKinds::SkillType skillType);

  void Gesture(std::string_view gesture);
  void Taken();  // picked up and carried by another hero

  // --- called by the engine
  void OnUpdate() override;
  void OnFixedUpdate() override;
  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;

  // For the code in this folder, for Gameplay, which turns input into commands, and for tests.
  HeroParts& parts() const { return *m_parts; }

 protected:
  void Init() override;
  void OnGameEvent(const game::IEvent& e) override;
  void OnDestruction() override;

 private:
  // Called by animation clips
  void Animation_Damage();
  void Animation_Action();
  void Animation_AttackSound();
  void Animation_AttackMove(float length);
  void Animation_DigParticles();
  void Animation_Effect(std::string_view effectName);
  void OnAnimationSound(const rt::Ref<rt::Object>& sound);

  std::unique_ptr<HeroParts> m_parts;
};

}  // namespace rpg::gameobject
