/*
 * Starts, saves and restarts the settings against an in-memory archive and a display, then checks
 * the stored values, the display and the text in the archive. InitSettings loads or creates the
 * settings, InitGraphicsSettings matches them with the screen's sizes, and ApplyGraphicsSettings
 * hands them to the display. The tests also cover window sizes, phones, movement controls and
 * seasonal events.
 */
#include "shell/settings.h"

#include <SDL2/SDL.h>

#include "archive_kit.h"
#include "engine/platform.h"
#include "runtime/render/graphics.h"
#include "runtime/render/system_info.h"
#include "runtime/scene/world.h"
#include "shell/app.h"

namespace {

using App::AntiAlliazingMode;
using App::settings;
using Sizes = std::vector<App::Resolution>;
using SettingsTest = ArchiveTest;

// Holds a size listed twice, one taller than wide and a small one. On a desktop four sizes remain,
// ordered by height and then width: 1024x768, 1920x1080, 2560x1080, 1600x1200. Resolution indices
// refer to that list, not to this one.
const Sizes kScreen{{1280, 720}, {1024, 1280}, {1024, 768}, {1920, 1080}, {1920, 1080}, {2560, 1080}, {1600, 1200}};

TEST_F(SettingsTest, FirstStartUsesDefaultSettings) {
  rt::Graphics::SetDisplay({.samples = 8});
  App::InitSettings();
  App::IGraphics& graphics = settings().graphics;
  EXPECT_TRUE(settings().soundVolume == 0.9f && settings().musicVolume == 0.8f);
  EXPECT_TRUE(graphics.fullscreen && graphics.vsynk && graphics.effects && graphics.colorGrading);
  EXPECT_TRUE(graphics.antiAliasing && graphics.antiAliasingMode == AntiAlliazingMode::_8X);
  // The mode's name is not the number of samples: _8X is chosen here, yet the display uses 4.
  EXPECT_EQ(rt::Graphics::display().samples, 4);
  EXPECT_TRUE(App::autoAttack());
  std::string id = settings().playerID;
  EXPECT_EQ(id.size(), 24u);

  graphics.colorGrading = false;
  App::SaveSettings();
  App::InitSettings();
  EXPECT_FALSE(settings().graphics.colorGrading);
  // The id is made on the first start and must outlive later ones.
  EXPECT_EQ(settings().playerID, id);
}

TEST_F(SettingsTest, SimplerGraphicsAreDefaultWithoutGraphicsCard) {
  App::InitSettings();
  EXPECT_FALSE(settings().graphics.lowQuality) << "nothing is drawn yet";
  rt::Graphics::Open({.width = 64, .height = 48, .offscreen = true});
  // llvmpipe draws on the processor, and simpler graphics are the default for it. With a real card
  // there is nothing to check.
  if (!rt::SystemInfo::Query().card.name.starts_with("llvmpipe")) GTEST_SKIP() << "nothing draws in software here";
  App::InitSettings();
  EXPECT_TRUE(rt::Graphics::display().lowQuality);
  // Either choice must survive a restart, also false, which differs from the default here.
  for (bool chosen : {false, true}) {
    settings().graphics.SetLowQuality(chosen);
    App::SaveSettings();
    App::InitSettings();
    EXPECT_EQ(rt::Graphics::display().lowQuality, chosen);
  }
  // Sets the fields directly, as if the file came from another machine. A choice counts for the
  // card it was made on, so the default applies again and the stored name is cleared.
  settings().graphics.lowQuality = false;
  settings().graphics.lowQualityChosenFor = "the card of another machine";
  App::SaveSettings();
  App::InitSettings();
  EXPECT_TRUE(rt::Graphics::display().lowQuality);
  EXPECT_EQ(settings().graphics.lowQualityChosenFor, "") << "nobody has chosen this";

  settings().graphics.SetLowQuality(true);
  App::SaveSettings();
  rt::Graphics::Close();
  App::InitSettings();  // a run without a screen
  App::SaveSettings();
  rt::Graphics::Open({.width = 64, .height = 48, .offscreen = true});
  App::InitSettings();
  // The run in between had no card to compare with, and saving there must not lose the player's
  // choice.
  EXPECT_TRUE(rt::Graphics::display().lowQuality);
}

TEST_F(SettingsTest, WindowKeepsSizeChosenByPlayer) {
  // Takes the stored settings by value, since they replace the current ones, and opens the window
  // before applying them.
  auto start = [](App::IGraphics stored) {
    rt::Graphics::Open({.offscreen = true});
    settings().graphics = std::move(stored);
    App::InitGraphicsSettings(kScreen);
    App::ApplyGraphicsSettings();
  };
  auto shown = [] {
    const auto place = rt::Graphics::windowPlace();
    return place ? App::Resolution{place->size.width, place->size.height} : App::Resolution{};
  };
  const App::Resolution byHand{900, 600};
  start({.width = 1024, .height = 768});
  App::IGraphics& graphics = settings().graphics;
  EXPECT_EQ(shown(), (App::Resolution{1024, 768}));

  SDL_SetWindowSize(SDL_GL_GetCurrentWindow(), byHand.width, byHand.height);
  // A frame has to pass for the new window size to be noticed.
  rt::World::current().Frame(0.01f);
  // Switches each option on and off again. The size is compared after switching off, as full
  // screen has a size of its own.
  for (bool App::IGraphics::*tick : {&App::IGraphics::_60fps, &App::IGraphics::fullscreen}) {
    for (bool on : {true, false}) {
      graphics.*tick = on;
      App::ApplyGraphicsSettings();
    }
    EXPECT_EQ(shown(), byHand);
  }

  // Must come before saving and while the window is open, so that the size set by hand reaches the
  // file.
  App::UpdateSettings();
  App::SaveSettings();
  rt::Graphics::Close();
  start(App::LoadSettings()->graphics);
  EXPECT_EQ(shown(), byHand);
  // Choosing a resolution overrides the size set by hand. Index 1 is 1920x1080.
  App::SetResolution(1);
  App::ApplyGraphicsSettings();
  EXPECT_EQ(shown(), (App::Resolution{1920, 1080}));
}

TEST_F(SettingsTest, OldSettingsAreUpgraded) {
  Put("account/settings", R"({"langCode":"de-DE","graphics":{"antiAliasing":true},"game":{"disableAutoAttack":true}})");
  rt::Graphics::SetDisplay({.samples = 2});
  App::InitSettings();
  EXPECT_FALSE(App::autoAttack());
  // Replaces the generated id, so that the whole text can be compared below.
  settings().playerID = "me";
  App::SaveSettings();
  // The old text had no antiAliasingMode, colorGrading or version. Saving adds them and keeps the
  // older fields.
  EXPECT_EQ(Text("account/settings"),
            R"({"playerID":"me","langCode":"de-DE","graphics":{"antiAliasing":true,"antiAliasingMode":1,)"
            R"("colorGrading":true},"game":{"disableAutoAttack":true},"version":{"fullVersion":")" GAME_VERSION "\"}}");
}

