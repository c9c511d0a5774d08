#pragma once

#include <string>
#include <string_view>

namespace rpg {
class Aliases;
class Coop;
class GameVersion;
class NetServer;
class Social;
enum class OnUIType;  // shell/on_ui_type.h
namespace game {
class Game;
}
}  // namespace rpg

// The application's functions for all other parts of the code. More are in game_starts.h, assets.h, saves/, settings.h
// and server_config.h. Some of them need higher layers of the code: these are only declared here, and defined in app/.
namespace App {

// --- What is running. Ask again each time: every start of a game replaces the model and the co-op game.

rpg::game::Game* game();  // null until the first game starts
rpg::Coop* coop();        // null outside online play
rpg::Social* social();    // achievements and best scores; null until the saves have been read
rpg::NetServer& server();
const rpg::GameVersion& gameVersion();
const rpg::Aliases& aliases();

bool isMaster();  // This peer decides what all players share. False only for guests of an online game.
bool isSingle();
bool isCouch();
bool isCoop();
bool isMultiplayer();  // on a couch or online
bool isInMainMenu();
bool isTouchMode();
bool lockHeroControl();  // while the scene changes or a window is open
rpg::OnUIType onUI();
bool autoAttack();
constexpr bool giveUs5Stars() {
  return true;
}

// --- Changing the scene. The loading screen comes at once, all else with the next step of the scene flow.

enum class State {
  Initial,
  GameSaveSync,
  LoadCleanUpScene,
  LoadScene,
  MainMenu,
  Game,
  Map,
  NonGameScene,
  ChooseUser,
  XboxSignIn,
};
State state();
bool isLoadingShown();

void LoadMainMenu();
void LoadTutorial();
void LoadChooseUser();
void LoadXboxSignIn();
void LoadNonGameScene(std::string sceneName);  // the intro, an ending

// These first move the game model to the location, and save.
void LoadLevel(std::string locationID, std::string enterID = {});
void LoadLevel(std::string locationID, std::string enterID, State state);
void LoadMap();
void LoadCamp(bool resurrectPoint);
void LoadTavern(bool resurrectPoint);
void LoadSwamp(bool resurrectPoint);
void LoadVillage(bool resurrectPoint);

// --- The running game

void ProcessMultiplayerEvents();  // call it after every step of the model
void UpdateGame(float dt, int updateCount);
void UpdateGameBeforeSave();  // runs steps without time, until all events that were sent have been handled
void ChangeLocation(std::string newLocationID, std::string newEnterID);
// only in memory; the hero's place becomes the save position
void SaveCurrentLocationState(std::string_view heroID = {});
// Both also write the file, and return whether that has worked. In a siege, they refuse to save.
bool SaveGame();  // the first hero's place becomes the save position
bool Autosave();  // an autosave at any moment, even in the middle of a dialogue
// Makes a backup of the running game's slot (slot_backups.h), as if the game had been saved now. Doesn't save it: that
// would change what a hero loses when he dies.
void BackUpRunningSlot();
void ReinitServer();  // leaves online play

// --- Messages

void Notify(std::string textID);  // shows the player a text for some seconds, whatever else is on the screen

// Writes a line to the log, without the number of the frame.
void Log(std::string_view text);
void Warning(std::string_view text);
void Error(std::string_view text);

}  // namespace App
