#include "runtime/net/sockets.h"

#include <chrono>
#include <deque>
#include <random>
#include <thread>
#include <unordered_map>

#include "runtime/core/log.h"
#include "runtime/net/answer_address.h"
#include "runtime/net/datagram_filter.h"
#include "runtime/net/relay.h"

namespace rt::net {

namespace {

constexpr std::size_t kChannelCount = 2;     // one for each Delivery
constexpr std::size_t kMaxClientLinks = 20;  // it may ping so many regions at once
constexpr std::size_t kSpareLinks = 32;      // beyond maxPlayers: a full relay needs a link to answer that it is full
// Bytes. Some tunnels and mobile networks drop longer datagrams, and nobody is told.
constexpr enet_uint32 kMaxDatagramSize = 1200;
constexpr std::size_t kMaxUnreliableSize = 1100;  // bytes that fit into one datagram
constexpr enet_uint32 kInspectInterval = 100;     // milliseconds between two calls of Inspect
constexpr enet_uint32 kNever = UINT32_MAX;        // milliseconds

// ENet goes through all fragments that it has yet to send, or that aren't acknowledged, again and again. While it has
// so many fragments of a link, further packets wait in Slot::queue. A short packet counts as one fragment.
constexpr std::size_t kMaxFragmentsInENet = 400;

// How much memory a message takes while it waits, with ENet's records about its fragments.
constexpr std::size_t CostOf(std::size_t size) {
  return 256 + size + size / 8;
}

// Blocks until the name server has answered, if the host is given by its name.
std::optional<ENetAddress> Resolve(const Address& address) {
  ENetAddress resolved{.port = address.port};
  if (enet_address_set_host(&resolved, address.host.c_str()) != 0) return {};
  return resolved;
}

class SocketTransport final : public Transport {
 public:
  // Without an address it is a client's transport, which accepts no connections.
  static std::unique_ptr<SocketTransport> Open(const ENetAddress* address, std::size_t links,
                                               const RelaySettings& settings) {
    static const bool ready = enet_initialize() == 0;
    links = std::min<std::size_t>(links, ENET_PROTOCOL_MAXIMUM_PEER_ID);
    ENetHost* host = ready ? enet_host_create(address, links, kChannelCount, 0, 0) : nullptr;
    if (!host) return {};
    if (address) AnswerFromAskedAddress(host->socket);
    host->maximumPacketSize = settings.maxMessageSize;
    host->mtu = kMaxDatagramSize - sizeof(enet_uint32);  // ENet doesn't count the connection's id
    for (ENetPeer& peer : std::span(host->peers, links)) peer.mtu = host->mtu;
    return std::make_unique<SocketTransport>(host, address != nullptr, settings.memory);
  }

  SocketTransport(ENetHost* host, bool listens, std::size_t memoryLimit)
      : m_host(host),
        m_filter(*host, listens),
        m_listens(listens),
        m_memoryLimit(memoryLimit),
        m_slots(host->peerCount) {}

  ~SocketTransport() override {
    SocketTransport::Flush();
    for (Slot& slot : m_slots)
      if (slot.link) DropLink(slot, Cause::ClosedByRelay);
    enet_host_destroy(m_host);
  }

  Link Connect(const Address& address) override {
    ENetAddress relay{.port = address.port};
    if (enet_address_set_host_ip(&relay, address.host.c_str()) != 0) return 0;
    // ENet makes the connection's id from this number. Another relay must not be able to guess it from its own.
    m_host->randomSeed = std::random_device()();
    ENetPeer* peer = enet_host_connect(m_host, &relay, kChannelCount, 0);
    return peer ? Adopt(*peer).link : 0;
  }

  void Send(Link link, ByteView message, Delivery delivery) override {
    Slot* slot = Find(link);
    if (!slot) return;
    if (slot->bytes + message.size() > kMaxQueuedBytes) return DropLink(*slot, Cause::TooSlow);
    if (message.size() > kMaxUnreliableSize) delivery = Delivery::Reliable;
    const std::size_t cost = CostOf(message.size());
    slot->bytes += cost;
    Packet packet(enet_packet_create(message.data(), message.size(),
                                     delivery == Delivery::Reliable ? ENET_PACKET_FLAG_RELIABLE : 0));
    packet->userData = slot;
    packet->freeCallback = [](ENetPacket* freed) {
      auto* slot = static_cast<Slot*>(freed->userData);
      slot->bytes -= CostOf(freed->dataLength);
    };
    if (delivery == Delivery::Reliable) slot->queue.push_back(std::move(packet));
    else GiveToENet(*slot, std::move(packet), delivery);
    m_sentSinceCheck += cost;
    if (m_sentSinceCheck > m_memoryLimit / 16) FreeMemory();
  }

