#pragma once

#include "runtime/net/room.h"

namespace rt::net {

// The interface through which the owner of a relay client passes events on to this peer's network views. The views send
// their own events through that client.
class Views {
 public:
  static constexpr bool IsViewEvent(std::uint8_t code) { return code >= 200 && code < 250; }
  static constexpr std::uint8_t kOwnershipRequest =
      201;  // asks for ownership: the only event that costs the master a reply

  virtual void OnEvent(std::uint8_t code, ByteView content, int senderID) = 0;
  virtual bool Has(int viewID) const = 0;
  virtual void TransferOwnership(int viewID, int actorID) = 0;

 protected:
  ~Views() = default;
};

}  // namespace rt::net
