// Finding each other in home networks.

#include <dlfcn.h>
#include <netdb.h>

#include <atomic>
#include <sstream>
#include <thread>

#include "kit/kit.h"
#include "runtime/net/local_address.h"
#include "runtime/net/relay_client.h"
#include "runtime/net/sockets.h"

namespace {

std::thread::id s_gameThread;
std::atomic<bool> s_nameServerAnswers;

}  // namespace

// Stands in for the system's function, which ENet calls: "missing" doesn't exist, and "slow" is found only when the
// name server answers, on any thread but the game's.
extern "C" int getaddrinfo(const char* host, const char* service, const addrinfo* hints, addrinfo** result) {
  static const auto system = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  if (std::string_view(host) == "missing") return EAI_NONAME;
  if (std::string_view(host) != "slow") return system(host, service, hints, result);
  if (std::this_thread::get_id() == s_gameThread) return EAI_AGAIN;
  s_nameServerAnswers.wait(false);
  return system("127.0.0.1", service, hints, result);
}

namespace {

using namespace rt::net;

class HostNames : public kit::PeerTest {
 protected:
  HostNames() {
    s_gameThread = std::this_thread::get_id();
    s_nameServerAnswers = false;
  }
  ~HostNames() override { LetNameServerAnswer(); }  // ends the threads that still wait
  static void LetNameServerAnswer() {
    s_nameServerAnswers = true;
    s_nameServerAnswers.notify_all();
  }
  bool Until(const std::function<bool()>& done) {
    for (int frame = 0; frame < 1000 && !done(); ++frame) {
      client.Service();
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return done();
  }
  bool Reaches(RelayClient::State state) {
    return Until([=, this] { return client.state() == state; });
  }
  RelayClient::Settings LanAt(std::string host) {
    return {.mode = RelayClient::Mode::SelfHosted, .server = Address{std::move(host), relay->port()}};
  }

  std::unique_ptr<RunningRelay> relay = Sockets().StartRelay({"127.0.0.1", 0}, {});
  struct : RelayClient::Listener {
  } silent;
  RelayClient client{silent};
};

TEST_F(HostNames, GameRunsOnWhileNameServerIsSilent) {
  ASSERT_TRUE(client.Connect(LanAt("slow")));
  client.Service();
  EXPECT_EQ(client.state(), RelayClient::State::Connecting);
  client.Disconnect();  // the player cancels, and tries it again
  ASSERT_TRUE(client.Connect(LanAt("slow")));
  client.Service();
  LetNameServerAnswer();
  EXPECT_TRUE(Reaches(RelayClient::State::Connected));
}

TEST_F(HostNames, UnknownHostEndsConnecting) {
  ASSERT_TRUE(client.Connect(LanAt("missing")));
  EXPECT_TRUE(Reaches(RelayClient::State::Disconnected));
}

TEST_F(HostNames, RegionWithoutAddressDelaysNoOther) {
  ASSERT_TRUE(client.Connect({.mode = RelayClient::Mode::Cloud,
                              .regions = {{1, {"slow", relay->port()}}, {2, {"127.0.0.1", relay->port()}}}}));
  EXPECT_TRUE(Reaches(RelayClient::State::Connected));
  EXPECT_EQ(client.settings().region, 2);
  LetNameServerAnswer();
  EXPECT_TRUE(Until([&] { return client.settings().regions[0].ping.has_value(); }));
}

// --- The address in the lobby ----------------------------------------------------------------------------------------

TEST(LocalAddress, FriendsCanReachItInEachHome) {
  const NetworkCard wifi{"wlan0", "192.168.1.11"}, cable{"eth0", "192.168.1.111"}, selfAssigned{"eth0", "169.254.7.7"};
  const NetworkCard containers{"docker0", "172.17.0.1", false, true}, bridge{"br0", "192.168.1.11", false, true};
  const NetworkCard vpn{"tun0", "10.8.0.2", true, true}, bridgedVPN{"tap0", "10.8.0.2", false, true};
  auto route = [](const NetworkCard& card, const char* mask) {
    return fmt::format("{}\t00000000\t0101A8C0\t0003\t0\t0\t100\t{}\t0\t0\t0\n", card.name, mask);
  };
  auto router = [&](const NetworkCard& card) { return route(card, "00000000"); };
  struct Home {
    const char* name;
    std::vector<NetworkCard> cards;
    std::string routes;
    NetworkCard reachable;
  };
  const Home homes[] = {
      {"no network", {}, "", {}},
      {"Wi-Fi and a cable", {wifi, cable}, router(cable) + router(wifi), cable},
      {"containers", {containers, wifi}, router(wifi), wifi},
      {"containers beside a bridge to the router", {containers, bridge}, router(bridge), bridge},
      {"VPN with a default route", {vpn, wifi}, router(vpn) + router(wifi), wifi},
      {"VPN with a route to half of the internet",
       {bridgedVPN, wifi},
       route(bridgedVPN, "00000080") + router(wifi),
       wifi},
      {"VPN that has replaced the route to the router", {containers, vpn, wifi}, router(vpn), wifi},
      {"two notebooks on one cable", {containers, selfAssigned}, "", selfAssigned},
      {"DHCP server that has answered late", {selfAssigned, cable}, router(cable), cable},
  };
  for (const Home& home : homes) {
    std::istringstream routes("Iface\tDestination\tGateway\tFlags\tRefCnt\tUse\tMetric\tMask\tMTU\tWindow\tIRTT\n" +
                              home.routes);
    EXPECT_EQ(AddressForFriends(home.cards, routes), home.reachable.address) << home.name;
  }
}

}  // namespace
