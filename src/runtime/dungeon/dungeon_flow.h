#pragma once

#include "runtime/scene/resources.h"

namespace rt {

// The rules for a kind of dungeon: a main path that consists of stretches, and the branches off it.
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
// Saves depend on it: a change here, or to a room's box, doorways, locks, key places or props, gives another dungeon
// for the same seed. So don't change a flow that has been released, but add a new one.
class DungeonFlow : public Asset {
  RT_CLASS(DungeonFlow, Asset)
 public:
  using Range = std::array<int, 2>;  // least and most

  struct Stretch {
    RT_STRUCT(Stretch)
    std::string rooms;  // a set
    Range count{1, 1};  // passages aren't counted
    // The name of the key to its entrance. The key lies behind the previous lock, as far off the main path as possible.
    std::string lock;
    Range branches{0, 0};
    Range branchLength{0, 0};  // number of rooms in a branch, not counting its last one
    std::string ends;          // the set from which the last room of a branch comes: its reward
    // Most extra connections between its own rooms; they consist of passages, and are made where they fit.
    int loops = 0;
  };

  // How many props of a group remain switched on. If a prop contains other props, list its group before theirs.
  struct Props {
    RT_STRUCT(Props)
    std::string group;
    Range count{1, 1};
    bool eachRoom = false;  // `count` is for each room, not for the whole dungeon
  };

  OrderedMap<std::string, std::vector<Ref<SceneObject>>> sets;  // room templates; those used least are tried first
  std::vector<Stretch> stretches;
  std::string passages;    // the set of passages that may lie between two rooms
  int passagePercent = 0;  // how often there is a passage between two rooms
  int span = 1000;         // most metres that the dungeon may measure along either axis
  std::vector<Props> props;
};

}  // namespace rt