TEST_F(SettingsTest, ScreenUsesChosenOrHighestResolution) {
  App::IGraphics& graphics = settings().graphics = {.width = 1920, .height = 1080, .fullscreen = true, .vsynk = true};
  const rt::Display& display = rt::Graphics::display();
  App::InitGraphicsSettings(kScreen);
  EXPECT_EQ(graphics.availableResolutions, (Sizes{{1024, 768}, {1920, 1080}, {2560, 1080}, {1600, 1200}}));
  // The list has four sizes, so -1 and 4 are ignored and the index found for 1920x1080 stays 1.
  for (int outside : {-1, 4}) App::SetResolution(outside);
  EXPECT_EQ(graphics.resolutionIndex, 1);
  App::SetResolution(3);
  App::ApplyGraphicsSettings();
  EXPECT_TRUE(display.width == 1600 && display.fullScreen && display.vsync && display.samples == 0);

  graphics.width = 800;
  graphics._60fps = true;
  graphics.antiAliasingMode = AntiAlliazingMode(-7);  // a file may hold any number
  App::ApplyGraphicsSettings();
  // No listed size is 800 wide, so 2560x1080, the one with the most pixels, is used and the stored
  // width is reset to 0. The limit of 60 frames takes the place of vsync.
  EXPECT_TRUE(display.width == 2560 && graphics.width == 0 && display.maxFrameRate == 60 && !display.vsync);
  EXPECT_EQ(display.samples, 0);
}

TEST_F(SettingsTest, GraphicsEffectsAreOffByDefaultOnPhones) {
  vald::engine::Platform::Choose("android");
  App::InitSettings();
  App::InitGraphicsSettings(kScreen);
  App::ApplyGraphicsSettings();
  EXPECT_FALSE(settings().graphics.effects || settings().graphics.vSyncSupported());
  EXPECT_EQ(rt::Graphics::display().width, 1280);
}

TEST_F(SettingsTest, OneMovementControlAlwaysStaysEnabled) {
  App::IGame& game = settings().game;
  // Switching off one control brings back the other: disabling touches shows the stick again, and
  // hiding the stick then enables touches.
  game.SetShowMoveStick(false);
  game.SetDisableGameTouches(true);
  EXPECT_TRUE(game.showMoveStick());
  game.SetShowMoveStick(false);
  EXPECT_FALSE(game.disableGameTouches());
}

TEST_F(SettingsTest, SeasonalEventIsRecordedOnce) {
  // The empty name and the repeated one add nothing, so a single event is stored. Names are
  // compared with case.
  for (const char* name : {"halloween", "", "halloween"}) App::gameData().SetGameEvent(name);
  App::gameData().OnRateUsPrompt();
  App::SaveGameData();
  EXPECT_EQ(Text("account/game_data"), R"({"gameEvents":["halloween"],"rateUsPromptCount":1})");
  EXPECT_TRUE(App::LoadCreateGameData().IsGameEventPassed("halloween"));
  EXPECT_FALSE(App::gameData().IsGameEventPassed("Halloween"));
}

}  // namespace
