#include "runtime/net/datagram_filter.h"

#include <openssl/evp.h>

#include <cstring>

namespace rt::net {

// The layouts of the two kinds of datagrams, with the sizes of their fields in bytes:
//     ENet's own:      receiver's peer and flags (2) | time (2, may be missing) | connection's id (4) | commands
//     with a number:   receiver's peer (2)           | connection's id (4)      | number (4)
// ENet's own datagrams are longer.
constexpr std::size_t kNumberDatagramSize = 10, kMaxHeaderSize = 8;

// Seconds since a client has sent back a number. After kNumberInterval the relay sends it the next one, and repeats
// that until the client answers. After kMaxSilence it ignores the client's acknowledgements: on a bad connection the
// answer takes up to two seconds.
constexpr double kNumberInterval = 0.5, kMaxSilence = 3;

// Seconds of silence after which a peer may continue from another address. On most connections the numbers come and go
// more often.
constexpr double kSilenceBeforeMove = 1;

// How many entries of its lists ENet may pass in each search, and beyond that in all searches of 100 ms together.
constexpr int kFreeStepsPerSearch = 200, kSearchBudget = 100'000;

static enet_uint32 Read32(const std::uint8_t* bytes) {
  enet_uint32 number;
  std::memcpy(&number, bytes, sizeof number);
  return number;
}

static std::size_t IDPosition(const std::uint8_t* datagram) {
  const bool hasTime = datagram[0] << 8 & ENET_PROTOCOL_HEADER_FLAG_SENT_TIME;
  return hasTime ? sizeof(ENetProtocolHeader) : offsetof(ENetProtocolHeader, sentTime);
}

// Whether messages may arrive on the peer's connection.
static bool IsOpen(const ENetPeer& peer) {
  return peer.state == ENET_PEER_STATE_CONNECTED || peer.state == ENET_PEER_STATE_DISCONNECT_LATER;
}

DatagramFilter::DatagramFilter(ENetHost& host, bool listens)
    : m_host(host), m_listens(listens), m_proofs(host.peerCount) {
  std::ranges::generate(m_secret, std::ref(m_random));
  host.peers[0].data = this;  // an ENetHost has no field for our own data, but each of its peers has
  host.intercept = [](ENetHost* host, ENetEvent*) {
    const ByteView datagram(host->receivedData, host->receivedDataLength);
    return static_cast<DatagramFilter*>(host->peers[0].data)->Accepts(datagram) ? 0 : 1;
  };
  // We use ENet's field for a checksum for the connection's id. To check a datagram, ENet remembers what is in that
  // field, writes the right id there, calls this function for the checksum, and compares. So this returns the id.
  host.checksum = [](const ENetBuffer* parts, std::size_t) {
    const auto* datagram = static_cast<const std::uint8_t*>(parts[0].data);
    return Read32(datagram + IDPosition(datagram));
  };
}

void DatagramFilter::ResetSilence(const ENetPeer& peer) {
  m_proofs[peer.incomingPeerID] = {m_random()};
}

void DatagramFilter::Update(double seconds) {
  m_searchBudget = kSearchBudget;
  for (const ENetPeer& peer : std::span(m_host.peers, m_host.peerCount)) {
    Proof& proof = m_proofs[peer.incomingPeerID];
    proof.silence += seconds;
    if (m_listens && IsOpen(peer) && proof.silence >= kNumberInterval)
      SendNumber(peer.address, ENET_HOST_TO_NET_16(peer.outgoingPeerID), peer.connectID, proof.number);
  }
}

bool DatagramFilter::Accepts(ByteView datagram) {
  if (datagram.size() < kMaxHeaderSize) return false;
  ByteView commands = datagram.subspan(IDPosition(datagram.data()) + sizeof(enet_uint32));
  ENetPeer* sender = FindSender(datagram);
  if (!sender) return m_listens && MayConnect(commands);
  if (datagram.size() == kNumberDatagramSize) {
    if (Read32(&datagram[sizeof(enet_uint16)]) == sender->connectID)
      HandleNumber(*sender, Read32(datagram.last(sizeof(enet_uint32)).data()));
    return false;
  }
  while (!commands.empty()) {
    const int kind = commands[0] & ENET_PROTOCOL_COMMAND_MASK;
    std::size_t size = kind < ENET_PROTOCOL_COMMAND_COUNT ? enet_protocol_command_size(commands[0]) : 0;
    if (size == 0 || size > commands.size()) return true;  // ENet stops here, too
    ENetProtocol command{};
    std::memcpy(&command, commands.data(), size);
    if (!IsWithinLimits(command, *sender)) return false;
    if (kind == ENET_PROTOCOL_COMMAND_SEND_RELIABLE) size += ENET_NET_TO_HOST_16(command.sendReliable.dataLength);
    if (kind == ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE) size += ENET_NET_TO_HOST_16(command.sendUnreliable.dataLength);
    if (kind == ENET_PROTOCOL_COMMAND_SEND_FRAGMENT) size += ENET_NET_TO_HOST_16(command.sendFragment.dataLength);
    commands = commands.subspan(std::min(size, commands.size()));
  }
  return true;
}

// The peer that the datagram names as its sender; null if it comes from somebody else's address.
ENetPeer* DatagramFilter::FindSender(ByteView datagram) const {
  const std::size_t place = (datagram[0] << 8 | datagram[1]) & ENET_PROTOCOL_MAXIMUM_PEER_ID;
  if (place >= m_host.peerCount || m_host.peers[place].state == ENET_PEER_STATE_DISCONNECTED) return nullptr;
  ENetPeer& peer = m_host.peers[place];
  const ENetAddress &own = peer.address, &from = m_host.receivedAddress;
  return (own.host == from.host && own.port == from.port) || MoveToSender(peer, datagram) ? &peer : nullptr;
}

// Lets a peer continue from the address that the datagram comes from, if it may.
bool DatagramFilter::MoveToSender(ENetPeer& peer, ByteView datagram) const {
  const ENetAddress& from = m_host.receivedAddress;
  const bool hasNumber = datagram.size() == kNumberDatagramSize;
  const enet_uint32 id = Read32(&datagram[hasNumber ? sizeof(enet_uint16) : IDPosition(datagram.data())]);
  if (id != peer.connectID || (IsOpen(peer) && silence(peer) < kSilenceBeforeMove)) return false;
  const enet_uint32 cookie = CookieFor(from);
  if (m_listens && !(hasNumber && Read32(datagram.last(sizeof cookie).data()) == cookie)) {
    // Doesn't answer a number: a stranger could make two relays answer each other for ever.
    if (!hasNumber) SendNumber(from, ENET_HOST_TO_NET_16(peer.outgoingPeerID), id, cookie);
    return false;
  }
  peer.address = from;
  return true;
}

// `place` is in network byte order.
void DatagramFilter::SendNumber(const ENetAddress& to, enet_uint16 place, enet_uint32 connectionID,
                                enet_uint32 number) const {
  const ENetBuffer datagram[] = {
      {&place, sizeof place}, {&connectionID, sizeof connectionID}, {&number, sizeof number}};
  enet_socket_send(m_host.socket, &to, datagram, std::size(datagram));
}

void DatagramFilter::HandleNumber(ENetPeer& sender, enet_uint32 number) {
  if (sender.state == ENET_PEER_STATE_CONNECTING) return ResendConnect(sender, number);
  if (!m_listens) SendNumber(sender.address, ENET_HOST_TO_NET_16(sender.outgoingPeerID), sender.connectID, number);
  if (!m_listens || number == m_proofs[sender.incomingPeerID].number) ResetSilence(sender);
}

// --- Packets ---------------------------------------------------------------------------------------------------------

// False for a command that no honest peer sends, or that would take ENet too long, and for an acknowledgement by a
// client that may be unable to read what it acknowledges.
bool DatagramFilter::IsWithinLimits(const ENetProtocol& command, const ENetPeer& sender) {
  const int kind = command.header.command & ENET_PROTOCOL_COMMAND_MASK;
  if (kind == ENET_PROTOCOL_COMMAND_ACKNOWLEDGE) return !m_listens || !IsOpen(sender) || silence(sender) <= kMaxSilence;
  if (kind < ENET_PROTOCOL_COMMAND_SEND_RELIABLE || command.header.channelID >= sender.channelCount) return true;
  ENetChannel& channel = sender.channels[command.header.channelID];
  switch (kind) {
    case ENET_PROTOCOL_COMMAND_SEND_RELIABLE: return IsCheapToInsert(command.header.reliableSequenceNumber, channel);
    case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE:
      return enet_list_size(&channel.incomingUnreliableCommands) < kFreeStepsPerSearch;
    case ENET_PROTOCOL_COMMAND_SEND_FRAGMENT: {
      // ENet allocates a table for all fragments that a packet claims to have, 128 KB for a datagram of 30 bytes. No
      // sender makes fragments as small as these.
      const ENetProtocolSendFragment& fragment = command.sendFragment;
      const enet_uint32 most = ENET_NET_TO_HOST_32(fragment.totalLength) / (ENET_PROTOCOL_MINIMUM_MTU / 2);
      return ENET_NET_TO_HOST_32(fragment.fragmentCount) <= most &&
             IsCheapToInsert(fragment.startSequenceNumber, channel);
    }
    case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE_FRAGMENT:
    case ENET_PROTOCOL_COMMAND_SEND_UNSEQUENCED: return false;
    default: return true;
  }
}

// ENet keeps the packets that wait for an earlier one in the order of their numbers. It searches the place of a new one
// entry by entry, beginning with the last: peers that hold one packet back on purpose, and repeat the next, could keep
// a relay busy for seconds. An honest peer needs long searches only after an interruption.
bool DatagramFilter::IsCheapToInsert(enet_uint16 number, const ENetChannel& channel) {
  // After 65,535, the numbers start again from 0.
  auto distanceAhead = [&](enet_uint16 other) { return enet_uint16(other - channel.incomingReliableSequenceNumber); };
  const int most = kFreeStepsPerSearch + m_searchBudget;
  int steps = 0;
  const ENetListNode& end = channel.incomingReliableCommands.sentinel;
  for (const ENetListNode* node = end.previous; node != &end && steps < most; node = node->previous, ++steps)
    if (distanceAhead(reinterpret_cast<const ENetIncomingCommand*>(node)->reliableSequenceNumber) <=
        distanceAhead(ENET_NET_TO_HOST_16(number)))
      break;
  if (steps > kFreeStepsPerSearch) m_searchBudget -= steps - kFreeStepsPerSearch;
  return steps < most;
}

// --- Connecting ------------------------------------------------------------------------------------------------------

// If the CONNECT doesn't contain the right cookie, sends the cookie to the address that it claims to come from. The
// relay keeps nothing of such a CONNECT, and its answer is shorter.
bool DatagramFilter::MayConnect(ByteView commands) {
  ENetProtocolConnect connect;
  if (commands.size() != sizeof connect) return false;
  std::memcpy(&connect, commands.data(), sizeof connect);
  if ((connect.header.command & ENET_PROTOCOL_COMMAND_MASK) != ENET_PROTOCOL_COMMAND_CONNECT) return false;
  const enet_uint32 cookie = CookieFor(m_host.receivedAddress);
  if (connect.data == cookie) {
    FreePeerFor(connect.connectID);
    return true;
  }
  SendNumber(m_host.receivedAddress, connect.outgoingPeerID, connect.connectID, cookie);
  return false;
}

// Nobody else can compute it. It is valid for five seconds at most: whoever gives up his address can't use it for long.
enet_uint32 DatagramFilter::CookieFor(const ENetAddress& address) const {
  const std::uint32_t cookieData[] = {m_secret[0],  m_secret[1],  m_secret[2],           m_secret[3],
                                      address.host, address.port, enet_time_get() / 5000};
  std::array<std::uint8_t, EVP_MAX_MD_SIZE> hash{};
  EVP_Digest(cookieData, sizeof cookieData, hash.data(), nullptr, EVP_sha256(), nullptr);
  return Read32(hash.data());
}

// The client's part: resends its CONNECT at once, with the cookie of the relay's answer.
void DatagramFilter::ResendConnect(ENetPeer& peer, enet_uint32 cookie) const {
  if (enet_list_empty(&peer.sentReliableCommands)) return;
  auto& connect = *static_cast<ENetOutgoingCommand*>(enet_list_front(&peer.sentReliableCommands));
  // The first measurement of the ping, by which the nearest relay is chosen.
  if (connect.sendAttempts == 1) peer.roundTripTime = std::max(m_host.serviceTime - connect.sentTime, 1u);
  connect.command.connect.data = cookie;
  connect.roundTripTimeout = 0;
  peer.nextTimeout = m_host.serviceTime;
}

// If all places are taken, none of them by this connection, frees one whose connection is being opened or closed: ENet
// would wait up to 30 s for a peer that never answers. Takes it from the address that holds the most such places:
// otherwise a few addresses that connect all the time would interrupt everybody else who is just connecting. The peers
// of an address lose their places in turn, since the latest may still answer.
void DatagramFilter::FreePeerFor(enet_uint32 connectionID) {
  std::vector<ENetPeer*> silent;
  // How many of them each address holds. Two addresses rarely share a counter, and a map would take five times as long.
  std::array<enet_uint16, 4093> counts{};
  auto held = [&](const ENetPeer& peer) -> enet_uint16& { return counts[peer.address.host % counts.size()]; };
  for (ENetPeer& peer : std::span(m_host.peers, m_host.peerCount)) {
    if (peer.state == ENET_PEER_STATE_DISCONNECTED || peer.connectID == connectionID) return;
    if (peer.state != ENET_PEER_STATE_ACKNOWLEDGING_CONNECT && peer.state != ENET_PEER_STATE_DISCONNECT_LATER &&
        peer.state != ENET_PEER_STATE_DISCONNECTING)
      continue;
    silent.push_back(&peer);
    ++held(peer);
  }
  if (silent.empty()) return;
  ENetPeer* freed = *std::ranges::max_element(
      silent, {}, [&](ENetPeer* peer) { return std::pair(held(*peer), peer->incomingPeerID > m_lastFreed); });
  m_lastFreed = freed->incomingPeerID;
  enet_peer_reset(freed);
}

}  // namespace rt::net
