#pragma once

#include "foundation/conversions.h"
#include "shell/app.h"

// The application's functions that the runtime calls (entry_points.h).
//
//   Init -> GameSaveSync, until the saves are there -> Reinit -> the main menu, and from there on scene_flow.h
namespace App {

// --- Start-up (app.cpp)

void Init();  // once; a second call does nothing
void Reinit(vald::ByteView saves);
// Call it if the content can't be used: logs why, and ends the program with a failure.
void QuitWithError(std::string_view why);
bool hasFailed();

// --- Loading the saves (save_sync.cpp): from the games service, else from the file

enum class GameSaveDataState { None, Loading, Loaded, Error };
GameSaveDataState gameSaveDataState();
void InitGameSave();  // signs in to the games service, and requests the saves
void CheckForNewGameSave();
void DropNewGameSave();
void GameSaveSync();
void GameSaveSync_Update(float dt);
void XboxLoadGame();  // signs in and loads the saves once more

// --- The frame (frame.cpp)

void OnBeginFrame();
void OnEndFrame();
void OnApplicationPause(bool pause);
void OnApplicationQuit();
// Call it when the player closes the window. Returns false if the window stays open, since the player has to answer a
// question first.
bool MayClose();
// For a program that the system ends, where the player can't be asked: saves the progress, then quits.
void SaveAndQuit();
void UpdateMasterState();  // tells behaviour trees whether this peer is the master

}  // namespace App
