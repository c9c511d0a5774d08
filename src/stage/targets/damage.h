#pragma once

#include "data/kinds.h"
#include "runtime/core/type.h"
#include "runtime/physics/layer_table.h"
#include "stage/targets/scene_target.h"

namespace rt {
class Collider;
}

namespace rpg {

namespace game {
class Game;
}

// What an area effect may hit; flags. HP stands for all destructible things, Defense only for those that were built to
// defend.
enum class TargetType { Enemy = 1, HP = 2, Defense = 4 };
RT_ENUM(TargetType, Enemy, HP, Defense)
constexpr TargetType operator|(TargetType a, TargetType b) {
  return TargetType(int(a) | int(b));
}

namespace gameobject {

class TargetPoint;

// A missile that is no target, but explodes when an attack hits it, like the stone boss's.
class IExplodesWhenHit {
 public:
  virtual void Explode() = 0;

 protected:
  ~IExplodesWhenHit() = default;
};

}  // namespace gameobject

}  // namespace rpg

// Finds what can be hit, and hits it. A hit is only sent as an event, A2A_Hit: the model applies it.
namespace rpg::GameHelpers {

// A target, with those of its points that an attack reaches.
struct ExtendedTarget {
  struct Hit {
    float damage = 0;
    rt::Vec3 pushBack;
    std::string targetPointID;  // empty: the body
  };

  gameobject::SceneTarget target;
  std::vector<rt::Ref<gameobject::TargetPoint>> targetPoints;

  // `parameter` is an explosion's radius; for all other damage, how hard it pushes.
  static Hit CalculateDamage(rt::Vec3 targetPos, float targetRadius, float damage, game::DamageType type,
                             rt::Vec3 damagePos, float parameter);
  // The hit on the body or on one of the points, whichever does the most damage. Among equal ones, the body comes
  // first.
  Hit CalculateMaxDamage(float damage, game::DamageType type, rt::Vec3 damagePos, float parameter) const;
};

// --- Finding

bool IsTarget(const gameobject::SceneTarget& target, TargetType flags);
// the component on the collider's object, or on the nearest parent that has one
gameobject::GameItemObject* GetGIO(const rt::Collider& collider);
gameobject::SceneTarget GetSceneTarget(const rt::Collider& collider);
gameobject::SceneTarget GetSceneTarget(std::string_view loid);

// Living targets whose root object has a collider in the sphere. A target is listed once for each such collider.
std::vector<gameobject::SceneTarget> FindSceneTargets(rt::Vec3 point, float radius, rt::LayerMask mask);
// Lists each living target once, even if only one of its points is in the sphere.
std::vector<ExtendedTarget> FindExtendedTargets(rt::Vec3 point, float radius, rt::LayerMask mask);
void FindTargetPoints(ExtendedTarget& target, rt::Vec3 point, float radius, rt::LayerMask mask);

// --- Hitting

// Online, drops a hit if the target is a creature that is immune here: another peer may not know that yet, and would
// apply it. What a creature does to itself is always sent. Without a target point the body is hit.
void SendHit(std::string_view attacker, std::string_view target, float damage, game::DamageType type,
             rt::Vec3 pushBack = {}, std::string_view targetPointID = {});
// Sends one hit from `pos`. It can hit those of the target's points that are within `radius` of `pos`.
void Damage(const gameobject::SceneTarget& target, float damage, game::DamageType type, float pushBack, rt::Vec3 pos,
            float radius, std::string_view attakerLoid);
// If `hurtsGuarded` is false, it spares what the heroes guard.
void Explode(float explosionDamage, float explosionRadius, rt::Vec3 center, std::string_view exploderLOID,
             bool hurtsGuarded = true);
void DamageNonTargets(const rt::Collider& collider);

// --- Counting

int GetTotalEnemies();  // the living enemies in the current location, without stationary ones
float GetSpawnMultiplier(const game::Game& game);

}  // namespace rpg::GameHelpers
