#pragma once

#include <future>

#include "runtime/net/room.h"

namespace rt::net {

struct Address {
  static constexpr std::uint16_t kDefaultPort = 27450;

  std::string host;
  std::uint16_t port = kDefaultPort;  // 0 when listening: any free port

  static std::optional<Address> Parse(std::string_view text);  // "HOST" or "HOST:PORT"
};

// Identifies a connection at one of its ends. Never 0, and never reused by the same transport.
using Link = std::uint64_t;

// Carries whole messages between a relay and its clients: over sockets, or in memory. Used by one thread at a time.
class Transport {
 public:
  static constexpr std::size_t kMaxMessageSize = (16 << 20) + 4096;  // bytes
  // Bytes that may wait in the send queue of one link. A link with more is dropped, with Cause::TooSlow.
  static constexpr std::size_t kMaxQueuedBytes = 2 * kMaxMessageSize;
  // Timeouts: after so many seconds of silence a relay drops a client, or a client its relay. Loading a game takes
  // less.
  static constexpr double kRelayTimeout = 7, kClientTimeout = 7;

  // Callbacks, made only inside Poll. They may call all other functions of the transport.
  class Handler {
   public:
    virtual void OnOpened(Link link) = 0;
    virtual void OnMessage(Link link, ByteView message, Delivery delivery) = 0;
    virtual void OnLost(Link link, Cause cause) = 0;  // called also for a link that never opened

   protected:
    ~Handler() = default;
  };

  virtual ~Transport() = default;  // closes all links and notifies their other ends

  virtual Link Connect(const Address& address) = 0;  // to an IP address, see Network::FindHost; 0 if it fails at once
  // Does nothing for a link that has ended.
  virtual void Send(Link link, ByteView message, Delivery delivery) = 0;
  // The other end still receives what was sent before, but at most some thousand messages, then the cause. The handler
  // gets no more callbacks for this link.
  virtual void Close(Link link, Cause cause) = 0;

  virtual void Poll(Handler& handler, int waitMilliseconds = 0) = 0;
  virtual void Flush() {}             // sends queued messages now, instead of with the next Poll
  virtual bool hasLinks() const = 0;  // including those that still send their last messages

  virtual std::string host(Link link) const = 0;  // the other end's address, without the port
  virtual int ping(Link link) const = 0;          // round trip in milliseconds
  virtual int resentPacketCount() const = 0;      // number of packets resent so far
  virtual double now() const = 0;                 // seconds
  virtual std::uint16_t port() const = 0;
};

struct RelaySettings {
  std::string applicationID;  // clients with another one are refused
  std::size_t maxPlayers = 1200, maxRooms = 300;
  std::size_t maxPlayersPerAddress = 64;
  // Bytes, for all send queues and all incomplete incoming packets. Above it, the relay drops clients: first the one
  // that holds the most, of the IP address that holds the most.
  std::size_t memory = 512 << 20;
  std::size_t maxMessageSize = Transport::kMaxMessageSize;

  // For a relay that runs inside a game: it stays under 64 MB, and no IP address gets much of a home's internet
  // connection. The longest message that a game sends is a save.
  static RelaySettings ForGame(std::string applicationID) {
    return {.applicationID = std::move(applicationID),
            .maxPlayersPerAddress = 16,
            .memory = 32 << 20,
            .maxMessageSize = 4 << 20};
  }
};

// A relay that runs on its own until this object is destroyed.
class RunningRelay {
 public:
  virtual ~RunningRelay() = default;
  virtual std::uint16_t port() const = 0;
  virtual bool hasRooms() const = 0;
};

// Creates a machine's clients and relays.
class Network {
 public:
  virtual ~Network() = default;
  // These return null if the system refuses, e.g. because the port is taken.
  virtual std::unique_ptr<Transport> OpenClient() = 0;
  virtual std::unique_ptr<RunningRelay> StartRelay(const Address& address, const RelaySettings& settings) = 0;

  // Looks up the IP address of a host that is given by its name; nullopt if there is none. If the name server doesn't
  // answer, that takes half a minute; the future can be destroyed before. A network without names returns the address.
  virtual std::future<std::optional<Address>> FindHost(const Address& address);
};

}  // namespace rt::net
