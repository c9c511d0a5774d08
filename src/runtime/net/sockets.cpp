#include "runtime/net/sockets.h"

#include <enet/enet.h>

#include <chrono>
#include <cstring>
#include <thread>

#include "runtime/core/log.h"
#include "runtime/net/relay.h"

namespace rt::net {

namespace {

constexpr std::size_t kChannels = 2;         // one for each Delivery
constexpr std::size_t kLinksOfAClient = 48;  // for the regions that it pings, and for links that are still closing
constexpr std::size_t kSpareLinks = 32;      // beyond maxPlayers: a full relay needs a link to answer that it is full
constexpr std::size_t kPacketCost = 100;     // bytes of overhead for each waiting packet
constexpr std::size_t kPieceCost = 130;      // bytes of overhead for each datagram that a packet is split into
constexpr enet_uint32 kInspection = 100;     // milliseconds between two calls of Inspect
// List entries that ENet may pass for one peer in that time. A bad connection needs some 10,000.
constexpr std::size_t kMostSteps = 100'000;

constexpr std::size_t CostOf(std::size_t size) {
  return size + kPacketCost + (1 + size / ENET_HOST_DEFAULT_MTU) * kPieceCost;
}

// Our own data for an ENet host, stored in its first peer, where OnDatagram finds it.
struct Watch {
  std::size_t turn = 0;            // position of the last peer that was dropped for a newcomer
  std::vector<std::size_t> steps;  // by peer: list entries that ENet has passed for it since the last Inspect

