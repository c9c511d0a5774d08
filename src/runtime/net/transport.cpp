#include "runtime/net/transport.h"

#include <charconv>

namespace rt::net {

std::optional<Address> Address::Parse(std::string_view text) {
  std::size_t colon = text.find(':');
  Address address{std::string(text.substr(0, colon))};
  if (address.host.empty()) return {};
  if (colon == text.npos) return address;
  auto [end, error] = std::from_chars(text.begin() + colon + 1, text.end(), address.port);
  if (error != std::errc() || end != text.end()) return {};
  return address;
}

std::future<std::optional<Address>> Network::FindHost(const Address& address) {
  std::promise<std::optional<Address>> known;
  known.set_value(address);
  return known.get_future();
}

}  // namespace rt::net
