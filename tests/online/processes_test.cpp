// Four processes, over real sockets on 127.0.0.1.

#include <fmt/ranges.h>
#include <unistd.h>

#include <thread>

#include "net/listed_game.h"
#include "online_test.h"
#include "runtime/core/files.h"
#include "runtime/net/sockets.h"
#include "runtime/scene/world.h"
#include "shell/build_settings.h"
#include "shell/game_starts.h"

namespace online_test {

class Processes : public OnlineTest {
 protected:
  static constexpr float kPatience = 300;

  // Its time passes at most three times as fast as the sockets'.
  Player& Begin() {
    Yard(), Cave();
    Player& player = Launch();
    rt::World::current().Join(rt::World::Stage::Draw,
                              [] { std::this_thread::sleep_for(std::chrono::milliseconds(10)); });
    return player;
  }

  void Connect(const std::string& relay) {
    BuildSettings::Set("server", relay);
    App::server().Disconnect();
    App::server().Connect({NetServer::ConnectionType::Lan});
    Until("the relay", [] { return App::server().connected(); });
  }

  std::string StateInTheCave(Player& player) {
    Until(
        "four in the cave",
        [&] { return player.playing() && player.locationID() == kCave && App::coop()->allPlayersReady(); }, kPatience);
    Wait(5);
    std::vector<std::string> state = SharedState();
    return fmt::format("{}", fmt::join(state, "\n"));
  }
};

// Not a test of its own: the next one starts it three times.
TEST_F(Processes, DISABLED_Guest) {
  const char *relay = std::getenv("GUEST_RELAY"), *report = std::getenv("GUEST_REPORT");
  if (!relay || !report) GTEST_SKIP();
  seed = std::uint32_t(getpid());
  Player& player = Begin();
  Connect(relay);
  Until("the room", [] { return !App::server().GetGameList().empty(); });
  App::server().JoinGame(App::server().GetGameList()[0]->gameID(), "quill", [] { App::StartCoop(-1); }, {});
  rt::WriteFile(report, StateInTheCave(player));
  Until(
      "the master's leaving", [] { return !App::server().inGame(); }, kPatience);
}

TEST_F(Processes, FourJoinTravelAndHoldTheSame) {
  Player& player = Begin();
  auto relay = rt::net::Sockets().StartRelay({"127.0.0.1", 0}, {BuildSettings::Get("relayApplicationID")});
  std::string address = fmt::format("127.0.0.1:{}", relay->port());
  Connect(address);
  auto start = [] { App::StartCoop(0, {}, {}, std::string(kPlace)); };
  App::server().CreateGame("Errand", "quill", {}, false, 1, false, start, {});
  UntilPlaying(player);

  std::vector<std::string> reports;
  std::vector<std::unique_ptr<FILE, int (*)(FILE*)>> guests;
  for (int i = 0; i < 3; ++i) {
    reports.push_back(fmt::format("{}/guest{}", machine().folder(), i));
    std::string command = fmt::format(
        "GUEST_RELAY={} GUEST_REPORT='{}' /proc/{}/exe --gtest_also_run_disabled_tests "
        "--gtest_filter=Processes.DISABLED_Guest >/dev/null",
        address, reports.back(), getpid());
    guests.emplace_back(popen(command.c_str(), "r"), &pclose);
  }
  Until(
      "the guests", [] { return App::coop()->playerCount() == 4 && App::coop()->allPlayersReady(); }, kPatience);
  App::LoadLevel(std::string(kCave));
  std::string state = StateInTheCave(player);
  Until(
      "their reports", [&] { return std::ranges::all_of(reports, &rt::IsFile); }, kPatience);
  for (const std::string& report : reports) EXPECT_EQ(rt::ReadFile(report), state);
  App::LoadMainMenu();
  UntilShown();
  for (auto& guest : guests) EXPECT_EQ(pclose(guest.release()), 0);
}

}  // namespace online_test
