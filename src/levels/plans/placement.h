#pragma once

#include "runtime/scene/component.h"

namespace rpg::plans {

// How the location object of this scene object begins. Only the maker of the location's record reads it.
class Placement : public rt::Component {
  RT_CLASS(Placement, rt::Component)
 public:
  std::string drop;     // the drop group that it leaves behind
  bool hidden = false;  // left off the map
  bool regrows = true;

  std::string state;  // the first one of a gate, a door, a lever or a cage

  std::string location, enter;  // where an exit leads; none: to the world map
  bool complete = false;        // leaving by it completes the location

  std::string spawn;     // who comes from a spawn point or a tomb
  bool special = false;  // the level leaves this spawn point to a quest
  float chance = 1;      // that a tomb is not empty

  std::string lies;  // the item of a drop
  int amount = 1;
};

// Where a hero begins.
class StartPoint : public rt::Component {
  RT_CLASS(StartPoint, rt::Component)
};

}  // namespace rpg::plans
