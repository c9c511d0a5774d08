#include "runtime/net/local_address.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>

#include <algorithm>
#include <fstream>
#include <memory>
#include <vector>

namespace rt::net {

// The network cards that lead to a router; first the one through which the system answers.
static std::vector<std::string> CardsToRouters() {
  std::ifstream routes("/proc/net/route");
  std::vector<std::string> cards;
  for (std::string card, goal, router, rest; routes >> card >> goal >> router && std::getline(routes, rest);)
    if (goal == "00000000" && router != goal) cards.push_back(card);
  return cards;
}

std::string LocalAddress() {
  ifaddrs* all = nullptr;
  if (getifaddrs(&all) != 0) return {};
  std::unique_ptr<ifaddrs, void (*)(ifaddrs*)> owner(all, freeifaddrs);
  // Friends can't reach the cards of a VPN, of containers and of virtual machines.
  const std::vector<std::string> cards = CardsToRouters();
  auto rank = [&](const ifaddrs& card) {
    return std::pair(bool(card.ifa_flags & IFF_POINTOPOINT), std::ranges::find(cards, card.ifa_name));
  };
  const ifaddrs* best = nullptr;
  for (const ifaddrs* one = all; one; one = one->ifa_next) {
    if (!one->ifa_addr || one->ifa_addr->sa_family != AF_INET) continue;
    if (!(one->ifa_flags & IFF_RUNNING) || (one->ifa_flags & IFF_LOOPBACK)) continue;
    if (!best || rank(*one) < rank(*best)) best = one;
  }
  char text[INET_ADDRSTRLEN] = "";
  if (best) inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(best->ifa_addr)->sin_addr, text, sizeof text);
  return text;
}

}  // namespace rt::net
