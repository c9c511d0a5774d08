#pragma once

#include "runtime/net/room.h"

namespace rt::net {

struct Address {
  static constexpr std::uint16_t kDefaultPort = 27450;

  std::string host;
  std::uint16_t port = kDefaultPort;  // to listen on 0 is to take any that is free

  static std::optional<Address> Parse(std::string_view text);  // "HOST" or "HOST:PORT"
};

// A connection, as one of its ends knows it. Never 0, and never given out again by the same transport.
using Link = std::uint64_t;

// Carries whole messages between a relay and its clients: over sockets, or in memory. Used by one thread at a time.
class Transport {
 public:
  static constexpr std::size_t kLongestMessage = (16 << 20) + 4096;
  // What may wait for the other end of one link. Beyond it the link is lost, as TooSlow.
  static constexpr std::size_t kMostWaiting = 2 * kLongestMessage;
  // How many seconds each bears the other's silence: more than a game takes to load.
  static constexpr double kRelaysPatience = 7, kClientsPatience = 7;

  // Called only inside Poll; may call everything else.
  class Handler {
   public:
    virtual void OnOpened(Link link) = 0;
    virtual void OnMessage(Link link, ByteView message, Delivery delivery) = 0;
    virtual void OnLost(Link link, Cause cause) = 0;  // also one that has never opened

   protected:
    ~Handler() = default;
  };

  virtual ~Transport() = default;  // the other ends are told

  virtual Link Connect(const Address& address) = 0;  // 0 when it can't even be tried
  // A link that has ended is passed over.
  virtual void Send(Link link, ByteView message, Delivery delivery) = 0;
  // The other end gets what has been sent, and then the cause. This end hears no more of the link.
  virtual void Close(Link link, Cause cause) = 0;

  virtual void Poll(Handler& handler, int waitMilliseconds = 0) = 0;
  virtual void Flush() {}  // else what is sent leaves with the next Poll

  virtual std::string host(Link link) const = 0;  // where the other end is: its address, without the port
  virtual int ping(Link link) const = 0;          // milliseconds, there and back
  virtual int resent() const = 0;                 // packets, so far
  virtual double now() const = 0;                 // seconds
  virtual std::uint16_t port() const = 0;
};

struct RelaySettings {
  std::string applicationID;  // clients with another one are refused
  std::size_t maxPlayers = 1200, maxRooms = 300;
  std::size_t maxPlayersOfAnAddress = 64;
  std::size_t memory = 512 << 20;  // for all that waits to be sent, or for a missing piece; who holds most is dropped
  std::size_t longestMessage = Transport::kLongestMessage;

  // A relay inside a game stays under 64 MB. No game sends more at once than its own save.
  static RelaySettings OfAGame(std::string applicationID) {
    return {.applicationID = std::move(applicationID), .memory = 32 << 20, .longestMessage = 4 << 20};
  }
};

// A relay that runs by itself until this ends.
class RunningRelay {
 public:
  virtual ~RunningRelay() = default;
  virtual std::uint16_t port() const = 0;
};

// What a machine can do in its network. Both give none when the system refuses: the port is taken, say.
class Network {
 public:
  virtual ~Network() = default;
  virtual std::unique_ptr<Transport> OpenClient() = 0;
  virtual std::unique_ptr<RunningRelay> StartRelay(const Address& address, const RelaySettings& settings) = 0;
};

}  // namespace rt::net
