#pragma once

#include "runtime/scene/component.h"

namespace rpg {
class Level_Map;
}

namespace rpg::ui {

// The screen of the world map. To be written: only what the scene flow calls is here.
class Map : public rt::Component {
  RT_CLASS(Map, rt::Component)
 public:
  void Init(Level_Map& /*level*/) {}
  void ManualUpdate(float /*dt*/) {}
};

}  // namespace rpg::ui
