#include "characters/creatures/pet_bt.h"

#include "characters/creatures/enemy_animation_names.h"
#include "characters/creatures/enemy_priority_manager.h"
#include "data/plain_items.h"
#include "engine/animation/animator_state.h"
#include "game/events/custom.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/targets.h"
#include "runtime/anim/animator.h"
#include "runtime/tree/behavior_tree.h"
#include "shell/app.h"
#include "world/effects/fireball.h"

RT_DESCRIBE(rpg::gameobject::Pet_BT) {}

namespace rpg::gameobject {

gameitem::Pet* Pet_BT::pet() const {
  return gameItem() ? gameItem()->asPet() : nullptr;
}

CreatureHost::Stats Pet_BT::stats() const {
  return pet() ? Stats::Of(*pet()) : Stats{};
}

bool Pet_BT::skillPet() const {
  return pet() && pet()->itemID().find("_skill_") != std::string::npos;
}

std::uint32_t Pet_BT::areaMask() const {
  return NavMeshAreas::petWalkableMask();
}

void Pet_BT::Init() {
  CreatureHost::Init();
  EnemyPriorityManager::Register(*this);
}

void Pet_BT::DoInitBehavior() {
  CreatureHost::DoInitBehavior();
  if (!isMaster()) AnimatorState::SetState(animator(), bt::EnemyAnimationNames::IdleHash, true);
}

void Pet_BT::SetStartVariables(rt::BehaviorTree& tree) {
  tree.SetVariable("petOwner", m_petOwner);
}

void Pet_BT::BeforeUpdate() {
  const std::string& owner = behavior()->asPet()->owner;
  if (!isMaster() || owner.empty() || !record()->alive()) return;
  if (!App::game()->GetHero(owner)) return game::TQEvents::SendA2A_Die(loid(), game::DamageType::Unknown);
  if (m_petOwner) return;
  m_petOwner = GetByLOID(owner);
  if (m_petOwner && behaviorTree()) SetStartVariables(*behaviorTree());
}

void Pet_BT::OnGameEvent(const game::IEvent& e) {
  if (!game::GameEvents::Dispatch<&Pet_BT::OnOwner>(e, this)) CreatureHost::OnGameEvent(e);
}

void Pet_BT::OnOwner(const ev::PetOwner& e) {
  if (!App::game()->location()->Exist(e->owner)) return;
  m_petOwner = GetByLOID(e->owner);
  if (behaviorTree()) SetStartVariables(*behaviorTree());
}

// A shot that starts less than a metre above the ground flies level.
void Pet_BT::Shoot(const SceneTarget& target) {
  const rt::Vec3 from = fireballPoint().position(), aim = target.GetPosition() + rt::kUp * 0.5f;
  rt::Vec3 direction = aim - from;
  if (from.y < 1) direction.y = 0;
  if (auto* shot = NetObject::Create<FireballBase>(_FireballPrefab, from, rt::Quat::Look(direction)))
    shot->Init(loid(), target.loid(), aim, stats().damage, game::DamageType::Hit);
}

}  // namespace rpg::gameobject
