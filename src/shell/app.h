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

// What any room may ask of the application. More of it, by concern: game_starts.h, assets.h, saves/, settings.h and
// server_config.h. What needs the upper floors to be done is declared here all the same, and done in app/.
namespace App {

// --- What is running. Ask again each time: every start of a game replaces the model and the co-op game.

rpg::game::Game* game();  // none until the first game starts
rpg::Coop* coop();        // none outside online play
rpg::Social* social();    // achievements and best scores; none until the saves have been read
rpg::NetServer& server();
const rpg::GameVersion& gameVersion();
const rpg::Aliases& aliases();

bool isMaster();  // this peer decides what all share: always, but for who has joined an online game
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

void LoadMainMenu();
void LoadTutorial();
void LoadChooseUser();
void LoadXboxSignIn();
void LoadNonGameScene(std::string sceneName);  // the intro, an ending

// These move the game model there and save first.
void LoadLevel(std::string locationID, std::string enterID = {});
void LoadLevel(std::string locationID, std::string enterID, State state);
void LoadMap();
void LoadCamp(bool resurrectPoint);
void LoadTavern(bool resurrectPoint);
void LoadSwamp(bool resurrectPoint);
void LoadVillage(bool resurrectPoint);

// --- The running game

void ProcessMultiplayerEvents();  // after every step of the model
void UpdateGame(float dt, int updateCount);
void UpdateGameBeforeSave();  // steps without time, until all that was sent has been answered
void ChangeLocation(std::string newLocationID, std::string newEnterID);
void SaveCurrentLocationState(std::string_view heroID = {});  // in memory; the hero's place becomes the save position
void SaveGame();                                              // with the first hero's place, onto the disk
void SaveUnasked();                                           // as a brazier does, in the middle of anything
void ReinitServer();                                          // leaves online play

// --- Telling

void Notify(std::string textID);  // the player: on the screen, whatever it shows, for some seconds

// Lines of the log, without the number of the frame.
void Log(std::string_view text);
void Warning(std::string_view text);
void Error(std::string_view text);

}  // namespace App
