#pragma once

#include <string>

#include "runtime/core/type.h"

namespace rpg {

// The reconnect token. It proves to the master that a player is the one who has played a hero here, so that he can take
// over from his old connection, which may take a while to time out. Only the master and that player know it, and it is
// valid in one room. No save contains it, since people share their saves.
struct CoopPass {
  RT_STRUCT(CoopPass)

  std::string room, heroID, secret;

  static std::string NewSecret();  // random, and independent of any seed that somebody could know
  // A hash of the secret, which a player sends to the master when he reconnects. The master answers with the secret
  // itself. A stranger who has opened a room of the same name can't.
  static std::string ProofOf(std::string_view secret);
  static constexpr std::size_t kMaxSecretSize = 64;  // bytes of a secret
  // The latest passes that this player got are kept on disk, so they survive a restart of the game.
  static std::string Find(std::string_view room, std::string_view heroID);  // the secret, or empty
  void Save() const;
};

}  // namespace rpg
