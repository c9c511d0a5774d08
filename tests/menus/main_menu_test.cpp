#include "foundation/url.h"
#include "menu_test.h"
#include "net/net_server.h"
#include "runtime/core/files.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/image.h"
#include "services/social/social.h"
#include "shell/saves/story_complete_data.h"
#include "ui/menus/hero_customisation_textures.h"
#include "ui/menus/pictures/hero_customisation_render.h"
#include "ui/menus/pictures/hero_render.h"
#include "ui/menus/scenes/final.h"

namespace {

using namespace rpg;
using kit::Player;
using kit::UiDriver;

TEST_F(MenuTest, SlotsAreListedNewestFirst) {
  Player& player = Launch(kit::Hands::Gamepad);
  for (auto [index, minute] : {std::pair{0, 10}, {1, 99}, {2, 30}, {99, 20}}) AddSlot(index, minute);
  App::zipProvider().Delete("saves/1/info");
  ShowMenu();
  EXPECT_EQ(NamesBelow(*menu()._Single._GameSlots), (Names{"Slot2", "Slot99", "Slot0", "New", "Delete"}));
  EXPECT_EQ(NamesBelow(*menu()._Couch._GameSlots), (Names{"Slot2", "Slot99", "Slot0", "New"}));

  player.Press("Delete");
  EXPECT_EQ(NamesBelow(UiDriver::Find("_DeleteGameSaveWindow/Rows")->transform()),
            (Names{"Slot2", "Slot99", "Slot0", "Slot1"}));
  player.Press("_DeleteGameSaveWindow/Slot99");
  EXPECT_TRUE(player.Read("_ConfirmDeletionWindow").starts_with(player.Read("_DeleteGameSaveWindow/Slot99")));
  player.Tap(ControlType::Cancel);
  EXPECT_TRUE(App::HasSave(99));
  player.Press("_DeleteGameSaveWindow/Slot99");
  player.Press("Yes");
  EXPECT_FALSE(App::HasSave(99));
  EXPECT_EQ(rt::Focus::selected(), UiDriver::Find("_DeleteGameSaveWindow/Slot0"));
  EXPECT_EQ(NamesBelow(*menu()._Couch._GameSlots), (Names{"Slot2", "Slot0", "New"}));
}

TEST_F(MenuTest, SlotPicturesAreFreedWithMenu) {
  Launch();
  for (int index : {0, 1, 2}) AddSlot(index, index);
  ShowMenu();
  Frames(3);
  rt::Ref picture = UiDriver::Find("_Single/Slot1/_Icon")->Get<rt::Image>()->_Texture;
  EXPECT_TRUE(picture && picture->width() == 256 && !picture->readable());
  EXPECT_TRUE(rt::World::current().All<ui::HeroRender>(true).empty());
  ShowMenu();
  EXPECT_FALSE(picture);
}

TEST_F(MenuTest, SavedGameStartsOfflineAfterLeavingLobby) {
  Launch();
  AddSlot(0, 0);
  ShowMenu();
  menu().SetGameMode(game::GameMode::Coop);
  App::server().Disconnect();
  menu().UI_OnSingle();
  menu().PlaySave_Single(0);
  Frames(3);
  EXPECT_TRUE(App::server().offlineMode() && App::server().inGame());
}

TEST_F(MenuTest, NewArenasAndTrophiesAreHighlightedOnlyOnce) {
  Player& player = Launch();
  AddSlot(0, 0, 3);
  ShowMenu();
  EXPECT_FALSE(player.Sees("_GraveyardEvent/_ButtonPlay") || player.Sees("_TrophiesObject"));
  EXPECT_TRUE(player.Sees("_HalloweenEvent"));
  menu().SetGameMode(game::GameMode::Coop);
  EXPECT_FALSE(player.Sees("_GraveyardEvent") || player.Sees("_HalloweenEvent")) << "there the lobby needs the room";

  AddSlot(0, 0, 4);
  App::SaveCustomData(App::STORY_COMPLETE_DATA_NAME,
                      App::StoryCompleteData{.heroes = {{}, {}, {}}, .princessSaved = true});
  for (bool isNew : {true, false}) {
    ShowMenu();
    EXPECT_TRUE(player.Sees("_GraveyardEvent/_ButtonPlay"));
    EXPECT_EQ(player.Sees("_GraveyardEvent/_OpenEffect"), isNew);
    EXPECT_EQ(player.Sees("_TrophyStory/_Effect"), isNew);
  }
  EXPECT_TRUE(App::social()->IsAchievementComplete("questSavePrincessFinal"));

  for (const char* control : {"Citadel", "_ButtonExit", "_ButtonPlay"}) player.Select(control);
  player.Press("_TrophyStory/_Button");
  UntilShown();
  machine().Picture("ending");
  const ui::Final& ending = *rt::World::current().All<ui::Final>().at(0);
  EXPECT_EQ(std::ranges::count_if(
                ending.transform().children(),
                [](auto* child) { return child->name() == "_HeroAvatars" && child->object().activeSelf(); }),
            3);
  EXPECT_TRUE(ending._Princess->activeSelf() && !ending._Ship->activeSelf() && !ui::Final::overrideStoryData());
  player.Press("_SkipButton");
  player.Until("the main menu", App::isInMainMenu);
}

TEST_F(MenuTest, EverythingInMenuIsReachableByGamepad) {
  Player& player = Launch(kit::Hands::Gamepad);
  AddSlot(0, 0, 5);
  App::social()->CompleteAchievement("survivalGraveyard");
  App::SaveCustomData(App::GF_STORY_COMPLETE_DATA_NAME, App::StoryCompleteData());
  App::SaveSocial();
  rt::WriteFile(machine().folder() + "/sconfig", R"({"halloween": true, "news": {"newsNumber": 1}})");
  Restart(machine());
  Frames(6);
  machine().Picture("all");
  EXPECT_EQ(kit::LayoutFaults(menu().object()), Names());
  for (const char* control : {"_TrophyGloamfen/_Button", "_TrophySurvival/_Button", "_HalloweenEvent/_ButtonPlay",
                              "_GraveyardEvent/_ButtonPlay", "_HasNewsSign"})
    player.Select(control);
  player.Tap(ControlType::Submit);
  EXPECT_TRUE(menu().topWindow());
  player.Tap(ControlType::Cancel);
  EXPECT_TRUE(player.Sees("_GraveyardEvent/_Score") &&
              !UiDriver::Find("_GraveyardEvent/_ButtonScores")->Get<rt::Button>())
      << "there is no list to open";
}

TEST_F(MenuTest, EachArenaButtonStartsItsArenaWithoutSaving) {
  Player& player = Launch(kit::Hands::Mouse);
  AddSlot(0, 0, 5);
  App::SaveSettings();
  rt::WriteFile(machine().folder() + "/sconfig", R"({"halloween": true})");
  Restart(machine());
  for (auto [button, arena] : {std::pair{"_GraveyardEvent/_ButtonPlay", "level_survival_graveyard"},
                               {"Citadel", "level_citadel_keep"},
                               {"_HalloweenEvent/_ButtonPlay", "level_survival_halloween"}}) {
    player.Press(button);
    player.Press("Done");
    player.Until(arena, [&] { return player.isPlaying(); });
    EXPECT_EQ(player.locationID(), arena);
    player.Wait(1);
    player.Listen();
    player.Press("OpenPause");
    Frames(6);
    machine().Picture(arena);
    player.Press("_PauseWindow/Exit");
    player.Until("the main menu", App::isInMainMenu);
    UntilShown();
    EXPECT_EQ(NamesBelow(*menu()._Single._GameSlots), (Names{"Slot0", "New", "Delete"})) << arena;
  }
}

TEST_F(MenuTest, EveryEndingLeadsBackToMenu) {
  Player& player = Play("level_camp", kit::Hands::Gamepad);
  for (const char* scene : {"final1", "final_gf", "coming_soon"}) {
    App::LoadNonGameScene(scene);
    UntilShown();
    machine().Picture(scene);
    for (const ui::Final* ending : rt::World::current().All<ui::Final>())
      EXPECT_EQ(ending->_Ship->activeSelf(), scene == std::string("final1"));
    Wait(0.3f);
    player.Tap(ControlType::Submit);
    player.Until("the main menu", App::isInMainMenu);
    UntilShown();
  }
}

TEST_F(MenuTest, NewsOpensOnceAndLinksOnlyToWebPages) {
  Names opened;
  Prepare([&] { vald::Url::SetOpener([&](const std::string& url) { opened.push_back(url); }); });
  Player& player = Launch(kit::Hands::Gamepad);
  rt::WriteFile(machine().folder() + "/sconfig", R"({"news": {"newsNumber": 2, "autoOpen": true, "items": [
    {"localizations": {"en": {"text": "<b>Geese</b>", "url": "file:///etc/passwd"}}},
    {"localizations": {"fr": {"text": "Oies"}}},
    {"localizations": {"en": {"text": "Ink", "url": "https://thornquill.example/ink"}}}]}})");
  Restart(machine());
  Frames(6);
  machine().Picture("news");
  EXPECT_EQ(player.Read("_News/Rows"), "<b>Geese</b> Ink");
  Wait(0.3f);
  for (auto control : {ControlType::Submit, ControlType::Down, ControlType::Submit, ControlType::Cancel})
    player.Tap(control);
  EXPECT_EQ(opened, Names{"https://thornquill.example/ink"});
  player.Press("_ButtonExit");
  Restart(machine());
  EXPECT_FALSE(menu().topWindow() || player.Sees("_HasNewsSign"));
}

