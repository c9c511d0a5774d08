/*
 * Drives the static TQLogger functions and checks the two places they write to, the captured log
 * and a JSON report in the data folder. Log lines carry a frame prefix such as <0>. Report entries
 * pile up from call to call within a test, so the order of calls decides the expected text.
 */
#include "shell/services/tq_logger.h"

#include <sstream>

#include "engine/platform.h"
#include "kit/kit.h"
#include "runtime/core/files.h"
#include "runtime/render/graphics.h"

namespace {

using rpg::TQLogger;
using Lines = std::vector<std::string>;
using TQLoggerTest = kit::PeerTest;

TEST_F(TQLoggerTest, LogStartsWithGameAndDeviceInfo) {
  vald::engine::Platform::Choose("android");
  TQLogger::Init();
  Lines lines = log.lines();
  ASSERT_EQ(lines.size(), 4u);
  EXPECT_EQ(lines[0], "<0> Thornquill v" GAME_VERSION);
  EXPECT_EQ(lines[1], "<0> platform: android, store: google_play");
  EXPECT_EQ(lines[3], "<0> screen 1280x720  safeArea=(0, 0, 1280, 720)");

  // Keeps the first 16 characters of each row, which are a label padded to 15 and its colon. The
  // first row is only "<0> " because the block breaks the line right after its prefix.
  Lines labels;
  std::istringstream block(lines[2]);
  for (std::string line; std::getline(block, line);) labels.push_back(line.substr(0, 16));
  EXPECT_EQ(
      labels,
      (Lines{"<0> ", "d_model        :", "d_type         :", "g_did          :", "gd_name        :", "gd_type        :",
             "gd_vendor      :", "gd_vendorid    :", "gd_version     :", "gd_shaderlevel :", "gd_memorysize  :",
             "os             :", "osf            :", "p_type         :", "p_freq         :", "s_memorysize   :"}));
  // getline swallows the last newline, so the split above cannot show whether it is there.
  EXPECT_TRUE(lines[2].ends_with('\n'));
  EXPECT_TRUE(log.Has("gd_type        :None\n"));
  EXPECT_FALSE(log.Has("s_memorysize   :0\n"));
}

TEST_F(TQLoggerTest, GraphicsCardIsLoggedWhenWindowIsOpen) {
  if (!rt::Graphics::Open({.width = 64, .height = 48, .offscreen = true})) GTEST_SKIP() << "nothing can draw here";
  TQLogger::Init();
  // With a window open the type is no longer None, and the screen size is the window's own instead
  // of 1280x720.
  EXPECT_TRUE(log.Has("gd_type        :OpenGL\n"));
  EXPECT_FALSE(log.Has("gd_name        :\n"));
  EXPECT_TRUE(log.Has("screen 64x48 "));
}

TEST_F(TQLoggerTest, CrashReportNamesLastActivity) {
  TQLogger::StartLoadScene("level_camp");
  TQLogger::OnCleanupScene(true);
  EXPECT_EQ(rt::ReadFile(folder.path() + "/crash_report.json"),
            R"({"scene_start_loading":"level_camp","on_cleaup_scene":"True"})");

  Step(12);
  TQLogger::SetCurrentFrame();
  TQLogger::OnCleanupScene(false);
  TQLogger::SceneLoadingComplete("level_camp");
  TQLogger::SetCurrentFrameMetadata();
  TQLogger::OnSteamInitialided();
  TQLogger::OnSteamAuthorized(false);
  TQLogger::SetMetadata("note", "a text is no truth");
  // A repeated key keeps its place and takes the new value: on_cleaup_scene stays second while
  // True turns into False.
  EXPECT_EQ(
      rt::ReadFile(TQLogger::metadataFile()),
      R"({"scene_start_loading":"level_camp","on_cleaup_scene":"False","scene_loading_complete":"level_camp",)"
      R"("current_frame":"12","steam_initialized":"True","steam_authorized":"False","note":"a text is no truth"})");
  // The Steam authorization, the frame metadata and the note go to the report without a log line.
  EXPECT_EQ(log.lines(), (Lines{"<0> load scene level_camp", "<0> start cleanup", "<12> cleanup done",
                                "<12> level_camp loading complete", "<12> Steam initialization done"}));
}

TEST_F(TQLoggerTest, UnwritableCrashReportIsLoggedAsError) {
  rt::WriteFile(folder.path() + "/file", "no folder");
  // The data folder is now a regular file, so no report can be created inside it. StartLoadScene
  // must still log its own line.
  rt::SetDataFolder(folder.path() + "/file");
  TQLogger::StartLoadScene("level_camp");
  ASSERT_EQ(log.errors().size(), 1u);
  EXPECT_TRUE(log.errors()[0].starts_with("<0> TQLogger.SetMetadata:"));
  EXPECT_TRUE(log.Has("load scene level_camp"));
}

}  // namespace
