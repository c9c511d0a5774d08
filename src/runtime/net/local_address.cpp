#include "runtime/net/local_address.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <memory>
#include <sstream>

namespace rt::net {

std::string LocalAddress() {
  ifaddrs* all = nullptr;
  if (getifaddrs(&all) != 0) return {};
  std::unique_ptr<ifaddrs, void (*)(ifaddrs*)> owner(all, freeifaddrs);
  std::vector<NetworkCard> cards;
  for (const ifaddrs* one = all; one; one = one->ifa_next) {
    if (!one->ifa_addr || one->ifa_addr->sa_family != AF_INET) continue;
    if (!(one->ifa_flags & IFF_RUNNING) || (one->ifa_flags & IFF_LOOPBACK)) continue;
    char address[INET_ADDRSTRLEN] = "";
    inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(one->ifa_addr)->sin_addr, address, sizeof address);
    const std::string name = one->ifa_name;
    cards.push_back({.name = name,
                     .address = address,
                     .isTunnel = (one->ifa_flags & IFF_POINTOPOINT) != 0,
                     .isVirtual = !std::filesystem::exists("/sys/class/net/" + name + "/device")});
  }
  std::ifstream routes("/proc/net/route");
  return AddressForFriends(cards, routes);
}

std::string AddressForFriends(const std::vector<NetworkCard>& cards, std::istream& routes) {
  std::vector<std::string> toRouters;  // the names of cards; first the one that the system prefers
  for (std::string line; std::getline(routes, line);) {
    std::string card, goal, router, flags, references, uses, metric, mask;
    std::istringstream(line) >> card >> goal >> router >> flags >> references >> uses >> metric >> mask;
    if (mask == "00000000" && router != "00000000") toRouters.push_back(card);
  }
  // The address with the lowest rank is the best.
  auto rank = [&](const NetworkCard& card) {
    const bool isSelfAssigned = card.address.starts_with("169.254.");  // while no router has given one
    return std::tuple(card.isTunnel, std::ranges::find(toRouters, card.name), card.isVirtual, isSelfAssigned);
  };
  auto best = std::ranges::min_element(cards, {}, rank);
  return best == cards.end() ? "" : best->address;
}

}  // namespace rt::net