  static Watch& Of(const ENetHost& host) { return *static_cast<Watch*>(host.peers[0].data); }
};

// A peer that connects and never answers holds a slot for 30 s, ENet's timeout. So when a newcomer finds no free slot,
// or too many peers from its own address, drops one of these half-open peers. They are dropped in turn, since the
// latest may still answer.
void DropHalfOpenPeer(ENetHost& host) {
  const ENetAddress& newcomer = host.receivedAddress;
  const std::span peers(host.peers, host.peerCount);
  std::size_t neighbours = 0;
  bool hasPlace = false;
  for (const ENetPeer& peer : peers) {
    if (peer.state == ENET_PEER_STATE_DISCONNECTED) {
      hasPlace = true;
    } else if (peer.address.host == newcomer.host) {
      if (peer.address.port == newcomer.port && peer.state == ENET_PEER_STATE_ACKNOWLEDGING_CONNECT)
        return;  // the newcomer has its slot already
      ++neighbours;
    }
  }
  const bool crowded = neighbours >= host.duplicatePeers;
  if (hasPlace && !crowded) return;
  std::size_t& turn = Watch::Of(host).turn;
  for (std::size_t i = 0; i < peers.size(); ++i) {
    ENetPeer& peer = peers[++turn % peers.size()];
    if (peer.state != ENET_PEER_STATE_ACKNOWLEDGING_CONNECT) continue;
    if (!crowded || peer.address.host == newcomer.host) return enet_peer_reset(&peer);
  }
}

// The peer that the datagram names as its sender; null if it comes from another address than that peer's.
ENetPeer* FindSender(const ENetHost& host) {
  const std::size_t place = (host.receivedData[0] << 8 | host.receivedData[1]) & ENET_PROTOCOL_MAXIMUM_PEER_ID;
  if (place >= host.peerCount) return nullptr;
  const ENetAddress &own = host.peers[place].address, &from = host.receivedAddress;
  return own.host == from.host && own.port == from.port ? &host.peers[place] : nullptr;
}

template <class Entry>
std::size_t Walk(ENetList& list, ENetListNode* ENetListNode::*onward, auto passes) {
  std::size_t steps = 0;
  for (ENetListNode* node = list.sentinel.*onward;
       node != &list.sentinel && steps < kMostSteps && passes(*reinterpret_cast<Entry*>(node)); node = node->*onward)
    ++steps;
  return steps;
}

// How many list entries ENet passes to find a command's place among those of its sender.
std::size_t StepsFor(const ENetProtocol& command, ENetPeer& sender) {
  const int kind = command.header.command & ENET_PROTOCOL_COMMAND_MASK;
  if (kind == ENET_PROTOCOL_COMMAND_ACKNOWLEDGE)
    return Walk<ENetOutgoingCommand>(sender.sentReliableCommands, &ENetListNode::next, [&](const auto& sent) {
      return sent.reliableSequenceNumber != ENET_NET_TO_HOST_16(command.acknowledge.receivedReliableSequenceNumber) ||
             sent.command.header.channelID != command.header.channelID;
    });
  if (command.header.channelID >= sender.channelCount) return 0;
  ENetChannel& channel = sender.channels[command.header.channelID];
  auto ahead = [&](enet_uint16 number) { return enet_uint16(number - channel.incomingReliableSequenceNumber); };
  auto stepsTo = [&](enet_uint16 number) {
    return Walk<ENetIncomingCommand>(
        channel.incomingReliableCommands, &ENetListNode::previous, [&](const auto& waiting) {
          return ahead(waiting.reliableSequenceNumber) > ahead(ENET_NET_TO_HOST_16(number));
        });
  };
  switch (kind) {
    case ENET_PROTOCOL_COMMAND_SEND_RELIABLE: return stepsTo(command.header.reliableSequenceNumber);
    case ENET_PROTOCOL_COMMAND_SEND_FRAGMENT: return stepsTo(command.sendFragment.startSequenceNumber);
    case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE:
    case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE_FRAGMENT:
      return Walk<ENetIncomingCommand>(channel.incomingUnreliableCommands, &ENetListNode::next,
                                       [](const auto&) { return true; });
    default: return 0;
  }
}

// Checks a datagram before ENet does; returning 1 drops it. Prevents two denial-of-service attacks:
//
// ENet allocates a table for all fragments that a packet claims to have, 128 KB for a datagram of 30 bytes. So a packet
// that claims smaller fragments than any sender makes is dropped.
//
// ENet walks through all packets that wait for a missing one, so a peer that holds one back could keep a relay busy for
// seconds. A datagram that would take too many steps is dropped; its sender resends what is reliable.
int ENET_CALLBACK OnDatagram(ENetHost* host, ENetEvent*) {
  ByteView datagram(host->receivedData, host->receivedDataLength);
  if (datagram.size() < sizeof(ENetProtocolHeader)) return 0;
  ENetPeer* sender = FindSender(*host);
  int commands = 0;
  bool hasTime = (datagram[0] << 8) & ENET_PROTOCOL_HEADER_FLAG_SENT_TIME;
  for (std::size_t at = hasTime ? sizeof(ENetProtocolHeader) : offsetof(ENetProtocolHeader, sentTime);
       at < datagram.size();) {
    std::size_t size = (datagram[at] & ENET_PROTOCOL_COMMAND_MASK) < ENET_PROTOCOL_COMMAND_COUNT
                           ? enet_protocol_command_size(datagram[at])
                           : 0;
    if (size == 0 || size > datagram.size() - at) break;  // ENet stops here, too
    ENetProtocol command{};
    std::memcpy(&command, &datagram[at], size);
    at += size;
    if (++commands > ENET_PROTOCOL_MAXIMUM_PACKET_COMMANDS) return 1;
    if (sender) {
      std::size_t& steps = Watch::Of(*host).steps[sender->incomingPeerID];
      if (steps < kMostSteps) steps += StepsFor(command, *sender);
      if (steps >= kMostSteps) return 1;
    }
    switch (command.header.command & ENET_PROTOCOL_COMMAND_MASK) {
      case ENET_PROTOCOL_COMMAND_CONNECT: DropHalfOpenPeer(*host); break;
      case ENET_PROTOCOL_COMMAND_DISCONNECT:
        // A relay repeats this until it is acknowledged. ENet would end the new link of a client that reconnects.
        if (sender && sender->state == ENET_PEER_STATE_CONNECTING) return 1;
        break;
      case ENET_PROTOCOL_COMMAND_SEND_RELIABLE: at += ENET_NET_TO_HOST_16(command.sendReliable.dataLength); break;
      case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE: at += ENET_NET_TO_HOST_16(command.sendUnreliable.dataLength); break;
      case ENET_PROTOCOL_COMMAND_SEND_UNSEQUENCED: return 1;  // our peers send none
      case ENET_PROTOCOL_COMMAND_SEND_FRAGMENT:
      case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE_FRAGMENT:
        if (ENET_NET_TO_HOST_32(command.sendFragment.fragmentCount) >
            ENET_NET_TO_HOST_32(command.sendFragment.totalLength) / (ENET_PROTOCOL_MINIMUM_MTU / 2))
          return 1;
        at += ENET_NET_TO_HOST_16(command.sendFragment.dataLength);
    }
  }
  return 0;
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
    if (address) host->duplicatePeers = settings.maxPlayersOfAnAddress;
    host->intercept = OnDatagram;
    return std::make_unique<SocketTransport>(host, address != nullptr, settings.memory);
  }

