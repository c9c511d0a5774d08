#pragma once

#include "runtime/core/type.h"

namespace rpg {

enum class Vibrations { Bomb, FinalDungeonUp, Digging, FriendlyKick, FriendlyKickBlocked, HeroDeath, PushBack };
RT_ENUM(Vibrations, Bomb, FinalDungeonUp, Digging, FriendlyKick, FriendlyKickBlocked, HeroDeath, PushBack)

// Takes a vibration to the player whom it concerns. Heroes of other peers reach nobody.
class Vibration {
 public:
  static void PlayVibration(Vibrations vibration, const std::string& heroID);
  static void PlayVibrationForAllPlayers(std::string_view vibrationID);
  static void StopVibration(const std::string& heroID);

  // The application knows the running game: which local player leads this hero, or -1.
  static void SetLocalHeroIndex(std::function<int(const std::string& heroID)> localHeroIndex);
};

}  // namespace rpg
