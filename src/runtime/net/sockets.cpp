#include "runtime/net/sockets.h"

#include <chrono>
#include <deque>
#include <thread>
#include <unordered_map>

#include "runtime/core/log.h"
#include "runtime/net/datagram_filter.h"
#include "runtime/net/relay.h"

namespace rt::net {

namespace {

constexpr std::size_t kChannels = 2;         // one for each Delivery
constexpr std::size_t kLinksOfAClient = 20;  // it may ping so many regions at once
constexpr std::size_t kSpareLinks = 32;      // beyond maxPlayers: a full relay needs a link to answer that it is full
constexpr std::size_t kPacketCost = 100;     // bytes of overhead for each waiting packet
constexpr std::size_t kPieceCost = 130;      // bytes of overhead for each datagram that a packet is split into
// ENet gets at most so many packets of a link at a time; further reliable ones wait in Slot::queue. Otherwise a relay
// would be busy resending many short ones.
constexpr std::size_t kMostPackets = 1000;
constexpr enet_uint32 kInspection = 100;   // milliseconds between two calls of Inspect
constexpr enet_uint32 kNever = 3'600'000;  // milliseconds

constexpr std::size_t CostOf(std::size_t size) {
  return size + kPacketCost + (1 + size / ENET_HOST_DEFAULT_MTU) * kPieceCost;
}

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
    ENetHost* host = ready ? enet_host_create(address, links, kChannels, 0, 0) : nullptr;
    if (!host) return {};
    host->maximumPacketSize = settings.longestMessage;
    return std::make_unique<SocketTransport>(host, address != nullptr, settings.memory);
  }

  SocketTransport(ENetHost* host, bool listens, std::size_t mostHeld)
      : m_host(host), m_filter(*host, listens), m_listens(listens), m_mostHeld(mostHeld), m_slots(host->peerCount) {}

  ~SocketTransport() override {
    enet_host_flush(m_host);
    for (Slot& slot : m_slots)
      if (slot.link) enet_peer_disconnect_now(&PeerOf(slot), enet_uint32(Cause::ClosedByRelay));
    enet_host_destroy(m_host);
  }

  Link Connect(const Address& address) override {
    std::optional<ENetAddress> resolved = Resolve(address);
    ENetPeer* peer = resolved ? enet_host_connect(m_host, &*resolved, kChannels, 0) : nullptr;
    return peer ? Adopt(*peer).link : 0;
  }

  void Send(Link link, ByteView message, Delivery delivery) override {
    Slot* slot = Find(link);
    if (!slot) return;
    if (slot->waiting + message.size() > kMostWaiting) return Lose(*slot, Cause::TooSlow);
    std::size_t cost = CostOf(message.size());
    FreeMemory(cost);
    if (!slot->link) return;
    ENetPacket* packet = enet_packet_create(
        message.data(), message.size(),
        delivery == Delivery::Reliable ? ENET_PACKET_FLAG_RELIABLE : ENET_PACKET_FLAG_UNRELIABLE_FRAGMENT);
    if (!packet) return Lose(*slot, Cause::TooSlow);
    slot->waiting += cost;
    ++slot->packets;
    m_held += cost;
    packet->userData = slot;
    packet->freeCallback = [](ENetPacket* sent) {
      auto* slot = static_cast<Slot*>(sent->userData);
      slot->waiting -= CostOf(sent->dataLength);
      --slot->packets;
      slot->transport->m_held -= CostOf(sent->dataLength);
    };
    if (delivery == Delivery::Unreliable) return HandOver(*slot, packet, delivery);
    slot->queue.emplace_back(packet);
    HandOverQueue(*slot, kMostPackets);
  }

  void Close(Link link, Cause cause) override {
    std::erase_if(m_lost, [&](const auto& lost) { return lost.first == link; });
    Slot* slot = Find(link);
    if (!slot) return;
    HandOverQueue(*slot, 4 * kMostPackets);
    slot->queue.clear();  // more would keep a relay busy until the other end has acknowledged them
    slot->closing = true;
    slot->silence = 0;
    enet_peer_disconnect_later(&PeerOf(*slot), enet_uint32(cause));
  }

  void Poll(Handler& handler, int waitMilliseconds) override {
    ENetEvent event;
    for (int got = enet_host_service(m_host, &event, enet_uint32(waitMilliseconds)); got > 0;
         got = enet_host_check_events(m_host, &event))
      Dispatch(event, handler);
    for (Slot& slot : m_slots) HandOverQueue(slot, kMostPackets);
    if (enet_time_get() - m_inspectedAt >= kInspection) Inspect();
    ReportLost(handler);
  }

