#include "engine/web/downloader.h"

#include <thread>

#include "kit/kit.h"
#include "kit/web_server.h"

namespace {

using namespace std::chrono_literals;
using kit::WebServer;
using vald::engine::Downloader;

struct DownloaderTest : kit::PeerTest {
  static std::string Outcome(const Downloader& download) {
    for (int i = 0; i < 10000 && !download.done(); ++i) std::this_thread::sleep_for(1ms);
    return !download.done() ? "waits" : (download.error() ? "error" : "text ") + download.text();
  }
};

TEST_F(DownloaderTest, OnlyAWholeGoodAnswerOfFairSizeIsAText) {
  WebServer elsewhere("HTTP/1.1 200 OK\r\n\r\nmoved");
  const std::pair<std::string, std::string> cases[] = {
      {"HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\n\xEF\xBB\xBF{}", "text {}"},
      {"HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n", "text "},
      {"HTTP/1.1 404 Not Found\r\n\r\nnothing", "error"},
      {"HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nhalf", "error"},
      {"HTTP/1.1 200 OK\r\n\r\n" + std::string(101, 'x'), "error"},
      {"HTTP/1.1 302 Found\r\nLocation: " + elsewhere.url + "\r\n\r\n", "text moved"},
      {"HTTP/1.1 302 Found\r\nLocation: file:///proc/self/comm\r\n\r\n", "error"},
  };
  for (auto& [answer, outcome] : cases) {
    WebServer server(answer);
    EXPECT_EQ(Outcome(Downloader(server.url, {.bytes = 100})), outcome) << answer;
  }
}

TEST_F(DownloaderTest, NobodyWaitsForEver) {
  std::string closed = WebServer("").url;
  EXPECT_EQ(Outcome(Downloader(closed)), "error");
  EXPECT_EQ(Outcome(Downloader("file:///proc/self/comm")), "error");
  EXPECT_EQ(Outcome(Downloader("http://no address")), "error");
  EXPECT_TRUE(log.Has("downloading 'http://no address'"));

  WebServer silent("");
  EXPECT_EQ(Outcome(Downloader(silent.url, {.time = 50ms})), "error");
  Downloader brokenOff(silent.url);
  EXPECT_FALSE(brokenOff.done() || brokenOff.error());
  auto before = std::chrono::steady_clock::now();
  brokenOff.Dispose();
  brokenOff.Dispose();
  EXPECT_LT(std::chrono::steady_clock::now() - before, 10s);
  EXPECT_TRUE(brokenOff.done());
}

}  // namespace
