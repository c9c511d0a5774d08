#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/platform.h"
#include "shell/on_ui_type.h"

namespace rt::net {
struct Player;
}

namespace rpg {

namespace gameitem {
class Hero;
}

// One peer of an online game, as this peer knows it.
struct CoopPlayer {
  static constexpr std::string_view HEALTH_PARAM = "h", MAX_HEALTH_PARAM = "mh";

  CoopPlayer(const rt::net::Player& netPlayer, std::shared_ptr<gameitem::Hero> hero, int coopID);
  void ResetHero(std::shared_ptr<gameitem::Hero> newHero);

  std::shared_ptr<gameitem::Hero> hero;
  std::string name;
  vald::SocialNetworkType socialNetwork;
  std::string platform;
  bool isPlatformForwarded = false;  // whether the master has sent it to the others
  int playerID;                      // the actor id at the relay
  int coopID;                        // 0 for the master, 1 to 3 for the others

  const double joinedAt;  // when the player joined, in seconds
  // NetEvent::number of the player's last event that has been handled here, or was in this peer's copy of the game.
  int lastHandledEventNumber = 0;
  std::optional<double> leftAt;  // on the master, in seconds

  // Every change of scene sets these anew.
  bool ready = false;
  bool agreedToExit = false;
  OnUIType onUI = OnUIType::None;
  bool hasCaughtUp = false;      // the master has sent this player what has changed while he was loading
  bool inPreviousScene = false;  // still plays in the previous scene: until it is ready in the new one

  // Values that the player's peer has sent: the health, and to the master the amount of each item in the backpack, by
  // instance id.
  std::map<std::string, int, std::less<>> params;
  int health() const { return Health(HEALTH_PARAM); }
  int maxHealth() const { return Health(MAX_HEALTH_PARAM); }
  int GetItemAmount(std::string_view itemID) const;
  void SetParam(std::string_view key, int value);  // a value below 1 removes the key

 private:
  int Health(std::string_view key) const;  // capped at what a hero can have at the highest level, with all points
};

}  // namespace rpg
