/*
 * Keeps the list of the creatures that one summoner has made. Begin has to run first: it stores
 * the loid under which Summon registers new creatures, and enters those that are already in the
 * location. Summon appends to the same list and aliveCount removes the dead from it, so callers
 * take the count before they decide how many to summon.
 */
#include "ai/tasks/summoned_creatures.h"

#include "characters/creatures/new_creatures.h"
#include "engine/space/nav_mesh_areas.h"
#include "foundation/random.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/object_makers.h"
#include "game/location/targets.h"
#include "runtime/nav/navigation.h"
#include "runtime/scene/scene_object.h"
#include "shell/app.h"

namespace rpg::bt {

void SummonedCreatures::Begin(std::string_view summoner) {
  m_summoner = summoner;
  // Without a location only the loid is stored. The list isn't cleared, so a second call would
  // enter the same creatures twice.
  if (summoner.empty() || !App::game() || !App::game()->onLocation()) return;
  for (const location::LocationObject* object : App::game()->location()->GetAllLocationObjects())
    if (auto* enemy = object->behaviorAs<location::Enemy>(); enemy && location::IsMadeBy(summoner, object->loid()))
      m_members.emplace_back(enemy);
}

int SummonedCreatures::aliveCount() {
  std::erase_if(m_members, [](const rt::Ref<location::Enemy>& member) { return !member || !member->alive(); });
  return int(m_members.size());
}

int SummonedCreatures::Summon(int count, const rt::tree::Objects& points, std::string_view groupID,
                              const std::function<std::string_view()>& pick,
                              const std::function<void(rt::Vec3)>& arrived) {
  rt::tree::Objects free = points;
  std::erase_if(free, [](const auto& point) { return !point; });
  int spawnedCount = 0;
  // Ends early when the points run out: a count of 5 with 3 points gives 3. A negative count gives
  // 0.
  for (; spawnedCount < count && !free.empty(); ++spawnedCount) {
    auto drawn = free.begin() + vald::math::Random::Default.Next(int(free.size()));
    game::Transformation place((*drawn)->transform());
    // Moves the place onto walkable ground: the points move along with their summoner, and may end up in a wall.
    if (rt::NavHit hit;
        rt::Navigation::FindGround(place.position.asVector(), 3, NavMeshAreas::enemyWalkableMask(), hit))
      place.position = game::Position(hit.position);
    free.erase(drawn);
    const location::LocationObject* added = gameobject::AddCreature(pick(), place, groupID, m_summoner);
    if (!added) break;
    m_members.emplace_back(added->behavior()->asEnemy());
    arrived(place.position.asVector());
  }
  return spawnedCount;
}

}  // namespace rpg::bt
