#include "characters/creatures/creature_host.h"

#include "characters/creatures/auto_behavior_tree.h"
#include "characters/creatures/boss_fight.h"
#include "characters/creatures/damage_point.h"
#include "characters/creatures/enemy_animation_names.h"
#include "characters/creatures/enemy_priority_manager.h"
#include "characters/creatures/tree_events.h"
#include "data/global_params.h"
#include "engine/animation/animator_state.h"
#include "engine/object_helper.h"
#include "game/events/custom.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/things.h"
#include "game/game.h"
#include "game/location/targets.h"
#include "runtime/anim/animator.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/net/transform_sync.h"
#include "runtime/physics/collider.h"
#include "runtime/render/material.h"
#include "runtime/render/particle_system.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/resources.h"
#include "runtime/tree/behavior_tree.h"
#include "runtime/ui/rect.h"
#include "shell/app.h"
#include "stage/object_creator.h"
#include "stage/signs.h"
#include "stage/targets/target_point.h"

RT_DESCRIBE(rpg::gameobject::CreatureHost) {
  RT_EDITOR(_OverrideAgentPriority, _PushBackSensivity, _SightHeigh, _TargetDetector, _DamagePoints, _TargetPoints,
            _FireballPrefab, _InstantRangeAttackPrefab, _FireballPoint, _DeathEffectPoint, _HighlightRenderers,
            _DamageEffect, _DeathEffect, _ProtectionDestroyEffect, _ProtectionObjects, _DeadBody, _FrozenDeadBody);
  RT_CALL(OnAnimationEvent, OnAnimationAim, OnAnimationDamage, OnAnimationDistanceAttack, OnAnimationSound);
}

