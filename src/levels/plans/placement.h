#pragma once

#include "runtime/scene/component.h"

namespace rpg::plans {

// Initial values of the location object that belongs to this scene object. Only the generator of the location's record
// reads them.
class Placement : public rt::Component {
  RT_CLASS(Placement, rt::Component)
 public:
  std::string drop;     // the group from which the object drops items
  bool hidden = false;  // not shown on the map
  bool regrows = true;

  std::string state;  // the initial state of a gate, a door, a lever or a cage

  std::string location, enter;  // where an exit leads; empty: to the world map
  bool complete = false;        // leaving by this exit completes the location

  std::string spawn;     // the spawn id of a spawn point or a tomb
  bool special = false;  // a quest triggers this spawn point, not the level
  float chance = 1;      // the probability that somebody is in a tomb

  std::string dropItem;  // the item of a drop; "lies" in plans
  int amount = 1;
};

// A start position of the heroes.
class StartPoint : public rt::Component {
  RT_CLASS(StartPoint, rt::Component)
};

}  // namespace rpg::plans
