#include "characters/hero/parts/hero_targets.h"

#include "characters/creatures/creature_host.h"
#include "engine/components/trigger_actions.h"
#include "game/game_utils.h"
#include "game/hero/hero.h"
#include "game/location/location_object.h"
#include "runtime/physics/collider.h"
#include "shell/app.h"
#include "stage/targets/damage.h"
#include "stage/targets/target_point.h"
#include "world/hazards/hazards.h"
#include "world/interaction/hio_carried_item.h"

namespace rpg::gameobject {

using ItemType = gameitem::GameItem::Type;

static ItemType TypeOf(const SceneTarget& target) {
  return target.lo()->gameItem()->gameItemType();
}

// The target that this collider belongs to. Unset for a weak spot: when only that leaves the trigger, its creature is
// still in range.
static SceneTarget TargetOf(const rt::Collider& collider) {
  return collider.Get<TargetPoint>() ? SceneTarget() : GameHelpers::GetSceneTarget(collider);
}

bool IsFoe(const SceneTarget& target) {
  return target && TypeOf(target) == ItemType::Enemy && !dynamic_cast<const Hazard*>(target.gio());
}

void HeroTargets::Init() {
  vald::engine::TriggerActions& trigger = *m_hero._MeleeTriggerActions;
  trigger.object().SetActive(m_hero.isOwned());
  trigger.onEnterActions.Add(&m_hero, [this](rt::Collider& other) {
    AddTarget(TargetOf(other));
    const auto* point = other.Get<TargetPoint>();
    // This trigger surrounds the stars over a stunned boss.
    if (point && point->pointID() == "reel") m_stunnedBoss = GameHelpers::GetSceneTarget(other);
  });
  trigger.onExitActions.Add(&m_hero, [this](rt::Collider& other) { std::erase(m_targets, TargetOf(other)); });
}

void HeroTargets::AddTarget(const SceneTarget& target) {
  if (target && !target.target()->guarded() && std::ranges::count(m_targets, target) == 0) m_targets.push_back(target);
}

void HeroTargets::ForgetDeadTargets() {
  if (autoTarget.isGone()) autoTarget = {};
  NoteFoe(autoTarget);
  if (m_lastFoe.isGone()) m_lastFoe = {};
  if (m_stunnedBoss.isGone()) m_stunnedBoss = {};
  std::erase_if(m_targets, std::mem_fn(&SceneTarget::isGone));
}

bool HeroTargets::HasEnemyTarget() const {
  return std::ranges::any_of(m_targets, &IsFoe);
}

void HeroTargets::NoteFoe(const SceneTarget& target) {
  if (IsFoe(target)) m_lastFoe = target;
}

SceneTarget HeroTargets::GetTarget(std::span<const SceneTarget> targets, bool checkMeleeDistance) const {
  const SceneTarget* best = nullptr;
  float bestWeight = -1;
  for (const SceneTarget& target : targets) {
    if (!target || (checkMeleeDistance && !AtMeleeDistance(target))) continue;
    float weight = Weight(target);
    if (weight >= bestWeight) best = &target, bestWeight = weight;
  }
  return best ? *best : SceneTarget();
}

float HeroTargets::Weight(const SceneTarget& target) const {
  float rank = IsFoe(target) ? 2 : TypeOf(target) == ItemType::HP ? 1 : 0;
  return rank + 1 - rt::DegreesBetween(forward(), OffsetTo(target.GetPosition())) / 180;
}

bool HeroTargets::IsInReach(const SceneTarget& target, float reachFactor) const {
  return game::GameUtils::IsAtMeleeDistance(position(), m_hero.radius(), target,
                                            reachFactor * m_hero.hero().meleeAttackDistance());
}

}  // namespace rpg::gameobject
