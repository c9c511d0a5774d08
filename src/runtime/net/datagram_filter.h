#pragma once

#include <enet/enet.h>

#include <array>

#include "runtime/net/transport.h"

namespace rt::net {

// Checks every datagram before ENet does, because ENet trusts its senders too much. Both ends of a connection need a
// filter.
//
// - A sender may write any address on a datagram. So a relay accepts a connection only from an address where somebody
//   hears its answer, and a client accepts none.
// - Each datagram contains the id of its connection, a random number that only the two ends know. ENet alone knows a
//   connection by its address, and by numbers that a stranger can guess.
// - No peer can make ENet allocate much memory for a short datagram, or search long lists all the time.
class DatagramFilter {
 public:
  DatagramFilter(ENetHost& host, bool listens);  // must live as long as the host

  void Renew();  // call it every 100 ms: the time that ENet may spend on searching is limited for that long

 private:
  bool Accepts(ByteView datagram);
  ENetPeer* FindSender(ByteView datagram) const;
  bool MayConnect(ByteView content);
  void ConnectAgain(ENetPeer& peer, enet_uint32 number);
  void FreePlace();
  bool IsSearchedFast(const ENetProtocol& command, ENetPeer& sender);

  ENetHost& m_host;
  const bool m_listens;
  std::array<std::uint32_t, 4> m_secret;  // for MayConnect
  std::size_t m_turn = 0;                 // the peer whose place was freed last
  std::vector<int> m_steps;               // by peer: list entries that ENet has passed for it since the last Renew
  int m_stepsLeft = 0;                    // for all peers together
};

}  // namespace rt::net
