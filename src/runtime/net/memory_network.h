#pragma once

#include "runtime/net/transport.h"

namespace rt::net {

// A simulated network for peers that share a process and a thread, with real relays and a clock of its own. With a
// default Line, a message arrives at the next poll of its receiver. Of an address only the port counts.
class MemoryNetwork {
 public:
  // The connection between one machine and all others. May be changed at any time.
  struct Line {
    double delay = 0, jitter = 0;  // seconds, one way; jitter adds a random delay of up to its value
    double loss = 0;   // packet loss, 0 to below 1: drops unreliable messages, delays reliable ones by resending
    bool cut = false;  // nothing passes; both ends time out if it lasts
    bool deaf = false, mute = false;  // the same in one direction: to this machine, or from it
    std::size_t sent = 0;             // counts the bytes of this machine's messages
  };

  explicit MemoryNetwork(unsigned seed = 1);

  // The result may outlive this object.
  std::shared_ptr<Network> AddMachine(std::shared_ptr<Line> line = std::make_shared<Line>());
  void Advance(double seconds);  // time passes only here

 private:
  struct Medium;
  class End;
  class Machine;
  std::shared_ptr<Medium> m_medium;
};

}  // namespace rt::net
