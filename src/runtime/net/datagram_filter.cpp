#include "runtime/net/datagram_filter.h"

#include <openssl/evp.h>

#include <cstring>
#include <random>
#include <unordered_map>

namespace rt::net {

// ENet searches its lists entry by entry. It may pass so many entries in each search, and beyond that so many in all
// searches of 100 ms together.
constexpr int kShortSearch = 200, kLongSearches = 100'000;

// The relay's answer to a CONNECT without the right cookie: the number of the client's peer, the connection's id, and
// the cookie. It begins like one of ENet's datagrams, so FindSender finds the client's peer. ENet itself sends no
// datagram of this size.
constexpr std::size_t kAnswerSize = sizeof(enet_uint16) + 2 * sizeof(enet_uint32);
constexpr std::size_t kLongestHeader = sizeof(ENetProtocolHeader) + sizeof(enet_uint32);  // with the connection's id

static enet_uint32 Read32(const std::uint8_t* bytes) {
  enet_uint32 number;
  std::memcpy(&number, bytes, sizeof number);
  return number;
}

// A datagram begins with ENet's header, which may contain the time, and the id of its connection. Commands follow.
static std::size_t IDPosition(const std::uint8_t* datagram) {
  const bool hasTime = datagram[0] << 8 & ENET_PROTOCOL_HEADER_FLAG_SENT_TIME;
  return hasTime ? sizeof(ENetProtocolHeader) : offsetof(ENetProtocolHeader, sentTime);
}

DatagramFilter::DatagramFilter(ENetHost& host, bool listens)
    : m_host(host), m_listens(listens), m_stepsLeft(kLongSearches) {
  std::random_device chance;
  std::ranges::generate(m_secret, std::ref(chance));
  host.randomSeed = chance();  // ENet gives its connections ids that begin at this number
  host.peers[0].data = this;   // an ENetHost has no field for our own data, but each of its peers has
  host.intercept = [](ENetHost* host, ENetEvent*) {
    const ByteView datagram(host->receivedData, host->receivedDataLength);
    return static_cast<DatagramFilter*>(host->peers[0].data)->Accepts(datagram) ? 0 : 1;
  };
  // Turns the checksum, which ENet can add to each datagram, into the connection's id: ENet writes the id there, calls
  // this function, and replaces the id by the result. This returns the id unchanged.
  host.checksum = [](const ENetBuffer* parts, std::size_t) {
    const auto* datagram = static_cast<const std::uint8_t*>(parts[0].data);
    return Read32(datagram + IDPosition(datagram));
  };
}

void DatagramFilter::AllowLongSearches() {
  m_stepsLeft = kLongSearches;
}

bool DatagramFilter::Accepts(ByteView datagram) {
  if (datagram.size() < kLongestHeader) return false;
  ByteView commands = datagram.subspan(IDPosition(datagram.data()) + sizeof(enet_uint32));
  ENetPeer* sender = FindSender(datagram);
  if (!sender) return m_listens && MayConnect(commands);
  if (datagram.size() == kAnswerSize) {
    ConnectAgain(*sender, Read32(datagram.last(sizeof(enet_uint32)).data()));
    return false;
  }
  while (!commands.empty()) {
    const int kind = commands[0] & ENET_PROTOCOL_COMMAND_MASK;
    std::size_t size = kind < ENET_PROTOCOL_COMMAND_COUNT ? enet_protocol_command_size(commands[0]) : 0;
    if (size == 0 || size > commands.size()) return true;  // ENet stops here, too
    ENetProtocol command{};
    std::memcpy(&command, commands.data(), size);
    if (!IsFoundSoon(command, *sender)) return false;
    switch (kind) {
      case ENET_PROTOCOL_COMMAND_SEND_RELIABLE: size += ENET_NET_TO_HOST_16(command.sendReliable.dataLength); break;
      case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE: size += ENET_NET_TO_HOST_16(command.sendUnreliable.dataLength); break;
      case ENET_PROTOCOL_COMMAND_SEND_UNSEQUENCED: return false;  // our peers send none
      case ENET_PROTOCOL_COMMAND_SEND_FRAGMENT:
      case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE_FRAGMENT:
        // ENet allocates a table for all fragments that a message claims to have, 128 KB for a datagram of 30 bytes. So
        // this drops a message that claims smaller fragments than any sender makes.
        if (ENET_NET_TO_HOST_32(command.sendFragment.fragmentCount) >
            ENET_NET_TO_HOST_32(command.sendFragment.totalLength) / (ENET_PROTOCOL_MINIMUM_MTU / 2))
          return false;
        size += ENET_NET_TO_HOST_16(command.sendFragment.dataLength);
    }
    commands = commands.subspan(std::min(size, commands.size()));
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

// If the CONNECT doesn't contain the right cookie, sends the cookie to the address that it claims to come from. The
// relay keeps nothing of such a CONNECT, and its answer is shorter.
bool DatagramFilter::MayConnect(ByteView commands) {
  ENetProtocolConnect connect;
  if (commands.size() != sizeof connect) return false;
  std::memcpy(&connect, commands.data(), sizeof connect);
  if ((connect.header.command & ENET_PROTOCOL_COMMAND_MASK) != ENET_PROTOCOL_COMMAND_CONNECT) return false;
  enet_uint32 cookie = CookieFor(m_host.receivedAddress);
  if (connect.data == cookie) {
    FreePlace();
    return true;
  }
  const ENetBuffer answer[] = {{&connect.outgoingPeerID, sizeof connect.outgoingPeerID},
                               {&connect.connectID, sizeof connect.connectID},
                               {&cookie, sizeof cookie}};
  enet_socket_send(m_host.socket, &m_host.receivedAddress, answer, std::size(answer));
  return false;
}

// Nobody else can compute it. It is valid for a minute at most.
enet_uint32 DatagramFilter::CookieFor(const ENetAddress& address) const {
  const std::uint32_t facts[] = {
      m_secret[0], m_secret[1], m_secret[2], m_secret[3], address.host, address.port, enet_time_get() / 60'000};
  std::array<std::uint8_t, EVP_MAX_MD_SIZE> hash{};
  EVP_Digest(facts, sizeof facts, hash.data(), nullptr, EVP_sha256(), nullptr);
  return Read32(hash.data());
}

// The client's part: resends its CONNECT at once, with the cookie.
void DatagramFilter::ConnectAgain(ENetPeer& peer, enet_uint32 cookie) const {
  if (peer.state != ENET_PEER_STATE_CONNECTING || enet_list_empty(&peer.sentReliableCommands)) return;
  auto& connect = *static_cast<ENetOutgoingCommand*>(enet_list_front(&peer.sentReliableCommands));
  // The first measurement of the ping, by which the nearest relay is chosen.
  if (connect.sendAttempts == 1) peer.roundTripTime = std::max(m_host.serviceTime - connect.sentTime, 1u);
  connect.command.connect.data = cookie;
  connect.roundTripTimeout = 0;
  peer.nextTimeout = m_host.serviceTime;
}

// If all places are taken, frees one whose connection is being opened or closed: ENet would wait up to 30 s for a peer
// that never answers. Takes it from the address that holds the most places: otherwise a few addresses that connect all
// the time would interrupt everybody else who is just connecting. The peers of an address lose their places in turn,
// since the latest may still answer.
void DatagramFilter::FreePlace() {
  const std::span peers(m_host.peers, m_host.peerCount);
  std::unordered_map<enet_uint32, int> held;  // places, by address
  for (const ENetPeer& peer : peers) {
    if (peer.state == ENET_PEER_STATE_DISCONNECTED) return;
    ++held[peer.address.host];
  }
  ENetPeer* silent = nullptr;
  for (std::size_t i = 1; i <= peers.size(); ++i) {
    ENetPeer& peer = peers[(m_lastFreed + i) % peers.size()];
    const bool isSilent = peer.state == ENET_PEER_STATE_ACKNOWLEDGING_CONNECT ||
                          peer.state == ENET_PEER_STATE_DISCONNECT_LATER || peer.state == ENET_PEER_STATE_DISCONNECTING;
    if (isSilent && (!silent || held[peer.address.host] > held[silent->address.host])) silent = &peer;
  }
  if (!silent) return;
  m_lastFreed = silent->incomingPeerID;
  enet_peer_reset(silent);
}

// --- Searching -------------------------------------------------------------------------------------------------------

// How many entries ENet passes until it finds the packet that an ACKNOWLEDGE is about, beginning with the one that was
// sent first. Counts up to `most`.
static int StepsToSent(const ENetProtocolAcknowledge& command, const ENetPeer& peer, int most) {
  const enet_uint16 number = ENET_NET_TO_HOST_16(command.receivedReliableSequenceNumber);
  const ENetListNode& end = peer.sentReliableCommands.sentinel;
  int steps = 0;
  for (const ENetListNode* node = end.next; node != &end && steps < most; node = node->next, ++steps) {
    const auto& sent = *reinterpret_cast<const ENetOutgoingCommand*>(node);
    if (sent.reliableSequenceNumber == number && sent.command.header.channelID == command.header.channelID) break;
  }
  return steps;
}

// How many entries ENet passes until it finds the place of a new packet among those that wait for an earlier one,
// beginning with the last. Counts up to `most`; for an unreliable packet it assumes that ENet passes all of them.
static int StepsToPlace(const ENetProtocol& command, const ENetPeer& peer, int most) {
  if (command.header.channelID >= peer.channelCount) return 0;
  const ENetChannel& channel = peer.channels[command.header.channelID];
  const int kind = command.header.command & ENET_PROTOCOL_COMMAND_MASK;
  const bool isFragment = kind == ENET_PROTOCOL_COMMAND_SEND_FRAGMENT;
  const bool isReliable = kind == ENET_PROTOCOL_COMMAND_SEND_RELIABLE || isFragment;
  const enet_uint16 number = ENET_NET_TO_HOST_16(isFragment ? command.sendFragment.startSequenceNumber
                                                            : command.header.reliableSequenceNumber);
  // After 65,535, the numbers start again from 0.
  auto ahead = [&](enet_uint16 other) { return enet_uint16(other - channel.incomingReliableSequenceNumber); };
  const ENetListNode& end =
      (isReliable ? channel.incomingReliableCommands : channel.incomingUnreliableCommands).sentinel;
  int steps = 0;
  for (const ENetListNode* node = end.previous; node != &end && steps < most; node = node->previous, ++steps) {
    const auto& waiting = *reinterpret_cast<const ENetIncomingCommand*>(node);
    if (isReliable && ahead(waiting.reliableSequenceNumber) <= ahead(number)) break;
  }
  return steps;
}

// Limits all long searches together: some peers that hold one packet back on purpose, and send thousands of later ones,
// could keep a relay busy for seconds. An honest player needs long searches only after an interruption.
bool DatagramFilter::IsFoundSoon(const ENetProtocol& command, const ENetPeer& sender) {
  const bool acknowledges = (command.header.command & ENET_PROTOCOL_COMMAND_MASK) == ENET_PROTOCOL_COMMAND_ACKNOWLEDGE;
  const int most = kShortSearch + m_stepsLeft;
  const int steps = acknowledges ? StepsToSent(command.acknowledge, sender, most) : StepsToPlace(command, sender, most);
  if (steps > kShortSearch) m_stepsLeft -= steps - kShortSearch;
  return steps < most;
}

}  // namespace rt::net
