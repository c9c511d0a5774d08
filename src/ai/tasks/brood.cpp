#include "ai/tasks/brood.h"

#include "characters/creatures/new_creatures.h"
#include "foundation/random.h"
#include "game/location/location_object.h"
#include "game/location/targets.h"
#include "runtime/scene/scene_object.h"

namespace rpg::bt {

int Brood::aliveCount() {
  std::erase_if(m_members, [](const rt::Ref<location::Enemy>& member) { return !member || !member->alive(); });
  return int(m_members.size());
}

int Brood::Summon(int count, const rt::tree::Objects& points, std::string_view groupID,
                  const std::function<std::string_view()>& pick, const std::function<void(rt::Vec3)>& arrived) {
  rt::tree::Objects free = points;
  std::erase_if(free, [](const auto& point) { return !point; });
  int came = 0;
  for (; came < count && !free.empty(); ++came) {
    auto drawn = free.begin() + vald::math::Random::Default.Next(int(free.size()));
    const game::Transformation place((*drawn)->transform());
    free.erase(drawn);
    const location::LocationObject* added = gameobject::AddCreature(pick(), place, groupID);
    if (!added) break;
    m_members.emplace_back(added->behavior()->asEnemy());
    arrived(place.position.asVector());
  }
  return came;
}

}  // namespace rpg::bt
