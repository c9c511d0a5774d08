#pragma once

#include "characters/hero/parts/hero_movement.h"

namespace rpg::ev {
struct M2A_OnTriggerEnter;
struct M2A_OnTriggerExit;
}  // namespace rpg::ev

namespace rpg::gameobject {

// Attacks, blocking, and kicks between players. The animation clips say when an attack hits, and when it is over.
class HeroCombat : public HeroPart {
 public:
  using HeroPart::HeroPart;

  static bool friendlyKick();  // whether the master's settings allow kicks between players

  void Init();

  // --- attacking
  void Press(SceneTarget target);  // an attack by the button; buffered if it comes during another one
  // Call it when the player has chosen this target. The direction that he holds is ignored until the hero has had time
  // to get there, but no longer: the foe may run away.
  void BeginPress(const SceneTarget& target);
  void Attack(SceneTarget target);  // unset: strikes the air
  void ResumeFight();               // after a skill: back to blocking or to the target, or else into the guard stance
  void ForgetLastAttack() { m_lastAttackTime = kLongAgo; }  // a new press needn't wait for the attack interval
  bool MayInterruptAttack() const;                          // whether the player may walk off now
  bool hasJustFought() const;                       // a foe was hit a moment ago, so the next one may be on its way
  bool HasToWait(const SceneTarget& target) const;  // the hero can't begin to attack the target yet

  // --- blocking
  bool onBlock() const { return m_onBlock; }  // the block button is held
  bool isBlocking() const;                    // like onBlock; for another peer's hero, read from its animation
  // Blocks when the animation does, so that hits are blocked on all peers.
  void MatchShieldToAnimation() const { RaiseShield(isBlocking()); }
  void Block(bool block, bool changed);
  void Block_MoveTo(rt::Vec3 point);
  void Block_MoveAlong(rt::Vec3 direction);
  void Block_FaceTo(rt::Vec3 direction);

  // --- kicking
  bool CanKick(const Hero& other) const;
  void Kick(Hero& other);

  // --- from the clips
  void OnHitMoment();
  void Lunge(float length);
  void CreateWeaponEffect(std::string_view name) const;

  // --- from the location
  void OnTriggerEnter(const ev::M2A_OnTriggerEnter& e);
  void OnTriggerExit(const ev::M2A_OnTriggerExit& e);

 private:
  static constexpr double kLongAgo = -std::numeric_limits<float>::max();

  struct AttackParams {
    bool isPausing = false;           // waits for the attack interval after a hit
    bool doDamage = false;            // the clip has just reached the moment of the hit
    bool isFollowingThrough = false;  // the moment of the hit is over, and only the follow-through is left
    int attackNumber = 0;
    std::optional<HeroMovement::ApproachData> lunge;
  };
  struct BlockParams {
    rt::Vec3 faceToDir;
    bool aimsShield = false;              // the player aims the shield with a second stick
    SceneTarget foe;                      // without such a stick, the shield faces this foe until it is lowered
    std::optional<rt::Vec3> moveToPoint;  // takes precedence over moveDir
    rt::Vec3 moveDir;
    float time = 0;
  };
  struct KickParams {
    rt::Ref<Hero> obj;
    bool kick = false;
  };

  void Attack_Enter(AttackParams& p);
  void Attack_Update(float dt, AttackParams& p);
  void Attack_Leave(AttackParams& p);
  bool ContinueAttack(AttackParams& p);  // false if the hero changes to another state
  void Swing(AttackParams& p);
  void PauseAfterHit(AttackParams& p);
  void Strike(const SceneTarget& target);
  bool isWithinAttackInterval() const;
  bool isAutoAttacking() const;

  void Block();
  void Block_Enter(BlockParams& p);
  void Block_Update(float dt, BlockParams& p);
  void Block_Leave(BlockParams& p);
  void RaiseShield(bool up) const;

  void Kick_Enter(KickParams& p);
  void Kick_Update(float dt, KickParams& p);

  double m_lastAttackTime = kLongAgo;
  // set also when the player cancels an attack by walking off, so that cancelling saves no time
  double m_lastSwingTime = kLongAgo;
  double m_fightEndsAt = kLongAgo;
  bool m_lastAttackDamage = false;  // the last attack has hit
  bool m_onBlock = false;
  std::string m_cageLOID;  // the cage that the hero stands in; may be empty
};

}  // namespace rpg::gameobject