TEST_F(MenuTest, PortraitShowsChosenLookOrAnimalHead) {
  Launch();
  auto paint = [](gameitem::Hero::Customisation look, int head = 0, int variation = 0) {
    return ui::HeroCustomisationRender::Render(look, 64, head, variation)->ToPng();
  };
  std::set<std::string> pictures{paint({}), paint({}, 1, 0), paint({}, 1, 3)};
  for (int i = 1; i < 5; ++i)
    pictures.insert({paint({.hair = i + 1}), paint({.glasses = i}), paint({.mask = i}), paint({.body = i + 1})});
  EXPECT_EQ(pictures.size(), 19u);
  EXPECT_EQ(paint({.hair = 2, .glasses = 1, .mask = 3}, 1), paint({}, 1));

  using Faces = ui::HeroCustomisationTextures;
  auto hero = GameHelpers::CreateHero(false, false);
  Faces::ReinitForHeroes({{hero, 0}}, 0);
  rt::Ref first = Faces::GetFullSprite(hero->instanceID());
  ASSERT_TRUE(first);
  Faces::AddHero(hero, 0, 1);
  EXPECT_TRUE(!first && Faces::GetFullSprite(hero->instanceID()) && !Faces::GetFullSprite(""));
}

// With PICTURES set, it also takes one of each.
TEST_F(MenuTest, FilledWindowsFitEveryScreenInGerman) {
  Player& player = Launch(kit::Hands::Mouse);
  for (int index = 0; index < 8; ++index) AddSlot(index, index * 200, index + 1);
  App::SaveCustomData(App::STORY_COMPLETE_DATA_NAME, App::StoryCompleteData());
  App::SetLanguage("de-DE");
  App::InitGraphicsSettings({{1280, 800}, {1600, 900}});
  ShowMenu();
  Frames(8);
  // "-" takes a window away again.
  for (std::string step : {"_ButtonSingle",
                           "_Single/New",
                           "Next",
                           "-",
                           "Delete",
                           "_DeleteGameSaveWindow/Slot7",
                           "-",
                           "-",
                           "OpenAchievements",
                           "-",
                           "OpenOptions",
                           "_ToggleControls",
                           "_ToggleGraphics",
                           "_ToggleGame",
                           "_ToggleLanguage",
                           "-",
                           "About",
                           "_ButtonReport",
                           "-",
                           "-",
                           "_ButtonCouch",
                           "_Couch/Slot7"}) {
    if (step == "-") {
      player.Tap(ControlType::Cancel);
      continue;
    }
    player.Press(step);
    std::ranges::replace(step, '/', '_');
    for (auto [width, height] : {std::pair{1024, 768}, {1792, 768}}) {
      machine().SetScreen(width, height);
      Frames(6);
      machine().Picture(fmt::format("{}_{}", width, step));
      EXPECT_EQ(kit::LayoutFaults(menu().object()), Names()) << step << " at " << width;
    }
  }
}

}  // namespace
