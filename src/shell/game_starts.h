#pragma once

#include "data/geometry.h"
#include "game/hero/hero.h"

namespace rpg {
class IInputActions;
namespace game {
class IDataProviderExt;
}
}  // namespace rpg

// The ways to begin a game. Each drops the one that was running, unsaved, and ends with a change of scene.
//
// A slot of -1 is the first free one. The difficulty None, no customisation and no location keep what the slot has.
namespace App {

using Customisation = std::optional<rpg::gameitem::Hero::Customisation>;
using rpg::game::GameDifficulty;

struct CouchPlayer {
  int saveIndex = -1;  // of the hero
  rpg::IInputActions* input = nullptr;
  Customisation customisation;
};

void StartSingle(int saveIndex, GameDifficulty difficulty = {}, Customisation customisation = {},
                 std::string newLocationID = {});
void StartCouch(int saveIndex, const std::vector<CouchPlayer>& players, GameDifficulty difficulty = {},
                std::string newLocationID = {});
// With new heroes, and never saved. Without players: alone.
void StartSurvival(std::string levelName, const std::vector<CouchPlayer>& players = {},
                   Customisation singleCustomisation = {});

// The server is in its room already. False only for who joins with a slot that holds no hero; nothing has changed then.
bool StartCoop(int saveIndex, Customisation customisation = {}, GameDifficulty difficulty = {},
               std::string newLocationID = {});
// For who has joined: what the master sends. `additionalData` are names of records and their texts, in turn.
void Coop_LoadGame(std::string heroData, std::string gameData, const rpg::game::Transformation& heroTransform,
                   const std::vector<std::string>& additionalData);
// False before the game has come, and for a location that we don't have.
bool Coop_LoadLevel(std::string locationID, std::string enterID, std::string locationState);

bool IsSceneNameValid(std::string_view name);                    // the content has it
void LoadCreateGame(rpg::game::IDataProviderExt& saveProvider);  // becomes App::game()

bool OnDeepLink(std::string_view url);  // true when it has started something, which it does only from the main menu

}  // namespace App
