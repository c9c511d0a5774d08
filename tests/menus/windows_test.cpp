#include <filesystem>

#include "data/global_params.h"
#include "foundation/url.h"
#include "input/game_input.h"
#include "kit/sdl_layer.h"
#include "menu_test.h"
#include "runtime/core/files.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/focus.h"
#include "runtime/ui/image.h"
#include "services/social/social.h"
#include "shell/build_settings.h"
#include "ui/menus/report/user_report_window.h"

namespace {

using namespace rpg;
using kit::Hands;
using kit::Player;
using kit::UiDriver;

class PauseTest : public MenuTest {
 protected:
  Player& Pause(Hands hands) {
    Player& player = Play(Place(R"("rows": ["###", "#@#", "###"])"), hands);
    player.Tap(ControlType::Pause);
    return player;
  }
};

TEST_F(PauseTest, NewResolutionRevertsUnlessConfirmed) {
  Player& player = Pause(Hands::Mouse);
  App::InitGraphicsSettings({{1280, 800}, {1600, 900}, {1920, 1080}});
  App::SetResolution(0);
  App::ApplyGraphicsSettings();
  auto apply = [&] {
    for (const char* button : {"_ToggleGraphics", "_Resolution/Right", "_ApplyGraphicsChangesObject"})
      player.Press(button);
    EXPECT_EQ(rt::Graphics::display().width, 1600);
  };
  player.Press("OpenOptions");
  apply();
  Wait(7);
  EXPECT_EQ(player.Read("_ConfirmGraphicsChangesWindow/_Text"), "Keep this resolution? (3)");
  Wait(3.1f);
  EXPECT_EQ(rt::Graphics::display().width, 1280);
  EXPECT_EQ(player.Read("_Resolution"), "1280x800");

  apply();
  UiDriver::Find("_PauseWindow")->Get<ui::Window>()->CloseWindow();
  EXPECT_EQ(rt::Graphics::display().width, 1280);
  EXPECT_EQ(App::LoadSettings()->graphics.width, 1280);

  player.Tap(ControlType::Pause);
  player.Press("OpenOptions");
  apply();
  player.Press("Yes");
  Wait(11);
  EXPECT_EQ(rt::Graphics::display().width, 1600);
}

TEST_F(PauseTest, DecliningNewResolutionRestoresWindowSize) {
  Player& player = Pause(Hands::Mouse);
  App::InitGraphicsSettings({{1280, 800}, {1600, 900}});
  App::IGraphics& graphics = App::settings().graphics;
  graphics.fullscreen = false;
  std::tie(graphics.windowWidth, graphics.windowHeight) = std::pair(1100, 700);  // by hand
  App::ApplyGraphicsSettings();
  for (const char* button : {"OpenOptions", "_ToggleGraphics", "_Resolution/Left", "_ApplyGraphicsChangesObject"})
    player.Press(button);
  EXPECT_EQ(rt::Graphics::display().width, 1280);
  player.Press("No");
  EXPECT_EQ(rt::Graphics::display().width, 1100);
}

TEST_F(MenuTest, ResolutionIsOfferedOnlyIfScreenListsSizes) {
  Player& player = Launch(Hands::Mouse);
  for (const char* button : {"OpenOptions", "_ToggleGraphics"}) player.Press(button);
  EXPECT_FALSE(player.Sees("_Fullscreen") || player.Sees("_VSync") || player.Sees("_Resolution"))
      << "it lists no sizes";

  App::InitGraphicsSettings({{1280, 800}, {1600, 900}, {1920, 1080}});
  App::ApplyGraphicsSettings();
  ShowMenu();
  for (const char* button : {"OpenOptions", "_ToggleGraphics"}) player.Press(button);
  EXPECT_EQ(player.Read("_Resolution"), "1920x1080") << "until one has been chosen";
  for (const char* button : {"_Resolution/Left", "_ApplyGraphicsChangesObject", "No"}) player.Press(button);
  EXPECT_EQ(rt::Graphics::display().width, 1920);
}

TEST_F(PauseTest, SelectedDifficultyIsApplied) {
  using game::GameDifficulty;
  Launch();
  using Params = std::remove_cvref_t<decltype(GlobalParams::game().GetDifficulty(GameDifficulty::Easy))>;
  for (auto one : {GameDifficulty::Easy, GameDifficulty::Normal, GameDifficulty::Hard})
    const_cast<Params&>(GlobalParams::game().GetDifficulty(one)).canBeChanged = one != GameDifficulty::Easy;
  App::LoadMainMenu();
  UntilShown();
  Player& player = Play("level_camp");
  player.Wait(1);
  player.Listen();
  player.Tap(ControlType::Pause);
  player.Select("_Difficulty");
  machine().Picture("pause");
  player.Tap(ControlType::Right);
  EXPECT_EQ(player.Read("_Difficulty"), "Hard");
  EXPECT_EQ(App::game()->difficulty(), GameDifficulty::Hard);
}

TEST_F(PauseTest, CancelClosesOnlyTopWindow) {
  Player& player = Pause(Hands::Gamepad);
  for (auto [button, inside] :
       {std::pair{"OpenOptions", "_ToggleAudio"}, {"OpenAchievements", "killWolves"}, {"Social/Report", "_Subject"}}) {
    player.Press(button);
    EXPECT_TRUE(player.Sees(inside));
    player.Tap(ControlType::Cancel);
    EXPECT_TRUE(!player.Sees(inside) && player.Sees("Continue")) << button;
  }
  player.Tap(ControlType::Cancel);
  EXPECT_FALSE(player.Sees("Continue"));
}

TEST_F(PauseTest, SecondCouchPlayerCanRebindHisGamepad) {
  Player& player = *PlayOnCouch(Place(R"("rows": ["###", "#@#", "###"])"), 2)[1];
  player.Tap(ControlType::Pause);
  for (const char* button : {"OpenOptions", "_ToggleControls"}) player.Press(button);
  machine().Picture("own_controls");
  player.Tap(ControlType::Submit);
  EXPECT_TRUE(GameInput::IsListeningForBindings());
}

TEST_F(MenuTest, BindingListNamesButtonsOfGamepadInUse) {
  if (kit::isLayeredSDL()) GTEST_SKIP() << "its virtual gamepads have no family";
  Player& player = Launch(Hands::Mouse);
  for (const char* button : {"OpenOptions", "_ToggleControls"}) player.Press(button);
  EXPECT_EQ(player.Read("Rows/Action"), "Attack or use Space");
  kit::Gamepad shapes({.name = "Shapes", .vendor = 0x054c, .product = 0x09cc});
  Frames(3);
  EXPECT_EQ(player.Read("Rows/Action"), "Attack or use Space Cross");
  kit::Gamepad letters({.name = "Letters", .vendor = 0x057e, .product = 0x2009});
  letters.Tap(SDL_CONTROLLER_BUTTON_DPAD_DOWN);
  Frames(3);
  EXPECT_EQ(player.Read("Rows/Action"), "Attack or use Space A");
  rt::Focus::Select(kit::UiDriver::Find("Rows/Action/_ButtonControl3"));
  for (kit::Gamepad* pad : {&shapes, &letters}) pad->Unplug();
  Frames(3);
  EXPECT_TRUE(rt::Focus::selected()->activeInHierarchy()) << "what is selected can be seen";
}

TEST_F(PauseTest, TravelButtonsLeadToVisitedHubs) {
  const std::pair<const char*, const char*> hubs[] = {{"_GoCamp", "level_camp"},
                                                      {"_GoTavern", "level_c2_tavern_out"},
                                                      {"_GoSwamp", "level_c3_bandits_camp"},
                                                      {"_GoVillage", "level_gloamfen_04"}};
  for (auto [button, hub] : hubs) Place(R"("rows": ["###", "#@#", "###"])", {}, hub);
  Player& player = Pause(Hands::Gamepad);
  auto offered = [](const char* button) { return UiDriver::Find(button)->Get<rt::Control>()->interactable(); };
  EXPECT_FALSE(offered("_GoCamp") || player.Sees("_GoTavern"));
  player.Tap(ControlType::Cancel);
  for (auto [button, hub] : hubs) App::game()->gameVariables()->OpenLevel(hub);
  player.Tap(ControlType::Pause);
  EXPECT_TRUE(offered("_GoCamp") && !offered("_GoTavern"));
  Frames(6);
  machine().Picture("travel");

  for (auto [button, hub] : hubs) {
    App::LoadLevel(hub);
    UntilShown();
  }
  for (auto [button, hub] : hubs) {
    player.Tap(ControlType::Pause);
    player.Press(button);
    UntilShown();
    EXPECT_TRUE(player.isPlaying() && player.locationID() == hub) << hub;
  }
}

TEST_F(PauseTest, PauseMenuExplainsWhyTravelIsBlocked) {
  Player& player = Play(Place(R"("rows": ["###", "#@#", "###"])", {}, "level_c2_road_encounter_first_warrior"));
  for (const char* why : {"Nobody is let go until this is settled.", "All is settled. The way out is open."}) {
    player.Tap(ControlType::Pause);
    EXPECT_EQ(player.Read("_TravelNote"), why);
    player.Tap(ControlType::Cancel);
    App::game()->gameVariables()->SetGlobalQuestVariable("bailiff_beaten", "true");
  }
}

TEST_F(PauseTest, RatingWithoutStoreOpensWebPage) {
  Names opened;
  Prepare([&] {
    BuildSettings::Set("TQ_STORE_URL", "https://store.example");
    vald::Url::SetOpener([&](const std::string& url) { opened.push_back(url); });
  });
  Pause(Hands::Mouse).Press("_ButtonReviewiOS");
  EXPECT_EQ(opened, Names{"https://store.example"});
  EXPECT_EQ(App::gameData().rateUsClickCount, 1);
}

TEST_F(MenuTest, KeyBindingAndPlayerNameAreSaved) {
  Player& player = Launch();
  player.Press("OpenOptions");
  player.Tap(ControlType::TabRight);
  ASSERT_TRUE(machine().ui().Type("_PlayerName", "Quentin"));
  for (int i = 0; i < 2; ++i) player.Tap(ControlType::TabRight);
  player.Press("Dig/_ButtonControl1");
  Frames(6);
  machine().Picture("listening");
  machine().keyboard().Tap(SDL_SCANCODE_K);
  Frames(6);
  EXPECT_EQ(player.Read("Dig/_ButtonControl1"), "K");
  player.Tap(ControlType::Cancel);
  Restart(machine());
  EXPECT_EQ(GameInput::singlePlayerInput()->GetBindingName(ControlType::Dig, InputType::Keyboard), "K");
  EXPECT_EQ(App::settings().playerName, "Quentin");
}

TEST_F(MenuTest, UnlockedAchievementAlwaysShowsFullBar) {
  Player& player = Launch();
  auto& record = *App::social()->social().GetAchivement("killWolves");
  for (auto [percent, shown] : {std::pair{40.0, 40.0f}, {record.completeFrom, 100.0f}, {record.completeFrom, 100.0f}}) {
    const_cast<double&>(record.percentCompleted) = percent;
    player.Press("OpenAchievements");
    EXPECT_EQ(UiDriver::Find("killWolves/_Progress")->Get<rt::Slider>()->value(), shown);
    EXPECT_EQ(player.Sees("killWolves/_Unlocked/_Name"), shown == 100);
    player.Tap(ControlType::Cancel);
  }
}

TEST_F(MenuTest, LoadingScreenShowsSecretsIfAnyWereFound) {
  const std::string place =
      Place(R"("rows": ["####", "#@c#", "####"], "legend": {"c": {"id": "chest", "item": "inter_chest"}})",
            "first:\n  wait used chest\n  secret\n\nsecond:\n  wait used chest\n  secret\n");
  Player& player = Play("level_camp");
  for (int found : {0, 1, 2}) {
    if (found > 0) App::game()->gameVariables()->SetLevelFoundSecrets(place, found);
    App::LoadLevel(place);
    EXPECT_EQ(player.Sees("Loading/_Secrets"), found > 0);
    EXPECT_EQ(player.Sees("Loading/secret"), found == 1);
    EXPECT_EQ(player.Sees("Loading/_AllScecretsFound"), found == 2);
    UntilShown();
  }
}

class ReportTest : public MenuTest {
 protected:
  Player& Begin(const char* server) {
    Player& player = Launch(Hands::Mouse);
    BuildSettings::Set("reportServer", server);
    for (const char* button : {"About", "_ButtonReport"}) player.Press(button);
    return player;
  }
  void Fill() {
    for (const char* field : {"_Subject", "_Description"}) ASSERT_TRUE(machine().ui().Type(field, "geese"));
  }
  std::string reportFolder() { return machine().folder() + "/reports/1"; }
};

TEST_F(ReportTest, SavedReportContainsOnlyChosenAttachments) {
  Player& player = Begin("http://127.0.0.1:1/in-the-clear");
  EXPECT_FALSE(player.Sees("_Email")) << "nobody will answer";
  player.Press("Send");
  const rt::Color& paper = UiDriver::Find("_Subject")->Get<rt::Image>()->_Color;
  EXPECT_TRUE(paper.g < 0.9f && paper.g > 0.7f) << "it is missing, and can be read";
  ASSERT_TRUE(machine().ui().Type("_Subject", "g"));
  EXPECT_EQ(paper.g, 1) << "calm at the first letter";
  EXPECT_FALSE(std::filesystem::exists(reportFolder()));

  Fill();
  for (const char* button : {"_TypeSuggestion", "_AttachScreenshot", "_AttachLog", "Send"}) player.Press(button);
  std::set<std::string> files;
  for (const auto& file : std::filesystem::directory_iterator(reportFolder())) files.insert(file.path().filename());
  EXPECT_EQ(files, (std::set<std::string>{"report.json", "screenshot.png", "thornquill_log.txt"}));
  EXPECT_NE(rt::ReadFile(reportFolder() + "/report.json").find(R"("Category":"suggestion")"), std::string::npos);
  Wait(3);
  EXPECT_TRUE(player.Read("_WrittenText").ends_with(reportFolder()));
  player.Press("_ButtonDone");
  EXPECT_TRUE(!ui::UserReportWindow::isOpen() && player.Sees("_ButtonReport"));
}

TEST_F(ReportTest, ReportThatCannotBeSentIsKeptOnDisk) {
  setenv("no_proxy", "127.0.0.1", 1);
  Player& player = Begin("https://127.0.0.1:1/nobody");
  Fill();
  player.Press("Send");
  EXPECT_LT(UiDriver::Find("_Email")->Get<rt::Image>()->_Color.g, 0.9f);
  ASSERT_TRUE(machine().ui().Type("_Email", "geese"));
  player.Press("Send");
  player.Until(
      "the message about the failed report", [&] { return player.Sees("_ErrorObject"); }, 3000);
  Wait(2.1f);
  EXPECT_FALSE(ui::UserReportWindow::isOpen());
  EXPECT_TRUE(rt::IsFile(reportFolder() + "/report.json"));
}

}  // namespace
