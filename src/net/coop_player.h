#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/platform.h"
#include "runtime/core/ordered_map.h"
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
  bool platformTold = false;  // by the master, to the others
  int playerID;               // the actor id at the relay
  int coopID;                 // 0 for the master, 1 to 3 for the others

  const double since;  // its coming, in seconds
  int lastHeard = 0;   // the number of its last event that this peer has handled, or had in its copy of the game

  // These three begin anew with every scene.
  bool ready = false;
  bool agreedToExit = false;
  OnUIType onUI = OnUIType::None;
  bool upToDate = false;     // the master has told it what has happened here while it was loading
  bool inLastPlace = false;  // from where it played there until it is ready here

  // What its peer has published: the health, and for the master what is in its backpack, by instance id.
  rt::OrderedMap<std::string, int> params;
  int health() const { return Health(HEALTH_PARAM); }
  int maxHealth() const { return Health(MAX_HEALTH_PARAM); }
  int GetItemAmount(std::string_view itemID) const;
  void SetParam(std::string_view key, int value);  // less than 1 forgets it

 private:
  int Health(std::string_view key) const;  // no more than a hero has at the highest level, with all its points
};

}  // namespace rpg
