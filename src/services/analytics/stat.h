#pragma once

// Analytics. No back end receives these events on any platform.

#include <string_view>

#include "data/kinds.h"

namespace rpg::gameitem {
class Hero;
}

namespace rpg {

// The game's analytics events, each sent as "TQ_" and its name to vald::stat::StatSystem.
class STAT {
 public:
  static void Init();  // call it once; sends the platform and the version
  // Call it after every clean-up of the scene: it subscribes to the quests' variables, to report their changes.
  static void InitEvents();

  static void OnLocationEntered();  // call it when the running game has entered a location
  static void OnCreatedCoopGame();
  static void OnJoinedCoopGame(int playerCount);
  static void OnCouchGameStarted(int playerCount);
  static void OnEventStarted(std::string_view eventName);  // for special levels, such as arenas
  static void OnSurvivalEnd(std::string_view survivalID, int wave);
  static void OnRateUsClicked(std::string_view place);

  // The windows call these, too, but they send nothing.
  static void HeroUsePoint_Health(int /*heroLevel*/) {}
  static void HeroUsePoint_Damage(int /*heroLevel*/) {}
  static void HeroUsePoint_Armor(int /*heroLevel*/) {}
  static void HeroUsePoint_Block(int /*heroLevel*/) {}
  static void OnHeroSkillUpgraded(gameitem::HeroKinds::SkillType, const gameitem::Hero&) {}
};

}  // namespace rpg
