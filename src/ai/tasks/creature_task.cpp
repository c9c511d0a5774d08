#include "ai/tasks/creature_task.h"

#include "engine/space/layers.h"
#include "game/location/location_object.h"
#include "runtime/physics/physics.h"
#include "stage/targets/damage.h"

namespace rpg::bt {

using gameobject::GameItemObject;
using rt::Physics;
using rt::Vec3;

AttackerParams GetAttackerParams(const rt::SceneObject& object, bool ranged) {
  const auto* host = object.Get<CreatureHost>();
  if (!host || !host->gameItem()) return {};
  const CreatureHost::Stats own = host->stats();
  if (!ranged) return {own.radius, 0, own.meleeAttackDistance, own.attackInterval};
  const float share = host->gameItem()->asEnemy() ? 0.9f : 1;
  return {own.radius, own.meleeAttackDistance * share, own.rangedAttackDistance, own.attackInterval};
}

namespace {

constexpr float kSightRadius = 0.2f;  // metres

Vec3 SightLine(const SceneTarget& target, Vec3 eye) {
  Vec3 line = target.GetTargetPosition() - eye;
  if (eye.y < 1) line.y = 0;
  return line;
}

bool IsSameItem(const GameItemObject* seen, const SceneTarget& target) {
  return seen && target.lo() && gameitem::GameItem::Same(seen->gameItem(), target.lo()->gameItem());
}

}  // namespace

bool IsInLineOfSight(const SceneTarget& target, Vec3 eye) {
  const Vec3 line = SightLine(target, eye);
  auto hit = Physics::Cast(rt::Shape::Sphere(eye, kSightRadius), line, line.Length(), ~Layers::decorationPhysicsMask(),
                           rt::Triggers::Ignore);
  return hit && IsSameItem(GameHelpers::GetGIO(*hit->collider), target);
}

bool IsInLineOfSightDeep(const SceneTarget& target, Vec3 eye, std::string_view selfLoid, bool ignoreEnemies,
                         bool ignoreHPs) {
  using enum location::BehaviorType;
  const Vec3 line = SightLine(target, eye);
  rt::CastHit buffer[32];
  for (const rt::CastHit& hit : Physics::CastAll(rt::Shape::Sphere(eye, kSightRadius), line, line.Length(), buffer,
                                                 ~Layers::decorationPhysicsMask(), rt::Triggers::Ignore)) {
    const GameItemObject* seen = GameHelpers::GetGIO(*hit.collider);
    if (!seen) return false;
    const auto kind = seen->behavior() ? seen->behavior()->behaviorType() : None;
    if ((kind == Enemy && ignoreEnemies) || (kind == HP && ignoreHPs) || seen->loid() == selfLoid) continue;
    return IsSameItem(seen, target);
  }
  return true;
}

}  // namespace rpg::bt
