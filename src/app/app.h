#pragma once

#include "foundation/conversions.h"
#include "shell/app.h"

// The application, as the runtime enters it (entry_points.h).
//
//   Init -> GameSaveSync, until the saves are there -> Reinit -> the main menu, and from there on scene_flow.h
namespace App {

// --- Start-up (app.cpp)

void Init();  // once; a second call does nothing
void Reinit(vald::ByteView saves);
void GiveUp(std::string_view why);  // the content is unusable: the log says so, and the program ends with a failure
bool gaveUp();

// --- Finding the saves (save_sync.cpp): at the games service, else in the file

enum class GameSaveDataState { None, Loading, Loaded, Error };
GameSaveDataState gameSaveDataState();
void InitGameSave();  // signs in, and asks for them
void CheckForNewGameSave();
void DropNewGameSave();
void GameSaveSync();
void GameSaveSync_Update(float dt);
void XboxLoadGame();  // all of it again

// --- The frame (frame.cpp)

void OnBeginFrame();
void OnEndFrame();
void OnApplicationPause(bool pause);
void OnApplicationQuit();
void EndUnasked();         // the system ends the program, and nobody can be asked: what is won is kept
void UpdateMasterState();  // tells the behaviour trees

}  // namespace App
