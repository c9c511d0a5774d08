#pragma once

#include "game/location/location.h"

namespace rpg::location {

bool IsBoss(const gameitem::GameItem* item);                                         // false for null
bool IsLivingBoss(ILocationObject* object);                                          // active and alive; false for null
ILocationObject* FindLivingBoss(ILocation& location, rt::Vec3 place, float radius);  // the nearest one; may be null

}  // namespace rpg::location
