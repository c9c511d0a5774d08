#include "app/app.h"
#include "app/game_state.h"
#include "data/game_item_manager.h"
#include "game/events/heroes.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/location/location.h"
#include "input/game_input.h"
#include "kit/devices.h"
#include "shell/client_events.h"
#include "shell/saves/story_complete_data.h"
#include "shell/settings.h"
#include "small_world.h"
#include "ui/hud/hud.h"

namespace {

using namespace rpg;
using App::State;
namespace TQEvents = game::TQEvents;

struct SceneFlowTest : SmallWorldTest {
  SceneFlowTest() { Launch(); }

  static double SecondsUntilShown() {
    double start = vald::GameTime::realTime();
    RunUntilShown();
    return vald::GameTime::realTime() - start;
  }
};

TEST_F(SceneFlowTest, KeyBindingsSurviveIntroAndRestart) {
  ASSERT_TRUE(GameInput::ListenForBinding(GameInput::singlePlayerInput(), ControlType::Dig, InputType::Keyboard));
  kit::Keyboard().Tap(SDL_SCANCODE_K);
  Step(3);
  App::LoadNonGameScene("intro");
  RunUntilShown();
  App::UpdateSettings();
  App::SaveSettings();
  Launch();
  EXPECT_EQ(GameInput::singlePlayerInput()->GetBindingName(ControlType::Dig, InputType::Keyboard), "K");
}

TEST_F(SceneFlowTest, NewGameGoesThroughIntroToTutorial) {
  App::StartSingle(-1);
  EXPECT_EQ(game().currentLocationID(), "level_tutorial_v2");
  Step(20);
  EXPECT_TRUE(scene() == "empty" && App::state() == State::LoadCleanUpScene && App::lockHeroControl());
  EXPECT_EQ(rt::Clock::current().timeScale, 0);
  Step();
  EXPECT_EQ(App::state(), State::LoadScene);
  RunUntilShown();
  EXPECT_TRUE(scene() == "intro" && App::state() == State::NonGameScene);

  App::LoadTutorial();
  EXPECT_NEAR(SecondsUntilShown(), 10.4, 0.4);  // the title of the chapter
  EXPECT_TRUE(App::state() == State::Game && App::isSingle() && !App::lockHeroControl());
  EXPECT_TRUE(game().location()->Exist("shovel") && game().location()->Exist("shield"));
  EXPECT_FALSE(game().firstHero()->weapon());
  EXPECT_FLOAT_EQ(game().firstHero()->health(), 0.7f * float(game().firstHero()->maxHealth()));

  App::gameParams()->hud->onUI = OnUIType::OnShop;
  Step();
  EXPECT_TRUE(App::onUI() == OnUIType::OnShop && App::lockHeroControl());
  App::LoadMainMenu();
  RunUntilShown();
  EXPECT_TRUE(App::isInMainMenu() && !App::isSingle());
  EXPECT_EQ(log.errors(), Lines());

  Launch();
  Play(0, {});
  EXPECT_EQ(scene(), "level_tutorial_v2") << "the hero is kept from the first step on";
}

TEST_F(SceneFlowTest, BrazierSavesGameAndNextStartRestoresIt) {
  Play(3, "level_woods");
  std::string id = game().firstHeroID();
  TQEvents::SendM2A_Transform(id, game::Transformation(game::Position(4, 0, 5)).Clone());
  Step(2);
  game().location()->DeleteObject("shovel");
  game().gameVariables()->SetGlobalQuestVariable("met", "smith");
  TQEvents::SendM2A_AddExperience(id, 3);
  TQEvents::SendM2A_Interacted("torch", id);
  Step(2);
  game().location()->DeleteObject("shield");
  TQEvents::SendM2A_Interacted("no torch", id);
  Step(2);
  EXPECT_EQ(log.errors(), Lines());

  Launch();
  Play(3, {});
  EXPECT_EQ(scene(), "level_woods");
  EXPECT_EQ(game().firstHeroID(), id);
  EXPECT_EQ(game().firstHero()->levelExperience(), 3);
  EXPECT_LT(rt::Distance(game().GetHeroTransform(id)->position.asVector(), {4, 0, 5}), 0.05f);
  EXPECT_TRUE(!game().location()->Exist("shovel") && game().location()->Exist("shield"));
  EXPECT_EQ(game().gameVariables()->GetGlobalQuestVariable("met"), "smith");
  EXPECT_EQ(log.errors(), Lines());
}

TEST_F(SceneFlowTest, TooLargeLocationIsReportedAndNotSaved) {
  Play(0, "level_woods");
  App::SaveGame();
  const std::string before = App::LoadLocationState("level_woods");
  auto club = gameitem::GameItemManager::CreateGameItem<gameitem::GameItemInstance>("weapon_club");
  club->ReplaseInstanceID(std::string(5 << 20, 'x'));
  game().DropGameItem(club, 1, {}, game::Game::DropType::Other);
  App::SaveGame();
  EXPECT_EQ(notices(), Lines{"place_not_saved"});
  EXPECT_EQ(App::LoadLocationState("level_woods"), before);
  EXPECT_TRUE(log.Has("it is too large"));
}

TEST_F(SceneFlowTest, ChapterTitleShowsOnlyWhenChapterBegins) {
  for (bool open : {false, true}) {
    Play(-1, "level_c2_big_gate");
    if (open) game().gameVariables()->OpenLevel("level_c2_tavern_out");
    ClientEvents::Subscribe("HUD", {"notification"});
    App::LoadMap();
    EXPECT_NEAR(SecondsUntilShown(), open ? 10.2 : 2.4, 0.3);
    EXPECT_EQ(App::state(), State::Map);
    ClientEvents::SendEvent("notification");
    ClientEvents::PopEvents("HUD", "notification", [](auto&) { ADD_FAILURE() << "it has outlived its scene"; });
    App::LoadMainMenu();
    RunUntilShown();
    App::StartSingle(App::currentSaveIndex());
    EXPECT_NEAR(SecondsUntilShown(), 2.4, 0.3) << "continued";
  }
  EXPECT_EQ(log.errors(), Lines());
}

TEST_F(SceneFlowTest, RepeatedEndingDoesNotOverwriteFirstResult) {
  Play(0, "level_woods");
  for (const char* princess : {"true", ""}) {
    game().gameVariables()->SetGlobalQuestVariable("princess_protected", princess);
    game().gameVariables()->SetGlobalQuestVariable("on_story_complete", "true");
    App::LoadNonGameScene("intro");
    RunUntilShown();
    EXPECT_TRUE(scene() == "intro" && game().currentLocationID() == "level_c3_bandits_camp");
  }
  EXPECT_FALSE(App::GetStoryCompleteData(true));

  Play(0, {});
  game().gameVariables()->SetGlobalQuestVariable("gf_on_story_complete", "true");
  TQEvents::SendM2M_LoadScene("quest", "intro");
  Step(2);
  RunUntilShown();
  EXPECT_TRUE(scene() == "final_gf" && game().currentLocationID() == "level_gloamfen_04");

  Launch();
  EXPECT_TRUE(App::GetStoryCompleteData(false).value().princessSaved);
  EXPECT_EQ(App::GetStoryCompleteData(true).value().heroes.size(), 1u);
}

TEST_F(SceneFlowTest, NewDungeonIsSavedWithStartPosition) {
  for (bool hasStart : {true, false}) {
    App::StartSingle(-1, {}, {}, "level_random_dungeon01");
    RunUntil(
        [] { return App::gameParams() && scene() != "empty" && App::isLoadingShown() && App::gameParams()->level; });
    Step(30);
    ASSERT_TRUE(App::isLoadingShown() && !game().hasCurrentLocationSave());
    auto& dungeon = dynamic_cast<HandMadeDungeon&>(*App::gameParams()->dungeon);
    dungeon.transform().SetPosition({7, 0, 0});
    if (hasStart) dungeon.dungeonStartPoints = {&dungeon.transform()};
    dungeon.Finish();
    RunUntilShown();
    EXPECT_TRUE(game().hasCurrentLocationSave());
    EXPECT_EQ(App::currentSave()->LoadString("game").find(R"("x":7.0)") != std::string::npos, hasStart);
    App::LoadMainMenu();
    RunUntilShown();
  }
  EXPECT_EQ(log.errors(), Lines());
}

TEST_F(SceneFlowTest, NewDestinationReplacesOneBeingLoaded) {
  Play(-1, "level_camp");
  for (int frames = 20; frames < 30; ++frames) {
    App::LoadLevel("level_woods");
    Step(frames);
    App::LoadCamp(false);
    RunUntilShown();
    EXPECT_EQ(scene(), "level_camp") << frames;
  }
  EXPECT_EQ(log.errors(), Lines());
}

TEST_F(SceneFlowTest, FailedLoadFallsBackToCampThenMenu) {
  const std::pair<std::string, std::string> faults[] = {
      {"Scenes/@.scene.json", R"({"objects": []})"},  // no level
      {"Scenes/@.scene.json", "{"},
      {"Locations/@.location.json", "{"},
  };
  for (auto [file, text] : faults) {
    for (bool campToo : {false, true}) {
      SCOPED_TRACE(file + text);
      Launch([&, file = file, text = text] {
        for (const char* id : {"level_woods", campToo ? "level_camp" : "level_woods"})
          rt::Resources::AddFile(std::string(file).replace(file.find('@'), 1, id), text);
      });
      Play(-1, "level_woods");
      EXPECT_EQ(scene(), campToo ? "MainMenu" : "level_camp");
      EXPECT_EQ(notices(), campToo ? Lines{"scene_failed"} : Lines());
    }
  }

  Launch();
  Play(-1, "level_woods");
  App::LoadLevel("../level_nowhere");
  RunUntilShown();
  EXPECT_TRUE(scene() == "level_camp" && game().previousLocationID() == "level_woods");
  App::LoadNonGameScene("nowhere");
  RunUntilShown();
  EXPECT_EQ(scene(), "level_camp");

  for (int again = 0; again < 3; ++again) App::LoadLevel("level_nowhere");
  EXPECT_FALSE(rt::World::current().isQuitting());
  RunUntilShown();
  EXPECT_EQ(scene(), "MainMenu");
}

TEST_F(SceneFlowTest, MissingMainMenuEndsGameWithFailure) {
  Boot([] { rt::Resources::AddFile("Scenes/MainMenu.scene.json", R"({"objects": []})"); });
  RunUntil([] { return rt::World::current().isQuitting(); });
  EXPECT_TRUE(App::hasFailed());
}

}  // namespace
