#include "world/drops/spawn.h"

#include "engine/space/layers.h"
#include "foundation/game_time.h"
#include "game/events/custom.h"
#include "game/events/game_events.h"
#include "game/events/things.h"
#include "game/game.h"
#include "shell/app.h"
#include "stage/targets/damage.h"
#include "stage/targets/trigger_game_object_detector.h"
#include "world/interaction/hio_carried_item.h"

RT_DESCRIBE(rpg::gameobject::Spawn) {
  RT_EDITOR(_Type, _SpawnType);
}

RT_DESCRIBE(rpg::gameobject::ObjectSpawner) {
  RT_EDITOR(_ObjectDetector, _SpawnInterval, _DropObjects, _OnlyOne, _SpawnPoint);
  RT_CALL(SpawnChecked);
}

namespace rpg::gameobject {

namespace TQEvents = game::TQEvents;
using vald::GameTime;

void ObjectSpawner::Init() {
  m_spawn = behavior() ? behavior()->asSpawn() : nullptr;
  m_spawnTime = GameTime::gameTime();
}

bool ObjectSpawner::IsSpawnedObjectPresent() const {
  if (!m_spawn) return false;
  if ((_OnlyOne && m_spawn->spawned) || m_spawn->spawnedLOID.empty()) return m_spawn->spawned;
  return _ObjectDetector && std::ranges::any_of(_ObjectDetector->triggedGameObjects(),
                                                [&](auto& gio) { return gio && gio->loid() == m_spawn->spawnedLOID; });
}

void ObjectSpawner::DoSpawn() {
  m_spawnTime = GameTime::gameTime();
  auto hero = App::game()->firstHero();
  if (!m_spawn || !hero) return;
  if (_SpawnPoint) m_spawn->DoSpawn(hero->level(), game::Position(_SpawnPoint->position()));
  else m_spawn->DoSpawn(hero->level());
}

void ObjectSpawner::SpawnChecked() {
  if (isMaster() && !IsSpawnedObjectPresent()) DoSpawn();
}

// Delays the respawn while a hero, pet or enemy is near: the new object would push him away or trap him. Big ones must
// be further off.
bool ObjectSpawner::IsSpawnPointOccupied() const {
  constexpr float kClearance = 0.55f, kSearchRadius = 2.5f;  // metres
  const rt::Vec3 here = transform().position();
  const rt::LayerMask bodies = Layers::ToMask({Layers::hero(), Layers::pet(), Layers::enemy()});
  return std::ranges::any_of(GameHelpers::FindSceneTargets(here, kSearchRadius, bodies), [&](const SceneTarget& one) {
    return Distance(one.GetPosition(), here) < kClearance + 2 * one.radius();
  });
}

void ObjectSpawner::OnUpdate() {
  if (!isMaster() || _SpawnInterval <= 0) return;
  if (IsSpawnedObjectPresent()) m_spawnTime = GameTime::gameTime();
  else if (GameTime::gameTime() >= m_spawnTime + _SpawnInterval && !IsSpawnPointOccupied()) DoSpawn();
}

void ObjectSpawner::OnGameEvent(const game::IEvent& e) {
  game::GameEvents::Dispatch<&ObjectSpawner::OnSpawned, &ObjectSpawner::OnDropped>(e, this);
  Spawn::OnGameEvent(e);
}

void ObjectSpawner::OnSpawned(const ev::M2M_Spawned& e) {
  if (_DropObjects)
    TQEvents::SendM2A_CustomEvent(loid(), TQEvents::ObjectSpawnerDropEvent{{ev::SpawnerDropped::kName}, e.data()});
}

void ObjectSpawner::OnDropped(const ev::SpawnerDropped& e) {
  if (auto* item = GetByLOID<HIO_CarriedItem>(e->loid)) item->OnDrop({});
}

}  // namespace rpg::gameobject
