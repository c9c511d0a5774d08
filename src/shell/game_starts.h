#pragma once

#include "data/geometry.h"
#include "game/hero/hero.h"

namespace rpg {
class IInputActions;
namespace game {
class IDataProviderExt;
}
}  // namespace rpg

// Functions that start a game. Each drops the game that was running, without saving it, and ends with a change of
// scene.
//
// Slot -1 stands for the first free one. If the difficulty is None, or the customisation or the location is missing,
// the slot keeps what it has.
namespace App {

using Customisation = std::optional<rpg::gameitem::Hero::Customisation>;
using rpg::game::GameDifficulty;

struct CouchPlayer {
  int saveIndex = -1;  // the hero's slot
  rpg::IInputActions* input = nullptr;
  Customisation customisation;
};

void StartSingle(int saveIndex, GameDifficulty difficulty = {}, Customisation customisation = {},
                 std::string newLocationID = {});
void StartCouch(int saveIndex, const std::vector<CouchPlayer>& players, GameDifficulty difficulty = {},
                std::string newLocationID = {});
// Starts with new heroes, and is never saved. Without players, the game is played alone.
void StartSurvival(std::string levelName, const std::vector<CouchPlayer>& players = {},
                   Customisation singleCustomisation = {});

// Call it when the server is in its room already. If a guest's slot holds no hero, it returns false and changes
// nothing.
bool StartCoop(int saveIndex, Customisation customisation = {}, GameDifficulty difficulty = {},
               std::string newLocationID = {});
// For guests: takes over the game that the master sends. `additionalData` holds the names of records and their texts,
// in turn.
void Coop_LoadGame(std::string heroData, std::string gameData, const rpg::game::Transformation& heroTransform,
                   const std::vector<std::string>& additionalData);
// False before the master's game has arrived, and for a location that this content lacks.
bool Coop_LoadLevel(std::string locationID, std::string enterID, std::string locationState);

bool IsSceneNameValid(std::string_view name);                    // whether the content has this scene
void LoadCreateGame(rpg::game::IDataProviderExt& saveProvider);  // loads or creates the game that App::game() returns

bool OnDeepLink(std::string_view url);  // True if this has started something, which it only does in the main menu.

}  // namespace App
