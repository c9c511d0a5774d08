#pragma once

#include <string>

#include "runtime/core/type.h"

namespace rpg {

// By this the master knows the player of a hero again: who shows it takes the place of a line that is broken, and not
// yet given up. It is the master's own and that player's, and holds for one room. No save has it: people hand those on.
struct CoopPass {
  RT_STRUCT(CoopPass)

  std::string room, heroID, secret;

  static std::string NewSecret();              // by no chance that anybody could know
  static constexpr std::size_t kLongest = 64;  // bytes of a secret
  // The last one that this player was given outlives the game's process.
  static std::string Find(std::string_view room, std::string_view heroID);  // its secret, or none
  void Keep() const;
};

}  // namespace rpg
