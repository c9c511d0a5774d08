#include "stage/targets/damage.h"

#include "engine/space/layers.h"
#include "game/events/fights.h"
#include "game/game.h"
#include "game/game_utils.h"
#include "game/location/location.h"
#include "game/location/targets.h"
#include "runtime/physics/collider.h"
#include "runtime/physics/physics.h"
#include "shell/app.h"
#include "stage/game_item_object.h"
#include "stage/targets/target_point.h"

namespace rpg::GameHelpers {

using game::DamageType;
using gameobject::GameItemObject;
using gameobject::SceneTarget;
using gameobject::TargetPoint;

namespace {

location::Location* CurrentLocation() {
  return App::game() ? App::game()->location() : nullptr;
}

std::vector<rt::Collider*> CollidersInSphere(rt::Vec3 point, float radius, rt::LayerMask mask) {
  std::vector<rt::Collider*> colliders;
  rt::Physics::Overlap(rt::Shape::Sphere(point, radius), colliders, mask);
  return colliders;
}

rt::LayerMask HitMask() {
  return Layers::ToMask({Layers::hp(), Layers::enemy(), Layers::hero(), Layers::gameItem()});
}

void Send(std::string_view attacker, const SceneTarget& target, DamageType type, const ExtendedTarget::Hit& hit) {
  if (std::isfinite(hit.damage) && hit.damage > 0)
    SendHit(attacker, target.loid(), hit.damage, type, hit.pushBack, hit.targetPointID);
}

}  // namespace

// --- How hard

ExtendedTarget::Hit ExtendedTarget::CalculateDamage(rt::Vec3 targetPos, float targetRadius, float damage,
                                                    DamageType type, rt::Vec3 damagePos, float parameter) {
  rt::Vec3 offset = targetPos - damagePos;
  if (type != DamageType::Explosion) return {.damage = damage, .pushBack = offset.Normalized() * parameter};
  float gap = std::max(offset.Length() - targetRadius, 0.0f);
  return {.damage = game::GameUtils::CalculateExplosionDamage(gap, damage, parameter),
          .pushBack = offset * game::GameUtils::CalculateExplosionPushback(gap, damage, parameter)};
}

ExtendedTarget::Hit ExtendedTarget::CalculateMaxDamage(float damage, DamageType type, rt::Vec3 damagePos,
                                                       float parameter) const {
  Hit best = CalculateDamage(target.GetPosition(), target.radius(), damage, type, damagePos, parameter);
  for (const auto& point : targetPoints) {
    if (!point) continue;
    Hit hit = CalculateDamage(point->transform().position(), point->radius(), damage * point->GetMultiplier(type), type,
                              damagePos, parameter);
    if (hit.damage > best.damage) best = {hit.damage, hit.pushBack, point->pointID()};
  }
  return best;
}

// --- Finding

bool IsTarget(const SceneTarget& target, TargetType flags) {
  if (!target) return false;
  auto wanted = [&](TargetType flag) { return (int(flags) & int(flag)) != 0; };
  location::BehaviorType kind = target.lo()->behaviorType();
  if (kind == location::BehaviorType::Enemy) return wanted(TargetType::Enemy);
  if (kind != location::BehaviorType::HP) return false;
  return wanted(TargetType::HP) || (wanted(TargetType::Defense) && target.lo()->gameItem()->isDefense());
}

GameItemObject* GetGIO(const rt::Collider& collider) {
  return collider.object().GetInParents<GameItemObject>();
}

SceneTarget GetSceneTarget(const rt::Collider& collider) {
  GameItemObject* gio = GetGIO(collider);
  return gio ? gio->sceneTarget() : SceneTarget();
}

SceneTarget GetSceneTarget(std::string_view loid) {
  location::Location* location = CurrentLocation();
  auto* found = location ? location->objects.Get(loid) : nullptr;
  return found ? SceneTarget(*found) : SceneTarget();
}

std::vector<SceneTarget> FindSceneTargets(rt::Vec3 point, float radius, rt::LayerMask mask) {
  std::vector<SceneTarget> found;
  for (rt::Collider* collider : CollidersInSphere(point, radius, mask))
    if (auto* gio = collider->Get<GameItemObject>(); gio && gio->sceneTarget()) found.push_back(gio->sceneTarget());
  return found;
}

std::vector<ExtendedTarget> FindExtendedTargets(rt::Vec3 point, float radius, rt::LayerMask mask) {
  std::vector<ExtendedTarget> found;
  for (rt::Collider* collider : CollidersInSphere(point, radius, mask)) {
    bool body = collider->Get<GameItemObject>() != nullptr;
    TargetPoint* targetPoint = body ? nullptr : collider->Get<TargetPoint>();
    SceneTarget target = body || targetPoint ? GetSceneTarget(*collider) : SceneTarget();
    if (!target) continue;

    auto entry = std::ranges::find(found, target, &ExtendedTarget::target);
    if (entry == found.end()) entry = found.insert(entry, {.target = target});
    if (targetPoint) entry->targetPoints.emplace_back(targetPoint);
  }
  return found;
}

void FindTargetPoints(ExtendedTarget& target, rt::Vec3 point, float radius, rt::LayerMask mask) {
  for (rt::Collider* collider : CollidersInSphere(point, radius, mask)) {
    auto* targetPoint = collider->Get<TargetPoint>();
    GameItemObject* gio = targetPoint ? GetGIO(*collider) : nullptr;
    if (gio && gio->loid() == target.target.loid()) target.targetPoints.emplace_back(targetPoint);
  }
}

// --- Hitting

void SendHit(std::string_view attacker, std::string_view target, float damage, DamageType type, rt::Vec3 pushBack,
             std::string_view targetPointID) {
  location::Location* location = App::isCoop() ? CurrentLocation() : nullptr;
  if (auto* creature = location ? location->GetBehavior<location::Creature>(target) : nullptr)
    if (creature->inImunne() && attacker != target) return;
  game::TQEvents::SendA2A_Hit(attacker, {.target = std::string(target),
                                         .damageType = type,
                                         .damage = damage,
                                         .pushBackImpulse = game::Position(pushBack),
                                         .targetPointID = std::string(targetPointID)});
}

void Damage(const SceneTarget& target, float damage, DamageType type, float pushBack, rt::Vec3 pos, float radius,
            std::string_view attakerLoid) {
  if (!target.target()) return;
  ExtendedTarget extended{.target = target};
  FindTargetPoints(extended, pos, radius, HitMask());
  Send(attakerLoid, target, type, extended.CalculateMaxDamage(damage, type, pos, pushBack));
}

void Explode(float explosionDamage, float explosionRadius, rt::Vec3 center, std::string_view exploderLOID,
             bool hurtsGuarded) {
  for (auto& found : FindExtendedTargets(center, explosionRadius, HitMask() | Layers::ToMask(Layers::pet()))) {
    if (!hurtsGuarded && found.target.target()->guarded()) continue;
    auto hit = found.CalculateMaxDamage(explosionDamage, DamageType::Explosion, center, explosionRadius);
    hit.targetPointID.clear();  // an explosion hits the whole body, whichever point takes most damage
    Send(exploderLOID, found.target, DamageType::Explosion, std::move(hit));
  }
}

void DamageNonTargets(const rt::Collider& collider) {
  if (!App::game() || !App::game()->currentLocationGF()) return;
  if (auto* missile = collider.Get<gameobject::IExplodesWhenHit>()) missile->Explode();
}

// --- Counting

int GetTotalEnemies() {
  location::Location* location = CurrentLocation();
  if (!location) return 0;
  return int(std::ranges::count_if(location->objects, [](const auto& entry) {
    const location::Enemy* enemy = entry.second->template behaviorAs<location::Enemy>();
    return enemy && !enemy->stationary() && enemy->alive();
  }));
}

float GetSpawnMultiplier(const game::Game& game) {
  const auto& difficulty = game.difficultyParams();
  return difficulty.GetCoopEnemySpawnMultiplier(game.heroCount()) * difficulty.enemySpawnMultiplier;
}

}  // namespace rpg::GameHelpers