  void Flush() override { enet_host_flush(m_host); }
  bool hasLinks() const override { return std::ranges::any_of(m_slots, &Slot::link); }

  std::string host(Link link) const override {
    char text[40] = "";
    if (m_slots[PlaceOf(link)].link == link)
      enet_address_get_host_ip(&m_host->peers[PlaceOf(link)].address, text, sizeof text);
    return text;
  }
  int ping(Link link) const override {
    return m_slots[PlaceOf(link)].link == link ? int(m_host->peers[PlaceOf(link)].roundTripTime) : 0;
  }
  int resent() const override { return m_resent; }
  double now() const override {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
  }
  std::uint16_t port() const override { return m_host->address.port; }

 private:
  using Packet = std::unique_ptr<ENetPacket, decltype([](ENetPacket* packet) { enet_packet_destroy(packet); })>;
  // Our own data for each ENet peer. A link is a serial number, with the slot's index in its lowest 16 bits.
  struct Slot {
    SocketTransport* transport = nullptr;
    Link link = 0;
    bool closing = false;
    std::size_t waiting = 0, packets = 0;  // bytes and packets that the other end has yet to acknowledge
    std::size_t unfinished = 0;            // bytes from the other end that wait for a missing fragment or packet
    enet_uint32 heardAt = 0, lostPackets = 0;
    double silence = 0;
    std::deque<Packet> queue;  // reliable packets that ENet doesn't have yet; they count as waiting, too

    std::size_t held() const { return waiting + unfinished; }  // bytes
  };

  static std::size_t PlaceOf(Link link) { return link & 0xFFFF; }
  ENetPeer& PeerOf(const Slot& slot) { return m_host->peers[&slot - m_slots.data()]; }
  Slot* Find(Link link) {
    Slot& slot = m_slots[PlaceOf(link)];
    return link && slot.link == link && !slot.closing ? &slot : nullptr;
  }

  Slot& Adopt(ENetPeer& peer) {
    // Disables ENet's timeout in favour of the one in Inspect: ENet's also counts the time in which this game itself
    // was blocked.
    enet_peer_timeout(&peer, 0, kNever, kNever);
    Slot& slot = m_slots[peer.incomingPeerID];
    End(slot);
    return slot = {.transport = this, .link = ++m_lastNumber << 16 | peer.incomingPeerID};
  }

  // Frees what the slot itself holds; what ENet holds for it counts until ENet frees it (see Send). Returns the slot's
  // link, which has ended.
  Link End(Slot& slot) {
    slot.queue.clear();
    m_held -= std::exchange(slot.unfinished, 0);
    return std::exchange(slot.link, 0);
  }