namespace rpg::gameobject {

using game::GameEvents;
namespace TQEvents = game::TQEvents;

// --- state

rt::BehaviorTree* CreatureHost::behaviorTree() const {
  return m_autoBehaviorTree ? m_autoBehaviorTree->behaviorTree() : nullptr;
}

AutoBehaviorTree* CreatureHost::runner() const {
  return m_autoBehaviorTree.get();
}

rt::NavAgent* CreatureHost::agent() const {
  return m_agent.get();
}

rt::Animator* CreatureHost::animator() const {
  return m_animator.get();
}

bool CreatureHost::hasTargetDetector() const {
  return bool(_TargetDetector);
}

float CreatureHost::GetTargetDetectorRadius() const {
  auto* sphere = _TargetDetector ? _TargetDetector->Get<rt::SphereCollider>() : nullptr;
  return sphere ? sphere->radius() : 0;
}

void CreatureHost::SetTargetDetectorRadius(float radius) {
  if (auto* sphere = _TargetDetector ? _TargetDetector->Get<rt::SphereCollider>() : nullptr) sphere->SetRadius(radius);
}

const SceneTarget& CreatureHost::target() const {
  return bt::TargetOf(m_targetVariable);
}

bool CreatureHost::onAttack() const {
  const rt::NameHash state = AnimatorState::GetStateHash(m_animator);
  return state == bt::EnemyAnimationNames::MeleeHash || state == bt::EnemyAnimationNames::AttackIdleHash;
}

// --- lifecycle

// Heroes behind a boss show through all of its body, not only through the parts above 1.8 m.
static void ShowHeroesBehind(std::span<rt::Renderer* const> parts) {
  static const rt::ShaderProperty coversAbove("_CoversAbove");
  for (rt::Renderer* part : parts)
    for (std::size_t i = 0; i < part->materialCount(); ++i)
      if (rt::Material* own = part->material(i)) own->Set(coversAbove, 0.0f);
}

void CreatureHost::Init() {
  m_record = dynamic_cast<location::Creature*>(behavior());
  if (!m_record) throw std::runtime_error(loid() + " is no creature");
  m_autoBehaviorTree = Get<AutoBehaviorTree>();
  m_animator = Get<rt::Animator>();
  if (m_animator) m_unfrozenAnimatorSpeed = m_animator->_Speed;
  m_sounds = Get<EnemySounds>();
  m_body = Get<rt::Collider>();
  m_solidParts = object().Find("Solid");
  m_agent = Get<rt::NavAgent>();
  if (m_agent) {
    if (_OverrideAgentPriority != -1) m_agent->_Priority = _OverrideAgentPriority;
    m_agent->_Speed = stats().speed;
    m_agent->_Radius = stats().radius;
    m_agent->_AreaMask = areaMask();
    m_agent->SetEnabled(true);
  }

  std::vector<rt::Renderer*> tinted;
  for (const auto& renderer : _HighlightRenderers)
    if (renderer) tinted.push_back(renderer.get());
  if (_HighlightRenderers.empty()) {
    // Leaves out the rings of area attacks, which stay red.
    const rt::Ref<rt::Material> warning = rt::Resources::Load<rt::Material>("Materials/mark");
    for (auto* mesh : object().GetAllInChildren<rt::MeshRenderer>())
      if (mesh->sharedMaterial() != warning.get()) tinted.push_back(mesh);
  }
  m_highlighter.AddHighglight(tinted);
  m_bossFight = Get<BossFight>();
  if (m_bossFight) {
    ShowHeroesBehind(tinted);
    m_bossFight->Init(*this);
  }

  if (hasHealthBar()) InitHealthBar();
  DestroyBrokenProtection();
  m_initBehaviour = true;
}

void CreatureHost::InitHealthBar() {
  m_healthBar = ObjectCreator::CreateHealthBar<ui::ProgressBar>();
  if (!m_healthBar) return;
  m_healthBar->transform().SetLocalScale(rt::kOne * (stats().radius * GlobalParams::TARGET_SCALE));
  AttachUI(&m_healthBar->object(), nullptr, 0);
  UpdateHealthBar();
  ShowUI(m_record->alive() && m_record->health() < m_record->maxHealth());  // late joiners must see the bar, too
}

void CreatureHost::UpdateHealthBar() const {
  // The least part of the bar that a living creature shows: an empty bar would look like a defeat.
  constexpr float kMinVisibleShare = 0.03f;
  const float share = m_record->health() / stats().fullHealth;
  m_healthBar->SetProgress(m_record->alive() ? std::lerp(kMinVisibleShare, 1.0f, share) : 0);
}

bool CreatureHost::DestroyBrokenProtection() {
  if (_ProtectionObjects.empty() || m_record->protectionHealth() > 0) return false;
  for (const auto& piece : std::exchange(_ProtectionObjects, {})) rt::Destroy(piece.get());
  return true;
}

void CreatureHost::OnDestruction() {
  EnemyPriorityManager::Unregister(*this);
  if (m_autoBehaviorTree) m_autoBehaviorTree->isExecutionEnabled = nullptr;
  GameItemObject::OnDestruction();
}

// --- behaviour tree

void CreatureHost::DoInitBehavior() {
  m_autoBehaviorTree->isExecutionEnabled = [this] { return mayExecute(); };
  m_autoBehaviorTree->CreateBehaviorTree();
  rt::BehaviorTree& tree = *behaviorTree();
  tree.onStart.Add(this, [this] { ApplyStartVariables(); });
  tree.Listen(TreeEvents::onDeathDestroy, this, [this] { ShowDeathEffect({}); });
  tree.Listen(TreeEvents::onDeathDestroy, this, [this](const rt::Value& where) { ShowDeathEffect(where); });
  OnTreeCreated();
  m_autoBehaviorTree->SetBehavior();
  GameEvents::Subscribe<&CreatureHost::OnGameItemDeleted>(this);
}

void CreatureHost::ApplyStartVariables() {
  rt::BehaviorTree& tree = *behaviorTree();
  tree.SetVariable("loid", loid());
  tree.SetVariable("isMaster", isMaster());
  tree.SetVariable("sightHeight", _SightHeigh);
  if (_TargetDetector) tree.SetVariable("targetDetector", rt::Ref<rt::SceneObject>(&_TargetDetector->object()));
  tree.SetVariable("deadBody", _DeadBody);
  tree.SetVariable("frozenDeadBody", _FrozenDeadBody);
  tree.SetVariable("canMove", stats().speed > 0);
  SetStartVariables(tree);
  if (auto* params = Get<BehaviorTreeParams>()) params->SetParameters(tree);
  BehaviorTreeParams::SetParameters(tree, std::exchange(m_additionalBTParams, {}));
  m_targetVariable = tree.Find<bt::SharedSceneTarget>("sceneTarget");
  m_enemyState = tree.Find<bt::SharedEnemyState>("enemyState");
  m_damage = tree.Find<rt::tree::SharedFloat>("damage");
  m_damage = stats().damage;
  // If the creature died before its tree started, or was loaded dead, the tree hasn't got "onDie" yet.
  if (!m_record->alive()) RunAfter(0, [this] { behaviorTree()->SendEvent(TreeEvents::onDie, false); });
}

void CreatureHost::SetTarget(const SceneTarget& target) {
  if (behaviorTree())
    behaviorTree()->SendEvent(TreeEvents::setTarget, std::make_shared<bt::SceneTargetWrapper>(target));
}

// Asks only the game model whether the target was alive: its scene object may be destroyed already.
void CreatureHost::OnGameItemDeleted(const ev::M2A_GameItemDeleted& e) {
  if (target().target() && target().target()->alive() && target().loid() == e.receiver())
    behaviorTree()->SendEvent(TreeEvents::clearTarget, *m_targetVariable);
}

// --- every frame

void CreatureHost::OnUpdate() {
  if (!m_record || !m_autoBehaviorTree) return;
  if (std::exchange(m_initBehaviour, false)) DoInitBehavior();
  BeforeUpdate();
  if (!m_autoBehaviorTree->behaviorEnabled()) return;

  m_damage = stats().damage;  // the difficulty may change in the middle of a fight
  if (!isMaster() && !m_transformView) m_transformView = Get<rt::net::TransformSync>();
  if (enemyState() != bt::EnemyState::RangedAttack && enemyState() != bt::EnemyState::InstantRangedAttack)
    m_hasRangedAttackPos = false;
  if (m_freezeTimer) {
    m_frozen = false;
    OnThawed();
    m_highlighter.SetDefaultColor({0, 0, 0, 1});
    if (!isMaster() && m_animator) m_animator->_Speed = m_unfrozenAnimatorSpeed;
  }
  m_highlighter.Update();
  DisableBodyUnderground();
  UpdatePushBack(vald::GameTime::gameDeltaTime());
  UpdatePosition();
  if (m_bossFight) m_bossFight->Update();
}

// A clip that hides the child "Solid" has taken the creature below ground: nobody can touch it there.
void CreatureHost::DisableBodyUnderground() {
  if (m_body && m_solidParts && m_record->alive()) m_body->SetEnabled(m_solidParts->activeSelf());
}

void CreatureHost::AddImpulse(float distance, float startSpeed, rt::Vec3 direction) {
  // In metres. No attack of the game knocks back further, and a peer must not send an endless push.
  constexpr float kMaxPushDistance = 50;
  if (distance > 0 && distance <= kMaxPushDistance) m_impulses.emplace_back(distance, startSpeed, direction);
}

// Guests show knockback at once, and blend from there to the position that the master sends.
void CreatureHost::UpdatePushBack(float dt) {
  rt::Vec3 shift;
  for (ImpulseSimulator& impulse : m_impulses) shift += impulse.Simulate(dt);
  shift.y = 0;
  if (m_transformView) m_transformView->localShift = shift;
  if (m_impulses.empty()) return;
  std::erase_if(m_impulses, [](const ImpulseSimulator& impulse) { return impulse.finished(); });
  if (!isMaster()) return;
  if (m_agent && m_agent->enabled()) m_agent->Move(shift);
  else transform().SetPosition(transform().position() + shift);
}

// --- events

void CreatureHost::OnGameEvent(const game::IEvent& e) {
  GameItemObject::OnGameEvent(e);
  if (!m_record) return;
  GameEvents::Dispatch<&CreatureHost::OnPlayParticles, &CreatureHost::OnPlaySound, &CreatureHost::OnDie,
                       &CreatureHost::OnDamage, &CreatureHost::OnFreeze>(e, this);
}

void CreatureHost::SendParticlesEvent(const rt::SceneObject* particles, bool play) {
  if (!particles || loid().empty()) return;
  TQEvents::SendM2A_CustomEvent(loid(), TQEvents::ParticlesPlayParams{{PLAY_PARTICLES_EVENT}, particles->name(), play});
}

void CreatureHost::OnPlayParticles(const ev::PlayParticles& e) {
  rt::SceneObject* named = vald::engine::ObjectHelper::GetChildByName(e->name, rt::Ref<rt::SceneObject>(&object()));
  if (auto* particles = named ? named->Get<rt::ParticleSystem>() : nullptr)
    e->play ? particles->Play() : particles->Stop();
}

void CreatureHost::PlayAndSendSound(SoundType soundType, bool looped) {
  if (m_sounds && (looped ? m_sounds->PlayLooped(soundType) : m_sounds->Play(soundType)))
    TQEvents::SendM2O_EnemyPlaySound(loid(), soundType, looped);
}

// 0 stops the loop, and a negative kind starts one.
void CreatureHost::OnPlaySound(const ev::M2O_EnemyPlaySound& e) {
  const int kind = e.data();
  if (!m_sounds || kind < -int(SoundType::RangeAttack2)) return;
  if (kind == 0) m_sounds->Stop();
  else if (kind < 0) m_sounds->PlayLooped(SoundType(-kind));
  else m_sounds->Play(SoundType(kind));
}

}  // namespace rpg::gameobject
