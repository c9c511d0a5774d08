#pragma once

#include <cstdint>
#include <span>

namespace rt {

// A peer's end of a relay: a service that passes bytes between the players of a room, who are known by their actor ids
// (from 1). What is raised reaches everybody whom it is meant for once, and in the order of raising.
class RelayClient {
 public:
  enum class Group : std::uint8_t { Others, All, MasterClient };

  // Told only inside Service, so on the peer's own thread.
  class Listener {
   public:
    virtual void OnJoinedRoom() = 0;
    virtual void OnPlayerJoined(int actorID) = 0;  // of those who come after this peer
    virtual void OnPlayerLeft(int actorID) = 0;
    virtual void OnEvent(std::uint8_t code, std::span<const std::uint8_t> content, int senderID) = 0;

   protected:
    ~Listener() = default;
  };

  virtual ~RelayClient() = default;

  virtual bool offlineMode() const = 0;
  // The room as of what the listener has been told.
  virtual int actorID() const = 0;
  virtual int masterID() const = 0;
  virtual int otherPlayerCount() const = 0;

  // To the target actors where there are any, else to the group.
  virtual void RaiseEvent(std::uint8_t code, std::span<const std::uint8_t> content, Group group,
                          std::span<const int> targetActors = {}) = 0;
  // Tells what has come since the last call. The listener must not end the client meanwhile.
  virtual void Service(Listener& listener) = 0;
};

// The offline mode: the peer is the master of a room that nobody else can reach.
class OfflineRelay final : public RelayClient {
 public:
  bool offlineMode() const override { return true; }
  int actorID() const override { return 1; }
  int masterID() const override { return 1; }
  int otherPlayerCount() const override { return 0; }
  void RaiseEvent(std::uint8_t, std::span<const std::uint8_t>, Group, std::span<const int>) override {}
  void Service(Listener&) override {}
};

}  // namespace rt
