#pragma once

#include <span>

#include "game/location/location_object.h"

namespace rpg::location {

using LocationObjects = rt::OrderedMap<std::string, std::shared_ptr<LocationObject>>;  // by loid

// What a save keeps of a location: its difference from the location's record.
class LocationState : public rt::Record {
  RT_CLASS(LocationState, rt::Record)
 public:
  std::vector<std::string> deletedObjects;
  LocationObjects objects;                 // whole records of what was added, change records of the rest
  std::shared_ptr<rt::Record> customData;  // the game's: its fog of war
  // The part of its health that each of the wounded has left, by loid. For who joins in the middle: saves don't keep
  // it.
  rt::OrderedMap<std::string, float> wounded;

 private:
  void AfterRead();
};

// "Locations/<id>.info": what is known of a location without loading it.
class LocationInfo : public rt::Record {
  RT_CLASS(LocationInfo, rt::Record)
 public:
  int secretCount = 0;

  static std::string GetLocationInfoPath(std::string_view locationID);
};

// All that stands on the current location. It is read from "Locations/<id>.location", and Init joins it with the saved
// state. A deleted object ends at once, for every rt::Ref to it or to its behaviour; its memory stays until the next
// Update, so the handler that deletes it may go on reading it.
class Location : public rt::Object {
  RT_CLASS(Location, rt::Object)
 public:
  LocationObjects objects;
  std::shared_ptr<game::Transformation> startPosition;
  std::vector<std::shared_ptr<game::Transformation>> startPositions;  // by hero, when there are several; may be none
  bool deathOnFall = false;

  Location();
  void Init(std::string_view locationID, const LocationState* state);  // the state may be none
  void Update(float dt);

  // The difference from `initialState`, a fresh copy of the location's record; none without one. Its triggers don't
  // hold the `passersBy`.
  std::shared_ptr<LocationState> GetState(const Location* initialState,
                                          std::span<const std::string> passersBy = {}) const;
  void AddWounded(LocationState& state) const;

  // --- by loid; none or false for what isn't there
  ILocationObject* GetObject(std::string_view loid) const { return Find(loid); }
  bool Exist(std::string_view loid) const { return Find(loid) != nullptr; }
  bool IsDeleted(std::string_view loid) const;  // of the objects of the location's record
  template <class T>
  T* GetBehavior(std::string_view loid) const {
    ILocationObject* object = Find(loid);
    return object ? object->behaviorAs<T>() : nullptr;
  }
  template <class T>
  std::shared_ptr<T> GetGameItem(std::string_view loid) const {
    ILocationObject* object = Find(loid);
    return object ? std::dynamic_pointer_cast<T>(object->gameItem()) : nullptr;
  }

  std::vector<ILocationObject*> GetAllLocationObjects() const;
  void ForEach(const std::function<void(ILocationObject&)>& action) const;  // the action may add and delete

  // --- changes
  // Without a loid it gets the item's instance id, or a fresh one. A loid that is taken gives the object that has it
  // when that is of the same item, and otherwise none and an error line.
  ILocationObject* AddRuntimeObject(std::shared_ptr<gameitem::GameItem> gameItem, game::ITransformation& place,
                                    ILocationObjectParams* params = nullptr, std::string_view loid = {});
  ILocationObject* AddRuntimeObject(std::shared_ptr<gameitem::GameItem> gameItem, game::Position position,
                                    game::Rotation rotation, ILocationObjectParams* params = nullptr,
                                    std::string_view loid = {}) {
    return AddRuntimeObject(std::move(gameItem), game::Transformation(position, rotation), params, loid);
  }
  // What goes, or is hidden, leaves every zone and every work, on whatever way.
  void DeleteObject(std::string_view loid);  // an error line when it isn't there
  void SetObjectState_Active(std::string_view loid, bool active);

  void SetObjectState_Transform(std::string_view loid, game::ITransformation& t);
  void SetObjectState_Transform(std::string_view loid, game::Position position, game::Rotation rotation) {
    SetObjectState_Transform(loid, game::Transformation(position, rotation));
  }

 private:
  LocationObject* Find(std::string_view loid) const;
  void InitObject(LocationObject& object, std::string_view loid, ILocationObjectParams* params);
  void Forget(const LocationObject& gone);
  void AfterRead();

  std::string m_locationID;
  std::vector<std::string> m_deleted;  // in the order of their deletion
  std::vector<IUpdatable*> m_updatables;
  std::vector<std::shared_ptr<LocationObject>> m_ended;  // deleted since the last Update
};

// A location that is only read.
using ILocation = const Location;

}  // namespace rpg::location
