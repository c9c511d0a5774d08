#pragma once

namespace rpg {

// The network view on a scene object, as far as that object steers it. There is none outside online play, and a peer
// that has joined gets it some frames after the object.
class ICoopView {
 public:
  virtual void EnableSync(bool enable) = 0;
  virtual void RequestOwnership() = 0;

 protected:
  ~ICoopView() = default;
};

}  // namespace rpg
