#pragma once

#include <memory>
#include <vector>

#include "runtime/net/relay_client.h"

namespace rt {

// A room of a relay for peers that share a process and a thread. What one of them raises, the others hear at their next
// Service. Whoever has been in the room longest is its master.
class MemoryRoom {
 public:
  // The player is in the room for as long as the client lives, which may be longer than this object.
  std::unique_ptr<RelayClient> Join();

 private:
  class Client;
  using Clients = std::vector<Client*>;

  std::shared_ptr<Clients> m_clients = std::make_shared<Clients>();
  int m_lastActorID = 0;
};

}  // namespace rt
