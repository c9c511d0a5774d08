#include "engine/web/downloader.h"

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

#include "kit/kit.h"

namespace {

using namespace std::chrono_literals;
using vald::engine::Downloader;

// Gives one answer on 127.0.0.1. With none, it takes the call and is silent.
class Server {
 public:
  explicit Server(std::string answer) {
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    auto* general = reinterpret_cast<sockaddr*>(&address);
    if (bind(m_socket, general, size) || listen(m_socket, 1) || getsockname(m_socket, general, &size))
      throw std::runtime_error("no port");
    url = fmt::format("http://127.0.0.1:{}/config", ntohs(address.sin_port));
    if (answer.empty()) return;
    m_thread = std::thread([this, answer] {
      int caller = accept(m_socket, nullptr, nullptr);
      char request[2048];
      if (recv(caller, request, sizeof request, 0) > 0) send(caller, answer.data(), answer.size(), MSG_NOSIGNAL);
      close(caller);
    });
  }
  ~Server() {
    shutdown(m_socket, SHUT_RDWR);
    if (m_thread.joinable()) m_thread.join();
    close(m_socket);
  }

  std::string url;

 private:
  int m_socket = socket(AF_INET, SOCK_STREAM, 0);
  std::thread m_thread;
};

struct DownloaderTest : kit::PeerTest {
  DownloaderTest() { setenv("no_proxy", "127.0.0.1", 1); }

  static std::string Outcome(const Downloader& download) {
    for (int i = 0; i < 10000 && !download.done(); ++i) std::this_thread::sleep_for(1ms);
    return !download.done() ? "waits" : (download.error() ? "error" : "text ") + download.text();
  }
};

TEST_F(DownloaderTest, OnlyAWholeGoodAnswerOfFairSizeIsAText) {
  Server elsewhere("HTTP/1.1 200 OK\r\n\r\nmoved");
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
    Server server(answer);
    EXPECT_EQ(Outcome(Downloader(server.url, {.bytes = 100})), outcome) << answer;
  }
}

TEST_F(DownloaderTest, NobodyWaitsForEver) {
  std::string closed = Server("").url;
  EXPECT_EQ(Outcome(Downloader(closed)), "error");
  EXPECT_EQ(Outcome(Downloader("file:///proc/self/comm")), "error");
  EXPECT_EQ(Outcome(Downloader("http://no address")), "error");
  EXPECT_TRUE(log.Has("downloading 'http://no address'"));

  Server silent("");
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
