#include "ai/tasks/enemy_animation_names.h"
#include "characters/creatures/auto_behavior_tree.h"
#include "creatures_kit.h"
#include "data/game_item_manager.h"
#include "engine/animation/animator_state.h"
#include "game/hero/new_heroes.h"
#include "runtime/anim/animator.h"
#include "runtime/scene/world.h"

namespace creatures_test {
namespace {

class EachCreature : public CreatureTest, public testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(, EachCreature,
                         testing::Values("enemy_wolf", "enemy_skeleton", "enemy_spitter", "enemy_imp", "enemy_nest"),
                         [](const auto& info) { return std::string(info.param); });

TEST_P(EachCreature, HurtsWhoStandsStill) {
  Player& player = Play(Yard(GetParam()));
  player.Until(
      "to be hit", [&] { return Blows(player) > 0; }, 15);
  machine().Picture("hit");
}

TEST_P(EachCreature, IsBeatenWithTheShovelAndLeavesTheLocation) {
  Player& player = Play(Yard(GetParam()));
  GameHelpers::GiveStartItemsToHero(player.hero(), false);
  const int experience = player.hero().levelExperience();
  player.Attack("foe");
  machine().Picture("beaten");
  player.Fight();
  player.Until(
      "the body to go", [] { return !Host() && !App::game()->location()->Exist("foe"); }, 8);
  EXPECT_TRUE(player.hero().level() > 1 || player.hero().levelExperience() > experience);
}

TEST_F(CreatureTest, ItChasesRoundAWall) {
  Player& player = Play(Yard("enemy_skeleton", R"(
      "#######",
      "#,,,,,#",
      "#,@#F,#",
      "#,,#,,#",
      "#######")"));
  player.Until(
      "to be hit", [&] { return Blows(player) > 0; }, 15);
}

TEST_F(CreatureTest, ItIgnoresWhomItCannotReachAndGivesUpWhoHasGone) {
  Player& player = Play(Yard("enemy_skeleton", R"(
      "######################",
      "#,,,,,,,,,,,,,,,,,,,,#",
      "#,,,,,,,,,,,,,,,,@,F,#",
      "######################",
      "#################c####",
      "######################")",
                             R"(, "c": {"id": "caged", "item": "enemy_wolf", "ground": "grass"})"));
  player.Until(
      "to be noticed", [] { return Host()->target().alive(); }, 3);
  EXPECT_FALSE(Host("caged")->target());
  Host()->forceUpdate = true;
  player.fightsOnTheWay = false;
  player.WalkTo({3, 0, 7});
  player.Until(
      "to be forgotten", [] { return !Host()->target().target(); }, 7);
  EXPECT_EQ(Host()->enemyState(), bt::EnemyState::Idle);
}

TEST_F(CreatureTest, ItRestsWhileNobodySeesItButStillDies) {
  Player& player = Play(Yard("enemy_wolf", R"(
      "######################",
      "#@,,,,,,,,,,,,,,,,,F,#",
      "######################")"));
  Wait(1);
  EXPECT_FALSE(Host()->runner()->behaviorEnabled());
  Wound("foe", 1000);
  player.Until(
      "the body to go", [] { return !Host(); }, 8);
}

TEST_F(CreatureTest, ItIsPushedButNotWhileItIsFrozen) {
  Player& player = Play(Yard("enemy_wolf"));
  Wait(0.6f);  // a newcomer can't be hurt
  game::TQEvents::SendA2A_Freeze(player.heroID(), {.target = "foe", .duration = 2});
  Frames(3);
  const rt::Vec3 frozenAt = player.PlaceOf("foe");
  Wound("foe", 1, player.heroID(), {0, 0, 2});
  Wait(1.5f);
  EXPECT_TRUE(Host()->frozen());
  EXPECT_LT(Distance(player.PlaceOf("foe"), frozenAt), 0.15f);

  player.Until(
      "it to thaw and bite", [&] { return !Host()->frozen() && Blows(player) > 0; }, 5);
  const float z = player.PlaceOf("foe").z;
  Wound("foe", 1, player.heroID(), {0, 0, 2});
  Wait(0.4f);
  EXPECT_GT(player.PlaceOf("foe").z, z + 1.2f);
}

TEST_F(CreatureTest, TheSkeletonLosesItsArmourFirst) {
  Play(Yard("enemy_skeleton"));
  Wait(0.6f);
  const std::vector armour = Host()->_ProtectionObjects;
  ASSERT_FALSE(armour.empty());
  Wound("foe", Host()->numbers().protectionHealth - 1);
  Frames(2);
  EXPECT_TRUE(armour.front());
  Wound("foe", 2);
  Frames(2);
  EXPECT_FALSE(armour.front());
  EXPECT_TRUE(Host()->sceneTarget());
}

TEST_F(CreatureTest, AGroupHuntsWhomOneOfThemHasFound) {
  const char* pack = R"("rpg.gameobject.Enemy_BT": {"_EnemyGroup": "pack"})";
  Player& player = Play(Yard("enemy_wolf", R"(
      "##################",
      "#@,n,,,,,,,,,f,,F#",
      "##################")",
                             fmt::format(R"(, "n": {{"id": "near", "item": "enemy_wolf", {0}}},
                                             "f": {{"id": "far", "item": "enemy_wolf", {0}}})",
                                         pack)));
  Wait(0.5f);
  EXPECT_EQ(Host("far")->target().loid(), player.heroID());
  EXPECT_FALSE(Host("foe")->target());
}

TEST_F(CreatureTest, WolvesKeepOutOfATorchsLight) {
  Player& player = Play(Yard("enemy_wolf", R"(
      "################",
      "#,,,,,,,,,,,,,,#",
      "#,,,,,,,,,,,,,,#",
      "#,,@t,,,,,,,,F,#",
      "#,,,,,,,,,,,,,,#",
      "#,,,,,,,,,,,,,,#",
      "################")",
                             R"(, "t": {"id": "torch", "item": "inter_torch"})"));
  App::game()->PutToBackpack(player.heroID(), gameitem::GameItemManager::CreateGameItem("item_torch"), 1);
  player.Use("torch");
  Wait(1);
  Host()->forceUpdate = true;
  Host()->runner()->UpdateBehaviorExecution();
  Host()->SetTarget(gameobject::GameItemObject::GetByLOID(player.heroID())->sceneTarget());
  Wait(10);
  machine().Picture("torch");
  EXPECT_EQ(Blows(player), 0);
  EXPECT_GT(Distance(player.PlaceOf("foe"), player.PlaceOf("torch")), 2);
}

