#include "characters/creatures/enemy_bt.h"

#include "characters/creatures/auto_behavior_tree.h"
#include "characters/creatures/enemy_priority_manager.h"
#include "characters/creatures/new_creatures.h"
#include "characters/creatures/target_groups.h"
#include "data/plain_items.h"
#include "engine/components/visibility.h"
#include "engine/effects/auto_effect.h"
#include "engine/space/nav_mesh_helpers.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/game.h"
#include "game/location/location_object.h"
#include "game/location/targets.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/tree/behavior_tree.h"
#include "shell/app.h"
#include "world/effects/beam.h"
#include "world/effects/fireball.h"

RT_DESCRIBE(rpg::gameobject::Enemy_BT) {
  RT_EDITOR(_EnemyGroup, _EnableByRenderer, _HugeDamageEffect, _HugeDamageValue, _FireballType, _PatrolPoints,
            _PatrolMode, _PatrolMinIdleTime, _PatrolMaxIdleTime);
}

namespace rpg::gameobject {

using rt::Vec3;

gameitem::Enemy* Enemy_BT::enemy() const {
  return gameItem() ? gameItem()->asEnemy() : nullptr;
}

CreatureHost::Stats Enemy_BT::stats() const {
  return enemy() ? Stats::Of(*enemy()) : Stats{};
}

bool Enemy_BT::hasHealthBar() const {
  return stats().fullHealth >= GlobalParams::PERMANENT_TARGET_HEALTH;
}

std::uint32_t Enemy_BT::areaMask() const {
  return NavMeshAreas::enemyFleeMask();
}

// --- lifecycle

void Enemy_BT::OnCreate() {
  const game::Game* game = App::game();
  const bool besieged = game && (game->currentLocationSurvival() || game->currentLocationCitadel());
  m_visible = !_EnableByRenderer || App::isCoop() || besieged || !_EnemyGroup.empty();
  if (!m_visible) _EnableByRenderer->onVisibleChanged.Add(this, [this](bool visible) { OnVisibleChanged(visible); });
}

void Enemy_BT::OnVisibleChanged(bool visible) {
  m_visible = visible;
  if (runner()) runner()->UpdateBehaviorExecution();
  visible ? RegisterEnemy() : UnregisterEnemy();
}

void Enemy_BT::Init() {
  CreatureHost::Init();
  if (auto* own = behavior()->asEnemy(); own && !own->enemyGroupID.empty()) _EnemyGroup = own->enemyGroupID;
  if (!agent() || !enemy() || !enemy()->fearsLight()) return;
  // Makes paths through light very expensive: the creature runs through light only to get out of it, and never to chase
  // anyone.
  for (int area : {NavMeshAreas::lightArea(), NavMeshAreas::lightAreaExtension()})
    agent()->SetAreaCost(area, NavMeshHelpers::ENEMY_LIGHT_AREA_COST_MULTIPLIER);
}

void Enemy_BT::OnActivated() {
  CreatureHost::OnActivated();
  RegisterEnemy();
}

void Enemy_BT::OnDeactivated() {
  UnregisterEnemy();
  CreatureHost::OnDeactivated();
}

void Enemy_BT::OnDestruction() {
  TargetGroups::Unregister(_EnemyGroup, *this);
  CreatureHost::OnDestruction();
}

void Enemy_BT::RegisterEnemy() {
  if (initialized() && isMaster() && !frozen() && m_visible && object().activeInHierarchy() &&
      _OverrideAgentPriority != -1)
    EnemyPriorityManager::Register(*this);
}

void Enemy_BT::UnregisterEnemy() {
  EnemyPriorityManager::Unregister(*this);
}

// --- behaviour tree

void Enemy_BT::OnTreeCreated() {
  m_joinHunt = TargetGroups::Register(_EnemyGroup, *this);
}

void Enemy_BT::DoInitBehavior() {
  CreatureHost::DoInitBehavior();
  RegisterEnemy();  // an enemy that was active before it was bound gets no OnActivated
  if (auto join = std::exchange(m_joinHunt, {})) join();
}

void Enemy_BT::SetStartVariables(rt::BehaviorTree& tree) {
  tree.SetVariable("patrolPoints", rt::Value::Box(_PatrolPoints));
  tree.SetVariable("patrolMode", int(_PatrolMode));
  tree.SetVariable("patrolMinIdleTime", _PatrolMinIdleTime);
  tree.SetVariable("patrolMaxIdleTime", _PatrolMaxIdleTime);
  tree.SetVariable("fearsLight", enemy() && enemy()->fearsLight());
  tree.SetVariable("enemyGroupID", _EnemyGroup);
  m_currentFireball = tree.Find<rt::tree::SharedText>("currentFireball");
}

void Enemy_BT::BeforeUpdate() {
  if (m_targetToSet) SetTarget(std::exchange(m_targetToSet, {}));
}

// --- events

void Enemy_BT::OnGameEvent(const game::IEvent& e) {
  if (!game::GameEvents::Dispatch<&Enemy_BT::OnSetTarget>(e, this)) CreatureHost::OnGameEvent(e);
}

void Enemy_BT::OnSetTarget(const ev::S2S_SetTarget& e) {
  if (const GameItemObject* other = GetByLOID(e.data()); other && other->sceneTarget())
    m_targetToSet = other->sceneTarget();
}

void Enemy_BT::OnFreeze(const ev::S2S_Frozen& e) {
  CreatureHost::OnFreeze(e);
  if (frozen()) UnregisterEnemy();
}

void Enemy_BT::OnDie(const ev::S2S_Dead& e) {
  TargetGroups::Unregister(_EnemyGroup, *this);
  CreatureHost::OnDie(e);
}

AutoEffect* Enemy_BT::damageEffect(float receivedDamage) const {
  return (_HugeDamageEffect && receivedDamage >= _HugeDamageValue ? _HugeDamageEffect : _DamageEffect).get();
}

// --- shooting

void Enemy_BT::OnAnimationEvent(std::string_view eventName) {
  if (eventName != "setRangedAttackPos") return CreatureHost::OnAnimationEvent(eventName);
  if (!isMaster() || !target().target()) return;
  m_rangedAttackPos = target().GetTargetPosition();
  m_hasRangedAttackPos = true;
}

void Enemy_BT::Shoot(const SceneTarget& target) {
  const std::string& what = m_currentFireball->empty() ? _FireballPrefab : *m_currentFireball;
  const Vec3 from = fireballPoint().position();
  if (what.empty()) return;
  if (_FireballType == FireballType::Interaction) ThrowThing(what, target);
  else if (_FireballType == FireballType::Beam) {
    const Vec3 aim = (m_hasRangedAttackPos ? m_rangedAttackPos : target.GetTargetPosition()) + rt::kUp * 0.2f;
    if (auto* beam = Beam::Create(what, from, rt::Quat::Look(aim - from)))
      beam->Init(loid(), stats().damage, game::DamageType::Hit, 0);
  } else if (auto* shot = NetObject::Create<FireballBase>(what, from, rt::Quat::Look(fireballPoint().forward())))
    shot->Init(loid(), target.loid(), target.GetPosition() + rt::kUp * 0.5f, stats().damage, game::DamageType::Hit);
}

void Enemy_BT::ThrowThing(std::string_view itemID, const SceneTarget& target) const {
  if (auto* thing = AddToLocation(itemID, gameitem::GameItem::Type::Interactable, {fireballPoint().position(), {}}))
    game::TQEvents::SendS2S_SetTarget(thing->loid(), target.loid());
}

}  // namespace rpg::gameobject
