#pragma once

#include <string_view>

#include "runtime/core/value.h"

namespace rt {
class SceneObject;
}

namespace rpg {

// This peer's copy of an effect that another peer has created, as the co-op game sees it. Keep it in an rt::Ref: many
// effects end by themselves, and the end of an explosion is never announced.
class INetObjectCopy {
 public:
  // Other peers may only create effects: templates below "Effects/" with an AutoEffect or a NetObject on their root.
  // For anything else it returns null and logs one line.
  static INetObjectCopy* Create(std::string_view path, rt::Vec3 position, rt::Quat rotation);

  virtual void OnMessage(std::string_view message, const rt::Value& param) = 0;
  virtual rt::SceneObject& sceneObject() const = 0;  // destroy this to end the effect

 protected:
  ~INetObjectCopy() = default;
};

}  // namespace rpg
