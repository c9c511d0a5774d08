// What no creature of the campaign shows, on one with a tree of the test's.

#include <set>

#include "characters/creatures/new_creatures.h"
#include "characters/creatures/pet_bt.h"
#include "characters/creatures/tree_variables.h"
#include "creatures_kit.h"
#include "engine/effects/auto_effect.h"
#include "game/events/custom.h"
#include "game/events/fights.h"
#include "runtime/render/renderer.h"
#include "runtime/tree/behavior_tree.h"
#include "world/effects/fireball.h"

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

  // "pet_trial": a hound that can shoot, with the test's tree.
  void DefinePet() {
    AddFile("Tables/game.pets.csv",
            "id, health, damage, radius, melee_attack_distance, ranged_attack_distance, attack_interval, speed\n"
            "pet_trial, 60, 3, 0.35, 0.4, 7, 1, 4.5");
    AddFile("Pets/pet_trial.object.json", R"({"template": "Pets/pet_skill_kotopes",
        "rpg.gameobject.Pet_BT": {"_ItemID": "pet_trial", "_FireballPrefab": "Effects/bolt"},
        "rpg.gameobject.AutoBehaviorTree": {"_Behavior": "Trees/trial"}})");
    AddFile("Effects/bolt.object.json",
            R"({"template": "Effects/arrow", "rpg.gameobject.Fireball": {"_Aim": "Initial"}})");
  }
  gameobject::Pet_BT& CallPet(const Player& owner, Vec3 place) {
    const std::string loid = gameobject::AddToLocation("pet_trial", gameitem::GameItem::Type::Pet, {place, {}})->loid();
    game::TQEvents::SendM2A_CustomEvent(loid, game::TQEvents::PetOwnerParams{{"owner"}, owner.heroID()});
    Until("the pet to appear", [] { return Any<gameobject::Pet_BT>(); });
    return *Any<gameobject::Pet_BT>();
  }
};