  void HandOver(Slot& slot, ENetPacket* packet, Delivery delivery) {
    if (enet_peer_send(&PeerOf(slot), enet_uint8(delivery), packet) < 0) enet_packet_destroy(packet);
  }
  // Stops when ENet has `most` packets of this link.
  void HandOverQueue(Slot& slot, std::size_t most) {
    for (; !slot.queue.empty() && slot.packets - slot.queue.size() < most; slot.queue.pop_front())
      HandOver(slot, slot.queue.front().release(), Delivery::Reliable);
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

  void Lose(Slot& slot, Cause cause) {
    if (!slot.closing) m_lost.emplace_back(slot.link, cause);
    End(slot);
    enet_peer_disconnect_now(&PeerOf(slot), enet_uint32(cause));
  }

  // Drops links until there is memory for `more` bytes: each time the one that holds the most, of the IP address that
  // holds the most. Otherwise a stranger with many links could end the game of a player who holds a little more than
  // each of them.
  void FreeMemory(std::size_t more) {
    while (m_held > 0 && m_held + more > m_mostHeld) {
      std::unordered_map<enet_uint32, std::size_t> held;  // by address
      for (Slot& slot : m_slots) held[PeerOf(slot).address.host] += slot.held();
      auto rank = [&](Slot& slot) { return std::pair(held[PeerOf(slot).address.host], slot.held()); };
      Lose(*std::ranges::max_element(m_slots, {}, rank), Cause::TooSlow);
    }
  }

  void ReportLost(Handler& handler) {
    while (!m_lost.empty()) {
      auto [link, cause] = m_lost.back();
      m_lost.pop_back();
      handler.OnLost(link, cause);
    }
  }

  void Inspect() {
    enet_uint32 before = std::exchange(m_inspectedAt, enet_time_get());
    double listened = std::min((m_inspectedAt - before) / 1000.0, 0.5);
    m_filter.AllowLongSearches();
    for (Slot& slot : m_slots) {
      ENetPeer& peer = PeerOf(slot);
      SetResendTimes(peer);  // also for a connection that is being opened, and so has no link yet
      // Some links end without an event: those that never opened, and those whose place the filter has freed.
      if (slot.closing && peer.state < ENET_PEER_STATE_CONNECTED) End(slot);
      if (!slot.link) continue;
      bool heard = std::exchange(slot.heardAt, peer.lastReceiveTime) != peer.lastReceiveTime;
      slot.silence = heard && !slot.closing ? 0 : slot.silence + listened;
      m_resent += int(std::max(peer.packetsLost, slot.lostPackets) - slot.lostPackets);
      slot.lostPackets = peer.packetsLost;
      m_held -= std::exchange(slot.unfinished, Unfinished(peer));
      m_held += slot.unfinished;
      if (slot.silence > (m_listens ? kRelayTimeout : kClientTimeout)) Lose(slot, Cause::Timeout);
      else if (slot.unfinished > kMostWaiting) Lose(slot, Cause::BrokenRule);
    }
    FreeMemory(0);
  }

  // Bytes that have arrived, or are announced, and wait for a missing fragment or packet.
  static std::size_t Unfinished(ENetPeer& peer) {
    std::size_t packets = 0;
    for (ENetChannel& channel : std::span(peer.channels, peer.channelCount)) {
      packets += enet_list_size(&channel.incomingUnreliableCommands);
      if (enet_list_empty(&channel.incomingReliableCommands)) continue;
      // There may be too many to count, but their numbers rise.
      auto& last = *reinterpret_cast<ENetIncomingCommand*>(enet_list_back(&channel.incomingReliableCommands));
      packets += enet_uint16(last.reliableSequenceNumber - channel.incomingReliableSequenceNumber);
    }
    return peer.totalWaitingData + packets * (kPacketCost + kPieceCost);
  }

  // ENet resends a packet that isn't acknowledged in time, and doubles that time with every loss: on a bad connection,
  // one fragment could delay a long message by a minute. So this limits the time. To a peer that has fallen silent, it
  // resends only one packet a second: the player may have left, and somebody else may have his address by now.
  void SetResendTimes(ENetPeer& peer) {
    ENetList* sent = &peer.sentReliableCommands;  // in the order of sending
    if (enet_list_empty(sent)) return;
    auto& first = *static_cast<ENetOutgoingCommand*>(enet_list_front(sent));
    const auto& last = *static_cast<ENetOutgoingCommand*>(enet_list_back(sent));
    const bool opened = peer.lastReceiveTime != 0;
    const bool silent = opened && m_host->serviceTime - peer.lastReceiveTime > 1000;
    const enet_uint32 longest = opened ? 2 * peer.roundTripTime + 200 : 500;
    for (ENetListNode* node = enet_list_begin(sent); node != enet_list_end(sent); node = enet_list_next(node)) {
      enet_uint32& wait = reinterpret_cast<ENetOutgoingCommand*>(node)->roundTripTimeout;
      wait = silent ? kNever : std::min(wait, longest);
    }
    // Due a second after the latest packet was sent. Resending moves it to the end of the list, so the next one follows
    // a second later.
    if (silent) first.roundTripTimeout = last.sentTime + 1000 - first.sentTime;
    peer.nextTimeout = first.sentTime + first.roundTripTimeout;  // ENet looks for packets to resend from then on
  }

  ENetHost* m_host;
  DatagramFilter m_filter;
  bool m_listens;
  std::size_t m_mostHeld;
  std::size_t m_held = 0;  // bytes, by all slots
  std::vector<Slot> m_slots;
  std::vector<std::pair<Link, Cause>> m_lost;  // not yet reported to the handler
  Link m_lastNumber = 0;
  enet_uint32 m_inspectedAt = enet_time_get();
  int m_resent = 0;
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
      Guarded("relay", [&] { m_relay.Serve(10); });
      m_hasRooms = m_relay.hasRooms();
    }
  }};
};

}  // namespace

std::unique_ptr<Transport> Sockets::OpenClient() {
  return SocketTransport::Open(nullptr, kLinksOfAClient, {});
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

}  // namespace rt::net
