#pragma once

#include <enet/enet.h>

#include <array>
#include <random>

#include "runtime/net/transport.h"

namespace rt::net {

// Checks every datagram before ENet does, because ENet trusts its senders too much. Both ends of a connection need a
// filter.
//
// What ENet does: a datagram contains commands. CONNECT opens a connection, SEND carries a packet or a fragment of one,
// DISCONNECT ends the connection. The receiver of a reliable command answers with ACKNOWLEDGE; until that arrives, the
// sender keeps the command and resends it. The receiver of a packet that comes too early keeps it until all earlier
// ones have arrived.
//
// What strangers could do with that, and what the filter does against it:
// - They forge the sender's address on a CONNECT, and the relay floods that address with what it resends. So only who
//   can read the relay's answers may connect:
//       client: CONNECT  ->  relay: a number  ->  client: CONNECT with the number  ->  relay: hands it to ENet
//   A client accepts no CONNECT at all.
// - They connect from an address of their own, give it up, and acknowledge in its name whatever the relay sends to its
//   next owner, since ENet's numbers can be guessed. So the relay sends each client a random number every half second,
//   which the client sends back. From one that doesn't, the relay accepts no acknowledgement.
// - They forge the sender's address on a DISCONNECT, and end somebody's game. So each datagram contains the id of its
//   connection, which only the two ends know. ENet's other numbers can be guessed.
// - They take over somebody's connection. It has to survive a new address: a player gets one when he plugs a cable into
//   a notebook on Wi-Fi, or when his router gives him another port. So a peer may continue from elsewhere, but only if
//   it knows the connection's id, and nothing has come from its old address for a second. The relay also sends a cookie
//   to the new address, as for a CONNECT, and waits until it comes back. Whoever guesses ids gets no answer while the
//   player is there. Against somebody who can read the connection there is no protection: nothing is encrypted.
// - They open connections, never acknowledge them, and so fill the relay. Such connections make room for newcomers.
// - They make ENet allocate much memory for a short datagram, or search long lists all the time. Such datagrams are
//   dropped. If an honest peer has sent one, it resends what is reliable.
class DatagramFilter {
 public:
  DatagramFilter(ENetHost& host, bool listens);  // must live as long as the host

  void Update(double seconds);  // call it every 100 ms, with the time that has passed

  // Seconds since a client has sent back the relay's number; at the client's end, since it has received one.
  double silence(const ENetPeer& peer) const { return m_proofs[peer.incomingPeerID].silence; }
  void ResetSilence(const ENetPeer& peer);  // call it for each new connection

 private:
  bool Accepts(ByteView datagram);
  ENetPeer* FindSender(ByteView datagram) const;
  bool MoveToSender(ENetPeer& peer, ByteView datagram) const;

  bool IsWithinLimits(const ENetProtocol& command, const ENetPeer& sender);
  bool IsCheapToInsert(enet_uint16 number, const ENetChannel& channel);

  void SendNumber(const ENetAddress& to, enet_uint16 place, enet_uint32 connectionID, enet_uint32 number) const;
  void HandleNumber(ENetPeer& sender, enet_uint32 number);

  bool MayConnect(ByteView commands);
  enet_uint32 CookieFor(const ENetAddress& address) const;
  void ResendConnect(ENetPeer& peer, enet_uint32 cookie) const;
  void FreePeerFor(enet_uint32 connectionID);

  ENetHost& m_host;
  const bool m_listens;
  std::random_device m_random;
  std::array<std::uint32_t, 4> m_secret;  // for the cookies
  struct Proof {
    enet_uint32 number = 0;  // what the client has yet to send back
    double silence = 0;
  };
  std::vector<Proof> m_proofs;  // that the other ends can read; in the order of ENet's peers
  std::size_t m_lastFreed = 0;  // the place that FreePeerFor has freed last
  int m_searchBudget = 0;       // entries that ENet may still pass in long searches
};

}  // namespace rt::net
