#pragma once

#include <string_view>

#include "runtime/core/value.h"

namespace rt {
class SceneObject;
}

namespace rpg {

// The copy of an effect that another peer has made, as far as the co-op game knows it. Keep it in an rt::Ref: many end
// by themselves, and for an explosion no destruction is ever announced.
class INetObjectCopy {
 public:
  // Peers may name effects only: templates below "Effects/" with an AutoEffect or a NetObject on their root. Anything
  // else gives none and one line in the log.
  static INetObjectCopy* Create(std::string_view path, rt::Vec3 position, rt::Quat rotation);

  virtual void OnMessage(std::string_view message, const rt::Value& param) = 0;
  virtual rt::SceneObject& sceneObject() const = 0;  // what rt::Destroy ends

 protected:
  ~INetObjectCopy() = default;
};

}  // namespace rpg
