#pragma once

#include "foundation/conversions.h"
#include "runtime/core/type.h"

namespace rpg::game {

// Random ids, drawn from the running peer's source of chance: they repeat only for a peer with the same seed that
// began with the same saves.
class UniqueIDGenerator {
 public:
  static std::string GenerateID();          // items and run-time objects: 20 letters, digits, "-" and "_"
  static std::string GenerateFullID();      // players: 24 characters of standard Base64
  static bool IsID(std::string_view text);  // GenerateID could have made it

  static void ContinueFrom(vald::ByteView saves);  // so that a seed never gives again the ids that it has put there
};

// Counts "1", "2", ... and carries on after a load.
struct InstanceIDGenerator {
  RT_STRUCT(InstanceIDGenerator)
  int lastInstanceID = 0;

  std::string GenerateInstanceID();
};

}  // namespace rpg::game
