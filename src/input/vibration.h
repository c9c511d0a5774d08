#pragma once

#include "runtime/core/type.h"

namespace rpg {

enum class Vibrations { Bomb, FinalDungeonUp, Digging, FriendlyKick, FriendlyKickBlocked, HeroDeath, PushBack };
RT_ENUM(Vibrations, Bomb, FinalDungeonUp, Digging, FriendlyKick, FriendlyKickBlocked, HeroDeath, PushBack)

// Sends a vibration to the player who plays the hero. Does nothing for heroes of other peers.
class Vibration {
 public:
  static void PlayVibration(Vibrations vibration, const std::string& heroID);
  static void PlayVibrationForAllPlayers(std::string_view vibrationID);
  static void StopVibration(const std::string& heroID);

  // Set by the application: returns the index of the local player who plays this hero, or -1.
  static void SetLocalHeroIndex(std::function<int(const std::string& heroID)> localHeroIndex);
};

}  // namespace rpg
