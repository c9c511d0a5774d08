#pragma once

#include "runtime/dungeon/dungeon_room.h"

// Components of the rooms of a generated dungeon. The loid of an object in a room is "<number of the room>:<id of the
// slot>": saves rely on the same seed always giving the same loids.
//
//   room: DungeonTile
//     slot: DungeonGameItemUID
//       a GameItemObject
//     Doorway
//       DungeonGameItemUID
//         DungeonDoor              gets a door, if the generator locks it
//     DungeonKeySpawn              gets a chest with the key, if the generator chooses it
namespace rpg {

namespace gameobject {
class GameItemObject;
}

class DungeonTile : public rt::Component {
  RT_CLASS(DungeonTile, rt::Component)
 public:
  // Where heroes start, if this is the dungeon's first room
  std::vector<rt::Ref<rt::Transform>> _StartPoints{4};
  rt::Ref<rt::Transform> _StartPoint;  // for all four heroes, if the first of those is unset

  const std::string& id();
  rt::Transform* startPoint() const;
  std::vector<rt::Ref<rt::Transform>> startPoints() const;

  // Calls a function on all objects in the room. Scenery uses this for the objects in the slots, since references to
  // them would be lost after the first visit.
  void Broadcast(std::string_view operation);

  void CheckCreateTileID();
  void OnCreate() override { CheckCreateTileID(); }

 private:
  std::string m_id;
};

class DungeonGameItemUID : public rt::Component {
  RT_CLASS(DungeonGameItemUID, rt::Component)
 public:
  const std::string& id();  // "<room>:<slot>"; outside a room, only the slot's id
  void SetID(std::string id) { m_uid = std::move(id); }

 private:
  std::string m_id;  // the slot's id, unique in its room
  std::string m_uid;
};

// Gives the object of a slot a fixed loid, which scripts can use. It belongs on the slot, in rooms that a dungeon has
// only once.
class DungeonGameItemUIDOverride : public rt::Component {
  RT_CLASS(DungeonGameItemUIDOverride, rt::Component)
 public:
  std::string _ID;

  void Override();  // further calls do nothing
  void OnCreate() override { Override(); }

 private:
  bool m_overrided = false;
};

class DungeonDoor : public DungeonGameItemUID, public rt::DungeonLock {
  RT_CLASS(DungeonDoor, DungeonGameItemUID)
 public:
  struct Door {
    RT_STRUCT(Door)
    std::string _Key;
    rt::Ref<gameobject::GameItemObject> _Door;  // a template
  };
  std::vector<Door> _Doors;

  void OnKeyAssigned(const std::string& key) override;
};

class DungeonKeyToDrop : public rt::Component {
  RT_CLASS(DungeonKeyToDrop, rt::Component)
 public:
  struct KeyToDrop {
    RT_STRUCT(KeyToDrop)
    std::string _Key, _Drop;
  };
  std::vector<KeyToDrop> _KeyToDrop;

  std::string GetDrop(std::string_view key) const;  // from the last entry for that key; else empty
};

class DungeonKeySpawn : public DungeonGameItemUID, public rt::DungeonKeyPlace {
  RT_CLASS(DungeonKeySpawn, DungeonGameItemUID)
 public:
  std::string _GameItemID;  // the item that holds the key, such as a chest
  rt::Ref<DungeonKeyToDrop> _KeyToDrop;
  bool spawned = false;

  void SpawnKey(const std::string& key) override;
};

}  // namespace rpg
