#include "data/game_item_manager.h"
#include "game/events/fights.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "kit/fake_games_service.h"
#include "net/net_server.h"
#include "services/social/social.h"
#include "small_world.h"

namespace {

namespace TQEvents = rpg::game::TQEvents;
using ServicesTest = SmallWorldTest;

TEST_F(ServicesTest, AchievementProgressIsSharedByAllSaveSlots) {
  Launch();
  Play(0, "level_woods");
  TQEvents::SendM2A_OnSecretFound();
  App::social()->SendSurvivalScores("Graveyard", 700);
  App::LoadCamp(false);
  RunUntilShown();
  TQEvents::SendM2A_OnSecretFound();
  Step();
  App::SaveGame();

  Launch();
  EXPECT_EQ(App::social()->GetLeaderboard("Graveyard")->value, 700);
  Play(1, "level_woods");
  EXPECT_FALSE(App::social()->IsAchievementComplete("findSecrets"));
  TQEvents::SendM2A_OnSecretFound();
  Step();
  EXPECT_TRUE(App::social()->IsAchievementComplete("findSecrets"));
  EXPECT_EQ(log.errors(), Lines{});
}

TEST_F(ServicesTest, AchievementsEarnedAfterLastSaveAreKept) {
  Launch();
  App::social()->CompleteAchievement("questSavePrincessFinal");  // in the main menu
  Step();
  Launch();
  EXPECT_TRUE(App::social()->IsAchievementComplete("questSavePrincessFinal"));

  App::social()->SendSurvivalScores("Graveyard", 700);
  Step();
  Launch();
  EXPECT_EQ(App::social()->GetLeaderboard("Graveyard")->value, 700);
}

TEST_F(ServicesTest, GameplayEventsAdvanceAchievements) {
  Launch();
  Play(0, "level_woods");
  game().firstHero()->PutToBackpack(rpg::gameitem::Hero::BackpackType::Backpack,
                                    rpg::gameitem::GameItemManager::CreateGameItem("item_torch"), 1);
  TQEvents::SendA2M_Interact(game().firstHeroID(), "torch");
  RunUntil([] { return App::social()->social().GetAchivement("lightTorches")->currentValue == 1; });
  TQEvents::SendA2A_Die("shovel", rpg::game::DamageType::Explosion);
  TQEvents::SendA2A_Die(game().firstHeroID(), rpg::game::DamageType::Drown);
  Step(5);
  EXPECT_EQ(App::social()->social().GetAchivement("killExplosion")->currentValue, 1);
  EXPECT_TRUE(App::social()->IsAchievementComplete("heroDeathDrown"));
}

TEST_F(ServicesTest, SignInSetsPlayerNameAndUploadsScores) {
  auto service = std::make_shared<kit::FakeGamesService>();
  Boot([&] { vald::GamesService::Set(service); });
  RunUntil([&] {
    service->Answer();
    return App::isInMainMenu();
  });
  App::social()->SendSurvivalScores("Halloween", 40);
  RunUntil([&] {
    service->Answer();
    return std::ranges::count(service->told, "score leaderboard_Halloween 40") > 0;
  });
  EXPECT_EQ(App::server().playerName(), "Ann");
}

TEST_F(ServicesTest, HeroWithCoinsCanBuyCatalogueItem) {
  Launch();
  Play(0, "level_woods");
  auto hero = game().firstHero();
  hero->PutToBackpack(rpg::gameitem::Hero::BackpackType::Backpack,
                      rpg::gameitem::GameItemManager::CreateGameItem("item_sc"), 500);
  EXPECT_GT(game().CanBuyItemAmount(hero->instanceID(), "item_apple"), 0);
}

}  // namespace
