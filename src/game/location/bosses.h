#pragma once

#include "game/location/location.h"

namespace rpg::location {

bool IsBoss(const gameitem::GameItem* item);  // no for none
bool IsLivingBoss(ILocationObject* object);   // who has been shown, and still stands; no for none
ILocationObject* FindLivingBoss(ILocation& location, rt::Vec3 place, float radius);  // the nearest; may be none

}  // namespace rpg::location
