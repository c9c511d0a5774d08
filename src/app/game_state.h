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

// The state in which a location is played.
namespace App {

struct GameParams {
  enum class State { WaitForGame, WaitMinLoadingDisplay, Game };  // only ever forwards

  SceneParams sceneParams;
  State state = State::WaitForGame;
  double startTime = vald::GameTime::realTime();

  rt::Ref<rpg::LevelBase> level;
  rt::Ref<rpg::Level_Dungeon> dungeon;  // the same, when it is generated
  rt::Ref<rpg::Gameplay> game;          // these two once the level is ready
  rt::Ref<rpg::ui::HUD> hud;

  bool callLoadLevel = false;  // the other players have yet to be told of this dungeon
  bool saved = false;          // the new dungeon has been
  bool readyToPlayCalled = false;
  int loadingDestroyCountdown = 0;  // frames

  double timeElapsedFromStart() const { return vald::GameTime::realTime() - startTime; }
};

GameParams* gameParams();          // none in any other state
void Game(const SceneParams& sp);  // takes over the scene that has been loaded; throws when it has no level
void Game_Update(float dt, GameParams& p);

}  // namespace App
