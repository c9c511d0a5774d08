#pragma once

#include <span>

#include "foundation/random_item_generator.h"
#include "runtime/scene/component.h"

namespace rpg {

class SurvivalSpawn;

// The spawn points of a level with waves, each with its table "Survivals/<name>.json":
//
//   {"waves": [{"spawnInterval": 8, "spawns": [{"enemyID": "enemy_wolf", "prob": 3, "count": 2}, ...]}, ...]}
//
// In wave n a point spawns a group every `spawnInterval` seconds, drawn by the weights `prob`. It spawns nothing if
// entry n is missing or has no spawns. In a table with "endless": true, the last entry also serves for all later waves,
// each time a little faster.
class WaveSpawner {
 public:
  struct Spawn : rt::Record, vald::IRandomItemGeneratorItem {
    RT_CLASS(Spawn, rt::Record)
   public:
    std::string enemyID;
    float prob = 0;
    int count = 0;

    float probability() const override { return prob; }
  };
  struct Wave {
    RT_STRUCT(Wave)
    float spawnInterval = 0;
    std::vector<std::shared_ptr<Spawn>> spawns;

    bool valid() const;
  };
  struct SpawnPoint {
    RT_STRUCT(SpawnPoint)
    std::vector<Wave> waves;
    bool endless = false;

    rt::Ref<rt::Transform> position;
    const Wave* wave = nullptr;  // the entry of the present wave; null: it spawns nothing
    float interval = 0;          // seconds between two groups of this point
    vald::RandomItemGenerator<Spawn> spawnGenerator;
    double timeSinceLastSpawn = 0;

    bool valid() const;
    // Spawns up to `maxCount` creatures, and returns their loids.
    std::vector<std::string> SendGroup(int maxCount = std::numeric_limits<int>::max());
  };

  // Skips points without a table. A table with a mistake is logged as an error of `level`.
  void Load(std::span<const rt::Ref<SurvivalSpawn>> points, std::string_view level);
  // Each point's first group comes after `firstDelay` seconds, or after its interval if that is shorter.
  void BeginWave(int index, float firstDelay);

  // Advances the time of each point, and calls `due` for those whose next group is due. If `due` returns false, time
  // stands still for all points after that one.
  void Update(float dt, const std::function<bool(SpawnPoint&)>& due);
  // Spawns the groups that are due, until the location has more than `maxEnemies` living creatures.
  void Update(float dt, int maxEnemies);

 private:
  std::vector<SpawnPoint> m_points;
};

}  // namespace rpg