  void Close(Link link, Cause cause) override {
    std::erase_if(m_lostLinks, [&](const auto& lost) { return lost.first == link; });
    Slot* slot = Find(link);
    if (!slot) return;
    slot->closing = true;
    slot->silence = 0;
    GiveQueueToENet(*slot, 10 * kMaxFragmentsInENet);
    slot->queue.clear();  // more would keep a relay busy until the other end has acknowledged them
    enet_peer_disconnect_later(&PeerOf(*slot), enet_uint32(cause));
  }

  void Poll(Handler& handler, int waitMilliseconds) override {
    for (Slot& slot : m_slots) GiveQueueToENet(slot);
    ENetEvent event;
    for (int got = enet_host_service(m_host, &event, enet_uint32(waitMilliseconds)); got > 0;
         got = enet_host_check_events(m_host, &event))
      Dispatch(event, handler);
    if (enet_time_get() - m_inspectedAt >= kInspectInterval) Inspect();
    ReportLost(handler);
  }

  void Flush() override {
    for (Slot& slot : m_slots) GiveQueueToENet(slot);
    enet_host_flush(m_host);
  }
  bool hasLinks() const override { return std::ranges::any_of(m_slots, &Slot::link); }

  std::string host(Link link) const override {
    char text[40] = "";
    if (m_slots[SlotIndex(link)].link == link)
      enet_address_get_host_ip(&m_host->peers[SlotIndex(link)].address, text, sizeof text);
    return text;
  }
  int ping(Link link) const override {
    return m_slots[SlotIndex(link)].link == link ? int(m_host->peers[SlotIndex(link)].roundTripTime) : 0;
  }
  int resentPacketCount() const override { return m_resentPackets; }
  double now() const override {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
  }
  std::uint16_t port() const override { return m_host->address.port; }

 private:
  using Packet = std::unique_ptr<ENetPacket, decltype([](ENetPacket* packet) { enet_packet_destroy(packet); })>;
  // Our own data for each ENet peer. A link is a serial number, with the slot's index in its lowest 16 bits.
  struct Slot {
    Link link = 0;
    bool closing = false;
    std::deque<Packet> queue;  // reliable packets that ENet doesn't have yet
    std::size_t bytes = 0;     // in the queue and in ENet, until the other end has acknowledged them
    enet_uint32 lostPackets = 0;
    double silence = 0;    // seconds; since Close, if the link is closing
    std::size_t held = 0;  // bytes; see FreeMemory
  };

  static std::size_t SlotIndex(Link link) { return link & 0xFFFF; }
  ENetPeer& PeerOf(const Slot& slot) { return m_host->peers[&slot - m_slots.data()]; }
  Slot* Find(Link link) {
    Slot& slot = m_slots[SlotIndex(link)];
    return link && slot.link == link && !slot.closing ? &slot : nullptr;
  }

  Slot& Adopt(ENetPeer& peer) {
    // Disables ENet's timeout in favour of the one in Inspect: ENet's also counts the time in which this game itself
    // was blocked.
    enet_peer_timeout(&peer, 0, kNever, kNever);
    m_filter.ResetSilence(peer);
    Slot& slot = m_slots[peer.incomingPeerID];
    End(slot);
    return slot = {.link = ++m_lastNumber << 16 | peer.incomingPeerID};
  }

  // Returns the slot's link, which has ended.
  Link End(Slot& slot) {
    slot.queue.clear();
    return std::exchange(slot.link, 0);
  }

