#pragma once

#include "runtime/scene/component.h"

// The components in the template of a dungeon's room.
//
//   {"DungeonRoom": {"_Min": [0, -2, 0], "_Max": [14, 6, 10]},
//    "children": [{"position": [7, 0, 10], "Doorway": {"_Shut": "./North/Wall"}, "name": "North", "children": [...]},
//                 {"position": [3, 0, 3], "DungeonProp": {"_Group": "rubble"}}]}

namespace rt {

class DungeonLock;
class DungeonKeyPlace;

// A place where another room may join: on a side of the room's box, at whole metres.
class Doorway : public Component {
  RT_CLASS(Doorway, Component)
 public:
  int _Width = 2;          // metres; only doorways of one width meet
  Ref<SceneObject> _Open;  // active only where another room is joined: an arch
  Ref<SceneObject> _Shut;  // active only where none is: a piece of wall

  DungeonLock* lock() const;  // the lock on this object or below; a doorway without one is never locked from this side
};

// The component on the root of a room's template.
class DungeonRoom : public Component {
  RT_CLASS(DungeonRoom, Component)
 public:
  Vec3 _Min, _Max;     // the box that no other room may enter, walls included; x and z in whole metres
  bool _Turns = true;  // may be rotated by quarter turns, to fit; the first room of a dungeon never is

  std::vector<Doorway*> doorways() const;
  std::vector<DungeonKeyPlace*> keyPlaces() const;  // without those that may be switched off
};

// An object that only some dungeons have: the flow says how many of a group remain. All of a group that it doesn't
// mention remain.
class DungeonProp : public Component {
  RT_CLASS(DungeonProp, Component)
 public:
  std::string _Group;
};

// Interfaces of components that the generator notifies of a key, by its name. What a lock or a key is, is up to them.
class DungeonLock {
 public:
  virtual void OnKeyAssigned(const std::string& key) = 0;

 protected:
  ~DungeonLock() = default;
};

class DungeonKeyPlace {
 public:
  virtual void SpawnKey(const std::string& key) = 0;

 protected:
  ~DungeonKeyPlace() = default;
};

}  // namespace rt
