#include "characters/creatures/tree_variables.h"
#include "data/game_item_manager.h"
#include "data/plain_items.h"
#include "engine/animation/animator_state.h"
#include "engine/space/game_object_nav_mesh_area_mask.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/targets.h"
#include "kit/application.h"
#include "kit/game_data.h"
#include "kit/sent_events.h"
#include "kit/tree_test.h"
#include "runtime/anim/animator.h"
#include "shell/game_starts.h"
#include "stage/game_item_object.h"

namespace {

using namespace rpg;
using namespace rpg::bt;
using GameTasksTest = kit::TreeTest;

TEST_F(GameTasksTest, AnimationNumbersMapToStateNames) {
  const char* states[] = {"",
                          "idle",
                          "run",
                          "melee",
                          "die",
                          "attackIdle",
                          "cast",
                          "rangedAttack",
                          "instantRangedAttack",
                          "melee2",
                          "activation",
                          "cast2",
                          "rangedAttack2"};
  for (int number = 0; number < int(std::size(states)); ++number)
    EXPECT_EQ(StateHash(EnemyAnimationType(number)), rt::HashName(states[number])) << number;
}

TEST_F(GameTasksTest, AnimationTasksStartAndAwaitStates) {
  EXPECT_TRUE(Succeeds("Animate cast") && Succeeds("PlayEnemyAnimation Cast"));
  for (const char* line :
       {"IsEnemyInAnimationState Cast", "UntilEnemyInAnimationState Cast", "IsInTransitionOrState"}) {
    log.Clear();
    EXPECT_FALSE(Succeeds(line)) << line;
    EXPECT_TRUE(log.Has("Animator is null")) << line;
  }

  int mirrored = 0;
  AnimatorState::onCoopNewState().Add(tree.get(), [&](rt::Animator&, rt::NameHash) { ++mirrored; });
  for (std::string ask : {"Animate cast", "PlayEnemyAnimation Cast"}) {
    body = &Make(R"({"Animator": {"_Controller": {
      "states": [{"name": "rest"}, {"name": "wave", "tag": "cast", "clip": {"length": 2}}],
      "transitions": [{"to": "wave", "trigger": "cast", "name": "raise", "duration": 0.6},
                      {"from": "wave", "to": "rest", "atEnd": true}]}}})");
    Run("Sequence\n  " + ask + "\n  UntilEnemyInAnimationState Cast");
    rt::Ref<rt::BehaviorTree> waiting = tree;
    auto frames = [](int count) {
      for (int i = 0; i < count; ++i) AnimatorState::Update(), Frames();
    };
    frames(2);
    EXPECT_TRUE(Succeeds("IsInTransitionOrState _Transition=raise"));
    frames(3);
    EXPECT_FALSE(Succeeds("IsInTransitionOrState _Transition=raise _State=rest"));
    EXPECT_TRUE(Succeeds("IsInTransitionOrState _State=wave") && Succeeds("IsEnemyInAnimationState Cast"));
    EXPECT_FALSE(Succeeds("IsEnemyInAnimationState Idle") || waiting->isCompleted());
    frames(8);
    EXPECT_TRUE(waiting->isCompleted());
  }
  EXPECT_EQ(mirrored, 2);
}

TEST_F(GameTasksTest, TargetCountsAsDeadWithoutHealthOrSceneObject) {
  kit::SetTable("enemies", "id, health\nenemy_rat, 20");
  kit::StartGameData();
  gameitem::Enemy::SetHealthMultilier(1);
  location::Location cellar;
  cellar.Init("level_cellar", nullptr);
  auto* rat = cellar.AddRuntimeObject(gameitem::GameItemManager::CreateGameItem("enemy_rat"), game::Transformation(),
                                      nullptr, "rat");
  location::Enemy& enemy = *rat->behaviorAs<location::Enemy>();
  auto& figure = world.Create("rat").Add<gameobject::GameItemObject>();
  auto wrapper = std::make_shared<SceneTargetWrapper>(gameobject::SceneTarget(cellar.objects["rat"], &figure));

  int asked = 0;
  GameObjectNavMeshAreaMask::SetLocator([&](const std::string& loid) { return asked += loid == "rat", std::nullopt; });
  Run("var target SceneTarget\nvar mask int = 7\nOn setTarget $target\nRepeat GetNavMeshAreasMask $target $mask");
  Frames();
  EXPECT_TRUE(Get<int>("mask") == 0 && asked == 0);
  tree->SendEvent("setTarget", wrapper);
  Frames();
  EXPECT_EQ(asked, 1);
  EXPECT_EQ(*tree->Find<SharedSceneTarget>("target"), wrapper);

  EXPECT_TRUE(wrapper->alive());
  enemy.SetEnemyHealth(0);
  EXPECT_FALSE(wrapper->alive());
  enemy.SetEnemyHealth(5);
  world.DestroyImmediate(&figure.object());
  EXPECT_FALSE(wrapper->alive() || SceneTargetWrapper(gameobject::SceneTarget()).alive());
}

using TasksInGameTest = kit::ApplicationTest;

TEST_F(TasksInGameTest, ItemCanBeCreatedMovedAndRemoved) {
  Launch();
  EXPECT_EQ(EnemyAnimationNames::DeadHash, rt::HashName("dead"));
  App::StartSingle(0, {}, {}, "level_camp");
  RunUntilShown();
  rt::Resources::AddFile("crane.tree", R"(
var item GameItem fills _GameItem
var loid text fills _StoreLOID
var figure object
var bound GameItemObject
Sequence
  CreateGameItem hp_crate
  PutOnLocation _Position=[1 0 2]
  InstantiateGameItem _LOID=$loid _Drop=true
  CreateGameItem hp_nothing
  PutOnLocation
  InstantiateGameItem
  RemoveFromLocation
  Until $figure
  SetPosition $figure [5 0 6]
  Until $bound
  RemoveFromLocation $bound _LOID=another
  RemoveFromLocation _LOID=$loid)");
  rt::Resources::AddFile(gameitem::GameItemManager::CreateGameItem("hp_crate")->GetPrefabPath() + ".object.json",
                         R"({"rpg.gameobject.GameItemObject": {}})");
  auto& tree = rt::World::current().Create("crane").Add<rt::BehaviorTree>();
  tree.Run(rt::Resources::Load<rt::TreeAsset>("crane"));
  kit::SentEvents sent;
  tree.Tick();

  const std::string loid = *tree.Find<rt::tree::SharedText>("loid");
  ASSERT_TRUE(App::game()->location()->Exist(loid));
  ASSERT_EQ(sent.types(), std::vector{game::TQEventType::M2A_GameItemAdded});
  auto* added = sent[0].As<game::TQEvents::GameItemAddedParams>();
  EXPECT_TRUE(added->loid == loid && added->itemID == "hp_crate" && added->position == game::Position(1, 0, 2));

  rt::Ref figure = gameobject::GameItemObject::GetByLOID(loid);
  ASSERT_TRUE(figure && figure->initialized());
  tree.SetVariable("figure", figure);
  tree.Tick();
  EXPECT_EQ(App::game()->location()->GetObject(loid)->transform().position, game::Position(5, 0, 6));
  tree.SetVariable("bound", figure);
  tree.Tick();
  EXPECT_FALSE(App::game()->location()->Exist(loid));
  EXPECT_TRUE(sent.back().eventType() == game::TQEventType::M2A_GameItemDeleted && sent.back().receiver() == loid);
  EXPECT_EQ(std::ranges::count(sent.types(), game::TQEventType::M2A_GameItemDeleted), 1) << "what is gone stays so";
  End();
}

}  // namespace
