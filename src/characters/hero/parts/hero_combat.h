#pragma once

#include "characters/hero/parts/hero_movement.h"

namespace rpg::ev {
struct M2A_OnTriggerEnter;
struct M2A_OnTriggerExit;
}  // namespace rpg::ev

namespace rpg::gameobject {

// Blows, the shield, and kicks among friends. The clips say when a blow lands, and when it is over.
class HeroCombat : public HeroPart {
 public:
  using HeroPart::HeroPart;

  static bool friendlyKick();  // the master allows it

  void Init();

  // --- attacking
  void Press(SceneTarget target);                           // by the button, which may come during a blow
  void Attack(SceneTarget target);                          // none: a blow at the air
  void ResumeFight();                                       // after something else: back to the target, or on guard
  void ForgetLastAttack() { m_lastAttackTime = kLongAgo; }  // so that a fresh press needn't wait
  bool MayInterruptAttack() const;                          // to walk off
  bool hasJustFought() const;                               // the next foe may be on its way

  // --- blocking
  bool onBlock() const { return m_onBlock; }              // the button is held
  bool guarding() const;                                  // as onBlock; of another peer's hero, what its figure shows
  void FollowFigure() const { RaiseShield(guarding()); }  // so that a blow is blocked on all peers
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
    bool pausing = false;   // after a blow that has landed
    bool doDamage = false;  // now
    bool swung = false;     // what is left of the blow is only its follow-through
    int attackNumber = 0;
    std::optional<HeroMovement::ApproachData> lunge;
  };
  struct BlockParams {
    rt::Vec3 faceToDir;
    bool looks = false;                   // by a stick of its own
    SceneTarget foe;                      // else he is faced, until the shield comes down
    std::optional<rt::Vec3> moveToPoint;  // goes before the direction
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
  bool GoOnAttacking(AttackParams& p);  // false: it has asked for another state
  void Swing(AttackParams& p);
  void Pause(AttackParams& p);
  void Strike(const SceneTarget& target);
  bool withinInterval() const;
  bool GoesOnByItself() const;

  void Block();
  void Block_Enter(BlockParams& p);
  void Block_Update(float dt, BlockParams& p);
  void Block_Leave(BlockParams& p);
  void RaiseShield(bool up) const;

  void Kick_Enter(KickParams& p);
  void Kick_Update(float dt, KickParams& p);

  double m_lastAttackTime = kLongAgo;
  double m_lastSwingTime = kLongAgo;  // who has walked off in the middle of a blow gains no time by that
  double m_foughtUntil = kLongAgo;
  bool m_lastAttackDamage = false;  // the last blow has landed
  bool m_onBlock = false;
  std::string m_cageLOID;  // that it stands in
};

}  // namespace rpg::gameobject
