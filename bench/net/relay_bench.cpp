// A relay under the load that we promise: 250 rooms of 4 players, who each send 60 messages of 200 bytes a second.
// One round is one frame of all of them; only the server's own CPU time is counted.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>
#include <deque>

#include "runtime/core/log.h"
#include "runtime/net/datagram_filter.h"
#include "runtime/net/relay.h"
#include "runtime/net/sockets.h"

namespace {

using namespace rt::net;

constexpr std::size_t kPlayers = 1000, kInARoom = 4, kMessage = 200;
constexpr std::size_t kBatch = 40;  // players between two turns of the server: what comes in 0.7 ms

double CpuSeconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

ENetAddress Local(std::uint16_t port) {
  ENetAddress address{.port = port};
  enet_address_set_host_ip(&address, "127.0.0.1");
  return address;
}

// All players, as bare ENet peers that count what they get. A batch shares a socket and an IP address.
class Crowd {
 public:
  Crowd(std::uint16_t port, bool toARelay, std::function<void()> serve) : m_serve(std::move(serve)) {
    ENetAddress address = Local(port);
    for (std::size_t i = 0; i < kPlayers; ++i) {
      if (i % kBatch == 0) {
        ENetAddress own{};
        enet_address_set_host_ip(&own, fmt::format("127.0.0.{}", 2 + i / kBatch).c_str());
        m_hosts.push_back(enet_host_create(&own, kBatch, 2, 0, 0));
        if (toARelay) m_filters.emplace_back(*m_hosts.back(), false);
      }
      m_peers.push_back(enet_host_connect(m_hosts.back(), &address, 2, 0));
      while (m_peers.back()->state != ENET_PEER_STATE_CONNECTED) Turn(m_hosts.back());
      Turn(m_hosts.back());
    }
  }
  ~Crowd() { std::ranges::for_each(m_hosts, enet_host_destroy); }

  void Ask(std::size_t player, const Request& request) {
    std::vector<std::uint8_t> bytes;
    Encode(request, bytes);
    Send(player, bytes);
    Turn(m_hosts[player / kBatch]);
  }

  // `copies`: how many messages come back for each that is sent.
  void Measure(benchmark::State& state, std::size_t copies) {
    std::vector<std::uint8_t> content(kMessage), bytes;
    Encode(EventRequest{.content = content}, bytes);
    m_received = 0;
    std::size_t expected = 0;
    double all = 0;
    for (auto _ : state) {
      m_serverSeconds = 0;
      for (std::size_t player = 0; player < kPlayers; ++player) {
        Send(player, bytes);
        if ((player + 1) % kBatch) continue;
        for (expected += kBatch * copies; m_received < expected;) Turn(m_hosts[player / kBatch]);
      }
      state.SetIterationTime(m_serverSeconds);
      all += m_serverSeconds;
    }
    state.SetItemsProcessed(std::int64_t(m_received));
    state.counters["share of a core"] = all / double(state.iterations()) * 60;
  }

 private:
  void Send(std::size_t player, ByteView bytes) {
    enet_peer_send(m_peers[player], 0, enet_packet_create(bytes.data(), bytes.size(), ENET_PACKET_FLAG_RELIABLE));
  }

  void Turn(ENetHost* host) {
    enet_host_flush(host);
    double before = CpuSeconds();
    m_serve();
    m_serve();  // sends what the first has queued
    m_serverSeconds += CpuSeconds() - before;
    for (ENetEvent event; enet_host_service(host, &event, 0) > 0;) {
      if (!event.packet) continue;
      m_received += event.packet->dataLength >= kMessage;
      enet_packet_destroy(event.packet);
    }
  }

  std::function<void()> m_serve;
  std::vector<ENetHost*> m_hosts;
  std::deque<DatagramFilter> m_filters;
  std::vector<ENetPeer*> m_peers;
  std::size_t m_received = 0;
  double m_serverSeconds = 0;
};

void Forwarding(benchmark::State& state) {
  rt::LogSink::SetQuiet(true);
  Relay relay(Sockets::Listen({"127.0.0.1", 0}, {}), {});
  Crowd crowd(relay.port(), true, [&] { relay.Serve(); });
  for (std::size_t player = 0; player < kPlayers; ++player) {
    std::string room = std::to_string(player / kInARoom);
    crowd.Ask(player, Hello());
    crowd.Ask(player, player % kInARoom ? Request(JoinRoom{room}) : Request(CreateRoom{room}));
  }
  crowd.Measure(state, kInARoom - 1);
}
BENCHMARK(Forwarding)->UseManualTime()->Iterations(240)->Unit(benchmark::kMillisecond);

// The references: ENet alone sends the very packet back once, or three times as a relay must.
void BareEcho(benchmark::State& state) {
  auto copies = std::size_t(state.range(0));
  ENetAddress address = Local(0);
  ENetHost* host = enet_host_create(&address, kPlayers, 2, 0, 0);
  Crowd crowd(host->address.port, false, [&] {
    ENetEvent event;
    for (int got = enet_host_service(host, &event, 0); got > 0; got = enet_host_check_events(host, &event))
      for (std::size_t i = 0; event.packet && i < copies; ++i) enet_peer_send(event.peer, 0, event.packet);
  });
  crowd.Measure(state, copies);
  enet_host_destroy(host);
}
BENCHMARK(BareEcho)->Arg(1)->Arg(3)->UseManualTime()->Iterations(240)->Unit(benchmark::kMillisecond);

}  // namespace
