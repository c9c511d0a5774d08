#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Canvas;
}

namespace rpg {
class LevelBase;
}

namespace rpg {

// Runs a level once it is ready. To be written: only what the scene flow calls is here.
class Gameplay : public rt::Component {
  RT_CLASS(Gameplay, rt::Component)
 public:
  void Init(LevelBase& /*level*/, rt::Canvas& /*worldCanvas*/) {}
  void ManualUpdate(float /*dt*/) {}
  static void Clean() {}  // forgets the actions that wait for it
};

}  // namespace rpg