  void GiveToENet(Slot& slot, Packet packet, Delivery delivery) {
    if (enet_peer_send(&PeerOf(slot), enet_uint8(delivery), packet.get()) == 0) packet.release();
  }
  // Gives ENet packets of the queue, until it has as many fragments as it may have.
  void GiveQueueToENet(Slot& slot, std::size_t most = kMaxFragmentsInENet) {
    if (slot.queue.empty()) return;
    ENetPeer& peer = PeerOf(slot);
    std::size_t inENet = enet_list_size(&peer.outgoingCommands) + enet_list_size(&peer.sentReliableCommands);
    for (; !slot.queue.empty() && inENet < most; ++inENet, slot.queue.pop_front())
      GiveToENet(slot, std::move(slot.queue.front()), Delivery::Reliable);
  }

  void Dispatch(const ENetEvent& event, Handler& handler) {
    const Packet packet(event.packet);
    Slot& slot = m_slots[event.peer->incomingPeerID];
    // Disables ENet's throttle, which would take uneven frame times for congestion and drop unreliable messages. Not
    // earlier: the handshake checks the value.
    if (event.type == ENET_EVENT_TYPE_CONNECT) event.peer->packetThrottleDeceleration = 0;
    if (event.type == ENET_EVENT_TYPE_CONNECT && m_listens) {
      // ENet has ended the old link without an event.
      if (slot.link && !slot.closing) handler.OnLost(slot.link, Cause::Timeout);
      Adopt(*event.peer);
    }
    if (event.type == ENET_EVENT_TYPE_DISCONNECT) {
      Link link = End(slot);
      if (link && !slot.closing) handler.OnLost(link, event.data ? Cause(event.data) : Cause::Timeout);
    } else if (Find(slot.link)) {
      if (!packet) handler.OnOpened(slot.link);
      else handler.OnMessage(slot.link, {packet->data, packet->dataLength}, Delivery(event.channelID));
    }
  }

  void DropLink(Slot& slot, Cause cause) {
    if (!slot.closing) m_lostLinks.emplace_back(slot.link, cause);
    End(slot);
    enet_peer_disconnect_now(&PeerOf(slot), enet_uint32(cause));
  }

  // Bytes that a link takes: what waits to be sent or acknowledged, and what has arrived too early.
  std::size_t MemoryUsedBy(const Slot& slot) {
    if (!slot.link) return 0;
    const ENetPeer& peer = PeerOf(slot);
    std::size_t early = 0;  // packets; estimated by their numbers, since there may be too many to count
    for (ENetChannel& channel : std::span(peer.channels, peer.channelCount)) {
      if (enet_list_empty(&channel.incomingReliableCommands)) continue;
      const auto* last = static_cast<ENetIncomingCommand*>(enet_list_back(&channel.incomingReliableCommands));
      early += enet_uint16(last->reliableSequenceNumber - channel.incomingReliableSequenceNumber);
    }
    return slot.bytes + peer.totalWaitingData + early * CostOf(0);
  }

  // Drops links until they hold no more than they may: each time the one that holds the most, of the IP address that
  // holds the most. Otherwise a stranger with many links could end the game of a player who holds a little more than
  // each of them.
  void FreeMemory() {
    m_sentSinceCheck = 0;
    while (true) {
      std::size_t all = 0;
      std::unordered_map<enet_uint32, std::size_t> held;  // by address
      for (Slot& slot : m_slots) {
        slot.held = MemoryUsedBy(slot);
        held[PeerOf(slot).address.host] += slot.held;
        all += slot.held;
      }
      if (all <= m_memoryLimit) return;
      auto rank = [&](Slot& slot) { return std::pair(held[PeerOf(slot).address.host], slot.held); };
      DropLink(*std::ranges::max_element(m_slots, {}, rank), Cause::TooSlow);
    }
  }

  void ReportLost(Handler& handler) {
    while (!m_lostLinks.empty()) {
      auto [link, cause] = m_lostLinks.back();
      m_lostLinks.pop_back();
      handler.OnLost(link, cause);
    }
  }

