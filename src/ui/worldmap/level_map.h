#pragma once

#include "runtime/scene/component.h"

namespace rpg {

// In the scene of the world map. To be written: only what the scene flow calls is here.
class Level_Map : public rt::Component {
  RT_CLASS(Level_Map, rt::Component)
 public:
  void Init() {}
  bool ready() const { return true; }
};

}  // namespace rpg
