#include "characters/creatures/tree_variables.h"

#include "characters/hero/hero.h"
#include "data/game_item.h"
#include "game/location/targets.h"
#include "stage/game_item_object.h"

RT_DESCRIBE(rpg::bt::SceneTargetWrapper) {}

namespace rpg::bt {

namespace {

using rt::tree::RegisteredKind;
const RegisteredKind<SharedSceneTarget> s_target("SceneTarget");
const RegisteredKind<SharedEnemyState> s_state("EnemyState");
const RegisteredKind<SharedEnemyAttackState> s_attackState("EnemyAttackState");
const RegisteredKind<SharedEnemyAnimation> s_animation("EnemyAnimation");
const RegisteredKind<SharedEnemySound> s_sound("EnemySound");
const RegisteredKind<SharedNavMeshArea> s_area("NavMeshArea");
const RegisteredKind<SharedEnemyList> s_enemies("EnemyList");
const RegisteredKind<SharedGameItem> s_item("GameItem");
const RegisteredKind<SharedGameItemObject> s_itemObject("GameItemObject");
const RegisteredKind<gameobject::SharedHero> s_hero("Hero");
const RegisteredKind<SkillPetIdleMoveMode> s_petMode("SkillPetIdleMoveMode");
const RegisteredKind<SharedFaceToTargetType> s_facing("FaceToTargetType");

}  // namespace

const gameobject::SceneTarget& TargetOf(const SharedSceneTarget& slot) {
  static const gameobject::SceneTarget kNone;
  return *slot ? (*slot)->target : kNone;
}

}  // namespace rpg::bt
