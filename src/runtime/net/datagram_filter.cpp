#include "runtime/net/datagram_filter.h"

#include <openssl/evp.h>

#include <cstring>
#include <random>
#include <unordered_map>

namespace rt::net {

// List entries that ENet may pass between two calls of Renew. One player on a bad connection needs some 10,000.
constexpr int kMostSteps = 100'000;
// So many each peer may always use. Players on a good connection need fewer.
constexpr int kOwnSteps = 1000;

// A datagram begins with ENet's header and the connection's id, which is 0 in a CONNECT. Commands follow.
static std::size_t IDPosition(const std::uint8_t* datagram) {
  const bool hasTime = datagram[0] << 8 & ENET_PROTOCOL_HEADER_FLAG_SENT_TIME;
  return hasTime ? sizeof(ENetProtocolHeader) : offsetof(ENetProtocolHeader, sentTime);
}

static enet_uint32 Read32(const std::uint8_t* bytes) {
  enet_uint32 number;
  std::memcpy(&number, bytes, sizeof number);
  return number;
}

// The answer to a CONNECT without the right number: ENet's header without a time, the connection's id, and the number.
// ENet itself sends no datagram of this size.
constexpr std::size_t kNumberPosition = 6, kAnswerSize = 10;

DatagramFilter::DatagramFilter(ENetHost& host, bool listens)
    : m_host(host), m_listens(listens), m_steps(host.peerCount), m_stepsLeft(kMostSteps) {
  std::random_device chance;
  std::ranges::generate(m_secret, std::ref(chance));
  host.randomSeed = chance();  // ENet counts the ids of its connections from here
  host.peers[0].data = this;
  host.intercept = [](ENetHost* host, ENetEvent*) {
    const ByteView datagram(host->receivedData, host->receivedDataLength);
    return static_cast<DatagramFilter*>(host->peers[0].data)->Accepts(datagram) ? 0 : 1;
  };
  // ENet adds a checksum to each datagram, and first writes the connection's id in its place. This "checksum" returns
  // the id that it finds there, so each datagram contains the id.
  host.checksum = [](const ENetBuffer* parts, std::size_t) {
    const auto* datagram = static_cast<const std::uint8_t*>(parts[0].data);
    return Read32(datagram + IDPosition(datagram));
  };
}

void DatagramFilter::Renew() {
  std::ranges::fill(m_steps, 0);
  m_stepsLeft = kMostSteps;
}

bool DatagramFilter::Accepts(ByteView datagram) {
  if (datagram.size() < kAnswerSize) return false;
  const ByteView content = datagram.subspan(IDPosition(datagram.data()) + sizeof(enet_uint32));
  ENetPeer* sender = FindSender(datagram);
  if (!sender) return m_listens && MayConnect(content);
  if (datagram.size() == kAnswerSize) {
    ConnectAgain(*sender, Read32(&datagram[kNumberPosition]));
    return false;
  }
  int commands = 0;
  for (std::size_t at = 0; at < content.size();) {
    const int kind = content[at] & ENET_PROTOCOL_COMMAND_MASK;
    const std::size_t size = kind < ENET_PROTOCOL_COMMAND_COUNT ? enet_protocol_command_size(content[at]) : 0;
    if (size == 0 || size > content.size() - at) break;  // ENet stops here, too
    ENetProtocol command{};
    std::memcpy(&command, &content[at], size);
    at += size;
    if (++commands > ENET_PROTOCOL_MAXIMUM_PACKET_COMMANDS || !IsSearchedFast(command, *sender)) return false;
    switch (kind) {
      case ENET_PROTOCOL_COMMAND_SEND_RELIABLE: at += ENET_NET_TO_HOST_16(command.sendReliable.dataLength); break;
      case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE: at += ENET_NET_TO_HOST_16(command.sendUnreliable.dataLength); break;
      case ENET_PROTOCOL_COMMAND_SEND_UNSEQUENCED: return false;  // our peers send none
      case ENET_PROTOCOL_COMMAND_SEND_FRAGMENT:
      case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE_FRAGMENT:
        // ENet allocates a table for all fragments that a packet claims to have, 128 KB for a datagram of 30 bytes. So
        // this drops a packet that claims smaller fragments than any sender makes.
        if (ENET_NET_TO_HOST_32(command.sendFragment.fragmentCount) >
            ENET_NET_TO_HOST_32(command.sendFragment.totalLength) / (ENET_PROTOCOL_MINIMUM_MTU / 2))
          return false;
        at += ENET_NET_TO_HOST_16(command.sendFragment.dataLength);
    }
  }
  return true;
}

// The peer that the datagram names as its sender; null if it has another address than that peer, or another id.
ENetPeer* DatagramFilter::FindSender(ByteView datagram) const {
  const std::size_t place = (datagram[0] << 8 | datagram[1]) & ENET_PROTOCOL_MAXIMUM_PEER_ID;
  if (place >= m_host.peerCount) return nullptr;
  ENetPeer& peer = m_host.peers[place];
  const ENetAddress& from = m_host.receivedAddress;
  const bool isSender = peer.address.host == from.host && peer.address.port == from.port &&
                        peer.connectID == Read32(&datagram[IDPosition(datagram.data())]);
  return isSender ? &peer : nullptr;
}

// --- Connecting ------------------------------------------------------------------------------------------------------

// A CONNECT must contain a number that the relay computes from the sender's address and the minute. The relay answers
// any other CONNECT with that number, and keeps nothing. The answer is shorter than the CONNECT.
bool DatagramFilter::MayConnect(ByteView content) {
  ENetProtocolConnect connect;
  if (content.size() != sizeof connect) return false;
  std::memcpy(&connect, content.data(), sizeof connect);
  if ((connect.header.command & ENET_PROTOCOL_COMMAND_MASK) != ENET_PROTOCOL_COMMAND_CONNECT) return false;

  const ENetAddress& from = m_host.receivedAddress;
  const std::uint32_t facts[] = {
      m_secret[0], m_secret[1], m_secret[2], m_secret[3], from.host, from.port, enet_time_get() / 60'000};
  std::array<std::uint8_t, EVP_MAX_MD_SIZE> hash{};
  EVP_Digest(facts, sizeof facts, hash.data(), nullptr, EVP_sha256(), nullptr);
  enet_uint32 number = Read32(hash.data());
  if (connect.data == number) {
    FreePlace();
    return true;
  }
  const ENetBuffer answer[] = {{&connect.outgoingPeerID, sizeof connect.outgoingPeerID},
                               {&connect.connectID, sizeof connect.connectID},
                               {&number, sizeof number}};
  enet_socket_send(m_host.socket, &from, answer, std::size(answer));
  return false;
}

// The client's part: sends its CONNECT again at once, with the relay's number.
void DatagramFilter::ConnectAgain(ENetPeer& peer, enet_uint32 number) {
  if (peer.state != ENET_PEER_STATE_CONNECTING || enet_list_empty(&peer.sentReliableCommands)) return;
  auto& connect = *static_cast<ENetOutgoingCommand*>(enet_list_front(&peer.sentReliableCommands));
  if (connect.command.connect.data == number) return;  // the answer to an earlier CONNECT
  const enet_uint32 now = m_host.serviceTime;
  // The first measurement: ENet had only guessed. It also serves to choose between relays.
  if (connect.sendAttempts == 1) peer.roundTripTime = std::max(now - connect.sentTime, 1u);
  connect.command.connect.data = number;
  connect.roundTripTimeout = 0;
  peer.nextTimeout = now;
}

// If all places are taken, or all of the newcomer's address, drops a peer that isn't connected: one that has never
// acknowledged its connection, or its end. ENet would keep it for 30 s. It is one of the address that holds the most
// places: else a few addresses that knock all the time would drop every player who is just connecting. The peers of an
// address are dropped in turn, since the latest may still answer.
void DatagramFilter::FreePlace() {
  const std::span peers(m_host.peers, m_host.peerCount);
  const ENetAddress& newcomer = m_host.receivedAddress;
  std::unordered_map<enet_uint32, std::size_t> held;  // places, by address
  bool hasPlace = false;
  for (const ENetPeer& peer : peers) {
    if (peer.state == ENET_PEER_STATE_DISCONNECTED) {
      hasPlace = true;
      continue;
    }
    if (peer.address.host == newcomer.host && peer.address.port == newcomer.port &&
        peer.state == ENET_PEER_STATE_ACKNOWLEDGING_CONNECT)
      return;  // the newcomer has its place already
    ++held[peer.address.host];
  }
  const bool crowded = held[newcomer.host] >= m_host.duplicatePeers;
  if (hasPlace && !crowded) return;
  constexpr std::array kUnconnected{ENET_PEER_STATE_ACKNOWLEDGING_CONNECT, ENET_PEER_STATE_DISCONNECT_LATER,
                                    ENET_PEER_STATE_DISCONNECTING};
  ENetPeer* giver = nullptr;
  for (std::size_t i = 1; i <= peers.size(); ++i) {
    ENetPeer& peer = peers[(m_turn + i) % peers.size()];
    if (std::ranges::count(kUnconnected, peer.state) == 0 || (crowded && peer.address.host != newcomer.host)) continue;
    if (!giver || held[peer.address.host] > held[giver->address.host]) giver = &peer;
  }
  if (!giver) return;
  m_turn = giver->incomingPeerID;
  enet_peer_reset(giver);
}

// --- Searching -------------------------------------------------------------------------------------------------------

// Counts up to `most` + 1.
template <class Entry>
static int Count(ENetList& list, ENetListNode* ENetListNode::*onward, int most, auto passes) {
  int steps = 0;
  for (ENetListNode* node = list.sentinel.*onward;
       node != &list.sentinel && steps <= most && passes(*reinterpret_cast<Entry*>(node)); node = node->*onward)
    ++steps;
  return steps;
}

// How many list entries ENet passes to find a command's place among those of its sender.
static int StepsFor(const ENetProtocol& command, ENetPeer& sender, int most) {
  const int kind = command.header.command & ENET_PROTOCOL_COMMAND_MASK;
  if (kind == ENET_PROTOCOL_COMMAND_ACKNOWLEDGE)
    return Count<ENetOutgoingCommand>(sender.sentReliableCommands, &ENetListNode::next, most, [&](const auto& sent) {
      return sent.reliableSequenceNumber != ENET_NET_TO_HOST_16(command.acknowledge.receivedReliableSequenceNumber) ||
             sent.command.header.channelID != command.header.channelID;
    });
  if (command.header.channelID >= sender.channelCount) return 0;
  ENetChannel& channel = sender.channels[command.header.channelID];
  auto ahead = [&](enet_uint16 number) { return enet_uint16(number - channel.incomingReliableSequenceNumber); };
  auto stepsTo = [&](enet_uint16 number) {
    return Count<ENetIncomingCommand>(
        channel.incomingReliableCommands, &ENetListNode::previous, most, [&](const auto& waiting) {
          return ahead(waiting.reliableSequenceNumber) > ahead(ENET_NET_TO_HOST_16(number));
        });
  };
  switch (kind) {
    case ENET_PROTOCOL_COMMAND_SEND_RELIABLE: return stepsTo(command.header.reliableSequenceNumber);
    case ENET_PROTOCOL_COMMAND_SEND_FRAGMENT: return stepsTo(command.sendFragment.startSequenceNumber);
    case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE:
    case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE_FRAGMENT:
      return Count<ENetIncomingCommand>(channel.incomingUnreliableCommands, &ENetListNode::next, most,
                                        [](const auto&) { return true; });
    default: return 0;
  }
}

// ENet keeps all packets that wait for a missing one in a list, and searches it for each command. Peers that hold a
// packet back on purpose could keep a relay busy for seconds. So the steps of all searches are limited: a peer may use as
// many as it leaves to all others, or kOwnSteps if that is more. However many peers waste steps, an honest player has
// his own. A datagram that needs more steps is dropped; its sender resends what is reliable.
bool DatagramFilter::IsSearchedFast(const ENetProtocol& command, ENetPeer& sender) {
  int& steps = m_steps[sender.incomingPeerID];
  const int most = std::max({0, (m_stepsLeft - steps) / 2, kOwnSteps - steps});
  const int needed = StepsFor(command, sender, most);
  steps += needed;
  m_stepsLeft -= needed;
  return needed <= most;
}

}  // namespace rt::net
