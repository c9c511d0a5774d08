// What no creature of the campaign shows, on one with a tree of the test's.

#include "creatures_kit.h"
#include "runtime/tree/behavior_tree.h"

namespace creatures_test {
namespace {

using namespace rt::tree;

class CreatureTasks : public CreatureTest {
 protected:
  static std::string Entry() {
    return R"(, "rpg.gameobject.AutoBehaviorTree": {"_Behavior": "Trees/trial"},
              "rpg.gameobject.Enemy_BT": {"_EnemyGroup": "awake"})";
  }
  template <class S>
  static auto Variable(std::string_view name) {
    return *Host()->behaviorTree()->Find<S>(name);
  }
};

TEST_F(CreatureTasks, ADeepLookPassesCreaturesAndCratesButNoWall) {
  AddFile("Trees/trial.tree", R"(like Trees/creature
var plain bool
var deep bool
var pastCrates bool
choice:
  Forever
urges:
  If IsTargetAlive
    Try
      If IsTargetInLineOfSight
        Set $plain true
    Try
      If IsTargetInLineOfSight _Deep=true _IgnoreEnemies=true
        Set $deep true
    Try
      If IsTargetInLineOfSight _Deep=true _IgnoreEnemies=true _IgnoreHPs=true
        Set $pastCrates true
    Clear $sceneTarget
)");
  Play(Place(
      fmt::format(R"("rows": [",,,,,,,", ",F,e,a,", ",x,,,,,", ",,,#,,,", ",b,,,c,", ",,,,,,,", ",,,,,,,", ",,,,,,@"],
      "legend": {{"F": {{"id": "foe", "item": "enemy_skeleton"{}}}, "e": {{"item": "enemy_egg"}}, "x": {{"item": "hp_crate"}},
                  "a": {{"id": "a", "item": "hp_defense_wall"}}, "b": {{"id": "b", "item": "hp_defense_wall"}},
                  "c": {{"id": "c", "item": "enemy_nest"}}}})",
                  Entry())));
  auto look = [&](const char* at) {
    for (const char* name : {"plain", "deep", "pastCrates"}) Host()->behaviorTree()->SetVariable(name, false);
    game::TQEvents::SendS2S_SetTarget("foe", at);
    Frames(4);
    return std::array{Variable<SharedBool>("plain"), Variable<SharedBool>("deep"), Variable<SharedBool>("pastCrates")};
  };
  EXPECT_EQ(look("a"), (std::array{false, true, true}));
  EXPECT_EQ(look("b"), (std::array{false, false, true}));
  EXPECT_EQ(look("c"), (std::array{false, false, false}));
}

TEST_F(CreatureTasks, WorkingOutAndBadSettings) {
  AddFile("Trees/trial.tree", R"(like Trees/creature
var self GameItemObject
var goal object
var own SceneTarget
var copy SceneTarget
var distance float
var toSelf float = 9
var direction vector
var multiplier float
var done bool
urges:
  If IsTargetAlive
    SetSharedSceneTarget $copy $sceneTarget
    GetSceneTargetDistance $copy $distance
    GetDirectionToST $copy true $direction
    ExtractSceneTarget $self $own
    GetSceneTargetDistance $own $toSelf
    GetSpawnMultiplier $multiplier
    SetForceUpdateEnemyFlag true
    Not IsLocationObjectsInTrigger zone [foe nobody]
    Not EnemyBanditBossSummon _SummonMaxAlive=1 _SummonEveryHealth=0
    ParabolicMove $goal _Speed=4 _Height=-1
    Set $done true
    Forever
)");
  Player& player = Play(Field(
      "enemy_skeleton", Entry() + R"(, "rpg.BehaviorTreeParams": {"_Params": [
      {"_Name": "self", "_Type": "GameItemObject", "_GameItemObject": "*/foe"},
      {"_Name": "goal", "_Type": "GameObject", "_GameObject": "*/goal"}]})",
      R"({"name": "goal", "position": [23, 0, 10]}, {"id": "zone", "item": "inter_trigger", "position": [11, 0, 7]})"));
  Frames(3);
  SetOn(player);
  Until(
      "the glide",
      [&] {
        EXPECT_NEAR(player.PlaceOf("foe").y, 0, 0.2f);
        return Variable<SharedBool>("done");
      },
      2);
  EXPECT_LT(Distance(player.PlaceOf("foe"), {23, 0, 10}), 0.3f);
  EXPECT_NEAR(Variable<SharedFloat>("distance"), 12, 0.1f);
  EXPECT_NEAR(Variable<SharedFloat>("toSelf"), 0, 0.1f);
  EXPECT_LT(Distance(Variable<SharedVector>("direction"), {-1, 0, 0}), 0.01f);
  EXPECT_EQ(Variable<SharedFloat>("multiplier"), 1);
  EXPECT_TRUE(Host()->forceUpdate);
}

TEST_F(CreatureTasks, ASpawnerWaitsUntilTheWayIsShort) {
  AddFile("Trees/trial.tree", R"(like Trees/nest
var senses bool
urges:
  While HasAnyTarget2
    Set $senses true
    Spawn $hatches 1 1 [enemy_wolf] _SpawnMaxAlive=1 _MaxPathLength=6
)");
  Player& player = Play(Field("enemy_nest", Entry() + R"(, "SphereCollider": {"_IsTrigger": true, "_Radius": 14},
      "rpg.gameobject.TriggerGameObjectDetector": {"_DetectTriggers": true})"));
  Wait(1);
  EXPECT_TRUE(Variable<SharedBool>("senses"));
  EXPECT_EQ(Count("enemy_wolf"), 0);
  player.Run({1, 0}, 1.8f);
  EXPECT_EQ(Count("enemy_wolf"), 1);
}

TEST_F(CreatureTasks, AThrowerOfThingsPutsThemIntoTheLocation) {
  Play(Yard("enemy_wolf", R"("#######", "#@,,s,#", "#######")", R"(, "s": {"item": "enemy_spitter",
      "rpg.gameobject.Enemy_BT": {"_FireballType": "Interaction", "_FireballPrefab": "inter_box"}})"));
  Until(
      "a box", [] { return Count("inter_box") == 1; }, 6);
}

}  // namespace
}  // namespace creatures_test
