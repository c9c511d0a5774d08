#pragma once

#include "foundation/state_machine.h"
#include "shell/app.h"
#include "shell/on_ui_type.h"
#include "shell/services/aliases.h"
#include "shell/services/game_version.h"

namespace rpg::game {
class IDataProviderExt;
}
namespace rpg::gameitem {
class GameItem;
}

namespace App {

RT_ENUM(State, Initial, GameSaveSync, LoadCleanUpScene, LoadScene, MainMenu, Game, Map, NonGameScene, ChooseUser,
        XboxSignIn)

// The data behind shell/app.h. Only the application writes it, and tests that use a room without the application.
struct Data {
  std::shared_ptr<rpg::game::Game> game;
  std::shared_ptr<rpg::Coop> coop;
  std::shared_ptr<rpg::Social> social;
  std::function<rt::Value()> socialState;  // returns the part of `social` that is saved
  std::function<void(std::string_view achievementID, double steps)> changeAchievement;  // takes steps back if negative
  rt::Ref<rpg::NetServer> server;
  rpg::GameVersion gameVersion{GAME_VERSION};
  rpg::Aliases aliases;

  bool isSingle = false, isCouch = false, isTouchMode = false, lockHeroControl = false;
  rpg::OnUIType onUI = rpg::OnUIType::None;

  int currentSaveIndex = -1;
  double lastSaveTime = 0;    // game time of the last save
  bool saveFailed = false;    // the last save of a game could not be written: it is only in memory
  bool slotHoldsGame = true;  // False for guests, even after the connection has ended, when they are master again.
  rt::OrderedMap<std::string, int> saveIndexByHero;  // by instance id; -1: the hero is never saved
  // the item that a hero carries in his hands, ready to be placed; else null
  std::function<std::shared_ptr<rpg::gameitem::GameItem>(std::string_view heroID)> carriedItem;
  std::shared_ptr<rpg::game::IDataProviderExt> coopDataProvider;  // guests keep the master's game here

  vald::StateMachine<State> stateMachine{State::Initial};
  std::vector<std::string> notices;                       // text ids that the player has yet to see, the oldest first
  rt::OrderedMap<std::string, std::string> noticeValues;  // by text id: what its {0} stands for
};
Data& data();

}  // namespace App
