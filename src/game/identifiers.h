#pragma once

#include "foundation/conversions.h"
#include "runtime/core/type.h"

namespace rpg::game {

// Random ids from the peer's random generator. They repeat only for a peer that starts with the same seed and the same
// saves.
class UniqueIDGenerator {
 public:
  static std::string GenerateID();          // items and run-time objects: 20 letters, digits, "-" and "_"
  static std::string GenerateFullID();      // players: 24 characters of standard Base64
  static bool IsID(std::string_view text);  // whether the text has the form of a generated id

  // Mixes in the saves, so that a fixed seed doesn't repeat ids that they contain.
  static void SeedFromSaves(vald::ByteView saves);
};

// Generates "1", "2", ... The counter is saved.
struct InstanceIDGenerator {
  RT_STRUCT(InstanceIDGenerator)
  int lastInstanceID = 0;

  std::string GenerateInstanceID();
};

}  // namespace rpg::game
