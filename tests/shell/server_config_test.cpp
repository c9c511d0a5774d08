/*
 * Plays whole runs of the game against a small local web server and checks which configuration
 * each ends up with. Runs share just the data folder, so a cached file there is what carries a
 * configuration from one to the next.
 */
#include "shell/server_config.h"

#include "foundation/file_utils.h"
#include "kit/kit.h"
#include "kit/web_server.h"
#include "runtime/core/files.h"
#include "shell/build_settings.h"

namespace {

struct ServerConfigTest : kit::PeerTest {
  const std::string cache = folder.path() + "/sconfig";

  // A whole run of the game, as far as the configuration goes.
  App::ServerConfigData RunWith(const std::string& server) {
    // A peer of its own gives each run fresh state, so values can't leak over from an earlier run
    // in memory.
    rt::Peer run;
    rt::Peer::Scope running(run);
    rt::SetDataFolder(folder.path());
    vald::engine::FileUtils::Init();
    rpg::BuildSettings::Set("configurationServer", server);
    App::InitCommon();
    // Plays frames until the download is reported as over, as the data is not settled before that.
    while (App::isDownloadingServerConfig()) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      App::OnEndFrameCommon();
    }
    return App::serverConfigData();
  }
  App::ServerConfigData Given(const std::string& body) {
    // The temporary server lives until the end of this statement, and so for the whole run.
    return RunWith(kit::WebServer("HTTP/1.1 200 OK\r\n\r\n" + body).url);
  }
};

TEST_F(ServerConfigTest, NoServerIsContactedByDefaultOrWithoutHttps) {
  EXPECT_EQ(rpg::BuildSettings::Get("configurationServer"), "");
  EXPECT_FALSE(RunWith("").news);
  EXPECT_TRUE(log.errors().empty());
  RunWith("file:///etc");
  EXPECT_TRUE(log.Has("it isn't https"));
  EXPECT_FALSE(rt::IsFile(cache));
}

TEST_F(ServerConfigTest, LastValidConfigIsKept) {
  auto config = Given(R"({"halloween":true,"news":{"newsNumber":4,"items":[{"localizations":{
    "en":{"text":"New!","url":"https://a.example/"},"de":{"text":"Neu!","url":"file:///bin/sh"}}}]}})");
  auto& texts = config.news.value().items.at(0).localizations;
  EXPECT_EQ(texts["en"].url, "https://a.example/");
  // A link that isn't https is emptied, but its text is kept.
  EXPECT_EQ(texts["de"].text + texts["de"].url, "Neu!");

  // No JSON, an empty body, and valid JSON made too long by 300,000 spaces: each leaves the cached
  // news in use.
  for (std::string bad : {std::string("<html>"), std::string(), "{}" + std::string(300000, ' ')})
    EXPECT_EQ(Given(bad).news.value().newsNumber, 4);
  EXPECT_TRUE(RunWith("").halloween);
  // A valid configuration replaces the old one as a whole, so the news is gone.
  EXPECT_FALSE(Given(R"({"boa":true})").news);
  EXPECT_EQ(rt::ReadFile(cache), R"({"boa":true})");
}

}  // namespace
