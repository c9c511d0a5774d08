#pragma once

#include "game/location/markers.h"
#include "stage/game_item_object.h"

namespace rpg::ev {
struct M2M_Spawned;
struct SpawnerDropped;
}  // namespace rpg::ev

namespace rpg::gameobject {

class TriggerGameObjectDetector;

// A spawn point. The game doesn't read its members: its location object decides what spawns here.
class Spawn : public GameItemObject {
  RT_CLASS(Spawn, GameItemObject)
 public:
  location::Spawn::SpawnType _Type = location::Spawn::SpawnType::Level;
  std::string _SpawnType;
};

// A spawn point that the master refills once its object has been gone for _SpawnInterval.
class ObjectSpawner : public Spawn {
  RT_CLASS(ObjectSpawner, Spawn)
 public:
  rt::Ref<TriggerGameObjectDetector> _ObjectDetector;  // an object outside this detector counts as gone
  float _SpawnInterval = 0;                            // seconds; 0: spawns only on request
  bool _DropObjects = false;                           // a carried item is dropped from the spawn point, and falls
  bool _OnlyOne = false;
  rt::Ref<rt::Transform> _SpawnPoint;  // null: the spawner's own position

  bool IsSpawnedObjectPresent() const;
  void DoSpawn();
  void SpawnChecked();  // on the master; does nothing while the last object is still here

  void OnUpdate() override;

 protected:
  void Init() override;
  void OnGameEvent(const game::IEvent& e) override;

 private:
  void OnSpawned(const ev::M2M_Spawned& e);
  void OnDropped(const ev::SpawnerDropped& e);
  bool IsSpawnPointOccupied() const;

  location::Spawn* m_spawn = nullptr;  // the base owns it
  double m_spawnTime = 0;              // when the spawner's object was last spawned, or last seen here
};

}  // namespace rpg::gameobject
