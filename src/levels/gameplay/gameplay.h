#pragma once

#include "stage/gameplay_base.h"

namespace rpg {
class LevelBase;
}

namespace rpg {

// Runs a level once it is ready. To be written: only what the scene flow calls and what its base needs is here.
class Gameplay : public GameplayBase {
  RT_CLASS(Gameplay, GameplayBase)
 public:
  void Init(LevelBase& /*level*/, rt::Canvas& worldCanvas) {
    SetWorldCanvas(worldCanvas);
    ProcessGameActions();
  }
  void ManualUpdate(float dt) {
    ProcessGameActions();
    ProcessUpdatables(dt);
  }
};

}  // namespace rpg
