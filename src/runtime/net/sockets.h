#pragma once

#include "runtime/net/transport.h"

namespace rt::net {

// The real network: UDP over IPv4, made reliable by ENet. Nothing is encrypted.
class Sockets final : public Network {
 public:
  std::unique_ptr<Transport> OpenClient() override;
  // The relay runs on its own thread, so that it serves the guests while the host's game is loading.
  std::unique_ptr<RunningRelay> StartRelay(const Address& address, const RelaySettings& settings) override;
  std::future<std::optional<Address>> FindHost(const Address& address) override;

  // For a relay that the caller polls itself.
  static std::unique_ptr<Transport> Listen(const Address& address, const RelaySettings& settings);
};

}  // namespace rt::net
