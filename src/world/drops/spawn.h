#pragma once

#include "game/location/markers.h"
#include "stage/game_item_object.h"

namespace rpg::ev {
struct M2M_Spawned;
struct SpawnerDropped;
}  // namespace rpg::ev

namespace rpg::gameobject {

class TriggerGameObjectDetector;

// A spawn point. Its members are notes: who comes from it is its location object's to say.
class Spawn : public GameItemObject {
  RT_CLASS(Spawn, GameItemObject)
 public:
  location::Spawn::SpawnType _Type = location::Spawn::SpawnType::Level;
  std::string _SpawnType;
};

// A spawn point that the master fills again when what it has made has been away for a while.
class ObjectSpawner : public Spawn {
  RT_CLASS(ObjectSpawner, Spawn)
 public:
  rt::Ref<TriggerGameObjectDetector> _ObjectDetector;  // what is outside it is away
  float _SpawnInterval = 0;                            // seconds; 0: only when it is asked
  bool _DropObjects = false;                           // a carried item falls from where it is made
  bool _OnlyOne = false;
  rt::Ref<rt::Transform> _SpawnPoint;  // none: its own place

  bool IsSpawnedObjectPresent() const;
  void DoSpawn();
  void SpawnChecked();  // on the master, unless it is present

  void OnUpdate() override;

 protected:
  void Init() override;
  void OnGameEvent(const game::IEvent& e) override;

 private:
  void OnSpawned(const ev::M2M_Spawned& e);
  void OnDropped(const ev::SpawnerDropped& e);
  bool IsSomebodyHere() const;

  location::Spawn* m_spawn = nullptr;  // the behaviour, which the base keeps
  double m_spawnTime = 0;              // when its object was last made or seen
};

}  // namespace rpg::gameobject
