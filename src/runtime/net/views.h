#pragma once

#include "runtime/net/room.h"

namespace rt::net {

// A peer's network views, as the owner of its relay client sees them. They raise events of their own through that
// client.
class Views {
 public:
  static constexpr bool IsTheirs(std::uint8_t code) { return code >= 200 && code < 250; }
  static constexpr std::uint8_t kRequest = 201;  // the one that is answered, by the master

  virtual void OnEvent(std::uint8_t code, ByteView content, int senderID) = 0;
  virtual bool Has(int viewID) const = 0;
  virtual void TransferOwnership(int viewID, int actorID) = 0;

 protected:
  ~Views() = default;
};

}  // namespace rt::net
