#pragma once

#include <span>

#include "foundation/random_item_generator.h"
#include "runtime/scene/component.h"

namespace rpg {

class SurvivalSpawn;

// The spawn points of a level of waves, each with its table "Survivals/<name>.json":
//
//   {"waves": [{"spawnInterval": 8, "spawns": [{"enemyID": "enemy_wolf", "prob": 3, "count": 2}, ...]}, ...]}
//
// In wave n a point sends a group every `spawnInterval` seconds, drawn by the weights `prob`. One whose entry n has
// no spawns, or is missing, rests. But after the last entry of a table with "endless": true, that one comes again and
// again, each time a little faster.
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
    const Wave* wave = nullptr;  // in play
    float interval = 0;          // seconds, from one of its groups to the next
    vald::RandomItemGenerator<Spawn> spawnGenerator;
    double timeSinceLastSpawn = 0;

    bool valid() const;
    std::vector<std::string> SendGroup(int most = std::numeric_limits<int>::max());  // gives their loids
  };

  // A table that is missing is passed over; one that is wrong is logged in the name of `level`.
  void Load(std::span<const rt::Ref<SurvivalSpawn>> points, std::string_view level);
  void BeginWave(int index, float firstDelay);  // seconds; a shorter interval goes first

  // Lets time pass for one point after the other. `due` sends a point's group, or not; false ends the round there.
  void Update(float dt, const std::function<bool(SpawnPoint&)>& due);
  // The same, until the location has more than so many living creatures.
  void Update(float dt, int maxEnemies);

 private:
  std::vector<SpawnPoint> m_points;
};

}  // namespace rpg