  SocketTransport(ENetHost* host, bool listens, std::size_t mostHeld)
      : m_host(host), m_listens(listens), m_mostHeld(mostHeld), m_slots(host->peerCount) {
    m_watch.steps.resize(host->peerCount);
    host->peers[0].data = &m_watch;
  }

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
    while (m_waiting > 0 && m_waiting + cost > m_mostHeld) {
      Slot& greatest = *std::ranges::max_element(m_slots, {}, &Slot::waiting);
      Lose(greatest, Cause::TooSlow);
      if (&greatest == slot) return;
    }
    ENetPacket* packet = enet_packet_create(
        message.data(), message.size(),
        delivery == Delivery::Reliable ? ENET_PACKET_FLAG_RELIABLE : ENET_PACKET_FLAG_UNRELIABLE_FRAGMENT);
    if (!packet) return Lose(*slot, Cause::TooSlow);
    slot->waiting += cost;
    m_waiting += cost;
    packet->userData = slot;
    packet->freeCallback = [](ENetPacket* sent) {
      auto* slot = static_cast<Slot*>(sent->userData);
      slot->waiting -= CostOf(sent->dataLength);
      slot->transport->m_waiting -= CostOf(sent->dataLength);
    };
    if (enet_peer_send(&PeerOf(*slot), enet_uint8(delivery), packet) < 0) enet_packet_destroy(packet);
  }

  void Close(Link link, Cause cause) override {
    std::erase_if(m_lost, [&](const auto& lost) { return lost.first == link; });
    Slot* slot = Find(link);
    if (!slot) return;
    slot->closing = true;
    slot->silence = 0;
    enet_peer_disconnect_later(&PeerOf(*slot), enet_uint32(cause));
  }

  void Poll(Handler& handler, int waitMilliseconds) override {
    ENetEvent event;
    for (int got = enet_host_service(m_host, &event, enet_uint32(waitMilliseconds)); got > 0;
         got = enet_host_check_events(m_host, &event))
      Dispatch(event, handler);
    if (enet_time_get() - m_inspectedAt >= kInspection) Inspect();
    ReportLost(handler);
  }

  void Flush() override { enet_host_flush(m_host); }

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
  // Our own data for each ENet peer. A link is a serial number, with the slot's index in its lowest 16 bits.
  struct Slot {
    SocketTransport* transport = nullptr;
    Link link = 0;
    bool closing = false;
    std::size_t waiting = 0;  // bytes that the other end has yet to acknowledge
    enet_uint32 heardAt = 0, lostPackets = 0;
    double silence = 0;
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
    constexpr enet_uint32 kNever = 3'600'000;
    enet_peer_timeout(&peer, 0, kNever, kNever);
    return m_slots[peer.incomingPeerID] = {.transport = this, .link = ++m_lastNumber << 16 | peer.incomingPeerID};
  }

