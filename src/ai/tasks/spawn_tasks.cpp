// Tasks that spawn creatures. They have an effect only on the master.

#include "ai/tasks/creature_task.h"
#include "ai/tasks/summoned_creatures.h"
#include "characters/creatures/new_creatures.h"
#include "engine/space/nav_mesh_helpers.h"
#include "shell/app.h"
#include "stage/targets/damage.h"
#include "stage/targets/trigger_game_object_detector.h"
#include "world/effects/net_object.h"

using namespace rt::tree;

namespace rpg::bt {

using rt::Vec3;

static std::string_view PickRandom(const std::vector<std::string>& ids) {
  return ids[std::size_t(Random::Default.Next(int(ids.size())))];
}

static std::vector<std::string> WithoutEmpty(std::vector<std::string> ids) {
  std::erase(ids, "");
  return ids;
}

static std::string_view LoidOf(const rt::SceneObject& object) {
  const auto* bound = object.Get<gameobject::GameItemObject>();
  return bound ? std::string_view(bound->loid()) : "";
}

// A nest: spawns wave after wave, for ever. Fails only without ids or points.
class Spawn : public Action {
  RT_CLASS(Spawn, Action)
 public:
  SharedObjects _SpawnPoints;
  SharedInt _SpawnMinAmount, _SpawnMaxAmount;  // creatures in a wave; the maximum is exclusive
  SharedStringList _SpawnEnemyIDs;
  SharedFloat _SpawnIntervalMin;  // seconds between waves
  // Seconds; only used with _SpawnImmediately. The first wave comes as soon as the game clock is past _SpawnIntervalMin
  // minus this.
  SharedFloat _SpawnIntervalMax;
  SharedBool _SpawnImmediately;
  SharedInt _SpawnMaxAlive;  // creatures of this nest
  SharedInt _MaxTotalAlive;  // creatures in the location, without stationary ones; 0: no limit
  // If above 0, spawns only while the path from the nest to a target in its detector is no longer than this.
  SharedFloat _MaxPathLength;
  SharedText _SpawnedEnemyGroupID;
  SharedObject _SpawnEffect, _BaseSpawnEffect;  // templates, which appear at each new creature and at the nest
  SharedGameItemObject _Self;                   // the nest, which plays the animation "spawn"

  void OnFirstStart() override {
    m_lastWave = *_SpawnImmediately ? -*_SpawnIntervalMax : GameTime::gameTime();
    m_ids = WithoutEmpty(*_SpawnEnemyIDs);
    m_points = *_SpawnPoints;
    std::erase_if(m_points, [](const auto& point) { return !point; });
    m_summoned.Begin(LoidOf(object()));
  }

  Status OnUpdate() override {
    if (m_ids.empty() || m_points.empty()) return Status::Failure;
    if (GameTime::gameTime() - m_lastWave < *_SpawnIntervalMin) return Status::Running;
    const int room = *_SpawnMaxAlive - m_summoned.aliveCount();
    if (room <= 0 || (*_MaxTotalAlive > 0 && GameHelpers::GetTotalEnemies() >= *_MaxTotalAlive)) return Status::Running;
    if (*_MaxPathLength > 0 && !HasPathToAnyTarget()) return Status::Running;

    m_lastWave = GameTime::gameTime();
    auto showEffects = [&](Vec3 place) {
      if (*_SpawnEffect) rt::World::current().Copy(**_SpawnEffect, place, {});
      if (*_BaseSpawnEffect) rt::World::current().Copy(**_BaseSpawnEffect, transform().position(), {});
    };
    const int count = std::min(Random::Default.Next(*_SpawnMinAmount, *_SpawnMaxAmount), room);
    if (m_summoned.Summon(
            count, m_points, *_SpawnedEnemyGroupID, [&] { return PickRandom(m_ids); }, showEffects) &&
        *_Self)
      AnimatorState::SetState((*_Self)->object().GetInChildren<rt::Animator>(), Names::SpawnHash, true);
    return Status::Running;
  }

