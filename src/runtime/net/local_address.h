#pragma once

#include <iosfwd>
#include <string>
#include <vector>

namespace rt::net {

// The IPv4 address at which friends in the local network reach this machine; empty when it has none.
std::string LocalAddress();

struct NetworkCard {
  std::string name, address;
  bool isTunnel = false;   // such as a VPN's
  bool isVirtual = false;  // no hardware: a tunnel, or a bridge to containers or virtual machines
};
// Chooses that address. `routes` is the system's table of routes, as in /proc/net/route.
std::string AddressForFriends(const std::vector<NetworkCard>& cards, std::istream& routes);

}  // namespace rt::net
