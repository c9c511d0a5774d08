#include "characters/hero/hero.h"

#include "characters/hero/equipment_objects.h"
#include "characters/hero/parts/hero_parts.h"
#include "engine/sound/sound.h"
#include "foundation/log.h"
#include "game/events/custom.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "game/game.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/core/clock.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/physics/collider.h"
#include "runtime/render/graphics.h"
#include "shell/app.h"
#include "stage/hero_camera.h"
#include "world/interaction/hero_interaction_object.h"

namespace rpg::gameobject {

using game::GameEvents;
using game::TQEventType;

namespace {

void AllowTransitions(vald::StateMachine<Hero::State>& states) {
  using enum Hero::State;
  states.AllowTransitionsFromAny(Idle, {Fall, Die, Dead});
  states.AllowTransitionsFromAny(Taken, {Fall, Die, Dead});
  states.AllowTransitionsFromAny(Fall, {Die, Dead});
  states.AllowTransitionsFromAny(Gesture, {Die, Dead});
  states.AllowTransitionsFromAny(Die);
  states.AllowTransitionsToAny(Gesture);
  states.AllowTransitionsToAny(Kick);

  auto allow = [&](Hero::State from, std::initializer_list<Hero::State> goals) {
    for (Hero::State to : goals) states.AddTransition(from, to);
  };
  for (Hero::State from : {Idle, Move, Action, Attack, Block, Dig}) allow(from, {AttackSkill, CastSkill, UsePotion});
  for (Hero::State from : {AttackSkill, CastSkill, UsePotion, Dig}) allow(from, {Move, Attack, Block});
  allow(Idle, {Move, Action, Attack, Block, PushPull, Dig, Kick});
  allow(Move, {Action, Attack, Block, PushPull, Kick});
  allow(Action, {Move});
  allow(Attack, {Move, Approach, Block, Kick});
  allow(Block, {Move, Attack});
  allow(None, {Lie});
  allow(Lie, {GetUp});
  allow(Die, {Dead});
}

// Handles events that are addressed to other objects, but may concern this hero.
void HandleEventOfOthers(Hero& hero, const game::IEvent& e) {
  HeroParts& parts = hero.parts();
  GameEvents::Dispatch<&HeroInteractions::OnInteraction, &HeroInteractions::OnInteracted,
                       &HeroInteractions::OnInteractionStopped>(e, &parts.interactions);
  GameEvents::Dispatch<&HeroHands::OnExplode>(e, &parts.hands);
  GameEvents::Dispatch<&HeroCombat::OnTriggerEnter, &HeroCombat::OnTriggerExit>(e, &parts.combat);
  GameEvents::Dispatch<&HeroLife::OnDecorationEvent>(e, &parts.life);
}

// The last part of every hero's update, owned or not.
void UpdateStuff(HeroParts& parts, float dt) {
  parts.social.Update(dt);
  parts.body.GiveWay(dt);
  parts.look.Update();
  parts.skills.Update();
  parts.life.Update();
  parts.hands.Update();
}

rt::Vec3 ToGroundDirection(rt::Vec2 direction) {
  return {direction.x, 0, direction.y};
}

}  // namespace

// --- Lifecycle

Hero::Hero() : m_parts(std::make_unique<HeroParts>(*this)) {}
Hero::~Hero() = default;

void Hero::Init() {
  HeroParts& parts = *m_parts;
  parts.item = std::dynamic_pointer_cast<gameitem::Hero>(gameItem());
  if (!parts.item) return vald::LOG::ErrorF("Hero.Init: {0} is no hero", gameItem()->itemID());
  parts.isOwned = App::game()->IsLocalHero(loid());

  AllowTransitions(parts.states);
  auto init = [](auto&... part) { (part.Init(), ...); };
  init(parts.animation, parts.sounds, parts.look, parts.body, parts.targets, parts.pickups, parts.movement,
       parts.combat, parts.interactions, parts.hands, parts.digAndPush, parts.skills, parts.social, parts.life,
       parts.idling);

  using enum TQEventType;
  GameEvents::SubscribeForEvent({M2A_OnInteraction, M2A_Interacted, M2A_InteractionStopped, M2M_Explode}, this,
                                &HandleEventOfOthers);
  if (App::game()->currentLocationGF())
    GameEvents::SubscribeForEvent({M2A_OnTriggerEnter, M2A_OnTriggerExit, M2A_DecorationEvent}, this,
                                  &HandleEventOfOthers);
}

void Hero::FinishInit() {
  if (m_parts->item) _Agent->SetEnabled(true);
}

void Hero::SetCamera(HeroCamera* camera) {
  m_parts->body.camera = camera;
}

void Hero::OnDestruction() {
  m_parts->hands.GiveBackHeldItem();
  m_parts->digAndPush.LetGo();
  GameItemObject::OnDestruction();
  m_parts->interactions.LeaveCameraZones();
  m_parts->life.DestroyEffects();
  m_parts->social.DestroySigns();
}

void Hero::OnGameEvent(const game::IEvent& e) {
  GameItemObject::OnGameEvent(e);
  HeroParts& parts = *m_parts;
  if (!parts.item) return;
  if (e.eventType() == TQEventType::M2A_Transform) parts.body.forwardDirection = transform().forward();

  GameEvents::Dispatch<&HeroLife::OnDamage, &HeroLife::OnHealed, &HeroLife::OnExperienceAdded, &HeroLife::OnDie,
                       &HeroLife::OnResurrected, &HeroLife::OnAddedToLocation>(e, &parts.life);
  GameEvents::Dispatch<&HeroHands::OnTakenToHand, &HeroHands::OnDroppedFromHand, &HeroHands::OnInHand,
                       &HeroHands::OnFreed>(e, &parts.hands);
  GameEvents::Dispatch<&HeroPickups::OnPickGranted, &HeroPickups::OnPickFailed, &HeroPickups::OnItemPicked>(
      e, &parts.pickups);
  GameEvents::Dispatch<&HeroSkills::OnUseItem, &HeroSkills::OnUsePotion, &HeroSkills::OnHeroSkillUsed,
                       &HeroSkills::OnPotionUsed>(e, &parts.skills);
  GameEvents::Dispatch<&HeroLook::OnItemEquipped, &HeroLook::OnItemUpgraded>(e, &parts.look);
  GameEvents::Dispatch<&HeroInteractions::OnInteractionFailed>(e, &parts.interactions);
  GameEvents::Dispatch<&HeroSocial::OnSocial>(e, &parts.social);
}

// --- Every frame

void Hero::ManualUpdate(float dt) {
  HeroParts& parts = *m_parts;
  if (!parts.item) return;
  parts.targets.ForgetDeadTargets();
  parts.states.ManualUpdate(dt);
  parts.inputBuffer.RunBufferedCommand();
  parts.movement.CheckFall();
  parts.interactions.UpdateSelection();
  parts.pickups.Update(dt);
  UpdateStuff(parts, dt);

  static const rt::ShaderProperty heroPos("_HeroPos");
  rt::Vec3 position = transform().position();
  rt::Graphics::globals().Set(heroPos, rt::Vec4{position.x, position.y, position.z, 0});
}

void Hero::OnUpdate() {
  if (!m_parts->item || isOwned()) return;
  float dt = vald::GameTime::gameDeltaTime();
  UpdatePosition();
  m_parts->states.ManualUpdate(dt);
  m_parts->combat.MatchShieldToAnimation();
  UpdateStuff(*m_parts, dt);
}

void Hero::OnFixedUpdate() {
  if (isOwned()) m_parts->body.MoveHero(rt::Clock::current().fixedDelta);
}

void Hero::OnTriggerEnter(rt::Collider& other) {
  if (m_parts->item && other.isTrigger()) m_parts->interactions.OnBodyEnter(other);
}

void Hero::OnTriggerExit(rt::Collider& other) {
  if (m_parts->item && other.isTrigger()) m_parts->interactions.OnBodyExit(other);
}

// --- State

gameitem::Hero& Hero::hero() const {
  if (!m_parts->item) throw std::logic_error("Hero: not set up");
  return *m_parts->item;
}

const game::Backpack& Hero::backpack() const {
  return hero().backpack();
}

gameitem::Weapon* Hero::weapon() const {
  return m_parts->look.weapon() ? m_parts->look.weapon()->weapon() : nullptr;
}

bool Hero::isOwned() const {
  return m_parts->isOwned;
}

bool Hero::alive() const {
  return m_parts->item && m_parts->item->alive();
}

float Hero::radius() const {
  return hero().radius();
}

Hero::State Hero::state() const {
  return m_parts->states.state();
}

bool Hero::isCarrying() const {
  return m_parts->hands.isCarrying();
}

bool Hero::canBeKicked() const {
  return alive() && (isOwned() ? state() != State::Attack : m_parts->animation.tag() != AnimationType::attack);
}

// Reads the animation, since other peers' heroes have no velocity here. Behind a raised shield a hero also walks
// backwards and sideways, otherwise only where he faces.
bool Hero::IsWalkingTowards(rt::Vec3 direction) const {
  using namespace AnimationType;
  constexpr float kSideways = 0.2f;  // the cosine of an angle close to 90 degrees
  const auto isIn = [&](auto... gaits) { return (m_parts->animation.IsInAnimState(gaits) || ...); };
  const float ahead = Dot(transform().forward(), direction);
  if (isIn(runBlock)) return ahead > -kSideways;
  if (isIn(runBlockBack)) return ahead < kSideways;
  return isIn(run, runNoWeapon, runCarry) && ahead > 0;
}

bool Hero::IsPickable(rt::Vec3 position, float radius) const {
  rt::Vec3 offset = position - _PickTrigger->transform().ToWorld(_PickTrigger->center());
  float reach = _PickTrigger->radius() + radius + 0.1f;
  return offset.x * offset.x + offset.z * offset.z <= reach * reach;
}

SceneTarget Hero::GetMeleeTarget(bool includeAutotarget) const {
  const HeroTargets& targets = m_parts->targets;
  return includeAutotarget && targets.autoTarget ? targets.autoTarget
                                                 : targets.GetTarget(targets.targetsInMeleeRange(), true);
}

// --- Commands

// Whether the hero may start to walk now. If so, drops its target and the buffered command.
static bool TryStartWalking(HeroParts& parts) {
  if (!parts.canTakeCommands() || parts.inputBuffer.busy() || parts.combat.onBlock()) return false;
  parts.inputBuffer.ForgetCommand();
  parts.targets.autoTarget = {};
  return true;
}

void Hero::MoveTo(rt::Vec2 direction) {
  m_parts->inputBuffer.OnStick(direction);
  if (state() == State::PushPull) m_parts->digAndPush.Steer(ToGroundDirection(direction));
  else if (state() == State::Block) m_parts->combat.Block_MoveAlong(ToGroundDirection(direction));
  else if (m_parts->inputBuffer.isObeyingPress() || m_parts->inputBuffer.hasBufferedPress()) return;
  // Once the stick moves the hero, it can also turn and stop him, even while the block button is held.
  else if (TryStartWalking(*m_parts) || m_parts->movement.isSteered())
    m_parts->movement.MoveAlong(ToGroundDirection(direction));
}

void Hero::MoveTo(rt::Vec3 point, bool direct) {
  if (state() == State::PushPull) m_parts->digAndPush.SteerTo(point);
  else if (state() == State::Block) m_parts->combat.Block_MoveTo(point);
  else if (m_parts->inputBuffer.hasBufferedPress()) return;
  else if (m_parts->inputBuffer.busy()) m_parts->inputBuffer.BufferRun([=, this] { MoveTo(point, direct); });
  else if (TryStartWalking(*m_parts)) m_parts->movement.MoveToPoint(point, direct);
}

void Hero::FaceTo(rt::Vec2 direction) {
  m_parts->combat.Block_FaceTo(ToGroundDirection(direction));
}

void Hero::Stop() {
  if (!m_parts->canTakeCommands()) return;
  m_parts->targets.autoTarget = {};
  Idle();
  m_parts->inputBuffer.BeginStanding();
}

void Hero::Idle() {
  m_parts->idling.Idle();
}

void Hero::GetUp() {
  if (state() == State::Lie) m_parts->states.SetState(State::GetUp);
}

void Hero::OnAction(bool on, bool changed) {
  m_parts->actionButton.SetDown(on, changed);
}

void Hero::DoAction(HeroInteractionObject* hio) {
  if (hio) MoveToAction(*hio);
  else m_parts->actionButton.Press();
}

void Hero::MoveToAction(GameItemObject& gio) {
  m_parts->interactions.Use(gio);
}

void Hero::Dig() {
  m_parts->digAndPush.Dig();
}

void Hero::AttakTarget(const SceneTarget& target) {
  if (m_parts->combat.HasToWait(target))
    return m_parts->inputBuffer.BufferPress([this, target] { AttakTarget(target); });
  if (!target || m_parts->combat.onBlock()) return;
  m_parts->hands.DropCarriedItem();
  m_parts->combat.BeginPress(target);
  m_parts->combat.ForgetLastAttack();
  m_parts->movement.MoveAutoTarget(target);
}

void Hero::Block(bool block, bool changed) {
  m_parts->combat.Block(block, changed);
}

void Hero::UseSkill(gameitem::HeroKinds::SkillType skillType) {
  if (m_parts->canTakeCommands()) m_parts->skills.UseSkill(skillType);
  else if (auto skill = m_parts->item ? m_parts->item->GetSkill(skillType) : nullptr; skill && !skill->onCooldown())
    m_parts->inputBuffer.BufferPress([=, this] { UseSkill(skillType); });
}

void Hero::Gesture(std::string_view gesture) {
  m_parts->social.Gesture(gesture);
}

void Hero::Taken() {
  m_parts->hands.Taken();
}

// --- Called by animation clips

void Hero::Animation_Damage() {
  m_parts->interactions.OnTouchMoment();
  m_parts->combat.OnHitMoment();
}

void Hero::Animation_Action() {
  m_parts->interactions.OnTouchMoment();
}

void Hero::Animation_AttackSound() {
  if (WeaponObject* wielded = m_parts->look.weapon()) OnAnimationSound(wielded->attackSound());
}

void Hero::Animation_AttackMove(float length) {
  m_parts->combat.Lunge(length);
}

void Hero::Animation_DigParticles() {
  m_parts->digAndPush.ThrowDirt();
}

void Hero::Animation_Effect(std::string_view effectName) {
  m_parts->combat.CreateWeaponEffect(effectName);
}

void Hero::OnAnimationSound(const rt::Ref<rt::Object>& sound) {
  Sound::PlaySoundAtPoint(dynamic_cast<rt::AudioClip*>(sound.get()), transform().position());
}

}  // namespace rpg::gameobject