 private:
  bool HasPathToAnyTarget() {
    const auto* detector = object().Get<gameobject::TriggerGameObjectDetector>();
    if (!detector || !m_points.front()) return false;
    return std::ranges::any_of(detector->triggedGameObjects(), [&](const auto& other) {
      return other && other->sceneTarget() &&
             rt::Navigation::FindPath(m_points.front()->transform().position(), other->transform().position(),
                                      NavMeshHelpers::enemyWalkQueryFilter(), m_path) &&
             m_path.status() == rt::NavPath::Status::Complete &&
             NavMeshHelpers::GetPathLength(m_path) <= *_MaxPathLength;
    });
  }

  double m_lastWave = 0;
  std::vector<std::string> m_ids;
  Objects m_points;
  SummonedCreatures m_summoned;
  rt::NavPath m_path;
};
RT_DESCRIBE(rpg::bt::Spawn) {
  RT_EDITOR(_SpawnPoints, _SpawnMinAmount, _SpawnMaxAmount, _SpawnEnemyIDs, _SpawnIntervalMin, _SpawnIntervalMax,
            _SpawnImmediately, _SpawnMaxAlive, _MaxTotalAlive, _MaxPathLength, _SpawnedEnemyGroupID, _SpawnEffect,
            _BaseSpawnEffect, _Self);
}

// Spawns a group at once, on a circle. Places without ground are left out.
class EnemySpawnAround : public Action {
  RT_CLASS(EnemySpawnAround, Action)
 public:
  SharedVector _SpawnPosition;
  SharedInt _SpawnMinAmount, _SpawnMaxAmount;
  SharedFloat _SpawnRadius;
  SharedStringList _SpawnEnemyIDs;
  SharedText _SpawnedEnemyGroupID;
  SharedText _SpawnEffect;  // a template, which all peers show

  void OnFirstStart() override { m_ids = WithoutEmpty(*_SpawnEnemyIDs); }

  Status OnUpdate() override {
    if (m_ids.empty()) return Status::Failure;
    const int count = Random::Default.Next(*_SpawnMinAmount, *_SpawnMaxAmount);
    const float first = Random::Default.nextAngleDegree();
    for (int i = 0; i < count; ++i) {
      const Vec3 spoke = rt::Quat::Euler(0, first + float(i * (360 / count)), 0) * Vec3{-*_SpawnRadius, 0, 0};
      rt::NavHit hit;
      if (!rt::Navigation::FindGround(*_SpawnPosition + spoke, 0.1f, NavMeshAreas::enemyWalkableMaskNoLight(), hit))
        continue;
      if (!gameobject::AddCreature(PickRandom(m_ids), {hit.position, {}}, *_SpawnedEnemyGroupID, LoidOf(object())))
        break;
      gameobject::NetObject::Create<rt::SceneObject>(*_SpawnEffect, hit.position, {});
    }
    return Status::Success;
  }

 private:
  std::vector<std::string> m_ids;
};
RT_DESCRIBE(rpg::bt::EnemySpawnAround) {
  RT_EDITOR(_SpawnPosition, _SpawnMinAmount, _SpawnMaxAmount, _SpawnRadius, _SpawnEnemyIDs, _SpawnedEnemyGroupID,
            _SpawnEffect);
}

// Depends on the difficulty and the size of the party.
class GetSpawnMultiplier : public Calculation {
  RT_CLASS(GetSpawnMultiplier, Calculation)
 public:
  SharedFloat _Value;

  Status OnUpdate() override {
    _Value = GameHelpers::GetSpawnMultiplier(*App::game());
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::GetSpawnMultiplier) {
  RT_EDITOR(_Value);
}

class CalculateSpawnAmount : public Calculation {
  RT_CLASS(CalculateSpawnAmount, Calculation)
 public:
  SharedInt _BaseSpawnAmount, _ResultSpawnAmount;

  Status OnUpdate() override {
    _ResultSpawnAmount = int(float(*_BaseSpawnAmount) * GameHelpers::GetSpawnMultiplier(*App::game()));
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::CalculateSpawnAmount) {
  RT_EDITOR(_BaseSpawnAmount, _ResultSpawnAmount);
}

}  // namespace rpg::bt
