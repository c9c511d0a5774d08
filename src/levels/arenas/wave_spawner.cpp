/*
 * Decides when and where the creatures of a wave appear. Load turns the tables into spawn points,
 * BeginWave picks each point's entry and sets its clock, and Update advances the clocks and hands
 * over the points that are due, for which SendGroup creates the creatures. Until BeginWave has
 * run, no point has a wave, so Update spawns nothing.
 */
#include "levels/arenas/wave_spawner.h"

#include "data/game_item_manager.h"
#include "foundation/log.h"
#include "game/game.h"
#include "game/location/location_object.h"
#include "levels/scenery/fixtures.h"
#include "runtime/scene/resources.h"
#include "shell/app.h"
#include "shell/assets.h"
#include "stage/targets/damage.h"

RT_DESCRIBE_NESTED(rpg::WaveSpawner, Spawn) {
  type.stored("enemyID", &Spawn::enemyID).stored("prob", &Spawn::prob).stored("count", &Spawn::count);
}
RT_DESCRIBE_NESTED(rpg::WaveSpawner, Wave) {
  type.stored("spawnInterval", &Wave::spawnInterval).stored("spawns", &Wave::spawns);
}
RT_DESCRIBE_NESTED(rpg::WaveSpawner, SpawnPoint) {
  type.stored("waves", &SpawnPoint::waves).stored("endless", &SpawnPoint::endless);
}

namespace rpg {

// A wave without spawns is a valid pause, whatever its interval. Otherwise one bad spawn makes the
// whole table invalid.
bool WaveSpawner::Wave::valid() const {
  auto isValid = [](const auto& spawn) { return spawn && !spawn->enemyID.empty() && spawn->count > 0; };
  return spawns.empty() || (spawnInterval > 0 && std::ranges::all_of(spawns, isValid));
}

bool WaveSpawner::SpawnPoint::valid() const {
  return !waves.empty() && std::ranges::all_of(waves, &Wave::valid);
}

std::vector<std::string> WaveSpawner::SpawnPoint::SendGroup(int maxCount) {
  // Restarts the clock even if nothing can be spawned, so the point waits a full interval before
  // it is due again.
  timeSinceLastSpawn = 0;
  std::vector<std::string> sent;
  const std::shared_ptr<Spawn> group = position ? spawnGenerator.GetItem() : nullptr;
  for (int i = 0; group && i < std::min(group->count, maxCount); ++i) {
    const game::Transformation place(*position);
    auto item = gameitem::GameItemManager::CreateGameItem(group->enemyID);
    if (auto* added = App::game()->AddToLocation(item, place.position, place.rotation)) sent.push_back(added->loid());
  }
  return sent;
}

void WaveSpawner::Load(std::span<const rt::Ref<SurvivalSpawn>> points, std::string_view level) {
  for (const auto& point : points) {
    const std::string path = point ? "Survivals/" + point->spawn() : "";
    if (!rt::Resources::Load<rt::TextAsset>(path)) continue;  // a point without waves
    auto table = App::LoadParams<SpawnPoint>(path);
    if (!table) continue;
    table->position = &point->transform();
    if (table->valid()) m_points.push_back(std::move(*table));
    else vald::LOG::ErrorF("{0}.Init: invalid spawn point {1}", level, point->spawn());
  }
}

void WaveSpawner::BeginWave(int index, float firstDelay) {
  constexpr float kIntervalFactorPerWave = 0.9f;  // a factor on the interval, for each wave beyond the last entry
  for (SpawnPoint& point : m_points) {
    // With three entries and "endless", index 4 uses entry 2, and an interval of 8 becomes 8 * 0.9
    // * 0.9 = 6.48 seconds. Without "endless", entry 4 is past the end and the point rests.
    const int last = int(point.waves.size()) - 1, entry = point.endless ? std::min(index, last) : index;
    point.wave = entry <= last && !point.waves[entry].spawns.empty() ? &point.waves[entry] : nullptr;
    if (!point.wave) continue;
    point.interval = point.wave->spawnInterval * std::pow(kIntervalFactorPerWave, float(index - entry));
    point.spawnGenerator = vald::RandomItemGenerator(point.wave->spawns);
    // With an interval of 8 and a first delay of 3, the clock starts at 5.
    point.timeSinceLastSpawn = std::max(0.0f, point.interval - firstDelay);
  }
}

// The clock isn't reset here: `due` has to do it, as SendGroup does, or the point is due again in
// the next call. A point that was refused keeps its time and so stays due.
void WaveSpawner::Update(float dt, const std::function<bool(SpawnPoint&)>& due) {
  for (SpawnPoint& point : m_points) {
    if (!point.wave) continue;
    point.timeSinceLastSpawn += dt;
    if (point.timeSinceLastSpawn >= point.interval && !due(point)) return;
  }
}

void WaveSpawner::Update(float dt, int maxEnemies) {
  std::optional<int> living;
  Update(dt, [&](SpawnPoint& point) {
    // Creatures are counted at most once in a call, and only if a group is due; after that, the
    // groups sent are added to the count.
    if (!living) living = GameHelpers::GetTotalEnemies();
    // With a maximum of 40 and 39 living, a group of five is cut to two. That makes 41, and the
    // next point that is due ends the round.
    if (*living > maxEnemies) return false;
    *living += int(point.SendGroup(maxEnemies + 1 - *living).size());
    return true;
  });
}

}  // namespace rpg
