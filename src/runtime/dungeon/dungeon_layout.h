#pragma once

#include <bitset>
#include <functional>
#include <map>
#include <span>

#include "runtime/dungeon/dungeon_flow.h"
#include "runtime/dungeon/dungeon_random.h"
#include "runtime/dungeon/room_shape.h"

namespace rt {

// Where the rooms of a dungeon lie, which doorways meet, and where the locks and keys are: in whole numbers, without
// objects.
//
//   the main path → branches → keys → loops;   starts again if something doesn't fit
//
// Saves depend on every random draw and on their order: a change would give another dungeon for the same seed.
class DungeonLayout {
 public:
  struct Room {
    const RoomShape* shape = nullptr;
    RoomShape::Point at;
    int quarterTurns = 0;
    RoomShape::Box box;
    int stretch = 0;
    int stepsOffMainPath = 0;  // rooms between this one and the main path, including this one
    bool isDeadEnd = false;
    std::bitset<RoomShape::kMaxDoors> openDoors;

    RoomShape::Door door(int number) const;  // the doorway with its position and side in the dungeon
  };
  struct Place {
    int room = 0, number = 0;  // `number`: of one of the room's doorways or key places
  };
  struct Lock {
    std::string key;
    Place doorway, keyPlace;
  };

  DungeonLayout(const DungeonFlow& flow, DungeonRandom& random);  // throws when the flow is invalid, or nothing fits
  DungeonLayout(const DungeonLayout&) = delete;

  std::vector<Room> rooms;  // the main path first
  int mainPathLength = 0;
  std::vector<Lock> locks;

 private:
  using Set = std::vector<const RoomShape*>;
  struct Step {  // a room to be placed
    const Set* set;
    int stretch;
    bool locked = false;
  };
  struct Connection {
    Place from, to;
  };

  void ReadFlow();
  const Set& set(const std::string& name) const;

  bool TryOnce();
  bool LayMainPath();
  bool LayBranch(int stretch);
  bool LayLoop(int stretch);
  bool TryToJoin(int room, const std::vector<int>& others);
  bool PlaceKeys();

  void AddStep(std::vector<Step>& steps, const std::string& setName, int stretch);
  // Adds a row of rooms, one for each step, that begins at the room `from` and for whose last room `accept` returns
  // true. If it finds none, it returns false and changes nothing.
  bool AddRooms(int from, std::span<const Step> steps, const std::function<bool(int last)>& accept = {});
  bool AttachRoom(Place exit, const RoomShape& shape, int entry, const Step& step);
  void DetachLastRoom();
  void Open(Connection connection);

  Set ShuffleLeastUsedFirst(const Set& set);
  std::vector<int> BranchingRooms(int stretch);
  std::vector<int> DistancesFrom(int room) const;

  const DungeonFlow& m_flow;
  DungeonRandom& m_random;
  // Not to be iterated: its order is that of addresses, and so differs from run to run.
  std::map<const SceneObject*, RoomShape> m_shapes;
  std::map<std::string, Set> m_sets;
  std::vector<Connection> m_connections;
  int m_triesLeft = 0;  // tries that the current search has left
};

}  // namespace rt
