#pragma once

#include "runtime/net/transport.h"

namespace rt::net {

// A network for peers that share a process and a thread, with real relays and a clock of its own. On a perfect line
// what one peer sends, the others hear at their next poll. An address is only its port.
class MemoryNetwork {
 public:
  // Between one machine and all others; it may be changed at any time.
  struct Line {
    double delay = 0, jitter = 0;  // seconds, one way; the jitter adds up to so much
    double loss = 0;               // 0 to below 1: an unreliable message is gone, a reliable one is sent again
    bool cut = false;              // nothing passes, and after their patience both ends give up
    std::size_t sent = 0;          // counts the bytes of this machine's messages
  };

  explicit MemoryNetwork(unsigned seed = 1);

  // It may outlive this object.
  std::shared_ptr<Network> AddMachine(std::shared_ptr<Line> line = std::make_shared<Line>());
  void Advance(double seconds);  // time passes only here

 private:
  struct Medium;
  class End;
  class Machine;
  std::shared_ptr<Medium> m_medium;
};

}  // namespace rt::net
