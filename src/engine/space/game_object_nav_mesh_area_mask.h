#pragma once

#include <functional>
#include <optional>
#include <string>

#include "runtime/core/math.h"

namespace rpg {

// The navigation area below a location object, sampled at most once a frame, however many creatures ask.
class GameObjectNavMeshAreaMask {
 public:
  // Returns the object's position in the current location, or nothing when it isn't there. Set once, by code that knows
  // the game.
  using Locator = std::function<std::optional<rt::Vec3>(const std::string& loid)>;
  static void SetLocator(Locator locator);

  static std::uint32_t GetMask(const std::string& loid);  // 0: no such object, or no ground
  static bool CheckMask(const std::string& loid, std::uint32_t mask) { return (GetMask(loid) & mask) != 0; }
  static void Remove(const std::string& loid);
  static void Clear();
};

}  // namespace rpg