  void Dispatch(const ENetEvent& event, Handler& handler) {
    std::unique_ptr<ENetPacket, void (*)(ENetPacket*)> packet(event.packet, enet_packet_destroy);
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
      Link link = std::exchange(slot.link, 0);
      if (link && !slot.closing) handler.OnLost(link, event.data ? Cause(event.data) : Cause::Timeout);
    } else if (Find(slot.link)) {
      if (!packet) handler.OnOpened(slot.link);
      else handler.OnMessage(slot.link, {packet->data, packet->dataLength}, Delivery(event.channelID));
    }
  }

  void Lose(Slot& slot, Cause cause) {
    if (!slot.closing) m_lost.emplace_back(slot.link, cause);
    slot.link = 0;
    enet_peer_disconnect_now(&PeerOf(slot), enet_uint32(cause));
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
    std::ranges::fill(m_watch.steps, 0);
    std::vector<std::pair<std::size_t, Slot*>> holders;
    std::size_t heldByAll = 0;
    for (Slot& slot : m_slots) {
      if (!slot.link) continue;
      ENetPeer& peer = PeerOf(slot);
      bool heard = std::exchange(slot.heardAt, peer.lastReceiveTime) != peer.lastReceiveTime;
      slot.silence = heard && !slot.closing ? 0 : slot.silence + listened;
      m_resent += int(std::max(peer.packetsLost, slot.lostPackets) - slot.lostPackets);
      slot.lostPackets = peer.packetsLost;
      std::size_t unfinished = Unfinished(peer);
      if (slot.silence > (m_listens ? kRelayTimeout : kClientTimeout)) {
        Lose(slot, Cause::Timeout);
      } else if (unfinished > kMostWaiting) {
        Lose(slot, Cause::BrokenRule);
      } else {
        KeepResending(peer);
        heldByAll += holders.emplace_back(slot.waiting + unfinished, &slot).first;
      }
    }
    if (heldByAll > m_mostHeld) std::ranges::sort(holders);
    for (; heldByAll > m_mostHeld; holders.pop_back()) {
      heldByAll -= holders.back().first;
      Lose(*holders.back().second, Cause::TooSlow);
    }
  }

  // Bytes that have arrived, or are announced, and wait for a missing fragment or packet.
  static std::size_t Unfinished(ENetPeer& peer) {
    std::size_t packets = 0;
    for (ENetChannel& channel : std::span(peer.channels, peer.channelCount))
      packets +=
          enet_list_size(&channel.incomingReliableCommands) + enet_list_size(&channel.incomingUnreliableCommands);
    return peer.totalWaitingData + packets * (kPacketCost + kPieceCost);
  }

  // Limits the time until a lost packet is resent. ENet doubles it with every loss: on a bad connection, one fragment
  // could delay a long message by a minute.
  void KeepResending(ENetPeer& peer) {
    enet_uint32 longest = 2 * peer.roundTripTime + 200;
    ENetList* sent = &peer.sentReliableCommands;
    for (ENetListNode* node = enet_list_begin(sent); node != enet_list_end(sent); node = enet_list_next(node)) {
      enet_uint32& wait = reinterpret_cast<ENetOutgoingCommand*>(node)->roundTripTimeout;
      if (wait <= longest) continue;
      wait = longest;
      peer.nextTimeout = m_host->serviceTime;
    }
  }

  ENetHost* m_host;
  Watch m_watch;
  bool m_listens;
  std::size_t m_mostHeld;
  std::size_t m_waiting = 0;  // bytes of all slots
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

 private:
  Relay m_relay;
  std::uint16_t m_port = m_relay.port();
  std::jthread m_thread{[this](std::stop_token stop) {
    while (!stop.stop_requested()) Guarded("relay", [&] { m_relay.Serve(10); });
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