  void Inspect() {
    enet_uint32 before = std::exchange(m_inspectedAt, enet_time_get());
    double listened = std::min((m_inspectedAt - before) / 1000.0, 0.5);
    m_filter.Update(listened);
    for (Slot& slot : m_slots) {
      ENetPeer& peer = PeerOf(slot);
      // A peer that has fallen silent gets only one packet every half second: the player may have left, and somebody
      // else may have his address by now. This also applies to connections that are being opened, and have no link yet.
      const bool isSilent = m_host->serviceTime - peer.lastReceiveTime > 1000;
      peer.windowSize = isSilent ? 0 : ENET_PROTOCOL_MAXIMUM_WINDOW_SIZE;  // 0: ENet sends one packet at a time
      LimitResendTimes(peer, isSilent ? 500 : 2 * peer.roundTripTime + 200);
      // Some links end without an event: those that never opened, and those whose place the filter has freed.
      if (slot.closing && peer.state < ENET_PEER_STATE_CONNECTED) End(slot);
      if (!slot.link) continue;
      slot.silence = slot.closing ? slot.silence + listened : m_filter.silence(peer);
      m_resentPackets += int(std::max(peer.packetsLost, slot.lostPackets) - slot.lostPackets);
      slot.lostPackets = peer.packetsLost;
      if (slot.silence > (m_listens ? kRelayTimeout : kClientTimeout)) DropLink(slot, Cause::Timeout);
    }
    FreeMemory();
  }

  // ENet resends a packet that isn't acknowledged in time, and doubles that time with every loss: on a bad connection,
  // one fragment could delay a long message by a minute. So this limits the time, in milliseconds.
  void LimitResendTimes(ENetPeer& peer, enet_uint32 longest) {
    ENetList* sent = &peer.sentReliableCommands;
    for (ENetListNode* node = enet_list_begin(sent); node != enet_list_end(sent); node = enet_list_next(node)) {
      enet_uint32& wait = reinterpret_cast<ENetOutgoingCommand*>(node)->roundTripTimeout;
      wait = std::min(wait, longest);
    }
    peer.nextTimeout = m_host->serviceTime;  // ENet looks at the times again
  }

  ENetHost* m_host;
  DatagramFilter m_filter;
  bool m_listens;
  std::size_t m_memoryLimit;
  std::size_t m_sentSinceCheck = 0;  // bytes, since the last call of FreeMemory
  std::vector<Slot> m_slots;
  std::vector<std::pair<Link, Cause>> m_lostLinks;  // not yet reported to the handler
  Link m_lastNumber = 0;
  enet_uint32 m_inspectedAt = enet_time_get();
  int m_resentPackets = 0;
};

class RelayThread final : public RunningRelay {
 public:
  RelayThread(std::unique_ptr<Transport> transport, const RelaySettings& settings)
      : m_relay(std::move(transport), settings) {}
  std::uint16_t port() const override { return m_port; }
  bool hasRooms() const override { return m_hasRooms; }

 private:
  Relay m_relay;
  std::uint16_t m_port = m_relay.port();
  std::atomic<bool> m_hasRooms = false;
  std::jthread m_thread{[this](std::stop_token stop) {
    while (!stop.stop_requested()) {
      CatchAndLog("relay", [&] { m_relay.Serve(10); });
      m_hasRooms = m_relay.hasRooms();
    }
  }};
};

}  // namespace

std::unique_ptr<Transport> Sockets::OpenClient() {
  return SocketTransport::Open(nullptr, kMaxClientLinks, {});
}

std::unique_ptr<Transport> Sockets::Listen(const Address& address, const RelaySettings& settings) {
  std::optional<ENetAddress> resolved = Resolve(address);
  if (!resolved) return {};
  return SocketTransport::Open(&*resolved, settings.maxPlayers + kSpareLinks, settings);
}

std::unique_ptr<RunningRelay> Sockets::StartRelay(const Address& address, const RelaySettings& settings) {
  std::unique_ptr<Transport> transport = Listen(address, settings);
  return transport ? std::make_unique<RelayThread>(std::move(transport), settings) : nullptr;
}

std::future<std::optional<Address>> Sockets::FindHost(const Address& address) {
  ENetAddress ip{};
  if (enet_address_set_host_ip(&ip, address.host.c_str()) == 0) return Network::FindHost(address);  // it isn't a name
  std::packaged_task<std::optional<Address>()> lookup([address]() -> std::optional<Address> {
    const std::optional<ENetAddress> found = Resolve(address);
    char ip[16] = "";
    if (!found || enet_address_get_host_ip(&*found, ip, sizeof ip) != 0) return {};
    return Address{ip, address.port};
  });
  std::future<std::optional<Address>> result = lookup.get_future();
  std::thread(std::move(lookup)).detach();  // nothing can interrupt it, and the game may end at once
  return result;
}

}  // namespace rt::net