TEST_F(CreatureTest, TheTollKeeperStampsCallsHisMenAndSweeps) {
  Player& player = Play(Yard("enemy_toll_keeper"));
  player.Until(
      "to be stamped", [&] { return Blows(player) > 0; }, 15);
  machine().Picture("stamped");
  EXPECT_EQ(Count("enemy_imp"), 0);
  Wound("foe", 260);
  player.Until(
      "his men", [] { return Count("enemy_imp") == 2; }, 8);
  Wound("foe", 300);
  player.Until(
      "the sweep",
      [&] {
        player.hero().SetHealth(100);
        return AnimatorState::GetStateHash(Host()->animator()) == bt::EnemyAnimationNames::Melee2Hash;
      },
      20);
  EXPECT_LE(Count("enemy_imp"), 4);
}

TEST_F(CreatureTest, AFightEndsAlikeOnTwoPeers) {
  std::vector<Player*> players = PlayOnline(Yard("enemy_nest", R"(
      "############",
      "#,,,,,,,,,,#",
      "#,@,,,,,F,w#",
      "#,,,,,,,,,s#",
      "############")",
                                                 R"(, "w": {"item": "enemy_wolf"}, "s": {"item": "enemy_spitter"})"),
                                            2);
  Wait(1);
  players[0]->Follow(*players[1]);
  players[1]->Attack("foe");
  players[1]->Fight(30);
  Wait(5);
  for (Player* player : players) {
    EXPECT_EQ(player->Nearest("enemy_"), "");
    EXPECT_EQ(player->Do([] { return rt::World::current().All<Enemy_BT>().size(); }), 0u);
  }
  EXPECT_GT(machine(1).Heard(TQEventType::S2S_Dead), 3);  // the nest's brood too
}

}  // namespace
}  // namespace creatures_test
