#pragma once

#include <span>

#include "game/location/location_object.h"

namespace rpg::location {

using LocationObjects = rt::OrderedMap<std::string, std::shared_ptr<LocationObject>>;  // by loid

// The saved state of a location: its difference from the location's record.
class LocationState : public rt::Record {
  RT_CLASS(LocationState, rt::Record)
 public:
  std::vector<std::string> deletedObjects;
  LocationObjects objects;                 // full records of added objects, change records of the others
  std::shared_ptr<rt::Record> customData;  // set by the game model: the fog of war
  // Health of wounded objects as a share of the maximum, by loid. Only late joiners get it: saves don't contain it.
  rt::OrderedMap<std::string, float> wounded;
  rt::OrderedMap<std::string, float> damageTaken;  // Creature::damageTaken by loid, also for late joiners only

 private:
  void AfterRead();
  void MigrateGuestDrops();
};

// "Locations/<id>.info": data about a location that can be read without loading it.
class LocationInfo : public rt::Record {
  RT_CLASS(LocationInfo, rt::Record)
 public:
  int secretCount = 0;

  static std::string GetLocationInfoPath(std::string_view locationID);
};

// All objects of the current location. They are read from "Locations/<id>.location", and Init applies the saved state.
// When an object is deleted, every rt::Ref to it or to its behaviour is null at once. Its memory is kept until the next
// Update, so the handler that deletes it can still read it.
class Location : public rt::Object {
  RT_CLASS(Location, rt::Object)
 public:
  LocationObjects objects;
  std::shared_ptr<game::Transformation> startPosition;
  // One for each hero of a party; entries may be null.
  std::vector<std::shared_ptr<game::Transformation>> startPositions;
  bool deathOnFall = false;

  Location();
  void Init(std::string_view locationID, const LocationState* state);  // the state may be null
  void Update(float dt);

  // The difference from `initialState`, a fresh copy of the location's record; null without one. Its triggers leave out
  // the `excludedHeroes`.
  std::shared_ptr<LocationState> GetState(const Location* initialState,
                                          std::span<const std::string> excludedHeroes = {}) const;
  void AddDamagedTargets(LocationState& state) const;

  // --- by loid; null or false for an object that doesn't exist
  ILocationObject* GetObject(std::string_view loid) const { return Find(loid); }
  bool Exist(std::string_view loid) const { return Find(loid) != nullptr; }
  bool IsDeleted(std::string_view loid) const;  // whether an object of the location's record was deleted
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
  // Without a loid, the object gets the item's instance id or a new one. If an object with that loid exists, it is
  // returned if it is of the same item; otherwise the result is null, with an error line.
  ILocationObject* AddRuntimeObject(std::shared_ptr<gameitem::GameItem> gameItem, game::ITransformation& place,
                                    ILocationObjectParams* params = nullptr, std::string_view loid = {});
  ILocationObject* AddRuntimeObject(std::shared_ptr<gameitem::GameItem> gameItem, game::Position position,
                                    game::Rotation rotation, ILocationObjectParams* params = nullptr,
                                    std::string_view loid = {}) {
    return AddRuntimeObject(std::move(gameItem), game::Transformation(position, rotation), params, loid);
  }
  // Deleting or hiding an object takes it out of every trigger zone and interaction.
  void DeleteObject(std::string_view loid);  // logs an error when the object isn't there
  void SetObjectState_Active(std::string_view loid, bool active);

  void SetObjectState_Transform(std::string_view loid, game::ITransformation& t);
  void SetObjectState_Transform(std::string_view loid, game::Position position, game::Rotation rotation) {
    SetObjectState_Transform(loid, game::Transformation(position, rotation));
  }

 private:
  LocationObject* Find(std::string_view loid) const;
  void InitObject(LocationObject& object, std::string_view loid, ILocationObjectParams* params);
  void OnObjectGone(const LocationObject& gone);
  void AfterRead();

  std::string m_locationID;
  std::vector<std::string> m_deleted;  // loids, in the order of deletion
  LocationObjects m_changesOfMissing;  // saved changes of objects that the location's record lacks today
  std::vector<IUpdatable*> m_updatables;
  std::vector<std::shared_ptr<LocationObject>> m_ended;  // deleted since the last Update
};

// A location for reading only.
using ILocation = const Location;

}  // namespace rpg::location
