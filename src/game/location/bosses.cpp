#include "game/location/bosses.h"

#include "data/plain_items.h"
#include "game/location/location_object.h"

namespace rpg::location {

bool IsBoss(const gameitem::GameItem* item) {
  const gameitem::Enemy* enemy = item ? item->asEnemy() : nullptr;
  return enemy && enemy->isBoss();
}

bool IsLivingBoss(ILocationObject* object) {
  const bool boss = object && object->active() && IsBoss(object->gameItem().get());
  const auto* target = boss ? object->behaviorAs<ITarget>() : nullptr;
  return target && target->alive();
}

ILocationObject* FindLivingBoss(ILocation& location, rt::Vec3 place, float radius) {
  ILocationObject* nearest = nullptr;
  for (ILocationObject* object : location.GetAllLocationObjects()) {
    const float distance = (object->transform().position.asVector() - place).Length();
    if (distance < radius && IsLivingBoss(object)) nearest = object, radius = distance;
  }
  return nearest;
}

}  // namespace rpg::location
