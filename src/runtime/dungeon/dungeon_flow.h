#pragma once

#include "runtime/scene/resources.h"

namespace rt {

// What kind of dungeon to make: a main path in stretches, and what leads off it.
//
//   {"class": "rt.DungeonFlow",
//    "sets": {"start": ["Rooms/stairs"], "halls": ["Rooms/hall", "Rooms/stacks"], "nooks": [...], "ways": [...], ...},
//    "passages": "ways", "passagePercent": 50, "span": 160,
//    "stretches": [
//      {"rooms": "start"},
//      {"rooms": "halls", "count": [4, 6], "branches": [2, 3], "branchLength": [0, 2], "ends": "nooks"},
//      {"rooms": "vault", "lock": "brass"}],
//    "props": [{"group": "shrine", "count": [1, 1]}, {"group": "rubble", "count": [0, 2], "eachRoom": true}]}
//
// Whatever changes here, or in a room's box, doorways, locks, key places or props, changes what a seed gives. Saves
// hang on that: give a released flow a successor instead.
class DungeonFlow : public Asset {
  RT_CLASS(DungeonFlow, Asset)
 public:
  using Range = std::array<int, 2>;  // least and most

  struct Stretch {
    RT_STRUCT(Stretch)
    std::string rooms;  // a set
    Range count{1, 1};  // passages aren't counted
    // The name of the key to its entrance. That lies behind the lock before, as far off the main path as can be.
    std::string lock;
    Range branches{0, 0};
    Range branchLength{0, 0};  // more of its rooms, and then
    std::string ends;          // one of this set: what the detour was good for
    int loops = 0;             // at most so many second ways between its own rooms, of passages, where they fit
  };

  // How many props of a group stay on. List the outer ones first, where one prop holds others.
  struct Props {
    RT_STRUCT(Props)
    std::string group;
    Range count{1, 1};
    bool eachRoom = false;  // or in the whole dungeon
  };

  OrderedMap<std::string, std::vector<Ref<SceneObject>>> sets;  // of templates; those used least are tried first
  std::vector<Stretch> stretches;
  std::string passages;    // the set of what may lie between two rooms
  int passagePercent = 0;  // how often it does
  int span = 1000;         // metres that the whole may measure, either way
  std::vector<Props> props;
};

}  // namespace rt