TEST_F(CreatureTasks, LineOfSightCanIgnoreEnemiesAndObjectsButNoWall) {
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

TEST_F(CreatureTasks, TasksReportDistanceAndDirectionToTarget) {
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
      "enemy_skeleton", Entry() + R"(, "rpg.BehaviorTreeParams": {"_Params": {
      "self": {"_Type": "GameItemObject", "_GameItemObject": "*/foe"},
      "goal": {"_Type": "GameObject", "_GameObject": "*/goal"}}})",
      R"({"name": "goal", "position": [23, 0, 10]}, {"id": "zone", "item": "inter_trigger", "position": [11, 0, 7]})"));
  Frames(3);
  SetOn(player);
  Until(
      "the creature to reach its place",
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

TEST_F(CreatureTasks, NestSpawnsOnlyWhenPathToHeroIsShortEnough) {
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

TEST_F(CreatureTasks, BoxThrownByCreatureAppearsInLocation) {
  Play(Yard("enemy_wolf", R"("#######", "#@,,s,#", "#######")", R"(, "s": {"item": "enemy_spitter",
      "rpg.gameobject.Enemy_BT": {"_FireballType": "Interaction", "_FireballPrefab": "inter_box"}})"));
  Until(
      "a box", [] { return Count("inter_box") == 1; }, 6);
}

TEST_F(CreatureTasks, DeadCreaturesInListAreNotCounted) {
  AddFile("Trees/trial.tree", R"(like Trees/creature
var pack EnemyList
var living int = 9
senses:
  Repeat GetAliveEnemiesCount $pack $living
)");
  Play(Field("enemy_skeleton", Entry(), R"({"id": "wolf", "item": "enemy_wolf", "position": [29, 0, 3]})"));
  Wait(0.6f);
  EXPECT_EQ(Variable<SharedInt>("living"), 0);
  Host()->behaviorTree()->SetVariable("pack", rt::Value::Box(bt::SharedEnemyList::Held{
                                                  Host()->behavior()->asEnemy(), Host("wolf")->behavior()->asEnemy()}));
  Frames(2);
  EXPECT_EQ(Variable<SharedInt>("living"), 2);

  Wound("wolf", 1000);
  Frames(3);
  EXPECT_TRUE(Host("wolf") && Variable<SharedInt>("living") == 1);
  Until(
      "the wolf's body to disappear", [] { return !Host("wolf"); }, 8);
  Frames(2);
  EXPECT_EQ(Variable<SharedInt>("living"), 1);
}

TEST_F(CreatureTasks, PetCanIdleAheadOfItsOwner) {
  AddFile("Trees/trial.tree", "like Trees/pet\nleisure:\n  SkillPetIdleMove AheadRandom $petOwner 0.3 0.4\n");
  DefinePet();
  Player& player = Play(Place(R"("rows": [",,,,,,,,,", ",,,,,,,,,", ",,,,@,,,,", ",,,,,,,,,", ",,,,,,,,,"])"));
  gameobject::Pet_BT& pet = CallPet(player, player.position() + rt::kForward);
  for (float east : {1.0f, -1.0f}) {
    player.Run({east, 0}, 0.5f);
    Wait(3);
    std::set<float> stops;
    for (int frame = 0; frame < 150; ++frame, Frames()) {
      if (AnimatorState::GetStateHash(pet.animator()) != rt::HashName("idle")) continue;
      const Vec3 offset = pet.transform().position() - player.position();
      EXPECT_GT(offset.x * east, 1);
      EXPECT_NEAR(offset.Length(), 3, 0.5f);
      stops.insert(std::round(offset.z * 2));
    }
    EXPECT_GT(stops.size(), 1u);
  }
}

TEST_F(CreatureTasks, PetShootsDownwardsOnlyFromHighMuzzle) {
  AddFile("Trees/trial.tree", R"(like Trees/pet
$ranged = true
blow:
  EnemyAttack _AttackAnimation=RangedAttack _MaxAttackAngle=10
)");
  AddFile("Trees/dull.tree", "Forever");
  DefinePet();
  std::vector<Player*> players =
      PlayOnline(Field("enemy_nest", R"(, "rpg.gameobject.AutoBehaviorTree": {"_Behavior": "Trees/dull"})"), 2);
  gameobject::Pet_BT& pet = CallPet(*players[0], players[0]->PlaceOf("foe") - Vec3{5, 0, 0});

  // How steeply the next one rises.
  auto shoot = [&] {
    const float health = Health();
    Until(
        "the pet's shot", [] { return Any<gameobject::Fireball>(); }, 4);
    const float rise = Any<gameobject::Fireball>()->transform().forward().y;
    Until(
        "the guest to see it", [&] { return players[1]->Do([] { return bool(Any<gameobject::Fireball>()); }); }, 0.3f);
    Wait(0.6f);
    EXPECT_EQ(Health(), health - 3);
    EXPECT_EQ(players[1]->Do([] { return Health(); }), health - 3);
    return rise;
  };
  EXPECT_NEAR(shoot(), 0, 0.001f);
  pet._FireballPoint->SetLocalPosition({0, 1.5f, 0});
  EXPECT_LT(shoot(), -0.2f);
}

TEST_F(CreatureTasks, CreatureKilledWhileFrozenLeavesFrozenBody) {
  AddFile("Effects/statue.object.json", R"({"name": "statue", "AutoEffect": {"_DestroyDelay": 3}})");
  const std::string wolves = fmt::format(
      R"({{"id": "iced", "position": [27, 0, 3], {0}, "_FrozenDeadBody": "Effects/statue"}}}},
         {{"id": "thawed", "position": [27, 0, 11], {0}, "_FrozenDeadBody": "Effects/statue"}}}},
         {{"id": "plain", "position": [29, 0, 7], {0}}}}})",
      R"("item": "enemy_wolf", "rpg.gameobject.Enemy_BT": {"_DeadBody": "Effects/Creatures/husk")");
  std::vector<Player*> players = PlayOnline(Field("enemy_wolf", "", wolves), 2);
  const std::tuple<const char*, float, std::string> cases[] = {
      {"foe", 30, ""}, {"iced", 30, "statue"}, {"thawed", 0.2f, "husk"}, {"plain", 30, "husk"}};
  Wait(0.6f);
  for (auto& [loid, duration, body] : cases)
    game::TQEvents::SendA2A_Freeze(players[0]->heroID(), {.target = loid, .duration = duration});
  Wait(0.5f);
  for (auto& [loid, duration, body] : cases) Wound(loid, 1000);
  Wait(0.3f);

  for (Player* player : players)
    player->Do([&] {
      for (auto& [loid, duration, body] : cases) {
        ASSERT_TRUE(Host(loid)) << loid;
        std::string left;
        for (AutoEffect* one : rt::World::current().All<AutoEffect>())
          if ((one->name() == "statue" || one->name() == "husk") &&
              Distance(one->transform().position(), Host(loid)->transform().position()) < 0.5f)
            left += one->name();
        EXPECT_EQ(left, body) << loid;
        EXPECT_EQ(Host(loid)->object().GetInChildren<rt::Renderer>()->enabled(), body.empty()) << loid;
      }
    });
  // The one without a body falls by its clip, which the ice had stopped.
  for (Player* player : players)
    Until(
        "the bodies to disappear", [&] { return player->Do([] { return !Any<Enemy_BT>(); }); }, 4);
}

}  // namespace
}  // namespace creatures_test
