#pragma once

#include "characters/creatures/enemy_animation_names.h"
#include "characters/creatures/enemy_sounds.h"
#include "engine/space/nav_mesh_areas.h"
#include "runtime/tree/variables.h"
#include "stage/targets/scene_target.h"

namespace rpg::gameitem {
class GameItem;
}
namespace rpg::location {
class Enemy;
}
namespace rpg::gameobject {
class GameItemObject;
class Hero;
using SharedHero = rt::tree::Shared<rt::Ref<Hero>>;
}  // namespace rpg::gameobject

// Variable types that the trees of creatures share with their hosts. Tree files leave out the prefix "Shared".
namespace rpg::bt {

// Carries a target through variables and events. Compare the targets, never the wrappers.
class SceneTargetWrapper : public rt::Record {
  RT_CLASS(SceneTargetWrapper, rt::Record)
 public:
  explicit SceneTargetWrapper(gameobject::SceneTarget target) : target(std::move(target)) {}

  gameobject::SceneTarget target;  // may be unset
  bool alive() const { return target.alive(); }
};

// A creature's current action. Its host reads from it which kind of attack a hit belongs to.
enum class EnemyState { None, Idle, Melee, RangedAttack, InstantRangedAttack };
RT_ENUM(EnemyState, None, Idle, Melee, RangedAttack, InstantRangedAttack)

enum class EnemyAttackState { None, Attack, Idle, FaceTarget };
RT_ENUM(EnemyAttackState, None, Attack, Idle, FaceTarget)

enum class FaceToTargetType { Default, WithSlowdown };
RT_ENUM(FaceToTargetType, Default, WithSlowdown)

enum class PetIdleMode { Round, AheadRandom };
RT_ENUM(PetIdleMode, Round, AheadRandom)

using SharedSceneTarget = rt::tree::Shared<std::shared_ptr<SceneTargetWrapper>>;
using SharedEnemyState = rt::tree::Shared<EnemyState>;
using SharedEnemyAttackState = rt::tree::Shared<EnemyAttackState>;
using SharedEnemyAnimation = rt::tree::Shared<EnemyAnimationType>;
using SharedEnemySound = rt::tree::Shared<gameobject::EnemySounds::SoundType>;
using SharedNavMeshArea = rt::tree::Shared<NavMeshAreas::Area>;
using SharedEnemyList = rt::tree::Shared<std::vector<rt::Ref<location::Enemy>>>;
using SharedGameItem = rt::tree::Shared<std::shared_ptr<gameitem::GameItem>>;
using SharedGameItemObject = rt::tree::Shared<rt::Ref<gameobject::GameItemObject>>;
using SkillPetIdleMoveMode = rt::tree::Shared<PetIdleMode>;
using SharedFaceToTargetType = rt::tree::Shared<FaceToTargetType>;

const gameobject::SceneTarget& TargetOf(const SharedSceneTarget& slot);  // unset for an empty slot

}  // namespace rpg::bt
