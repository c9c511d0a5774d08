#include "characters/hero/parts/hero_combat.h"

#include "characters/hero/equipment_objects.h"
#include "characters/hero/parts/hero_parts.h"
#include "data/equipment.h"
#include "engine/effects/auto_effect.h"
#include "game/events/heroes.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/targets.h"
#include "input/game_input.h"
#include "net/net_server.h"
#include "runtime/anim/animator.h"
#include "runtime/input/press_trace.h"
#include "shell/app.h"
#include "shell/settings.h"
#include "stage/targets/damage.h"

namespace rpg::gameobject {

using rt::Vec3;
using vald::GameTime;

constexpr float kShieldDelay = 0.05f;  // seconds until a raised shield protects
constexpr double kSwingSeconds = 0.55;
constexpr double kFightSecondsAfterHit = 1.5;  // after a hit on a foe, the fight counts as going on for so long
constexpr double kRepeatedPressSeconds = 0.8;  // each further press prolongs the fight by so much; an attack takes less

void HeroCombat::Init() {
  using Self = HeroCombat;
  m_parts.states.Bind<&Self::Attack_Enter, &Self::Attack_Update, &Self::Attack_Leave>(State::Attack, this);
  m_parts.states.Bind<&Self::Block_Enter, &Self::Block_Update, &Self::Block_Leave>(State::Block, this);
  m_parts.states.Bind<&Self::Kick_Enter, &Self::Kick_Update>(State::Kick, this);
}

// --- Attack

bool HeroCombat::hasJustFought() const {
  return GameTime::gameTime() < m_fightEndsAt;
}

bool HeroCombat::HasToWait(const SceneTarget& target) const {
  if (!m_parts.canTakeCommands()) return true;
  return target && m_parts.IsIn(State::Attack) && !isAutoAttacking() &&
         (target == m_parts.targets.autoTarget || MayInterruptAttack());
}

void HeroCombat::Press(SceneTarget target) {
  if (m_parts.IsIn(State::Action) && !m_parts.actionButton.FindFoe())
    return rt::TracePress("{} ignores it: it is busy with a thing, and no foe is near", loid());
  if (hasJustFought()) m_fightEndsAt = std::max(m_fightEndsAt, GameTime::gameTime() + kRepeatedPressSeconds);
  const bool runsOn = !target && m_parts.inputBuffer.isSteering() && isWithinAttackInterval();
  if (runsOn) return rt::TracePress("{} ignores it: it has just struck the air, and runs on", loid());
  if (HasToWait(target))
    return m_parts.inputBuffer.BufferPress([this, target] {
      const bool hasEnded = target.target() && target.isGone();
      if (!hasEnded) Press(target);
    });

  if (target) BeginPress(target);
  if (!target || m_parts.targets.AtMeleeDistance(target)) Attack(std::move(target));
  else m_parts.movement.MoveAutoTarget(target);
}

void HeroCombat::BeginPress(const SceneTarget& target) {
  const double maxSeconds = 1 + 2 * OffsetTo(target.GetPosition()).Length() / m_hero._Speed;
  m_parts.inputBuffer.BeginPress(0, maxSeconds);  // the player can flee at once
}

// Always false for a hero who is played on another device: what his player does isn't known here.
static bool IsPlayerAway(const std::string& heroID) {
  const IInputActions* input = GameInput::GetPlayerInput(App::game()->GetLocalHeroIndex(heroID));
  return input && input->isAway();
}

void HeroCombat::Attack(SceneTarget target) {
  if (!m_parts.item->weapon() || (m_parts.IsIn(State::Attack) && target == m_parts.targets.autoTarget)) return;
  bool caged = target && target.loid() == m_cageLOID;
  bool waitsForRescue = caged && std::ranges::any_of(App::game()->heroes(), [&](const auto& other) {
                          return other->alive() && other->instanceID() != loid() && !IsPlayerAway(other->instanceID());
                        });
  if (waitsForRescue) return;
  m_parts.hands.DropCarriedItem();
  m_parts.targets.autoTarget = std::move(target);
  m_parts.ChangeTo(State::Attack, AttackParams{});  // an attack that is running turns to the new target
}

void HeroCombat::ResumeFight() {
  if (m_onBlock) return Block();
  if (!m_parts.inputBuffer.waiting()) m_parts.movement.MoveAutoTarget(m_parts.targets.autoTarget);
  if (!m_parts.states.hasNewState()) m_parts.idling.Idle_Fight();
}

bool HeroCombat::MayInterruptAttack() const {
  auto* p = m_parts.states.GetCurrentStateParam<AttackParams>(State::Attack);
  return p && (p->isPausing || p->isFollowingThrough);
}

bool HeroCombat::isWithinAttackInterval() const {
  const double now = GameTime::gameTime();
  return now - m_lastAttackTime < m_hero._AttackInterval || now - m_lastSwingTime < kSwingSeconds;
}

void HeroCombat::Attack_Enter(AttackParams& p) {
  if (isWithinAttackInterval() && m_lastAttackDamage) PauseAfterHit(p);
  else Swing(p);
  m_parts.look.SetOnAttackWeapon(true);
}

void HeroCombat::Attack_Update(float dt, AttackParams& p) {
  bool waiting = p.isPausing ? isWithinAttackInterval() : m_parts.animation.IsInAnimState(AnimationType::attack);
  if (!waiting && !ContinueAttack(p)) return;

  SceneTarget target = m_parts.targets.autoTarget;
  Vec3 direction = target ? DirectionTo(target.GetPosition()) : forward();
  if (target) m_parts.body.forwardDirection = direction;
  p.isFollowingThrough |= p.doDamage;
  if (std::exchange(p.doDamage, false) && target && m_parts.targets.AtMeleeDistance(target)) Strike(target);
  if (p.lunge && m_parts.movement.Approach(direction, dt, *p.lunge)) p.lunge.reset();
}

void HeroCombat::Attack_Leave(AttackParams&) {
  m_parts.body.velocity = {};
  m_parts.look.SetOnAttackWeapon(false);
}

bool HeroCombat::ContinueAttack(AttackParams& p) {
  const SceneTarget& target = m_parts.targets.autoTarget;
  if (m_onBlock) Block();
  else if (m_parts.inputBuffer.waiting()) m_parts.idling.Idle_Fight();
  else if (isWithinAttackInterval() && m_lastAttackDamage) PauseAfterHit(p);
  else if (!isAutoAttacking() && p.attackNumber > 0) m_parts.idling.Idle_Fight();
  else if (target && !m_parts.targets.AtMeleeDistance(target)) m_parts.movement.MoveAutoTarget(target);
  else Swing(p);
  return !m_parts.states.hasNewState();
}

// Whether attacks go on after one press. Never against the heroes' own defences: a single press would tear down a wall
// that somebody has built.
bool HeroCombat::isAutoAttacking() const {
  const SceneTarget& target = m_parts.targets.autoTarget;
  return App::autoAttack() && target && !GameHelpers::IsTarget(target, TargetType::Defense);
}

void HeroCombat::Swing(AttackParams& p) {
  // A hero who was told to stay still strikes back on his own. He mustn't run on after that.
  if (!m_parts.inputBuffer.isStanding()) m_parts.inputBuffer.EndPress();
  m_parts.animation.PlayAnim(AnimationType::attack);
  m_lastAttackTime = m_lastSwingTime = GameTime::gameTime();
  m_lastAttackDamage = p.isPausing = p.isFollowingThrough = false;
  ++p.attackNumber;
}

void HeroCombat::PauseAfterHit(AttackParams& p) {
  m_parts.animation.PlayAnim(AnimationType::attackIdle);
  p.isPausing = true;
}

void HeroCombat::Strike(const SceneTarget& target) {
  gameitem::Hero& hero = *m_parts.item;
  m_lastAttackDamage = true;
  if (IsFoe(target)) m_fightEndsAt = GameTime::gameTime() + kFightSecondsAfterHit;
  GameHelpers::Damage(target, hero.fullDamage() + hero.GetDamagePowerUpValue(), game::DamageType::Hit,
                      hero.weapon() ? hero.weapon()->pushBack() : 0, position(), hero.radius(), loid());
}

// --- Block

bool HeroCombat::isBlocking() const {
  using namespace AnimationType;
  const rt::NameHash shown = m_parts.animation.tag();
  return m_parts.isOwned ? m_onBlock : shown == block || shown == runBlock || shown == runBlockBack;
}

void HeroCombat::Block(bool block, bool changed) {
  m_onBlock = block;
  if (!block) {
    if (!m_parts.IsIn(State::Block)) return;
    m_parts.movement.MoveAutoTarget(m_parts.targets.autoTarget);
    return m_parts.idling.IdleUnlessLeaving();
  }
  if (changed) m_parts.inputBuffer.ForgetCommand();  // an older press would lower the shield again
  if (!m_parts.canTakeCommands() || m_parts.IsIn(State::Block)) return;
  if (!changed && (m_hero.isCarrying() || m_parts.IsIn(State::Move, State::Action, State::Attack))) return;
  if (m_parts.IsIn(State::PushPull)) return m_parts.idling.Idle();
  m_parts.hands.DropCarriedItem();
  Block();
}

void HeroCombat::Block() {
  m_parts.ChangeTo(State::Block, BlockParams{.faceToDir = forward()});
}

void HeroCombat::Block_MoveTo(Vec3 point) {
  auto* p = m_parts.states.GetCurrentStateParam<BlockParams>(State::Block);
  if (!p) return;
  p->moveToPoint = point;
  p->moveDir = {};
}

void HeroCombat::Block_MoveAlong(Vec3 direction) {
  auto* p = m_parts.states.GetCurrentStateParam<BlockParams>(State::Block);
  if (!p) return;
  p->moveToPoint.reset();
  p->moveDir = direction.LengthSquared() < 0.01f ? Vec3{} : direction.Normalized();
  // Once the player has moved the hero himself, the hero doesn't run back to his last target.
  if (p->moveDir != Vec3{}) m_parts.targets.autoTarget = {};
}

void HeroCombat::Block_FaceTo(Vec3 direction) {
  auto* p = m_parts.states.GetCurrentStateParam<BlockParams>(State::Block);
  if (!p || direction.LengthSquared() < 0.01f) return;
  p->faceToDir = direction.Normalized();
  p->aimsShield = true;
}

void HeroCombat::Block_Enter(BlockParams&) {
  m_parts.animation.PlayAnim(AnimationType::block);
}

void HeroCombat::Block_Update(float dt, BlockParams& p) {
  p.time += dt;
  if (p.time > kShieldDelay) RaiseShield(true);

  if (!p.foe) p.foe = m_parts.actionButton.ShieldTarget();
  if (p.foe && !p.aimsShield) p.faceToDir = DirectionTo(p.foe.GetPosition());

  if (p.moveToPoint && OffsetTo(*p.moveToPoint).Length() < 0.1f) p.moveToPoint.reset();
  Vec3 direction = p.moveToPoint ? DirectionTo(*p.moveToPoint) : p.moveDir;

  // Turns from the direction that was last requested, not from the visible one: the body turns only in fixed steps, and
  // several frames may pass between two of these.
  HeroBody& body = m_parts.body;
  body.forwardDirection = rt::RotateTowards(body.forwardDirection, p.faceToDir, m_hero._RotationVelocity * dt, 1);
  body.velocity = direction * m_hero._Speed * m_hero._BlockSpeedMultiplier;
  const float ahead = rt::Dot(direction, body.forwardDirection);
  m_parts.animation.KeepPlaying(direction.Length() <= 0.01f ? AnimationType::block
                                : ahead < 0                 ? AnimationType::runBlockBack
                                                            : AnimationType::runBlock);
}

void HeroCombat::Block_Leave(BlockParams&) {
  RaiseShield(false);
  m_parts.body.velocity = {};
}

void HeroCombat::RaiseShield(bool up) const {
  if (auto* behavior = dynamic_cast<location::Hero*>(m_hero.behavior())) behavior->SetOnBlock(up);
}

// --- Kick

bool HeroCombat::friendlyKick() {
  return App::isMaster() ? App::settings().game.friendlyKick() : App::server().friendlyKick();
}

bool HeroCombat::CanKick(const Hero& other) const {
  return friendlyKick() && other.canBeKicked() && !m_parts.actionButton.isFighting();
}

void HeroCombat::Kick(Hero& other) {
  if (m_parts.IsIn(State::Kick)) return;
  m_parts.hands.DropCarriedItem();
  m_parts.states.SetState(State::Kick, KickParams{&other});
}

void HeroCombat::Kick_Enter(KickParams& p) {
  m_parts.animation.PlayAnim(AnimationType::kick);
  if (p.obj) m_parts.body.forwardDirection = DirectionTo(p.obj->transform().position());
}

void HeroCombat::Kick_Update(float, KickParams& p) {
  if (std::exchange(p.kick, false) && p.obj) {
    int yaw = int(rt::DegreesBetween(forward(), rt::kForward));
    if (forward().x < 0) yaw = 360 - yaw;
    game::TQEvents::SendA2A_Social(p.obj->loid(), {.kicked = yaw + 1, .kicker = loid()});
  }
  if (!m_parts.animation.IsInAnimState(AnimationType::kick)) m_parts.idling.Idle();
}

// --- Called by animation clips

void HeroCombat::OnHitMoment() {
  if (auto* p = m_parts.states.GetCurrentStateParam<AttackParams>(State::Attack)) p->doDamage = true;
  if (auto* p = m_parts.states.GetCurrentStateParam<KickParams>(State::Kick)) p->kick = true;
}

void HeroCombat::Lunge(float length) {
  if (auto* p = m_parts.states.GetCurrentStateParam<AttackParams>(State::Attack))
    p->lunge = m_parts.movement.StartApproach(length);
}

void HeroCombat::CreateWeaponEffect(std::string_view name) const {
  WeaponObject* weapon = m_parts.look.weapon();
  auto entry = std::ranges::find(m_hero._WeaponEffects, name, &Hero::WeaponEffect::_Name);
  if (!weapon || entry == m_hero._WeaponEffects.end()) return;
  AutoEffect::Create(weapon->effect() == WeaponObject::Effect::Long ? entry->_EffectLong : entry->_Effect,
                     &m_hero.transform());
}

// --- Cages

void HeroCombat::OnTriggerEnter(const ev::M2A_OnTriggerEnter& e) {
  if (e->loid == loid() && BehaviorTypeOf(e.receiver()) == location::BehaviorType::iCage) m_cageLOID = e.receiver();
}

void HeroCombat::OnTriggerExit(const ev::M2A_OnTriggerExit& e) {
  if (e->loid == loid() && e.receiver() == m_cageLOID) m_cageLOID.clear();
}

}  // namespace rpg::gameobject
