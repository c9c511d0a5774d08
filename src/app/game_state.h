#pragma once

#include "app/scene_flow.h"

namespace rpg {
class Gameplay;
class LevelBase;
class Level_Dungeon;
namespace ui {
class HUD;
}
}  // namespace rpg

// The application's state while a location is played.
namespace App {

struct GameParams {
  enum class State { WaitForGame, WaitMinLoadingDisplay, Game };  // the state changes only in this order

  SceneParams sceneParams;
  State state = State::WaitForGame;
  double startTime = vald::GameTime::realTime();

  rt::Ref<rpg::LevelBase> level;
  rt::Ref<rpg::Level_Dungeon> dungeon;  // the same level, if it is a generated dungeon; else null
  rt::Ref<rpg::Gameplay> game;          // this and `hud` are created when the level is ready
  rt::Ref<rpg::ui::HUD> hud;

  bool callLoadLevel = false;  // this dungeon is new, and the other players still have to be sent there
  bool saved = false;          // the newly generated dungeon has been saved
  bool readyToPlayCalled = false;
  int loadingDestroyCountdown = 0;  // frames

  double timeElapsedFromStart() const { return vald::GameTime::realTime() - startTime; }
};

GameParams* gameParams();          // null in any other state
void Game(const SceneParams& sp);  // Takes over the scene that has been loaded. Throws if the scene has no level.
void Game_Update(float dt, GameParams& p);

}  // namespace App
