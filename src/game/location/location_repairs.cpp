#include "game/location/location_repairs.h"

#include "data/plain_items.h"
#include "foundation/collections.h"
#include "foundation/random.h"
#include "game/identifiers.h"
#include "game/location/bosses.h"
#include "game/location/markers.h"
#include "game/location/object_makers.h"
#include "game/location/targets.h"
#include "game/location/triggers.h"

namespace rpg::location {

namespace {

LocationObject* FindSaved(const LocationState& state, std::string_view loid) {
  const auto* record = state.objects.Get(loid);
  return record ? record->get() : nullptr;
}

bool RestsOnPlatform(const Location& initial, const LocationState& state, std::string_view loid) {
  return std::ranges::any_of(state.objects, [&](const auto& entry) {
    auto* trigger = entry.second->template behaviorAs<Interactable_Trigger>();
    return trigger && trigger->InTrigger(loid) && initial.GetBehavior<Interactable_Platform>(entry.first);
  });
}

bool IsBeaten(const Location& initial, const LocationState& state, std::string_view loid) {
  if (std::ranges::count(state.deletedObjects, loid)) return true;
  const LocationObject* saved = FindSaved(state, loid);
  if (!saved || !saved->behavior()) return false;
  const Enemy* enemy = saved->behaviorAs<Enemy>();
  if (!enemy) return true;

  // The saved behaviour has health and protection only as fractions. A broken protection is negative, and reduces the
  // health.
  auto full = saved->gameItem() ? saved->gameItem() : initial.GetGameItem<gameitem::GameItem>(loid);
  if (!full || !full->asEnemy()) return enemy->_health() <= 0;
  return enemy->_health() * full->asEnemy()->enemyHealth() +
             enemy->_protectionHealth() * full->asEnemy()->protectionHealth() <=
         0;
}

bool RegrowsOnReturn(ILocationObject* object) {
  if (!object || !object->gameItem() || object->behaviorType() != BehaviorType::HP) return false;
  auto isNamed = [&](const char* word) { return object->gameItem()->itemID().find(word) != std::string::npos; };
  return !object->behavior()->omitRegeneration && (isNamed("tree") || isNamed("stone") || isNamed("coal"));
}

}  // namespace

void ResetTransportableObjects(const Location& initial, LocationState& state, bool isNewVisit) {
  for (const auto& [loid, object] : initial.objects) {
    const BehaviorType type = object->behaviorType();
    const bool returnsToStart = type == BehaviorType::iTransportable || (type == BehaviorType::iMovable && isNewVisit);
    if (!returnsToStart || !object->hasTransform()) continue;
    LocationObject* record = FindSaved(state, loid);
    if (!record || RestsOnPlatform(initial, state, loid)) continue;

    record->ClearTransform();
    for (const auto& entry : state.objects)
      if (auto* trigger = entry.second->behaviorAs<Interactable_Trigger>()) trigger->RemoveFromTrigger(loid);
  }
}

void FixGFStoneBossSphere(const Location& initial, LocationState& state) {
  constexpr std::string_view kSphereLoid = "gate1_sphere";
  ILocationObject* restorePoint = initial.GetObject("gate1_sphere_restore_point");
  if (!IsBeaten(initial, state, "Boss") || !restorePoint || RestsOnPlatform(initial, state, kSphereLoid)) return;

  std::shared_ptr<LocationObject>& record = state.objects[kSphereLoid];
  if (!record) record = std::make_shared<LocationObject>();
  record->SetTransform(restorePoint->transform());
}

void RemoveSummonedPets(LocationState& state, bool isNewVisit) {
  state.objects.EraseIf([&](const auto& entry) {
    const Pet* pet = entry.second->template behaviorAs<Pet>();
    const auto item = entry.second->gameItem();
    return pet && item && item->itemID().find("_skill_") != std::string::npos && (isNewVisit || pet->owner.empty());
  });
}

void ResetUnbeatenEnemies(const Location& initial, LocationState& state, bool isNewAttempt, bool bossKeepsDamage) {
  auto startAnew = [&](const std::string& loid) {
    LocationObject* record = FindSaved(state, loid);
    if (!record) return;
    // Resets everything but whether the object is active: a script may have changed that.
    auto atHome = std::make_shared<LocationObject>();
    atHome->SetActive(record->active());
    state.objects[loid] = std::move(atHome);
  };
  bool hasUnbeatenBoss = false;
  for (const auto& [loid, object] : initial.objects) {
    if (object->behaviorType() != BehaviorType::Enemy || IsBeaten(initial, state, loid)) continue;
    const bool boss = IsBoss(object->gameItem().get());
    LocationObject* record = FindSaved(state, loid);
    if (boss && bossKeepsDamage && record) record->ClearTransform();
    else startAnew(loid);
    if (!boss) continue;
    hasUnbeatenBoss = true;
    state.objects.EraseIf([&](const auto& entry) { return IsMadeBy(loid, entry.first); });
  }
  if (!isNewAttempt || !hasUnbeatenBoss) return;
  for (const auto& [loid, object] : initial.objects)  // the healing stone can be used again
    if (object->behaviorType() == BehaviorType::iHeal) startAnew(loid);
}

void RemoveVisitorsFromTriggers(const Location& initial, LocationState& state) {
  auto lies = [&](const std::string& loid) {
    const LocationObject* added = FindSaved(state, loid);
    ILocationObject* object = added && added->runtime() ? added : initial.GetObject(loid);
    return object && !object->behaviorAs<Creature>() && !std::ranges::count(state.deletedObjects, loid);
  };
  for (const auto& entry : state.objects)
    if (auto* zone = entry.second->behaviorAs<Interactable_Trigger>())
      zone->triggerObjects.EraseIf([&](const auto& visitor) { return !lies(visitor.first); });
}

void RestoreDestroyedItems(const Location& initial, LocationState& state, float proportion) {
  using vald::utils::Array::UnstableRemoveAt;
  std::vector<std::string>& deleted = state.deletedObjects;
  std::vector<std::string> candidates;
  for (const std::string& loid : deleted)
    if (RegrowsOnReturn(initial.GetObject(loid))) candidates.push_back(loid);

  int count = int(std::ceil(float(candidates.size()) * proportion));
  for (; count > 0 && !candidates.empty(); --count) {
    int index = vald::math::Random::Default.Next(int(candidates.size()));
    UnstableRemoveAt(deleted, int(std::ranges::find(deleted, candidates[index]) - deleted.begin()));
    UnstableRemoveAt(candidates, index);
  }
}

void RemoveDeadObjects(Location& location) {
  location.ForEach([&](ILocationObject& object) {
    bool mortal = object.behaviorType() == BehaviorType::HP || object.behaviorType() == BehaviorType::Enemy;
    if (mortal && !object.behaviorAs<ITarget>()->alive()) location.DeleteObject(object.loid());
  });
}

}  // namespace rpg::location
