#pragma once

#include "runtime/net/transport.h"

namespace rt::net {

// The real network: UDP over IPv4, made reliable by ENet. Nothing is encrypted.
class Sockets final : public Network {
 public:
  std::unique_ptr<Transport> OpenClient() override;
  // On a thread of its own, so that it serves the guests while the game that has started it is loading.
  std::unique_ptr<RunningRelay> StartRelay(const Address& address, const RelaySettings& settings) override;

  // For a relay that the caller serves.
  static std::unique_ptr<Transport> Listen(const Address& address, const RelaySettings& settings);
};

}  // namespace rt::net
