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

// What an area effect may hit; flags. Defense: those of the destructible things that were built to defend.
enum class TargetType { Enemy = 1, HP = 2, Defense = 4 };
RT_ENUM(TargetType, Enemy, HP, Defense)
constexpr TargetType operator|(TargetType a, TargetType b) {
  return TargetType(int(a) | int(b));
}

namespace gameobject {

class TargetPoint;

// A missile that is no target, and yet goes off when an attack meets it: the stone boss's.
class IExplodesWhenHit {
 public:
  virtual void Explode() = 0;

 protected:
  ~IExplodesWhenHit() = default;
};

}  // namespace gameobject

}  // namespace rpg

// Finding what can be hit, and hitting it. Nothing is changed here: a hit goes out as A2A_Hit, and the model applies
// it.
namespace rpg::GameHelpers {

// A target, with those of its points that a blow reaches.
struct ExtendedTarget {
  struct Hit {
    float damage = 0;
    rt::Vec3 pushBack;
    std::string targetPointID;  // none: the body
  };

  gameobject::SceneTarget target;
  std::vector<rt::Ref<gameobject::TargetPoint>> targetPoints;

  // `parameter` is an explosion's radius; for all other damage, how hard it pushes.
  static Hit CalculateDamage(rt::Vec3 targetPos, float targetRadius, float damage, game::DamageType type,
                             rt::Vec3 damagePos, float parameter);
  // The worst of what the body and each point would take; among equals the body, then the first.
  Hit CalculateMaxDamage(float damage, game::DamageType type, rt::Vec3 damagePos, float parameter) const;
};

// --- Finding

bool IsTarget(const gameobject::SceneTarget& target, TargetType flags);
bool IsGuarded(const gameobject::SceneTarget& target);             // by the heroes, who can't hurt it
gameobject::GameItemObject* GetGIO(const rt::Collider& collider);  // on its object, or the nearest above
gameobject::SceneTarget GetSceneTarget(const rt::Collider& collider);
gameobject::SceneTarget GetSceneTarget(std::string_view loid);

// The living whose root has a collider in the sphere: once for each such collider.
std::vector<gameobject::SceneTarget> FindSceneTargets(rt::Vec3 point, float radius, rt::LayerMask mask);
// Each once, and also those of whom only a point is in it.
std::vector<ExtendedTarget> FindExtendedTargets(rt::Vec3 point, float radius, rt::LayerMask mask);
void FindTargetPoints(ExtendedTarget& target, rt::Vec3 point, float radius, rt::LayerMask mask);

// --- Hitting

// Online, a blow at a creature that is immune here is kept back: on another peer it might count. Its own blow at itself
// always counts.
void SendHit(std::string_view attacker, std::string_view target, game::DamageType type, ExtendedTarget::Hit hit);
// One blow from `pos`; the target's points count within `radius` of there.
void Damage(const gameobject::SceneTarget& target, float damage, game::DamageType type, float pushBack, rt::Vec3 pos,
            float radius, std::string_view attakerLoid);
void Explode(float explosionDamage, float explosionRadius, rt::Vec3 center, std::string_view exploderLOID);
void DamageNonTargets(const rt::Collider& collider);

// --- Counting

int GetTotalEnemies();  // of the current location, that live and can move
float GetSpawnMultiplier(const game::Game& game);

}  // namespace rpg::GameHelpers
